import { groupBy } from '../core/maps';
import type { PatchLocation } from '../records/patch';
import type { RigDrawingSettings, RigSheet, RigShow } from '../records/rig-drawings';
import type { SceneObject } from '../records/scene';
import { byId } from '../show/show-index';
import { heightOfTopAt, sceneObjectWorldBounds } from '../stage/bounds';
import { isAssumedTruss } from '../stage/planned-steel';
import { type BoomEnds, endsOfBoom, endsOfSteel, isRigging, isThere, steelOfLocation } from '../stage/steel';
import { isFloorLayoutType, isTrussLayoutType } from '../stage/trusses';
import { type BarLine, halfBar, writeBarName } from './bar-names';
import { type FreePlaces, freePlaces, nameWriter } from './free-places';
import { isBoom, type PlacedFixture, type PositionGeometry, positionGeometry } from './hanging-positions';
import { heightOfGround, heightText, heightToMeasure, lowestGround, noteOnHeights } from './heights';
import { boxesOverlap } from './label-places';
import { drawLampNumbers } from './lamp-numbers';
import { fromBehind, hasOwnHeight, heightOfMost, placeFixtures } from './placed-fixtures';
import { levelWay, trimsInSeveralPlaces } from './places-on-stage';
import { fixedOrientation } from './sheet-frame';
import { buildSheet, type DrawingArea, type SheetPlan } from './sheet-layout';
import { drawStageSides, planViewpoint, withinStageSides } from './stage-sides';
import {
  boomWidth,
  defineHangingMark,
  drawBoom,
  drawElevationSceneObject,
  drawPositionStructure,
  drawSceneObjectPlan,
  footOutline,
  namedOnce,
} from './structures';
import { type Box, drawLine, drawText, extentOf, linePath, mm, steelColour } from './svg';
import { fixtureInk, fixtureSymbolRotation, fixtureSymbolSize, placeFixtureSymbols, symbolOutline } from './symbols';
import { cutInMiddle, estimateTextWidth } from './text-fit';
import { drawingFixtures, drawingSceneObjects, wholeRigElevationId, wholeRigPlanId } from './visibility';

/** Where everything is, in metres of the stage. */
function measureWholeRig(show: RigShow, objects: readonly SceneObject[]) {
  const order = new Map(show.fixtures.map((fixture, index) => [fixture, index]));
  const placed = placeFixtures(show, drawingFixtures(show), (fixture) => order.get(fixture) ?? 0);
  const byPosition = groupBy(placed, ({ fixture }) => fixture.locationId);
  const positions = show.patchLocations.flatMap((position) => {
    const own = byPosition.get(position.id) ?? [];
    if (!isThere(show, position, own.length > 0)) return [];
    const steel = steelOfLocation(show, position, own.length > 0 ? trimOf(position, own) : undefined);
    return [{ position, placed: own, steel, geometry: positionGeometry(show, position, own) }];
  });
  const boxes = objects.map(sceneObjectWorldBounds);
  const ends = positions.flatMap(({ geometry: { start, end, centreX: x, centreZ, radius = 0 } }) => [
    ...[start, end],
    ...[-radius, radius].map((way) => ({ x, z: centreZ + way })),
  ]);
  const [minX, maxX] = roomFor([
    ...placed.map(({ world }) => world.x),
    ...ends.map(({ x }) => x),
    ...boxes.flatMap((box) => [box.minX, box.maxX]),
  ]);
  const [minZ, maxZ] = roomFor([
    ...placed.map(({ world }) => world.z),
    ...ends.map(({ z }) => z),
    ...boxes.flatMap((box) => [box.minZ, box.maxZ]),
  ]);
  return { placed, positions, boxes, minX, maxX, minZ, maxZ };
}

/** At least two metres, wherever on the plan the rig is. */
function roomFor(places: readonly number[]): [number, number] {
  const [low, high] = places.length > 0 ? extentOf(places) : [0, 0];
  const middle = (low + high) / 2;
  return [Math.min(low, middle - 1), Math.max(high, middle + 1)];
}

