import type { PatchLocation } from '../patch/records';
import { sceneObjectWorldBounds } from '../scene/bounds';
import type { SceneObject } from '../scene/records';
import type { Show } from '../show/records';
import { isTrussLayoutType } from '../visualiser/trusses';
import { type PlacedFixture, type PositionGeometry, positionGeometry } from './hanging-positions';
import type { RigDrawingSettings } from './records';
import {
  type Box,
  defineStamp,
  drawBox,
  drawLine,
  drawText,
  inkOf,
  linePath,
  mm,
  sceneryColour,
  steelColour,
  svgText,
  type ToSheet,
} from './svg';
import { normaliseGelColour } from './visualiser-settings';

// What lamps hang on, and what stands around them.

type TrussStyle = RigDrawingSettings['trussStyle'];

const hangingMark = 'hanging-mark';

/** For sheets with a position from above. */
export const defineHangingMark = () =>
  defineStamp(
    hangingMark,
    `<path d="M-1.1 0a1.1 1.1 0 1 0 2.2 0a1.1 1.1 0 1 0-2.2 0M0 0V4" fill="none" stroke="${steelColour}" stroke-width=".45"/>`,
  );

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
  const { start, end, centreZ, rotation } = geometry;
  const [startX, startY, endX, endY] = [toX(start.x), toY(start.z), toX(end.x), toY(end.z)];
  const [acrossX, acrossY] = [endX - startX, endY - startY];
  const length = Math.max(0.001, Math.hypot(acrossX, acrossY));
  const thickness = structureThickness(location, trussStyle, Math.abs(toY(centreZ) - toY(centreZ + 0.15)));
  const [offsetX, offsetY] = [(-acrossY / length) * thickness, (acrossX / length) * thickness];
  const side = (way: number) =>
    linePath(startX + way * offsetX, startY + way * offsetY, endX + way * offsetX, endY + way * offsetY);
  const hasRungs = trussStyle === 'box' || trussStyle === 'ladder';
  const panels = Math.max(2, Math.ceil(location.lengthMeters));
  const rungs = Array.from({ length: hasRungs ? panels + 1 : 0 }, (_, index) => {
    const [x, y] = [startX + (acrossX * index) / panels, startY + (acrossY * index) / panels];
    return linePath(x + offsetX, y + offsetY, x - offsetX, y - offsetY);
  });
  const marks = placedFixtures.map(({ world }) => `${mm(toX(world.x))} ${mm(toY(world.z))}`);
  const [middleX, middleY] = [(startX + endX) / 2, (startY + endY) / 2];
  const centre = `M${mm(middleX - 2)} ${mm(middleY - 4)}L${mm(middleX)} ${mm(middleY - 1)}L${mm(middleX + 2)} ${mm(middleY - 4)}M${mm(middleX)} ${mm(middleY - 1)}V${mm(middleY - 6)}`;
  const lines = [...(trussStyle === 'simple' ? [side(0)] : [side(1), side(-1)]), ...rungs];
  return [
    `<g class="position-structure" data-centre-y="${mm(middleY)}" data-rotation="${mm(rotation)}"`,
    ` fill="none" stroke="${steelColour}" stroke-width=".45">`,
    `<path d="${lines.join('')}"/>`,
    `<path d="${centre}"/>`,
    marks.length > 0 ? `<path d="M${marks.join('L')}" stroke="none" style="marker:url(#${hangingMark})"/>` : '',
    '</g>',
  ].join('');
}

function structureThickness({ layoutType }: PatchLocation, trussStyle: TrussStyle, halfTruss: number): number {
  if (trussStyle === 'pipe' || layoutType.includes('floor')) return 0;
  return isTrussLayoutType(layoutType) ? Math.max(0.65, halfTruss) : 1.2;
}

const fillOf = ({ colour }: SceneObject) => normaliseGelColour(colour) ?? '#eef2f6';
const strokeOf = ({ colour }: SceneObject) => inkOf(colour, sceneryColour);

const boxLook = (object: SceneObject) =>
  ` fill="${fillOf(object)}" fill-opacity=".12" stroke="${sceneryColour}" stroke-width=".35"`;

/** A piece of scenery from above. */
export function drawSceneObjectPlan(object: SceneObject, toX: ToSheet, toY: ToSheet, mmPerMetre: number): string {
  const { minX, maxX, minZ, maxZ } = sceneObjectWorldBounds(object);
  const box = {
    x: toX(minX),
    y: toY(maxZ),
    width: Math.max(0.8, (maxX - minX) * mmPerMetre),
    height: Math.max(0.8, (maxZ - minZ) * mmPerMetre),
  };
  const isHung = object.kind === 'truss' || object.kind === 'pipe';
  const radii = { rx: box.width / 2, ry: box.height / 2 };
  const shape =
    object.properties?.shape === 'circular'
      ? `<ellipse cx="${mm(box.x + radii.rx)}" cy="${mm(box.y + radii.ry)}" rx="${mm(radii.rx)}" ry="${mm(radii.ry)}"${boxLook(object)}/>`
      : drawBox(box, `${boxLook(object)}${isHung ? ' stroke-dasharray="2 1"' : ''}`);
  const name = drawText(box.x + 1, box.y + 3, 'object-label', object.name);
  return `<g class="scene-object scene-${svgText(object.kind)}">${shape}${name}</g>`;
}

