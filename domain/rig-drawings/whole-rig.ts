import { groupBy } from '../core/maps';
import type { Fixture, PatchLocation } from '../patch/records';
import { sceneObjectWorldBounds } from '../scene/bounds';
import type { SceneObject } from '../scene/records';
import { byId } from '../show/show-index';
import { isTrussLayoutType } from '../visualiser/trusses';
import { fixtureDrawingPlacement, medianOrDefault, type PlacedFixture, positionGeometry } from './hanging-positions';
import type { RigDrawingSettings, RigSheet, RigShow } from './records';
import { fixedOrientation } from './sheet-frame';
import { buildSheet, type DrawingArea, layoutEntryOf, type SheetPlan } from './sheet-layout';
import { defineHangingMark, drawElevationSceneObject, drawPositionStructure, drawSceneObjectPlan } from './structures';
import { type Box, drawLine, drawText, extentOf, linePath, mm, steelColour, type ToSheet } from './svg';
import { fixtureInk, fixtureSymbolSize, placeFixtureSymbols } from './symbols';
import { drawingFixtures, drawingSceneObjects, wholeRigElevationId, wholeRigPlanId } from './visibility';

/** Where everything is, in metres of the stage. */
export function measureWholeRig(
  show: RigShow,
  objects: readonly SceneObject[],
  fixtures: readonly Fixture[] = drawingFixtures(show),
) {
  const order = new Map(show.fixtures.map((fixture, index) => [fixture, index]));
  const placed = fixtures.map(
    (fixture): PlacedFixture => ({
      fixture,
      world: fixtureDrawingPlacement(layoutEntryOf(show, fixture), order.get(fixture) ?? 0),
    }),
  );
  const byPosition = groupBy(placed, ({ fixture }) => fixture.locationId);
  const positions = show.patchLocations.map((position) => {
    const own = byPosition.get(position.id) ?? [];
    return { position, placed: own, geometry: positionGeometry(show, position, own) };
  });
  const boxes = objects.map(sceneObjectWorldBounds);
  const ends = positions.flatMap(({ geometry }) => [geometry.start, geometry.end]);
  const [minX, maxX] = extentOf([
    ...[-1, 1, ...placed.map(({ world }) => world.x), ...ends.map(({ x }) => x)],
    ...boxes.flatMap((box) => [box.minX, box.maxX]),
  ]);
  const [minZ, maxZ] = extentOf([
    ...[-1, 1, ...placed.map(({ world }) => world.z), ...ends.map(({ z }) => z)],
    ...boxes.flatMap((box) => [box.minZ, box.maxZ]),
  ]);
  return { placed, positions, boxes, minX, maxX, minZ, maxZ };
}

export function buildWholeRigPlanSheet(show: RigShow): RigSheet {
  const { settings } = show.rigDrawings;
  const objects = drawingSceneObjects(show, wholeRigPlanId);
  const { placed, positions, minX, maxX, minZ, maxZ } = measureWholeRig(show, objects);
  return buildSheet(show, {
    ...wholeRigSheet(show, placed),
    positionId: wholeRigPlanId,
    kind: 'whole-rig-plan',
    title: 'Whole Rig Plan',
    drawingType: 'GENERAL ARRANGEMENT - PLAN',
    sheetNumber: 1,
    extent: { left: minX, right: maxX, low: minZ, high: maxZ },
    clipId: 'whole-rig-plan-clip',
    draw: ({ toX, toY, mmPerMetre }) => ({
      drawing: [
        defineHangingMark(),
        ...objects.map((object) => drawSceneObjectPlan(object, toX, toY, mmPerMetre)),
        ...positions.map(({ position, placed: own, geometry }) =>
          drawPositionStructure(show, position, own, toX, toY, settings, geometry),
        ),
        drawSymbols(show, placed, 'plan', toX, toY, mmPerMetre),
      ].join('\n'),
      scaleBar: {},
    }),
  });
}

