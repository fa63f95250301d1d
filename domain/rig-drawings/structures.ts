import { groupBy } from '../core/maps';
import { rotationMatrix } from '../core/matrix';
import type { PatchLocation } from '../records/patch';
import type { RigDrawingSettings } from '../records/rig-drawings';
import type { SceneObject } from '../records/scene';
import type { Show } from '../records/show';
import { sceneObjectWorldBounds, type WorldBox } from '../stage/bounds';
import { givenName } from '../stage/objects';
import { type BoomEnds, endsOfSteel, isHoist, isRigging, isSteel, trussesOfSteel } from '../stage/steel';
import { isFloorLayoutType, isTrussLayoutType } from '../stage/trusses';
import { turnFromSquare, turnObject } from '../stage/turned-object';
import { normaliseGelColour } from '../visualiser/visualiser-settings';
import type { TextPlace, WriteName } from './free-places';
import { isBoom, type PlacedFixture, type PositionGeometry, positionGeometry } from './hanging-positions';
import {
  type Box,
  defineStamp,
  drawBox,
  drawLine,
  inkOf,
  linePath,
  mm,
  sceneryColour,
  steelColour,
  svgText,
  type ToSheet,
} from './svg';
import { estimateTextWidth } from './text-fit';

// What lamps hang on, and what stands around them.

/** What is drawn in pieces of one name has it once: its last piece knows all of them, and the others know none. */
interface NamedObject extends SceneObject {
  pieces?: readonly SceneObject[];
}

/** Drawing programs call things without a name as the file calls them all. */
const noName = /^(geometry(3d)?|scene ?object)$/i;
const nameOf = (object: NamedObject) => (object.pieces?.length === 0 ? '' : givenName(object).replace(noName, ''));

/** Plans may draw a truss in pieces or as its tubes, and a stage as its platforms: on paper each is one thing. */
export function namedOnce(objects: readonly SceneObject[]): NamedObject[] {
  const [steel, scenery] = [true, false].map((wanted) =>
    objects.filter((object) => isSteel(object) === wanted && nameOf(object)),
  ) as [SceneObject[], SceneObject[]];
  const things = [
    ...trussesOfSteel(steel).flatMap((pieces) => [...groupBy(pieces, nameOf).values()]),
    ...[...groupBy(scenery, nameOf).values()].flatMap(touchingEachOther),
  ].filter((pieces) => pieces.length > 1);
  const thingOf = new Map(things.flatMap((pieces) => pieces.map((piece) => [piece, pieces])));
  // No other piece is drawn over it.
  const last = new Map(objects.map((object) => [thingOf.get(object), object]));
  return objects.map((object) => {
    const pieces = thingOf.get(object);
    return pieces ? { ...object, pieces: last.get(pieces) === object ? pieces : [] } : object;
  });
}

/** Metres. */
const leastGap = 0.05;

function touchingEachOther(objects: readonly SceneObject[]): SceneObject[][] {
  const boxed = objects.map((object) => ({ object, box: sceneObjectWorldBounds(object) }));
  const rest = new Set(boxed.sort((one, other) => one.box.minX - other.box.minX));
  const things: SceneObject[][] = [];
  for (const first of rest) {
    const pieces = [first];
    rest.delete(first);
    // It grows on the way.
    for (const { box } of pieces) {
      for (const other of rest) {
        if (other.box.minX > box.maxX + leastGap) break;
        if (isApart(box, other.box)) continue;
        pieces.push(other);
        rest.delete(other);
      }
    }
    things.push(pieces.map(({ object }) => object));
  }
  return things;
}

const isApart = (one: WorldBox, other: WorldBox) =>
  Math.max(one.minX - other.maxX, other.minX - one.maxX) > leastGap ||
  Math.max(one.minY - other.maxY, other.minY - one.maxY) > leastGap ||
  Math.max(one.minZ - other.maxZ, other.minZ - one.maxZ) > leastGap;

type TrussStyle = RigDrawingSettings['trussStyle'];

const hangingMark = 'hanging-mark';