export const isTrussLike = ({ kind, name }: SceneObject) =>
  kind === 'truss' || kind === 'pipe' || /truss|tower|boom|ladder/i.test(name);

/** A piece of scenery from the front. */
export function drawElevationSceneObject(
  object: SceneObject,
  toX: ToSheet,
  toY: ToSheet,
  mmPerMetre: number,
  trussStyle: TrussStyle,
): string {
  const { minX, maxX, minY, maxY } = sceneObjectWorldBounds(object);
  const box = frontBox(object, toX, toY, mmPerMetre, 0.8);
  const classes = 'scene-object elevation-object';
  const nameAt = (x: number, y: number) => drawText(x, y, 'object-label', object.name);
  if (!isTrussLike(object)) {
    return `<g class="${classes}">${drawBox(box, boxLook(object))}${nameAt(box.x + 1, box.y + 3)}</g>`;
  }
  const stroke = strokeOf(object);
  const { x, y, width, height } = box;
  if (trussStyle === 'pipe' || trussStyle === 'simple') {
    const pipe = drawLine(x, y + height / 2, x + width, y + height / 2);
    return `${trussGroup(`${classes} elevation-truss`, stroke, 0.6, pipe)}${nameAt(x + 1, y + 3)}`;
  }
  if (isUpright(box)) {
    const weight = Math.max(0.8, Math.min(2.2, 0.09 * width));
    const inset = Math.max(weight, 0.18 * width);
    const pen = Math.max(0.8, 0.56 * weight);
    const tower = drawTower(
      { x: x + inset, y, width: Math.max(0, width - 2 * inset), height },
      Math.max(2, Math.ceil((maxY - minY) / 0.5)),
      trussStyle,
      { inner: Math.max(0.45, 0.48 * pen), accent: 0.25, accentColour: '#a2adb5' },
    );
    const group = trussGroup(`${classes} elevation-truss elevation-truss-vertical`, stroke, pen, tower);
    return `${group}${nameAt(x + width + 1, y + 3)}`;
  }
  const panels = Math.max(2, Math.ceil((maxX - minX) / 0.5));
  const isLadder = trussStyle === 'ladder';
  const lines = [
    linePath(x, y, x + width, y),
    linePath(x, y + height, x + width, y + height),
    ...trussPanels(box, panels, { verticals: isLadder ? panels + 1 : 0, diagonals: !isLadder }),
  ];
  const truss = `<path d="${lines.join('')}"/>`;
  return `${trussGroup(`${classes} elevation-truss`, stroke, 0.45, truss)}${nameAt(x + 1, y + 3)}`;
}

/** The truss that a position hangs on, on the position's own elevation. */
export function drawLinkedPositionTruss(
  object: SceneObject,
  toX: ToSheet,
  toY: ToSheet,
  mmPerMetre: number,
  trussStyle: TrussStyle,
): string {
  const { minX, maxX, minY, maxY } = sceneObjectWorldBounds(object);
  const box = frontBox(object, toX, toY, mmPerMetre, 1);
  const { x, y, width, height } = box;
  const stroke = strokeOf(object);
  const nameAt = (left: number, base: number) => drawText(left, base, 'object-label', object.name);
  if (trussStyle === 'pipe' || trussStyle === 'simple') {
    const [middleX, middleY] = [x + width / 2, y + height / 2];
    const pipe = isUpright(box) ? drawLine(middleX, y, middleX, y + height) : drawLine(x, middleY, x + width, middleY);
    return `${trussGroup('linked-position-truss', stroke, 0.7, pipe)}${nameAt(x + width + 1, y + 3)}`;
  }
  if (isUpright(box)) {
    const tower = drawTower(
      { x: x + 0.18 * width, y, width: 0.64 * width, height },
      Math.max(2, Math.ceil((maxY - minY) / 0.45)),
      trussStyle,
      { inner: 0.65, accent: 1, accentColour: '#9aa5ad' },
    );
    const group = trussGroup('linked-position-truss elevation-truss-vertical', stroke, 1.15, tower);
    return `${group}${nameAt(x + width + 1, y + 3)}`;
  }
  const chords = { x, y: y + 0.22 * height, width, height: 0.56 * height };
  const low = chords.y + chords.height;
  const panels = Math.max(2, Math.ceil((maxX - minX) / 0.45));
  const inner = trussPanels(chords, panels, { verticals: panels, diagonals: trussStyle !== 'ladder' });
  // Steel that is thinner than its pens on the paper would be one black bar.
  const pen = Math.min(1.15, Math.max(0.35, chords.height * 0.3));
  const truss = `<path d="${linePath(x, chords.y, x + width, chords.y)}${linePath(x, low, x + width, low)}"/><path d="${inner.join('')}" stroke-width="${mm(pen * 0.565)}"/>`;
  return `${trussGroup('linked-position-truss', stroke, pen, truss)}${nameAt(x + 1, chords.y - 1)}`;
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

const isUpright = ({ width, height }: Box) => height > 1.25 * width;

const trussGroup = (classes: string, stroke: string, pen: number, content: string) =>
  `<g class="${classes}" fill="none" stroke="${stroke}" stroke-width="${mm(pen)}" stroke-linecap="round">${content}</g>`;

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

interface TowerPens {
  inner: number;
  /** Millimetres beside the uprights. */
  accent: number;
  accentColour: string;
}

/** Two uprights with rungs, and crosses between them unless it is a ladder. */
export function drawTower(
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