export function buildWholeRigPlanSheet(show: RigShow): RigSheet {
  const { settings } = show.rigDrawings;
  const objects = drawingSceneObjects(show, wholeRigPlanId);
  const { placed, positions, minX, maxX, minZ, maxZ } = measureWholeRig(show, objects);
  const scenery = sceneryBeside(positions, objects);
  return buildSheet(show, {
    ...wholeRigSheet(show, placed),
    positionId: wholeRigPlanId,
    kind: 'whole-rig-plan',
    title: 'Whole Rig Plan',
    drawingType: 'GENERAL ARRANGEMENT - PLAN',
    viewpoint: planViewpoint,
    sheetNumber: 1,
    extent: { left: minX, right: maxX, low: minZ, high: maxZ },
    clipId: 'whole-rig-plan-clip',
    draw(area) {
      const { box, toX, toY, mmPerMetre } = area;
      const booms = positions.filter(({ position }) => isBoom(position));
      const feet = booms.map(({ geometry: { centreX, centreZ } }) => footOutline(toX(centreX), toY(centreZ)));
      const lamps = drawLamps(show, placed, 'plan', { ...area, box: withinStageSides(box) }, feet);
      const trusses = positions.filter(({ position }) => isTrussLayoutType(position.layoutType));
      const steel = trusses.flatMap(({ geometry }) => outlinesFromAbove(geometry, area));
      const besideSteel = freePlaces(box, steel);
      const clear: FreePlaces = {
        ...lamps.places,
        isFree: (wanted) => lamps.places.isFree(wanted) && besideSteel.isFree(wanted),
      };
      const writePosition = nameWriter('elevation-label', clear);
      // Before the trusses, whose names have more places: beside a truss it would be that one's.
      const namesOfBooms = booms.map(({ position }, index) => {
        const others = [...steel, ...feet.filter((_, other) => other !== index)];
        const foot = feet[index] as Box;
        // Lamps hide the foot on which they hang.
        const over = lamps.outlinesOn(position).filter((lamp) => boxesOverlap(foot, lamp, 1));
        const [left, right] = extentOf([foot, ...over].flatMap(({ x, width }) => [x, x + width]));
        const [top, low] = extentOf([foot, ...over].flatMap(({ y, height }) => [y, y + height]));
        const line = { left, right, y: (top + low) / 2, endY: (top + low) / 2, half: (low - top) / 2 };
        const write = (places: FreePlaces) =>
          writeBarName(position.name, line, others, { places, clear: places }, writePosition);
        // A line crosses a truss only where it has to, as from a tower under one.
        return write(clear) || write(lamps.places);
      });
      const names = positions.map(({ position, geometry }) => {
        if (isBoom(position)) return '';
        const ends = [geometry.start, geometry.end].map(({ x, z }) => ({ x: toX(x), y: toY(z) }));
        const [left, right] = ends.sort((one, other) => one.x - other.x || one.y - other.y) as [Point, Point];
        const side = 1 + 0.15 * mmPerMetre;
        // First where the truss leads away from its name.
        const sides = right.y < left.y - 1 ? [side + 2, -side] : [-side, side + 2];
        const along = [0, 12, 24].flatMap((far) => sides.map((down) => [left.x + far, left.y + down] as const));
        return writePosition(position.name, ...along.slice(0, 2), [right.x + 1.5, right.y + 1], ...along.slice(2));
      });
      const writeName = nameWriter('object-label', clear);
      // At its right end, where no name begins. What its two ends have to say has room on its own sheet.
      const ways = positions.map(({ position, geometry }) => {
        const { start, end } = geometry;
        const way = levelWay(show, position, geometry);
        if (!way) return '';
        const [right, y] = [toX(Math.max(start.x, end.x)), toY(start.z)];
        const [left, side] = [right - estimateTextWidth(way, 2.4), 1 + 0.15 * mmPerMetre];
        return writeName(way, [left, y - side], [left, y + side + 2], [right + 1.5, y + 4], [right + 1.5, y - 3]);
      });
      return {
        drawing: [
          drawStageSides(box),
          defineHangingMark(mmPerMetre),
          ...scenery.map((object) => drawSceneObjectPlan(object, toX, toY, mmPerMetre, writeName)),
          ...positions.map(({ position, placed: own, geometry }) =>
            drawPositionStructure(show, position, own, toX, toY, settings, geometry),
          ),
          ...namesOfBooms,
          ...names,
          ...ways,
          lamps.drawing,
        ].join('\n'),
        scaleBar: {},
      };
    },
  });
}