/** Marks are as large on every sheet, but not where they would hide lamps that are smaller than they. */
const markScale = (mmPerMetre: number) => Math.min(1, mmPerMetre / 16);

/** For sheets with a position from above. */
export function defineHangingMark(mmPerMetre: number): string {
  const mark = 'M-1.1 0a1.1 1.1 0 1 0 2.2 0a1.1 1.1 0 1 0-2.2 0M0 0V4';
  const size = ` transform="scale(${mm(markScale(mmPerMetre))})"`;
  return defineStamp(hangingMark, `<path d="${mark}" fill="none" stroke="${steelColour}" stroke-width=".45"${size}/>`);
}

/** The mark over the middle of a position on a plan. */
export function centreMarkOutline(x: number, y: number, mmPerMetre: number): Box {
  const unit = markScale(mmPerMetre);
  return { x: x - 2 * unit, y: y - 6 * unit, width: 4 * unit, height: 5 * unit };
}

/** A boom on a plan: a pipe on end. */
export const footOutline = (x: number, y: number): Box => ({ x: x - 1.2, y: y - 1.2, width: 2.4, height: 2.4 });

function footPath(middleX: number, middleY: number): string {
  const { y, width, height } = footOutline(middleX, middleY);
  return `${circlePath(middleX, middleY, width / 2)}h${width}M${mm(middleX)} ${mm(y)}v${height}`;
}

/** It begins and ends at its left. */
function circlePath(x: number, y: number, radius: number): string {
  const half = `a${mm(radius)} ${mm(radius)} 0 1 0`;
  return `M${mm(x - radius)} ${mm(y)}${half} ${mm(2 * radius)} 0${half} ${mm(-2 * radius)} 0`;
}

/** The position itself on a plan, with a mark where each fixture hangs. */
export function drawPositionStructure(
  show: Pick<Show, 'sceneObjects'>,
  location: PatchLocation,
  placedFixtures: readonly PlacedFixture[],
  toX: ToSheet,
  toY: ToSheet,
  { trussStyle }: Pick<RigDrawingSettings, 'trussStyle'>,
  geometry: PositionGeometry = positionGeometry(show, location, placedFixtures),
): string {
  const { start, end, centreZ, rotation, radius } = geometry;
  const [startX, startY, endX, endY] = [toX(start.x), toY(start.z), toX(end.x), toY(end.z)];
  const [acrossX, acrossY] = [endX - startX, endY - startY];
  const length = Math.max(0.001, Math.hypot(acrossX, acrossY));
  const thickness = structureThickness(location, trussStyle, Math.abs(toY(centreZ) - toY(centreZ + 0.15)));
  const [offsetX, offsetY] = [(-acrossY / length) * thickness, (acrossX / length) * thickness];
  const [middleX, middleY] = [(startX + endX) / 2, (startY + endY) / 2];
  const mmPerMetre = Math.abs(toX(1) - toX(0));
  /** Of the middle line of a ring. */
  const ring = radius && radius * mmPerMetre - thickness;
  const side = (way: number) =>
    ring
      ? circlePath(middleX, middleY, ring + way * thickness)
      : linePath(startX + way * offsetX, startY + way * offsetY, endX + way * offsetX, endY + way * offsetY);
  const hasRungs = trussStyle === 'box' || trussStyle === 'ladder';
  const panels = Math.max(2, Math.ceil(radius ? 2 * Math.PI * radius : location.lengthMeters));
  const rungs = Array.from({ length: hasRungs ? panels + 1 : 0 }, (_, index) => {
    const part = index / panels;
    const [x, y] = [startX + acrossX * part, startY + acrossY * part];
    if (!ring) return linePath(x + offsetX, y + offsetY, x - offsetX, y - offsetY);
    const [right, down] = [Math.sin(2 * Math.PI * part), -Math.cos(2 * Math.PI * part)];
    const [from, to] = [ring - thickness, ring + thickness];
    return linePath(middleX + from * right, middleY + from * down, middleX + to * right, middleY + to * down);
  });
  const marks = placedFixtures.map(({ world }) => `${mm(toX(world.x))} ${mm(toY(world.z))}`);
  const mark = centreMarkOutline(middleX, middleY, mmPerMetre);
  const [tip, wing] = [mark.y + mark.height, mark.y + 0.4 * mark.height];
  const centre = `M${mm(mark.x)} ${mm(wing)}L${mm(middleX)} ${mm(tip)}L${mm(mark.x + mark.width)} ${mm(wing)}M${mm(middleX)} ${mm(tip)}V${mm(mark.y)}`;
  const lines = [...(trussStyle === 'simple' ? [side(0)] : [side(1), side(-1)]), ...rungs];
  // On the floor, a line through the lamps would read as a pipe that somebody has to bring.
  const truss = isFloorLayoutType(location.layoutType) ? [] : [lines.join(''), centre];
  const paths = isBoom(location) ? [footPath(middleX, middleY)] : truss;
  return [
    `<g class="position-structure" data-centre-y="${mm(middleY)}" data-rotation="${mm(rotation)}"`,
    ` fill="none" stroke="${steelColour}" stroke-width=".45">`,
    ...paths.map((path) => `<path d="${path}"/>`),
    marks.length > 0 ? `<path d="M${marks.join('L')}" stroke="none" style="marker:url(#${hangingMark})"/>` : '',
    '</g>',
  ].join('');
}

