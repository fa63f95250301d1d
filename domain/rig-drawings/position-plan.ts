import type { PatchLocation } from '../patch/records';
import { sceneObjectWorldBounds } from '../scene/bounds';
import { byId } from '../show/show-index';
import { isTrussLayoutType } from '../visualiser/trusses';
import {
  alignFixturesToPosition,
  baseRotation,
  fixtureChord,
  fixtureDrawingPlacement,
  positionGeometry,
  withEnds,
} from './hanging-positions';
import { drawFixtureLabel, fixtureLabelLines } from './labels';
import { buildPositionElevationSheet } from './position-elevation';
import type { RigSheet, RigShow } from './records';
import { resolveOrientation } from './sheet-frame';
import { buildSheet, clipIdOf, type DrawingArea, layoutEntryOf } from './sheet-layout';
import { defineHangingMark, drawPositionStructure, drawSceneObjectPlan } from './structures';
import { type Box, extentOf } from './svg';
import { fixtureInk, fixtureSymbolSize, placeFixtureSymbol } from './symbols';
import { drawingFixtures, drawingSceneObjects } from './visibility';

/** One position from above with a label for each lamp, or from the front. */
export function buildPositionSheet(
  show: RigShow,
  position: PatchLocation,
  projection: RigSheet['projection'] = 'top',
): RigSheet {
  return projection === 'vertical' ? buildPositionElevationSheet(show, position) : buildPositionPlan(show, position);
}

function buildPositionPlan(show: RigShow, position: PatchLocation): RigSheet {
  const { settings } = show.rigDrawings;
  const { id, name, lengthMeters: length } = position;
  const placed = drawingFixtures(show, id).map((fixture, index) => ({
    fixture,
    world: fixtureDrawingPlacement(layoutEntryOf(show, fixture), index),
  }));
  const geometry = positionGeometry(show, position, placed);
  const aligned = alignFixturesToPosition(position, geometry, placed);
  const { centreX, centreZ } = geometry;
  const axis = withEnds(centreX, centreZ, baseRotation(position), length);
  const objects = drawingSceneObjects(show, id).filter((object) => object.id !== position.sceneObjectId);
  const boxes = objects.map(sceneObjectWorldBounds);

  const [left, right] = extentOf([
    ...[centreX - 1, centreX + 1, axis.start.x, axis.end.x],
    ...aligned.map(({ world }) => world.x),
    ...boxes.flatMap(({ minX, maxX }) => [minX, maxX]),
  ]);
  const depths = [
    ...[axis.start.z, axis.end.z],
    ...aligned.map(({ world }) => world.z),
    ...boxes.flatMap(({ minZ, maxZ }) => [minZ, maxZ]),
  ];
  const half = depths.reduce((most, z) => Math.max(most, Math.abs(z - centreZ)), 1);

  const isTruss = isTrussLayoutType(position.layoutType);
  const chords = new Map(
    isTruss ? placed.map(({ fixture, world }) => [fixture.id, fixtureChord(fixture, world, position, placed)]) : [],
  );

  const draw = ({ box, toX, toY, mmPerMetre }: DrawingArea) => {
    const types = byId(show.personalities);
    const sources = byId(show.powerSources);
    const labelArea: Box = { x: box.x + 5, y: box.y + 5, width: box.width - 10, height: box.height - 19 };
    const labelled: Box[] = [];
    const parts = [...aligned]
      .sort((a, b) => a.world.x - b.world.x || a.world.z - b.world.z)
      .map(({ fixture, world }) => {
        const type = types.get(fixture.personalityId);
        const size = fixtureSymbolSize(type, mmPerMetre, 'plan');
        const [x, y] = [toX(world.x), toY(world.z)];
        const source = sources.get(fixture.powerSourceId ?? '');
        const label = drawFixtureLabel(
          fixtureLabelLines(fixture, settings, source?.name, source?.connector),
          chords.get(fixture.id) === 'front' ? 'above' : 'below',
          { x, y, ...size },
          settings.labelSizeMm,
          labelArea,
          labelled,
        );
        return { ...label, symbol: placeFixtureSymbol(type, x, y, world.rotation, fixtureInk(fixture), size) };
      });
    const group = (className: string, part: 'symbol' | 'leader' | 'label') =>
      `<g class="${className}">${parts.map((one) => one[part]).join('')}</g>`;
    const barEnd = box.x + box.width - length * mmPerMetre - 8;
    return {
      drawing: [
        defineHangingMark(),
        ...objects.map((object) => drawSceneObjectPlan(object, toX, toY, mmPerMetre)),
        drawPositionStructure(show, position, aligned, toX, toY, settings, axis),
        group('fixture-symbols', 'symbol'),
        group('fixture-legend-leaders', 'leader'),
        group('fixture-legends', 'label'),
      ].join('\n'),
      scaleBar: { length, x: Math.min(barEnd, Math.max(box.x + 8, toX(centreX) - (length * mmPerMetre) / 2)) },
    };
  };

  return buildSheet(show, {
    positionId: id,
    kind: 'position',
    projection: 'top',
    title: name,
    drawingType: 'POSITION PLAN',
    sheetNumber: show.patchLocations.indexOf(position) + 3,
    orientation: resolveOrientation(settings, right - left, 2 * half),
    fixtures: placed.map(({ fixture }) => fixture),
    chords,
    extent: { left, right, low: centreZ - half, high: centreZ + half },
    leastWidth: length,
    wantedScale: settings.scaleMode === 'manual' ? settings.scale : undefined,
    clipId: clipIdOf('drawing-clip', id),
    draw,
  });
}