/** What a truss covers of a plan: many small pieces, as it may be turned. */
function outlinesFromAbove(geometry: PositionGeometry, { toX, toY, mmPerMetre }: DrawingArea): Box[] {
  const { start, end, centreX, centreZ, radius } = geometry;
  const half = Math.max(halfBar, 0.15 * mmPerMetre);
  const length = radius ? 2 * Math.PI * radius : Math.hypot(end.x - start.x, end.z - start.z);
  const pieces = Math.ceil((length * mmPerMetre) / half) || 1;
  const pointAt = (part: number) => {
    if (!radius) return { x: start.x + part * (end.x - start.x), z: start.z + part * (end.z - start.z) };
    const [angle, ring] = [2 * Math.PI * part, radius - half / mmPerMetre];
    return { x: centreX + ring * Math.cos(angle), z: centreZ + ring * Math.sin(angle) };
  };
  return Array.from({ length: pieces + 1 }, (_, piece) => {
    const { x, z } = pointAt(piece / pieces);
    return { x: toX(x) - half, y: toY(z) - half, width: 2 * half, height: 2 * half };
  });
}

interface Point {
  x: number;
  y: number;
}

/** Each truss and boom is drawn for itself; its own steel among the scenery would read as a second one. */
function sceneryBeside(
  positions: readonly { position: PatchLocation; steel: readonly SceneObject[] }[],
  objects: readonly SceneObject[],
) {
  const drawn = positions.filter(({ position }) => !isFloorLayoutType(position.layoutType));
  const trusses = new Set(drawn.flatMap(({ steel }) => steel));
  return namedOnce(objects.filter((object) => !trusses.has(object)));
}

function widthOfBoom(steel: readonly SceneObject[]): number {
  if (steel.length === 0) return boomWidth;
  const [left, right] = extentOf(steel.map(sceneObjectWorldBounds).flatMap(({ minX, maxX }) => [minX, maxX]));
  return Math.min(boomWidth, right - left);
}