function structureThickness({ layoutType }: PatchLocation, trussStyle: TrussStyle, halfTruss: number): number {
  if (trussStyle === 'pipe') return 0;
  return isTrussLayoutType(layoutType) ? Math.max(0.65, halfTruss) : 1.2;
}

const fillOf = ({ colour }: SceneObject) => normaliseGelColour(colour) ?? '#eef2f6';
const strokeOf = ({ colour }: SceneObject) => inkOf(colour, sceneryColour);

const boxLook = (object: SceneObject) =>
  ` fill="${fillOf(object)}" fill-opacity=".12" stroke="${sceneryColour}" stroke-width=".35"`;

/** The uppermost piece first. */
const placesOnPieces = (object: NamedObject, boxOf: (piece: SceneObject) => Box): TextPlace[] =>
  (object.pieces ?? [object])
    .map(boxOf)
    .sort((one, other) => one.y - other.y || one.x - other.x)
    .flatMap(namePlaces);

/** In the upper corner of a box, in its lower one or along its top; else as far down as a name goes to find room. */
const namePlaces = ({ x, y, width, height }: Box): TextPlace[] => [
  [x + 1, y + 3],
  [x + 1, y + Math.max(3, height - 1)],
  [x + 0.55 * width, y + 3],
  ...[6, 9, 12].map((down): TextPlace => [x + 1, y + down]),
];

/** About its middle. */
function boundsWhenSquare(object: SceneObject): WorldBox {
  const bounds = sceneObjectWorldBounds(object);
  const turn = turnFromSquare(object);
  if (turn === 0) return bounds;
  const middle = { x: (bounds.minX + bounds.maxX) / 2, z: (bounds.minZ + bounds.maxZ) / 2 };
  return sceneObjectWorldBounds(turnObject(object, rotationMatrix({ x: 0, y: turn, z: 0 }), middle));
}

