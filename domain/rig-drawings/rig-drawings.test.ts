import { describe, expect, it } from 'vitest';
import { testFixture, testShow } from '../patch/test-records';
import type { RigSheet } from '../records/rig-drawings';
import type { Show } from '../records/show';
import { createPatchLocation } from '../stage/locations';
import { normaliseSceneObjects } from '../stage/objects';
import { normaliseFixtureVisualiserSettings } from '../visualiser/visualiser-settings';
import { clearRigSheetRenders, createRigDrawings, normaliseRigDrawings } from './drawings';
import { fnv1a32Base36, markStaleRigSheets, rigSheetFingerprint } from './staleness';
import {
  defaultLayerId,
  drawingFixtures,
  drawingSceneObjects,
  sheetVisibilityOverride,
  wholeRigPlanId,
} from './visibility';

function sheet(positionId: string, parts: Partial<RigSheet> = {}): RigSheet {
  return { positionId, svg: '<svg/>', sourceFingerprint: 'old', stale: true, ...parts } as RigSheet;
}

/** Two trusses with a fixture each, and a wall; a drawn sheet for each truss and one for the whole rig. */
function drawnShow(): Show {
  const ids = ['front', 'rear'];
  const show = testShow({
    patchLocations: ids.map((id, index) => ({ ...createPatchLocation(index + 1), id, sceneObjectId: `${id}-truss` })),
    fixtures: ids.map((id) => testFixture(`${id}-lamp`, { locationId: id })),
    sceneObjects: normaliseSceneObjects([{ id: 'front-truss', kind: 'truss' }, { id: 'rear-truss' }, { id: 'wall' }]),
    visualiserLayout: { 'rear-lamp': { x: 1, y: 2, rotation: 0 } },
    rigDrawings: createRigDrawings(),
  });
  show.rigDrawings.sheets = [...ids, wholeRigPlanId].map((id) =>
    sheet(id, { sceneVisibilityOverride: sheetVisibilityOverride(show, id) }),
  );
  for (const entry of show.rigDrawings.sheets) entry.sourceFingerprint = rigSheetFingerprint(show, entry.positionId);
  return markStaleRigSheets(show);
}

describe('stale sheets', () => {
  const drawings = (show: Show, settings: object) => ({
    ...show.rigDrawings,
    settings: { ...show.rigDrawings.settings, ...settings },
  });
  it.each<[string, (show: Show) => Partial<Show>, boolean[]]>([
    ['the name of the show', () => ({ name: 'New' }), [false, false, false]],
    ['notes', (show) => ({ rigDrawings: drawings(show, { notes: 'x' }) }), [true, true, true]],
    ['a renamed type', (show) => ({ fixtures: show.fixtures.with(0, renamed(show)) }), [true, false, true]],
    ['a moved lamp', () => ({ visualiserLayout: { 'rear-lamp': { x: 9, y: 2, rotation: 0 } } }), [false, true, true]],
    ['a stage, from which trusses are measured', (show) => ({ sceneObjects: withStage(show) }), [true, true, true]],
    ['a hidden truss', (show) => ({ sceneObjects: show.sceneObjects.with(0, hidden(show)) }), [true, false, true]],
  ])('follow %s', (_, change, stale) => {
    const show = drawnShow();
    const changed = markStaleRigSheets({ ...show, ...change(show) });
    expect(changed.rigDrawings.sheets.map((entry) => entry.stale)).toEqual(stale);
    const undone = markStaleRigSheets({
      ...show,
      rigDrawings: { ...show.rigDrawings, sheets: changed.rigDrawings.sheets },
    });
    expect(undone.rigDrawings.sheets.some((entry) => entry.stale)).toBe(false);
  });

  it('leave those of other positions alone when an exchange puts the lamps of the show in order', () => {
    const lamps = [2, 1].map((number) => testFixture(`f${number}`, { fixtureNumber: number, locationId: 'front' }));
    const [listed, inOrder] = [lamps, lamps.toReversed()].map((fixtures) =>
      rigSheetFingerprint({ ...drawnShow(), fixtures }, 'front'),
    );
    expect(listed).toBe(inOrder);
  });

  const renamed = (show: Show) => ({ ...(show.fixtures[0] as Show['fixtures'][number]), model: 'New' });
  const withStage = (show: Show) => [...show.sceneObjects, ...normaliseSceneObjects([{ id: 'stage', kind: 'stage' }])];
  const hidden = (show: Show) => ({ ...(show.sceneObjects[0] as Show['sceneObjects'][number]), visible: false });

  it('are all those without a drawing', () => {
    const show = drawnShow();
    const cleared = { ...show, rigDrawings: clearRigSheetRenders(show.rigDrawings) };
    expect(markStaleRigSheets(cleared)).toBe(cleared);
    expect(cleared.rigDrawings.sheets[0]).toMatchObject({ positionId: 'front', svg: '', generatedAt: '', stale: true });
  });

  it.each([
    ['', 'ztntfp'],
    ['abc', '7aigaz'],
  ])('hash %o to %s', (text, hash) => expect(fnv1a32Base36(text)).toBe(hash));
});

it('shows scenery on whole-rig sheets and on positions drawn with it, not on new ones', () => {
  const show = drawnShow();
  show.rigDrawings.sheets = [sheet('rear', { sceneVisibilityOverride: { hiddenLayerIds: [], hiddenClassIds: [] } })];
  const shown = (positionId: string) => drawingSceneObjects(show, positionId).length;
  expect(['front', 'rear', wholeRigPlanId].map(shown)).toEqual([0, 3, 3]);
  show.rigDrawings.settings.sceneVisibility.hiddenLayerIds = [defaultLayerId];
  expect(['rear', wholeRigPlanId].map(shown)).toEqual([3, 0]);
  expect(drawingFixtures(show).map((fixture) => fixture.id)).toEqual(['front-lamp', 'rear-lamp']);
});

it('repairs stored drawings field by field', () => {
  expect(normaliseRigDrawings([])).toEqual(createRigDrawings());
  const { settings, sheets, customObjectTemplates } = normaliseRigDrawings({
    settings: {
      scale: 25,
      labelSizeMm: 'large',
      venue: null,
      visibleCategories: ['truss', 'ufo', 'truss'],
      sceneVisibility: { hiddenLayerIds: ['a', 3, 'a', 'b'] },
    },
    sheets: [{ svg: '' }, { name: 'no picture' }, { svg: '', name: {} }, null],
    customObjectTemplates: [null, { name: 'No kind' }, { kind: 'truss', name: 'Own' }],
  });
  expect(settings).toMatchObject({ paperSize: 'A3', scale: 25, visibleCategories: ['truss', 'truss'] });
  expect(settings).toMatchObject({ labelSizeMm: 2.5, venue: '' });
  expect(settings.sceneVisibility).toEqual({ hiddenLayerIds: ['a', 'b'], hiddenClassIds: [] });
  expect(sheets).toEqual([{ svg: '' }]);
  expect(customObjectTemplates).toEqual([{ kind: 'truss', name: 'Own' }]);
});

it.each([
  [{ intensityScale: 100 }, undefined],
  [[], undefined],
  [{ beamAngle: '500', focus: '' }, { beamAngle: 160 }],
  [{ gel: { colour: '#FaF', name: ' Pink ' } }, { gel: { colour: '#ffaaff', name: 'Pink' } }],
  [{ gel: { colour: '#fff' } }, undefined],
])('reads the visualiser settings %o', (stored, expected) => {
  expect(normaliseFixtureVisualiserSettings(stored)).toEqual(expected);
});