export function buildWholeRigElevationSheet(show: RigShow): RigSheet {
  const { trussStyle } = show.rigDrawings.settings;
  const objects = drawingSceneObjects(show, wholeRigElevationId);
  const { placed, positions, boxes, minX, maxX } = measureWholeRig(show, objects);
  const scenery = sceneryBeside(positions, objects);
  const hung = positions.map(({ position, placed: own, steel, geometry }): HungPosition => {
    const [piece, ...others] = steel;
    if (piece && isTrussLayoutType(position.layoutType)) {
      const [{ low: start }, { low: end }] = endsOfSteel([piece, ...others]);
      // A truss that runs upstage is seen from its end.
      const wider = Math.max(0, (geometry.radius ?? 0.15) - (end.x - start.x) / 2);
      const [left, right] = [start.x - wider, end.x + wider];
      return { position, placed: own, left, right, trims: [start.y, end.y], isOnTrim: true };
    }
    const centre = steel.length > 0 ? geometry.centreX : meanX(own);
    const turn = (geometry.rotation / 180) * Math.PI;
    const across = Math.max(0.15, (position.lengthMeters / 2) * Math.abs(Math.cos(turn)));
    const boom = isBoom(position) ? endsOfBoom(show, steel, position) : undefined;
    const half = boom ? widthOfBoom(steel) / 2 : across;
    const trim = boom?.low ?? trimOf(position, own);
    return { position, placed: own, left: centre - half, right: centre + half, trims: [trim, trim], boom };
  });
  const [left, right] = extentOf([minX, maxX, ...hung.flatMap((bar) => [bar.left, bar.right])]);
  const [, top] = extentOf([
    ...[2, ...hung.flatMap(({ trims }) => trims.map((trim) => trim + 0.8))],
    ...placed.map(({ world }) => world.elevation + 0.8),
    ...hung.map(({ boom }) => (boom ? boom.high + 0.5 : 0)),
    ...boxes.map(({ maxY }) => maxY),
  ]);
  const [bottom] = extentOf([lowestGround(show), ...placed.map(({ world }) => world.elevation)]);
  return buildSheet(show, {
    ...wholeRigSheet(show, placed),
    positionId: wholeRigElevationId,
    kind: 'whole-rig-elevation',
    title: 'Whole Rig Elevation',
    drawingType: 'GENERAL ARRANGEMENT - FRONT ELEVATION',
    sheetNumber: 2,
    extent: { left, right, low: bottom, high: top },
    notes: noteOnHeights(show),
    clipId: 'whole-rig-elevation-clip',
    draw(area) {
      const { box, toX, toY, mmPerMetre } = area;
      const ground = toY(heightOfGround(show));
      const lamps = drawLamps(show, placed, 'elevation', area);
      lamps.places.take({ x: box.x, y: ground - 0.3, width: box.width, height: 0.6 });
      for (const bar of hung) {
        const [x, width] = [toX(bar.left), (bar.right - bar.left) * mmPerMetre];
        const { boom } = bar;
        if (boom) lamps.places.take({ x, width, y: toY(boom.high), height: toY(boom.low) - toY(boom.high) });
        else outlinesOf(bar, area).forEach(lamps.places.take);
      }
      // The heights of trusses keep off the booms and what hangs on them: beside one they would be its own.
      const heights = freePlaces(box);
      for (const { boom, placed: own, left, right } of hung) {
        if (!boom) continue;
        const reach = boomWidth / 2;
        const [from, to] = extentOf([left, right, ...own.flatMap(({ world: { x } }) => [x - reach, x + reach])]);
        const [top, foot] = [toY(boom.high), toY(boom.low)];
        heights.take({ x: toX(from) - 3, y: top, width: (to - from) * mmPerMetre + 6, height: foot - top });
      }
      const { places } = lamps;
      // Of everything, also of the lines that show heights. Those may cross bars and lamps, but no words.
      const clear: FreePlaces = {
        frame: box,
        isFree: (wanted) => places.isFree(wanted) && heights.isFree(wanted),
        take(name) {
          places.take(name);
          heights.take(name);
        },
      };
      const writePosition = nameWriter('elevation-label', clear);
      const booms = hung.flatMap(({ position, left, right, boom }) => {
        const place = { centre: (left + right) / 2, width: right - left };
        return boom ? [drawBoom(position.name, { ...boom, ...place }, area, writePosition)] : [];
      });
      const levelsToSet = (bar: HungPosition): Level[] => {
        const { position, left, right, boom } = bar;
        if (isTrussLayoutType(position.layoutType) || boom?.hangs) return levelsOf(bar);
        return boom ? [] : trimsInSeveralPlaces(show, position).map((trim) => ({ trim, left, right }));
      };
      // Before the names of the trusses, which have more places to choose from.
      const drawTrim = (level: Level, name?: string, isAssumed = false) => {
        const told = `${heightText(show, level.trim)}${isAssumed ? ' assumed' : ''}`;
        return drawTrimDimension({ ...level, ground }, told, name, area, heights, clear);
      };
      const trims = [
        // The lowest first: the others have to pass them.
        ...hung
          .flatMap((bar) => levelsToSet(bar).map((level) => ({ bar, level })))
          .sort((one, other) => one.level.trim - other.level.trim)
          .map(({ bar: { position, isOnTrim = false }, level }) =>
            drawTrim(level, position.name, isAssumedTruss(position, isOnTrim)),
          ),
        // Beside the whole rig: among walls and masking nobody could read them.
        ...heightsWithoutPosition(show, placed).map((trim) => drawTrim({ trim, left, right })),
      ];
      const floors = hung.filter(({ position }) => isFloorLayoutType(position.layoutType));
      const bars = hung.filter((bar) => !bar.boom && !floors.includes(bar));
      const names = [
        // Short ones have the fewest places for their names.
        ...[...bars]
          .sort((one, other) => one.right - one.left - (other.right - other.left))
          .map((bar) => {
            const others = hung.filter((other) => !other.boom && !isOneLine(other, bar));
            const outlines = others.flatMap((other) => outlinesOf(other, area));
            return writeBarName(bar.position.name, lineOf(bar, area), outlines, { places, clear }, writePosition);
          }),
        ...floors.map(({ position, left, trims: [height] }) => {
          const [x, y] = [toX(left) + 1, toY(height)];
          return writePosition(position.name, ...[-3.2, 5.2, -6.4, 8.4].map((down) => [x, y + down] as const));
        }),
      ];
      const writeName = nameWriter('object-label', clear);
      return {
        drawing: [
          ...scenery.map((object) => drawElevationSceneObject(object, toX, toY, mmPerMetre, trussStyle, writeName)),
          drawLine(box.x + 2, ground, box.x + box.width - 2, ground, ' class="ground-line"'),
          ...booms,
          ...bars.map((bar) => drawBar(bar, area, trussStyle)),
          ...names,
          ...trims,
          lamps.drawing,
        ].join('\n'),
        scaleBar: {},
      };
    },
  });
}