/** A piece of scenery from above. */
export function drawSceneObjectPlan(
  object: NamedObject,
  toX: ToSheet,
  toY: ToSheet,
  mmPerMetre: number,
  writeName: WriteName,
): string {
  const boxOf = (piece: SceneObject): Box => {
    const { minX, maxX, minZ, maxZ } = boundsWhenSquare(piece);
    return {
      x: toX(minX),
      y: toY(maxZ),
      width: Math.max(0.8, (maxX - minX) * mmPerMetre),
      height: Math.max(0.8, (maxZ - minZ) * mmPerMetre),
    };
  };
  const box = boxOf(object);
  const radii = { rx: box.width / 2, ry: box.height / 2 };
  const [middleX, middleY] = [box.x + radii.rx, box.y + radii.ry];
  const turn = turnFromSquare(object);
  const laid = turn === 0 ? '' : ` transform="rotate(${mm(-turn)} ${mm(middleX)} ${mm(middleY)})"`;
  const shape =
    object.properties?.shape === 'circular'
      ? `<ellipse cx="${mm(middleX)}" cy="${mm(middleY)}" rx="${mm(radii.rx)}" ry="${mm(radii.ry)}"${boxLook(object)}${laid}/>`
      : drawBox(box, `${boxLook(object)}${isRigging(object) ? ' stroke-dasharray="2 1"' : ''}${laid}`);
  // The corners of one that is turned lie elsewhere.
  const nameBoxOf = (piece: SceneObject): Box => {
    const { x, y, width, height } = boxOf(piece);
    if (turnFromSquare(piece) === 0) return { x, y, width, height };
    return { x: x + width / 4, y: y + height / 4, width: width / 2, height: height / 2 };
  };
  const name = writeName(nameOf(object), ...placesOnPieces(object, nameBoxOf));
  return `<g class="scene-object scene-${svgText(object.kind)}">${shape}${name}</g>`;
}

export const isTrussLike = (object: SceneObject) =>
  !isHoist(object) && (isSteel(object) || /truss|tower|boom|ladder/i.test(object.name));

/** A piece of scenery from the front. */
export function drawElevationSceneObject(
  object: NamedObject,
  toX: ToSheet,
  toY: ToSheet,
  mmPerMetre: number,
  trussStyle: TrussStyle,
  writeName: WriteName,
): string {
  const classes = 'scene-object elevation-object';
  if (!isTrussLike(object)) {
    const boxOf = (piece: SceneObject) => frontBox(piece, toX, toY, mmPerMetre, 0.8);
    // A hoist is narrower than its name, which stands beside it.
    const nameBoxOf = (piece: SceneObject) => {
      const box = boxOf(piece);
      return isHoist(piece) ? { ...box, x: box.x + box.width } : box;
    };
    const name = writeName(nameOf(object), ...placesOnPieces(object, nameBoxOf));
    return `<g class="${classes}">${drawBox(boxOf(object), boxLook(object))}${name}</g>`;
  }
  const { box, laid, lift } = steelBox(object, toX, toY, mmPerMetre, 0.8);
  const { x, y, width, height } = box;
  const stroke = strokeOf(object);
  // Between its chords a name would be crossed out by the steel.
  const nameOutside = () =>
    writeName(nameOf(object), [x + 1, y - 1 - lift], [x + 1, y + height + 3], [x + width + 1, y + 2.5]);
  if (trussStyle === 'pipe' || trussStyle === 'simple') {
    const pipe = drawLine(x, y + height / 2, x + width, y + height / 2);
    return `${trussGroup(`${classes} elevation-truss`, stroke, 0.6, pipe, laid)}${nameOutside()}`;
  }
  if (isUpright(box)) {
    const weight = Math.max(0.8, Math.min(2.2, 0.09 * width));
    const inset = Math.max(weight, 0.18 * width);
    const pen = Math.max(0.8, 0.56 * weight);
    const tower = drawTower(
      { x: x + inset, y, width: Math.max(0, width - 2 * inset), height },
      panelsIn(height, 0.5 * mmPerMetre),
      trussStyle,
      { inner: Math.max(0.45, 0.48 * pen), accent: 0.25, accentColour: '#a2adb5' },
    );
    const group = trussGroup(`${classes} elevation-truss elevation-truss-vertical`, stroke, pen, tower);
    return `${group}${writeName(nameOf(object), ...namePlaces({ ...box, x: x + width }))}`;
  }
  const panels = panelsIn(width, 0.5 * mmPerMetre);
  const isLadder = trussStyle === 'ladder';
  const lines = [
    linePath(x, y, x + width, y),
    linePath(x, y + height, x + width, y + height),
    ...trussPanels(box, panels, { verticals: isLadder ? panels + 1 : 0, diagonals: !isLadder }),
  ];
  const truss = `<path d="${lines.join('')}"/>`;
  return `${trussGroup(`${classes} elevation-truss`, stroke, 0.45, truss, laid)}${nameOutside()}`;
}

