import { shortModelName } from '../patch/fixture-types';
import type { PatchLocation } from '../records/patch';
import type { RigSheet, RigShow } from '../records/rig-drawings';
import { byId } from '../show/show-index';
import { sceneObjectWorldBounds } from '../stage/bounds';
import { standsUpright } from '../stage/placement';
import { isThere, isTrussLayoutType } from '../stage/trusses';
import { type HangingPlace, heightText } from './fixture-lists';
import { freePlaces, nameWriter } from './free-places';
import { alignFixturesToPosition, baseRotation, fixtureChord, positionGeometry, withEnds } from './hanging-positions';
import { type DrawnLabel, drawFixtureLabel, fixtureLabelLines } from './labels';
import { drawLampNumbers } from './lamp-numbers';
import { placeFixtures } from './placed-fixtures';
import { buildPositionElevationSheet } from './position-elevation';
import {
  isCalledByOtherType,
  measuredFrom,
  placeOnStage,
  placesAlongTruss,
  turnedFromMost,
  wayFromMiddle,
} from './rigging-notes';
import { resolveOrientation } from './sheet-frame';
import { buildSheet, clipIdOf, type DrawingArea } from './sheet-layout';
import { drawStageSides, planViewpoint, withinStageSides } from './stage-sides';
import { centreMarkOutline, defineHangingMark, drawPositionStructure, drawSceneObjectPlan } from './structures';
import { type Box, extentOf } from './svg';
import { fixtureInk, fixtureSymbolSize, placeFixtureSymbol, symbolOutline } from './symbols';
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
  const placed = placeFixtures(show, drawingFixtures(show, id));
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

  const isBoom = position.layoutType === 'vertical-boom';
  const isTruss = isTrussLayoutType(position.layoutType);
  const chords = new Map(
    // In front of a turned truss is not where the audience sits.
    isTruss ? aligned.map(({ fixture, world }) => [fixture.id, fixtureChord(fixture, world, position, aligned)]) : [],
  );

  // From below, the lamps of a boom hide each other.
  const heights = new Map(isBoom ? placed.map(({ fixture, world }) => [fixture.id, world.elevation]) : []);

  const hanging = new Map<string, HangingPlace>();
  const origins = measuredFrom(show, position);
  const ways = aligned.map(
    ({ world }, index) => length / 2 + wayFromMiddle(origins[0], world.x - centreX, placed[index]),
  );
  const places = position.layoutType === 'straight-truss' ? placesAlongTruss(length, ways, placed) : [];
  for (const [index, { fixture }] of aligned.entries()) {
    hanging.set(fixture.id, { chord: chords.get(fixture.id), measured: places.slice(index, index + 1) });
  }
  for (const { fixture, world } of isTruss ? [] : placed) {
    const foot = isBoom ? { x: centreX, z: centreZ } : world;
    const height = isBoom ? [heightText(world.elevation)] : [];
    hanging.set(fixture.id, { measured: [...height, ...placeOnStage(origins, foot)] });
  }

  // And one on top of a truss looks like one under it.
  const upright = new Set(
    isTruss ? placed.filter(({ entry }) => entry && standsUpright(entry)).map(({ fixture }) => fixture.id) : [],
  );

  const turned = position.layoutType === 'circle-truss' ? new Set<string>() : turnedFromMost(aligned);
  const typeNames = new Set(show.personalities.flatMap(({ model }) => [model, shortModelName(model)]));

  const draw = ({ box, toX, toY, mmPerMetre }: DrawingArea) => {
    const types = byId(show.personalities);
    const sources = byId(show.powerSources);
    const labelArea: Box = { x: box.x + 5, y: box.y + 5, width: box.width - 10, height: box.height - 19 };
    const lamps = [...aligned]
      .sort((a, b) => a.world.x - b.world.x || a.world.z - b.world.z)
      .map(({ fixture, world }) => {
        const type = types.get(fixture.personalityId);
        const size = fixtureSymbolSize(type, mmPerMetre, 'plan');
        const [x, y] = [toX(world.x), toY(world.z)];
        const outline = symbolOutline({ x, y, ...size }, world.rotation);
        return { fixture, type, x, y, size, rotation: world.rotation, outline };
      });
    const outlines = lamps.map(({ outline }) => outline);
    const drawLabels = (labelSizeMm: number, isLast: boolean) => {
      const boxes: Box[] = [];
      const labels: DrawnLabel[] = [];
      for (const { fixture, x, y, size, outline } of lamps) {
        const source = sources.get(fixture.powerSourceId ?? '');
        const lines = fixtureLabelLines(fixture, settings, source?.name, source?.connector);
        const height = heights.get(fixture.id);
        if (height !== undefined) lines.push({ role: 'height', text: heightText(height) });
        if (upright.has(fixture.id)) lines.push({ role: 'height', text: 'Stands upright' });
        if (turned.has(fixture.id)) lines.push({ role: 'height', text: 'Other way round' });
        if (isCalledByOtherType(fixture, typeNames)) lines.push({ role: 'height', text: `Type: ${fixture.model}` });
        const label = drawFixtureLabel(
          lines,
          isBoom ? 'beside' : chords.get(fixture.id) === 'front' ? 'above' : 'below',
          { x, y, ...(isBoom ? { width: outline.width, height: outline.height } : size) },
          labelSizeMm,
          labelArea,
          boxes,
          outlines,
        );
        if (label.isCovering && !isLast) return undefined;
        labels.push(label);
      }
      return labels;
    };
    const labels = firstThatFits(settings.labelSizeMm, drawLabels);
    const symbols = lamps.map(({ fixture, type, x, y, size, rotation }) =>
      placeFixtureSymbol(type, x, y, rotation, fixtureInk(fixture), size),
    );
    // The labels of many lamps hide each other's lines, but not the numbers at the lamps.
    const places = freePlaces(withinStageSides(box), [
      ...outlines,
      ...labels.map((label) => label.box),
      centreMarkOutline(toX(centreX), toY(centreZ), mmPerMetre),
    ]);
    const numbers = drawLampNumbers(lamps, 'beside', settings, places);
    const writeName = nameWriter('object-label', places);
    const group = (className: string, parts: readonly string[]) => `<g class="${className}">${parts.join('')}</g>`;
    const barEnd = box.x + box.width - length * mmPerMetre - 8;
    return {
      drawing: [
        drawStageSides(box, geometry.rotation - baseRotation(position)),
        defineHangingMark(mmPerMetre),
        ...objects.map((object) => drawSceneObjectPlan(object, toX, toY, mmPerMetre, writeName)),
        isThere(show, position, placed.length > 0)
          ? drawPositionStructure(show, position, aligned, toX, toY, settings, axis)
          : '',
        group('fixture-symbols', symbols),
        group(
          'fixture-legend-leaders',
          labels.map(({ leader }) => leader),
        ),
        numbers,
        group(
          'fixture-legends',
          labels.map(({ label }) => label),
        ),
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
    viewpoint: planViewpoint,
    sheetNumber: show.patchLocations.indexOf(position) + 3,
    orientation: resolveOrientation(settings, right - left, 2 * half),
    fixtures: placed.map(({ fixture }) => fixture),
    hanging,
    extent: { left, right, low: centreZ - half, high: centreZ + half },
    leastWidth: length,
    wantedScale: settings.scaleMode === 'manual' ? settings.scale : undefined,
    clipId: clipIdOf('drawing-clip', id),
    draw,
  });
}

const leastLabelSize = 1.5;

/** Labels get smaller until none covers another, as long as they can be read. */
function firstThatFits(
  wantedSize: number,
  draw: (labelSizeMm: number, isLast: boolean) => DrawnLabel[] | undefined,
): DrawnLabel[] {
  const smaller = [0.85, 0.7, 0.6].map((part) => part * wantedSize).filter((size) => size >= leastLabelSize);
  const sizes = [wantedSize, ...smaller];
  for (const [index, size] of sizes.entries()) {
    const labels = draw(size, index === sizes.length - 1);
    if (labels) return labels;
  }
  return [];
}