/** More would fill the sheet with lines. */
const mostHeights = 4;

/** On the floor, a deck or a piece of the set: nobody has a height to set there. */
function standsOnTop(show: Pick<RigShow, 'sceneObjects'>, { x, z, elevation }: PlacedFixture['world']) {
  const tops = show.sceneObjects.flatMap((object) =>
    isRigging(object) ? [] : (heightOfTopAt(object, { x, z }) ?? []),
  );
  return heightToMeasure(show, elevation) < 1 || tops.some((top) => elevation > top - 0.05 && elevation < top + 0.5);
}

/** How high lamps hang that are on no position: no other sheet says it. Only what somebody has said counts. */
function heightsWithoutPosition(show: RigShow, placed: readonly PlacedFixture[]): number[] {
  const positions = byId(show.patchLocations);
  const alone = placed.filter(
    (lamp) => !positions.has(lamp.fixture.locationId ?? '') && hasOwnHeight(lamp) && !standsOnTop(show, lamp.world),
  );
  return [...groupBy(alone, ({ world }) => world.elevation.toFixed(2))]
    .sort(([, one], [, other]) => other.length - one.length)
    .slice(0, mostHeights)
    .map(([height]) => Number(height));
}

/** They always have the key and never the schedule. */
const wholeRigSheet = (
  show: RigShow,
  placed: readonly PlacedFixture[],
): Pick<SheetPlan, 'fixtures' | 'orientation' | 'lists'> => ({
  fixtures: placed.map(({ fixture }) => fixture),
  orientation: fixedOrientation(show.rigDrawings.settings),
  lists: { key: true, schedule: false },
});

/**
 * All lamps, and the places that they leave. The plan says who they are that have no other sheet, because they are on no
 * position, and who look like one lamp, because they hang above each other on a boom or one of several towers.
 */