/** The truss that a position hangs on, on the position's own elevation. */
export function drawLinkedPositionTruss(
  object: SceneObject,
  toX: ToSheet,
  toY: ToSheet,
  mmPerMetre: number,
  trussStyle: TrussStyle,
  writeName: WriteName,
): string {
  const { box, laid, lift } = steelBox(object, toX, toY, mmPerMetre, 1);
  const { x, y, width, height } = box;
  const stroke = strokeOf(object);
  if (trussStyle === 'pipe' || trussStyle === 'simple') {
    const [middleX, middleY] = [x + width / 2, y + height / 2];
    const pipe = isUpright(box) ? drawLine(middleX, y, middleX, y + height) : drawLine(x, middleY, x + width, middleY);
    return `${trussGroup('linked-position-truss', stroke, 0.7, pipe, laid)}${writeName(nameOf(object), ...namePlaces({ ...box, x: x + width }))}`;
  }
  if (isUpright(box)) {
    const tower = drawTower(
      { x: x + 0.18 * width, y, width: 0.64 * width, height },
      panelsIn(height, 0.45 * mmPerMetre),
      trussStyle,
      { inner: 0.65, accent: 1, accentColour: '#9aa5ad' },
    );
    const group = trussGroup('linked-position-truss elevation-truss-vertical', stroke, 1.15, tower);
    return `${group}${writeName(nameOf(object), ...namePlaces({ ...box, x: x + width }))}`;
  }
  const chords = { x, y: y + 0.22 * height, width, height: 0.56 * height };
  const low = chords.y + chords.height;
  const panels = panelsIn(width, 0.45 * mmPerMetre);
  const inner = trussPanels(chords, panels, { verticals: panels, diagonals: trussStyle !== 'ladder' });
  // Steel that is thinner than its pens on the paper would be one black bar.
  const pen = Math.min(1.15, Math.max(0.35, chords.height * 0.3));
  const truss = `<path d="${linePath(x, chords.y, x + width, chords.y)}${linePath(x, low, x + width, low)}"/><path d="${inner.join('')}" stroke-width="${mm(pen * 0.565)}"/>`;
  return `${trussGroup('linked-position-truss', stroke, pen, truss, laid)}${writeName(nameOf(object), [x + 1, chords.y - 1 - lift])}`;
}

function frontBox(object: SceneObject, toX: ToSheet, toY: ToSheet, mmPerMetre: number, least: number): Box {
  const { minX, maxX, minY, maxY } = sceneObjectWorldBounds(object);
  return {
    x: toX(minX),
    y: toY(maxY),
    width: Math.max(least, (maxX - minX) * mmPerMetre),
    height: Math.max(least, (maxY - minY) * mmPerMetre),
  };
}

/**
 * A truss or pipe is drawn level and then laid to where it hangs. A name over its left end has to keep off the steel by so
 * many millimetres more.
 */
function steelBox(
  object: SceneObject,
  toX: ToSheet,
  toY: ToSheet,
  mmPerMetre: number,
  least: number,
): { box: Box; laid: string; lift: number } {
  const [left, right] = endsOfSteel([object]);
  const [across, up] = [right.low.x - left.low.x, right.low.y - left.low.y];
  // What stands is a tower.
  if (Math.abs(up) < 0.01 || across < 0.2 * Math.abs(up)) {
    return { box: frontBox(object, toX, toY, mmPerMetre, least), laid: '', lift: 0 };
  }
  const [x, y] = [toX(left.high.x), toY(left.high.y)];
  const width = Math.max(least, Math.hypot(across, up) * mmPerMetre);
  const height = Math.max(least, Math.hypot(left.high.x - left.low.x, left.high.y - left.low.y) * mmPerMetre);
  const angle = (Math.atan2(-up, across) / Math.PI) * 180;
  return {
    box: { x, y, width, height },
    laid: ` transform="rotate(${mm(angle)} ${mm(x)} ${mm(y)})"`,
    lift: Math.max(0, (up / across) * estimateTextWidth(nameOf(object), 2.4)),
  };
}