export function buildWholeRigElevationSheet(show: RigShow): RigSheet {
  const { trussStyle } = show.rigDrawings.settings;
  const objects = drawingSceneObjects(show, wholeRigElevationId);
  const { placed, positions, boxes, minX, maxX } = measureWholeRig(show, objects);
  // Each position is drawn as a bar below; its own truss beside that would read as a second one.
  const trusses = new Set(show.sceneObjects.flatMap(({ id, kind }) => (kind === 'truss' ? [id] : [])));
  const ownTrusses = new Set(show.patchLocations.map(({ sceneObjectId = '' }) => sceneObjectId));
  const scenery = objects.filter(({ id }) => !trusses.has(id) || !ownTrusses.has(id));
  const hung = positions.map(({ position, placed: own, geometry }) => ({
    position,
    trim: trimOf(position, own),
    centre: trusses.has(position.sceneObjectId ?? '') ? geometry.centreX : meanX(own),
  }));
  const [, top] = extentOf([
    ...[2, ...hung.map(({ trim }) => trim + 0.8), ...placed.map(({ world }) => world.elevation + 0.8)],
    ...boxes.map(({ maxY }) => maxY),
  ]);
  return buildSheet(show, {
    ...wholeRigSheet(show, placed),
    positionId: wholeRigElevationId,
    kind: 'whole-rig-elevation',
    title: 'Whole Rig Elevation',
    drawingType: 'GENERAL ARRANGEMENT - FRONT ELEVATION',
    sheetNumber: 2,
    extent: { left: minX, right: maxX, low: 0, high: top },
    clipId: 'whole-rig-elevation-clip',
    draw(area) {
      const { box, toX, toY, mmPerMetre } = area;
      const ground = toY(0);
      return {
        drawing: [
          ...scenery.map((object) => drawElevationSceneObject(object, toX, toY, mmPerMetre, trussStyle)),
          drawLine(box.x + 2, ground, box.x + box.width - 2, ground, ' class="ground-line"'),
          ...hung.map((position, index) => drawHungPosition(position, index, area, trussStyle)),
          drawSymbols(show, placed, 'elevation', toX, toY, mmPerMetre),
        ].join('\n'),
        scaleBar: {},
      };
    },
  });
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

function drawSymbols(
  show: RigShow,
  placed: readonly PlacedFixture[],
  view: 'plan' | 'elevation',
  toX: ToSheet,
  toY: ToSheet,
  mmPerMetre: number,
): string {
  const types = byId(show.personalities);
  const isPlan = view === 'plan';
  return placeFixtureSymbols(
    placed.map(({ fixture, world }) => {
      const personality = types.get(fixture.personalityId);
      return {
        personality,
        x: toX(world.x),
        y: toY(isPlan ? world.z : world.elevation),
        rotation: isPlan ? world.rotation : 0,
        colour: fixtureInk(fixture),
        size: fixtureSymbolSize(personality, mmPerMetre, view),
      };
    }),
  );
}

function trimOf({ layoutType }: PatchLocation, placed: readonly PlacedFixture[]): number {
  const usual = layoutType.includes('floor') ? 0.28 : layoutType === 'vertical-boom' ? 2.4 : 4;
  return medianOrDefault(
    placed.map(({ world }) => world.elevation),
    usual,
  );
}

const meanX = (placed: readonly PlacedFixture[]) =>
  placed.reduce((sum, { world }) => sum + world.x, 0) / (placed.length || 1);

/** A bar at its height, with the height written beside it where a rigger has to set it. */
function drawHungPosition(
  { position, trim, centre }: { position: PatchLocation; trim: number; centre: number },
  index: number,
  { box, toX, toY }: DrawingArea,
  trussStyle: RigDrawingSettings['trussStyle'],
): string {
  const { name, layoutType, lengthMeters } = position;
  const [left, right, y] = [toX(centre - lengthMeters / 2), toX(centre + lengthMeters / 2), toY(trim)];
  const segments = Math.max(2, Math.ceil(lengthMeters));
  const lines =
    trussStyle === 'pipe'
      ? [linePath(left, y, right, y)]
      : [
          linePath(left, y - 1.1, right, y - 1.1),
          linePath(left, y + 1.1, right, y + 1.1),
          ...Array.from({ length: segments + 1 }, (_, segment) => {
            const x = left + ((right - left) * segment) / segments;
            return linePath(x, y - 1.1, x, y + 1.1);
          }),
        ];
  const bar = `<g class="elevation-position" fill="none" stroke="${steelColour}" stroke-width=".45"><path d="${lines.join('')}"/></g>`;
  const label = drawText(left + 1, y - 3.2, 'elevation-label', name);
  if (!isTrussLayoutType(layoutType)) return bar + label;
  return bar + label + drawTrimDimension(box, left - 5 - 3 * (index % 3), toY(0), y, trim);
}

function drawTrimDimension(box: Box, wantedX: number, ground: number, y: number, trim: number): string {
  const x = Math.max(box.x + 3, wantedX);
  const arrow = (tip: number, way: number) =>
    `M${mm(x - 1.5)} ${mm(tip + way * 2)}L${mm(x)} ${mm(tip)}L${mm(x + 1.5)} ${mm(tip + way * 2)}`;
  const [textX, textY] = [x + 2.2, (ground + y) / 2];
  const turned = ` transform="rotate(-90 ${mm(textX)} ${mm(textY)})"`;
  return [
    `<g class="trim-dimension">${drawLine(x, ground, x, y, ' class="dimension-line"')}`,
    `<path class="dimension-line" d="${arrow(ground, -1)}${arrow(y, 1)}"/>`,
    `${drawText(textX, textY, 'dimension-text', `TRIM ${trim.toFixed(2)} m AFF`, turned)}</g>`,
  ].join('');
}