function drawLamps(
  show: RigShow,
  placed: readonly PlacedFixture[],
  view: 'plan' | 'elevation',
  { box, toX, toY, mmPerMetre }: DrawingArea,
  taken: readonly Box[] = [],
): { drawing: string; places: FreePlaces; outlinesOn(position: PatchLocation): Box[] } {
  const types = byId(show.personalities);
  const isPlan = view === 'plan';
  const symbols = (isPlan ? placed : fromBehind(placed)).map((lamp) => {
    const { fixture, world } = lamp;
    const personality = types.get(fixture.personalityId);
    const size = fixtureSymbolSize(personality, mmPerMetre, view);
    const mark = { x: toX(world.x), y: toY(isPlan ? world.z : world.elevation) };
    const rotation = isPlan ? fixtureSymbolRotation(personality, lamp, size) : 0;
    const outline = symbolOutline({ ...mark, ...size }, rotation);
    return { fixture, personality, ...mark, rotation, colour: fixtureInk(fixture), size, outline };
  });
  const places = freePlaces(box, [...taken, ...symbols.map(({ outline }) => outline)]);
  const positions = byId(show.patchLocations);
  const positionOf = ({ fixture }: (typeof symbols)[0]) => positions.get(fixture.locationId ?? '');
  const alone = isPlan ? symbols.filter((lamp) => !positionOf(lamp)) : [];
  const onFloors = symbols.filter((lamp) => isFloorLayoutType(positionOf(lamp)?.layoutType));
  const onTowers = onFloors.filter((lamp) =>
    onFloors.some((other) => other !== lamp && Math.hypot(other.x - lamp.x, other.y - lamp.y) < 0.5),
  );
  const stacked = isPlan ? [...symbols.filter((lamp) => isBoom(positionOf(lamp))), ...onTowers] : [];
  const { settings } = show.rigDrawings;
  const numbers = [
    drawLampNumbers(alone, 'beside', settings, places, true),
    drawLampNumbers(stacked, 'stacked', settings, places),
  ];
  return {
    ...{ drawing: placeFixtureSymbols(symbols) + numbers.join(''), places },
    outlinesOn: (position) => symbols.flatMap((lamp) => (positionOf(lamp) === position ? [lamp.outline] : [])),
  };
}

function trimOf({ layoutType }: PatchLocation, placed: readonly PlacedFixture[]): number {
  const usual = layoutType.includes('floor') ? 0.28 : layoutType === 'vertical-boom' ? 2.4 : 4;
  return heightOfMost(placed, usual);
}

const meanX = (placed: readonly PlacedFixture[]) =>
  placed.reduce((sum, { world }) => sum + world.x, 0) / (placed.length || 1);

interface Level {
  /** Metres. */
  trim: number;
  /** Its ends: nothing where its height belongs only to the other one. */
  left?: number;
  right?: number;
}

interface HungPosition {
  position: PatchLocation;
  placed: readonly PlacedFixture[];
  /** Metres, like the heights of both ends. */
  left: number;
  right: number;
  trims: readonly [left: number, right: number];
  boom?: BoomEnds;
  /** Heights are those of its underside. Without steel of its own a position is as high as its lamps. */
  isOnTrim?: boolean;
}

/** A truss that slopes has two heights. */
function levelsOf({ left, right, trims: [start, end] }: HungPosition): Level[] {
  if (start.toFixed(2) === end.toFixed(2)) return [{ trim: start, left, right }];
  return [
    { trim: start, left },
    { trim: end, right },
  ];
}

function lineOf({ left, right, trims, isOnTrim }: HungPosition, { toX, toY }: DrawingArea): BarLine {
  const [y, endY] = trims.map((trim) => toY(trim) - (isOnTrim ? halfBar : 0)) as [number, number];
  return { left: toX(left), right: toX(right), y, endY };
}

/** What a bar covers of the paper: many small pieces when it slopes. */
function outlinesOf(bar: HungPosition, area: DrawingArea): Box[] {
  const { left, right, y, endY } = lineOf(bar, area);
  const pieces = Math.ceil(Math.abs(endY - y) / halfBar) || 1;
  const [width, down] = [(right - left) / pieces, (endY - y) / pieces];
  return Array.from({ length: pieces }, (_, piece) => ({
    ...{ x: left + piece * width, y: y + piece * down + Math.min(0, down) - halfBar },
    ...{ width, height: Math.abs(down) + 2 * halfBar },
  }));
}

/** Bars behind each other at one height: from the front they are one line, with all their names. */
const isOneLine = (one: HungPosition, other: HungPosition) =>
  one.left < other.right &&
  other.left < one.right &&
  one.trims.every((trim, end) => Math.abs(trim - (other.trims[end] ?? 0)) < 0.01);