const panelsIn = (length: number, panel: number) => Math.max(2, Math.ceil(length / panel - 1e-6));

const isUpright = ({ width, height }: Box) => height > 1.25 * width;

const trussGroup = (classes: string, stroke: string, pen: number, content: string, laid = '') =>
  `<g class="${classes}" fill="none" stroke="${stroke}" stroke-width="${mm(pen)}" stroke-linecap="round"${laid}>${content}</g>`;

/** What joins the two chords of a lying truss. */
export function trussPanels(
  { x, y, width, height }: Box,
  panels: number,
  { verticals, diagonals }: { verticals: number; diagonals: boolean },
): string[] {
  const at = (index: number) => x + (width * index) / panels;
  const low = y + height;
  return [
    ...Array.from({ length: verticals }, (_, index) => linePath(at(index), y, at(index), low)),
    ...Array.from({ length: diagonals ? panels : 0 }, (_, index) =>
      index % 2 ? linePath(at(index), y, at(index + 1), low) : linePath(at(index), low, at(index + 1), y),
    ),
  ];
}

export const boomWidth = 0.4;
/** What is thinner is a single pipe. */
const thinnestTower = 0.15;

/** A boom from the front: one that hangs has no foot. */
export function drawBoom(
  name: string,
  { centre, low, high, hangs, width = boomWidth }: BoomEnds & { centre: number; width?: number },
  { toX, toY, mmPerMetre }: { toX: ToSheet; toY: ToSheet; mmPerMetre: number },
  writeName: WriteName,
): string {
  const size = { width: width * mmPerMetre, height: (high - low) * mmPerMetre };
  const box = { x: toX(centre - width / 2), y: toY(high), ...size };
  const panels = Math.max(2, Math.ceil((high - low) / 0.5));
  const pens = { inner: 0.35, accent: 0.25, accentColour: '#a2adb5' };
  const [foot, end] = [box.y + box.height, box.x + box.width];
  const ground = hangs ? '' : drawLine(box.x, foot, end, foot, ' stroke-width=".35"');
  const tower = width < thinnestTower ? drawBox(box) : drawTower(box, panels, undefined, pens);
  const beside = box.x - 2 - estimateTextWidth(name, 2.7);
  const over = [box.x + box.width + 2, box.x, beside].map((x) => [x, box.y - 2] as const);
  const label = writeName(name, ...over, [box.x, box.y - 5]);
  return `<g class="elevation-position vertical-boom" fill="none" stroke="#46525c" stroke-width=".6" stroke-linecap="round">${tower}${ground}</g>${label}`;
}

interface TowerPens {
  inner: number;
  /** Millimetres beside the uprights. */
  accent: number;
  accentColour: string;
}

/** Two uprights with rungs, and crosses between them unless it is a ladder. */
function drawTower(
  { x, y, width, height }: Box,
  panels: number,
  trussStyle: TrussStyle | undefined,
  { inner, accent, accentColour }: TowerPens,
): string {
  const [right, low] = [x + width, y + height];
  const at = (index: number) => y + (height * index) / panels;
  const braces = Array.from({ length: panels }, (_, index) => {
    const [top, next] = [at(index), at(index + 1)];
    const cross = trussStyle === 'ladder' ? '' : linePath(x, top, right, next) + linePath(right, top, x, next);
    return linePath(x, top, right, top) + cross;
  });
  const uprights = linePath(x, y, x, low) + linePath(right, y, right, low);
  const shine = linePath(x + accent, y, x + accent, low) + linePath(right + accent, y, right + accent, low);
  const shinePen = accent === 1 ? '.35' : '.25';
  return [
    `<path d="${uprights}"/>`,
    `<path d="${braces.join('')}" stroke-width="${mm(inner)}"/>`,
    `<path d="${shine}" stroke="${accentColour}" stroke-width="${shinePen}"/>`,
  ].join('');
}
