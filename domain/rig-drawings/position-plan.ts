import type { PatchLocation } from '../records/patch';
import type { RigSheet, RigShow } from '../records/rig-drawings';
import { byId } from '../show/show-index';
import { sceneObjectWorldBounds } from '../stage/bounds';
import { isThere, steelOfLocation } from '../stage/steel';
import { isFloorLayoutType } from '../stage/trusses';
import { freePlaces, nameWriter } from './free-places';
import { withEnds } from './hanging-positions';
import { hangLamps } from './hung-lamps';
import { fixtureLabelLines } from './labels';
import { drawLampLabels, labelAreaIn } from './lamp-labels';
import { drawLampNumbers } from './lamp-numbers';
import { describePosition } from './places-on-stage';
import { buildPositionElevationSheet } from './position-elevation';
import { createLampNotes, describeHanging, noteOnOwnHeights } from './rigging-notes';
import { resolveOrientation } from './sheet-frame';
import { buildSheet, clipIdOf, type DrawingArea } from './sheet-layout';
import { drawStageSides, planViewpoint, withinStageSides } from './stage-sides';
import {
  centreMarkOutline,
  defineHangingMark,
  drawPositionStructure,
  drawSceneObjectPlan,
  footOutline,
  namedOnce,
} from './structures';
import { extentOf } from './svg';
import { fixtureInk, fixtureSymbolRotation, fixtureSymbolSize, placeFixtureSymbol, symbolOutline } from './symbols';
import { drawingSceneObjects, isOnPaper } from './visibility';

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
  const { id, name } = position;
  const hung = hangLamps(show, position);
  const { placed, geometry, chords } = hung;
  const { length, lamps: aligned } = hung.laid;
  const { centreX, centreZ, radius } = geometry;
  const isBoom = position.layoutType === 'vertical-boom';
  const axis = radius ? geometry : withEnds(centreX, centreZ, 0, isBoom ? 0 : length);
  // Trusses and booms are drawn for themselves. What stands or hangs in several places is there even when its layer is not.
  const steel = isFloorLayoutType(position.layoutType) ? steelOfLocation(show, position) : [];
  const shown = new Set([...drawingSceneObjects(show, id), ...steel.filter((object) => isOnPaper(show, object))]);
  const objects = namedOnce([...shown].filter((object) => object.id !== position.sceneObjectId));
  const boxes = objects.map(sceneObjectWorldBounds);

  const [left, right] = extentOf([
    ...[centreX - 1, centreX + 1, axis.start.x, axis.end.x],
    ...aligned.map(({ world }) => world.x),
    ...boxes.flatMap(({ minX, maxX }) => [minX, maxX]),
  ]);
  const depths = [
    centreZ + (radius ?? 0),
    ...aligned.map(({ world }) => world.z),
    ...boxes.flatMap(({ minZ, maxZ }) => [minZ, maxZ]),
  ];
  const half = depths.reduce((most, z) => Math.max(most, Math.abs(z - centreZ)), 1);

  const hasStructure = isThere(show, position, placed.length > 0);
  const notesOn = createLampNotes(show, position, hung);

  const draw = ({ box, toX, toY, mmPerMetre }: DrawingArea) => {
    const types = byId(show.personalities);
    const sources = byId(show.powerSources);
    const lamps = [...aligned]
      .sort((a, b) => a.world.x - b.world.x || a.world.z - b.world.z)
      .map((placed) => {
        const { fixture, world } = placed;
        const type = types.get(fixture.personalityId);
        const size = fixtureSymbolSize(type, mmPerMetre, 'plan');
        const [x, y] = [toX(world.x), toY(world.z)];
        const rotation = fixtureSymbolRotation(type, placed, size);
        const outline = symbolOutline({ x, y, ...size }, rotation);
        return { fixture, type, x, y, size, rotation, outline };
      });
    const outlines = lamps.map(({ outline }) => outline);
    const middle = [toX(centreX), toY(centreZ)] as const;
    const mark = isBoom ? footOutline(...middle) : centreMarkOutline(...middle, mmPerMetre);
    const labels = drawLampLabels(
      lamps.map(({ fixture, x, y, size, outline }) => {
        const source = sources.get(fixture.powerSourceId ?? '');
        const notes = notesOn(fixture).map((text) => ({ role: 'height' as const, text }));
        // Inside a ring there is room.
        const isAbove = radius ? y > middle[1] : chords.get(fixture.id) === 'front';
        return {
          lines: [...fixtureLabelLines(fixture, settings, source?.name, source?.connector), ...notes],
          side: isBoom ? 'beside' : isAbove ? 'above' : 'below',
          lamp: { x, y, ...(isBoom ? { width: outline.width, height: outline.height } : size) },
        };
      }),
      settings.labelSizeMm,
      labelAreaIn(box),
      outlines,
      // Labels stand all around a boom.
      isBoom ? [...outlines, mark] : [],
    );
    const symbols = lamps.map(({ fixture, type, x, y, size, rotation }) =>
      placeFixtureSymbol(type, x, y, rotation, fixtureInk(fixture), size),
    );
    // The labels of many lamps hide each other's lines, but not the numbers at the lamps.
    const places = freePlaces(withinStageSides(box), [...outlines, ...labels.map((label) => label.box), mark]);
    // Around a boom they would stand at the wrong lamps, and the labels have them.
    const numbers = isBoom ? '' : drawLampNumbers(lamps, 'beside', settings, places);
    const writeName = nameWriter('object-label', places);
    // Alone the mark reads as a direction.
    const beside = [mark.x + mark.width + 0.6, mark.x - 7.6].map((x) => [x, mark.y + 1.9] as const);
    const centre =
      !hasStructure || isBoom || isFloorLayoutType(position.layoutType)
        ? ''
        : writeName('Centre', ...beside, [middle[0] - 3.5, mark.y - 0.6]);
    const group = (className: string, parts: readonly string[]) => `<g class="${className}">${parts.join('')}</g>`;
    return {
      drawing: [
        drawStageSides(box, geometry.rotation),
        defineHangingMark(mmPerMetre),
        ...objects.map((object) => drawSceneObjectPlan(object, toX, toY, mmPerMetre, writeName)),
        hasStructure ? drawPositionStructure(show, position, aligned, toX, toY, settings, axis) : '',
        group('fixture-symbols', symbols),
        group(
          'fixture-legend-leaders',
          labels.map(({ leader }) => leader),
        ),
        numbers,
        centre,
        group(
          'fixture-legends',
          labels.map(({ label }) => label),
        ),
      ].join('\n'),
      scaleBar: { length, from: centreX - length / 2 },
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
    hanging: describeHanging(show, position, hung),
    notes: [
      ...describePosition(show, position, hung),
      hung.fronts.sentence ?? '',
      ...noteOnOwnHeights(show, position, hung),
    ].filter(Boolean),
    extent: { left, right, low: centreZ - half, high: centreZ + half },
    leastWidth: length,
    wantedScale: settings.scaleMode === 'manual' ? settings.scale : undefined,
    clipId: clipIdOf('drawing-clip', id),
    draw,
  });
}