/** A bar at its height. */
function drawBar(hung: HungPosition, area: DrawingArea, trussStyle: RigDrawingSettings['trussStyle']): string {
  const { left, right, y, endY } = lineOf(hung, area);
  const segments = Math.max(2, Math.ceil(hung.right - hung.left - 1e-6));
  const length = Math.hypot(right - left, endY - y);
  const [offX, offY] = [(halfBar * (y - endY)) / length, (halfBar * (right - left)) / length];
  const chord = (way: number) => linePath(left + way * offX, y + way * offY, right + way * offX, endY + way * offY);
  const lines =
    trussStyle === 'pipe'
      ? [chord(0)]
      : [
          chord(-1),
          chord(1),
          ...Array.from({ length: segments + 1 }, (_, segment) => {
            const [x, middle] = [left + ((right - left) * segment) / segments, y + ((endY - y) * segment) / segments];
            return linePath(x - offX, middle - offY, x + offX, middle + offY);
          }),
        ];
  return `<g class="elevation-position" fill="none" stroke="${steelColour}" stroke-width=".45"><path d="${lines.join('')}"/></g>`;
}

/** The height that a rigger has to set, beside what hangs there. Each has a line of its own as long as there is room. */
function drawTrimDimension(
  { trim, left, right, ground }: Level & { ground: number },
  told: string,
  name: string | undefined,
  { box, toX, toY }: DrawingArea,
  heights: FreePlaces,
  clear: FreePlaces,
): string {
  const y = toY(trim);
  const steps = [5, 8, 11];
  const leftOf = (far: number) => (left === undefined ? [] : [Math.max(box.x + 3, toX(left) - far)]);
  const rightOf = (far: number) => (right === undefined ? [] : [Math.min(box.x + box.width - 3, toX(right) + far)]);
  const columns = [
    ...steps.flatMap(leftOf),
    ...steps.flatMap(rightOf),
    // Beyond what stands next to the truss.
    ...Array.from({ length: 12 }, (_, step) => 14 + 3 * step).flatMap((far) => [...leftOf(far), ...rightOf(far)]),
    // Under the truss, where its ends have no room left.
    ...Array.from({ length: 30 }, (_, step) => -3 - 3 * step).flatMap((far) => [...leftOf(far), ...rightOf(far)]),
  ];
  const strip = (at: number) => ({ x: at - 0.5, y, width: 2.9, height: ground - y });
  // Two trusses can hang so close above each other that the arrow alone doesn't tell whose height it is.
  const height = `TRIM ${told}`;
  const rest = Math.max(10, ground - y - 8 - estimateTextWidth(height, 2.4));
  const words = name ? `${height} · ${cutInMiddle(name, rest, 2.4)}` : height;
  // In the middle of its line, or lower where a lamp is. Beside a short line it keeps off the ground, and off its lamps.
  const length = estimateTextWidth(words, 2.4);
  const lowest = ground - 1 - length / 2;
  const highest = Math.min((ground + y) / 2, lowest);
  const middles = [...[0, 0.25, 0.5, 0.75, 1].map((part) => highest + part * (lowest - highest)), highest - 4];
  const textAt = (x: number, middle: number) => ({ x: x + 0.4, y: middle - length / 2, width: 2, height: length });
  const free = columns.filter((at) => heights.isFree(strip(at)));
  const texts = free.flatMap((at) => middles.map((middle) => [at, middle] as const));
  const [x, textY] = texts.find((text) => clear.isFree(textAt(...text))) ?? [free[0] ?? columns[0] ?? 0, highest];
  heights.take(strip(x));
  clear.take(textAt(x, textY));
  const arrow = (tip: number, way: number) =>
    `M${mm(x - 1.5)} ${mm(tip + way * 2)}L${mm(x)} ${mm(tip)}L${mm(x + 1.5)} ${mm(tip + way * 2)}`;
  const textX = x + 2.2;
  const turned = ` transform="rotate(-90 ${mm(textX)} ${mm(textY)})"`;
  return [
    `<g class="trim-dimension">${drawLine(x, ground, x, y, ' class="dimension-line"')}`,
    `<path class="dimension-line" d="${arrow(ground, -1)}${arrow(y, 1)}"/>`,
    `${drawText(textX, textY, 'dimension-text', words, turned)}</g>`,
  ].join('');
}
