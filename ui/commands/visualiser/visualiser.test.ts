import { expect, test } from 'vitest';
import { turnedMatrix } from '../../../domain/core/matrix';
import { replaceFixtures } from '../../../domain/patch/exchange-fixtures';
import { selectedFixturesInOrder } from '../../../domain/programmer/selection';
import type { Fixture } from '../../../domain/records/patch';
import type { Show } from '../../../domain/records/show';
import type { VisualiserLayout } from '../../../domain/records/visualiser';
import type { MavrinDevice } from '../../../domain/remote/devices';
import { fixtureTransform } from '../../../domain/stage/fixture-transform';
import { layoutFixtures, layoutPlacements } from '../../../domain/stage/layouts';
import { createPatchLocation } from '../../../domain/stage/locations';
import { shownLayout } from '../../../domain/stage/shown-layout';
import { undoShow } from '../../app/history';
import { createTestApp, editShow, type TestApp } from '../../app/testing';
import { removeFixtures } from '../modes/delete/fixtures';
import { updateFixtures } from '../patch/fixtures';
import { toggleHighlight } from '../programmer/highlight';
import { handleMavrinCommand } from '../remote/commands';
import { distributeLocationFixtures, updateFixtureTransforms } from './fixtures';
import { addVisualiserLayout, saveVisualiserLayout, showLayout } from './layouts';
import { moveOnStage, shiftFixtures } from './move';
import {
  leavesFixtures,
  selectFixturesInVisualiser,
  selectOnStage,
  selectSceneObject,
  selectSceneObjects,
} from './selection';

const showOf = (app: TestApp) => app.show.getState().show;
const said = (app: TestApp) => app.status.store.getState().text;
const layoutOf = (app: TestApp) => shownLayout(showOf(app)) as VisualiserLayout;
const placeOf = (app: TestApp, id: string) => layoutPlacements(showOf(app), layoutOf(app))[id];

/** Three lamps on the truss of a new show, which is 10 m long and hangs in the middle at 4 m. */
function rig(): TestApp {
  const app = createTestApp();
  editShow(app, (show) => {
    const [lamp] = show.fixtures;
    if (!lamp) return;
    show.fixtures = ['a', 'b', 'c'].map((id, place) => ({
      ...lamp,
      id,
      fixtureNumber: place + 1,
      address: place * 20 + 1,
    }));
    show.visualiserLayouts = show.visualiserLayouts.map((layout) => ({ ...layout, fixtures: {} }));
  });
  app.clock.advance(1000);
  return app;
}

test('lamps that nobody has placed hang on their truss, and each drag is one undo step', () => {
  const app = rig();
  expect(['a', 'b', 'c'].map((id) => placeOf(app, id)?.x)).toEqual([25, 50, 75]);
  shiftFixtures(app, { ids: new Set(['a', 'b']), way: { x: 1, y: 1.5 }, turn: 0 });
  shiftFixtures(app, { ids: new Set(['a']), way: { x: 0, y: 0 }, turn: 45 });
  expect(placeOf(app, 'a')).toMatchObject({ x: 30, rotation: 45, position3D: { x: -4, y: 4, z: 1.5 } });
  expect(placeOf(app, 'c')?.x).toBe(75);
  expect(showOf(app).visualiserLayout).toBe(layoutOf(app).fixtures);
  undoShow(app);
  expect(placeOf(app, 'a')).toMatchObject({ x: 30, rotation: 0 });
  undoShow(app);
  expect(placeOf(app, 'a')).toMatchObject({ x: 25 });

  app.window.setState({ locked: true });
  shiftFixtures(app, { ids: new Set(['a']), way: { x: 1, y: 0 }, turn: 0 });
  expect(placeOf(app, 'a')?.x).toBe(25);
});

test('lamps stay where they hang when others leave their truss, and the next ones fill the gaps', () => {
  const app = rig();
  editShow(app, (show) => void show.patchLocations.push({ ...createPatchLocation(2), id: 'other' }));
  app.clock.advance(1000);
  const across = () => showOf(app).fixtures.map(({ id }) => `${id} ${Math.round(placeOf(app, id)?.x ?? 0)}`);
  const [first] = showOf(app).fixtures;
  const patch = (id: string, fixtureNumber: number) =>
    editShow(app, ({ fixtures }) => void fixtures.push({ ...first, id, fixtureNumber } as Fixture));

  updateFixtures(app, ['a'], { locationId: 'other' });
  expect(across()).toEqual(['a 50', 'b 50', 'c 75']);
  app.clock.advance(1000);
  updateFixtureTransforms(app, [{ id: 'b', locationId: 'other' }]);
  expect(across()).toEqual(['a 30', 'b 70', 'c 75']);
  undoShow(app);
  undoShow(app);
  expect(across()).toEqual(['a 25', 'b 50', 'c 75']);

  editShow(app, (show) => removeFixtures(show, new Set(['b'])));
  expect(across()).toEqual(['a 25', 'c 75']);
  editShow(app, (show) => {
    const leaving = showOf(app).fixtures.filter(({ id }) => id === 'c');
    replaceFixtures(
      show,
      leaving,
      leaving.map((lamp) => ({ ...lamp, id: 'new' })),
    );
  });
  expect(across()).toEqual(['a 25', 'new 75']);
  patch('d', 4);
  expect(across()).toEqual(['a 25', 'new 75', 'd 50']);
  patch('e', 5);
  expect(across()).toEqual(['a 25', 'new 42', 'd 58', 'e 75']);
});

test('a lamp hangs on the chord where somebody puts it, and goes to the one that somebody chooses', () => {
  const app = rig();
  const { defaultPatchLocationId: first, sceneObjects } = showOf(app);
  moveOnStage(app, { objects: [{ id: sceneObjects[0]?.id ?? '', matrix: turnedMatrix({ x: 0, y: 4, z: 0 }, -90) }] });
  editShow(app, (show) => void show.patchLocations.push({ ...createPatchLocation(2), id: 'bare', visualiserY: 20 }));
  distributeLocationFixtures(app, first, 'fixture-number');
  const chordOf = (id: string) => showOf(app).fixtures.find((fixture) => fixture.id === id)?.trussChord;
  const acrossOf = (id: string) => placeOf(app, id)?.position3D?.x;
  expect([chordOf('b'), acrossOf('b')]).toEqual(['middle', expect.closeTo(0)]);
  app.clock.advance(1000);
  // The truss runs down the stage, and its front looks to stage right.
  updateFixtures(app, ['b', 'c'], { trussChord: 'front' });
  expect([chordOf('b'), acrossOf('b'), acrossOf('c')]).toEqual(['front', expect.closeTo(-0.15), expect.closeTo(-0.15)]);
  undoShow(app);
  expect([chordOf('b'), acrossOf('b')]).toEqual(['middle', expect.closeTo(0)]);
  updateFixtureTransforms(app, [{ id: 'b', worldPosition: { x: 0.2 } }]);
  expect([chordOf('a'), chordOf('b')]).toEqual(['middle', 'rear']);
  updateFixtureTransforms(app, [{ id: 'b', trussChord: 'middle' }]);
  expect([chordOf('b'), acrossOf('b')]).toEqual(['middle', expect.closeTo(0)]);

  // It hangs on the other truss before the patch says so, or comes there later.
  updateFixtureTransforms(app, [{ id: 'b', worldPosition: { x: 0, z: -4.7 } }]);
  updateFixtures(app, ['c', 'b'], { locationId: 'bare' });
  expect([chordOf('c'), chordOf('b')]).toEqual(['middle', 'rear']);
  updateFixtureTransforms(app, [{ id: 'c', worldPosition: { x: 0, z: -4.3 } }]);
  expect(chordOf('c')).toBe('front');
});

test('a truss takes along what hangs on it, unless it is locked or the matrix is broken', () => {
  const app = rig();
  distributeLocationFixtures(app, showOf(app).defaultPatchLocationId, 'fixture-number');
  expect(said(app)).toBe('Distributed 3 lights');
  const [truss] = showOf(app).sceneObjects;
  const id = truss?.id ?? '';
  const turned = turnedMatrix({ x: 0, y: 5, z: -2 }, 90);
  moveOnStage(app, { objects: [{ id, matrix: turned.with(3, Number.NaN) }] });
  expect(showOf(app).sceneObjects[0]).toBe(truss);
  moveOnStage(app, { objects: [{ id, matrix: turned }] });
  const moved = placeOf(app, 'a');
  // It was the left one. Seen from above, the truss has turned to the left.
  expect(moved?.position3D?.x).toBeCloseTo(0, 6);
  expect(moved?.position3D?.z).toBeCloseTo(4 / 3, 6);
  expect(moved?.rotation).toBeCloseTo(-90, 6);
  expect(showOf(app).patchLocations[0]?.visualiserRotation).toBeCloseTo(-90, 6);
  undoShow(app);
  expect(placeOf(app, 'a')?.position3D).toMatchObject({ x: expect.closeTo(-10 / 3), y: 4, z: 0 });

  editShow(app, ({ sceneObjects: [object] }) => Object.assign(object as object, { locked: true }));
  moveOnStage(app, { objects: [{ id, matrix: turned }] });
  expect(showOf(app).sceneObjects[0]?.matrix).toEqual(truss?.matrix);
});

test('the scene panel sees and sets a lamp from its truss, turned as things turn in space', () => {
  const app = rig();
  const id = showOf(app).sceneObjects[0]?.id ?? '';
  moveOnStage(app, { objects: [{ id, matrix: turnedMatrix({ x: 2, y: 5, z: 0 }, 90) }] });
  const transform = () => {
    const [fixture] = showOf(app).fixtures;
    return fixture && fixtureTransform(showOf(app), layoutOf(app), fixture);
  };
  updateFixtureTransforms(app, [{ id: 'a', position: { x: 1, z: 0 }, orientation: { y: 30 } }]);
  expect(said(app)).toBe('Updated fixture 1 transform');
  expect(transform()).toMatchObject({ positionRelativeToLocation: true, orientation: { y: 30 } });
  expect(transform()?.position.x).toBeCloseTo(1, 6);
  expect(transform()?.worldPosition.x).toBeCloseTo(2, 6);
  expect(transform()?.worldPosition.z).toBeCloseTo(-1, 6);
  expect(placeOf(app, 'a')?.rotation).toBe(-30);

  app.clock.advance(1000);
  updateFixtureTransforms(app, [{ id: 'a', locationId: '' }]);
  expect(transform()).toMatchObject({ positionRelativeToLocation: false, locationId: undefined });
  undoShow(app);
  expect(said(app)).toBe('Undid Change fixture location');
  expect(showOf(app).fixtures[0]?.locationId).toBe(showOf(app).defaultPatchLocationId);
});

test('fixtures and scene objects are chosen side by side', () => {
  const app = rig();
  const selected = () => [
    selectedFixturesInOrder(showOf(app)).map(({ id }) => id),
    app.programmer.getState().selectedSceneObjectIds.length,
  ];
  selectFixturesInVisualiser(app, ['c', 'a']);
  expect([selected(), said(app)]).toEqual([[['c', 'a'], 0], 'Selected 2 fixture(s) in visualiser']);
  const id = showOf(app).sceneObjects[0]?.id ?? '';
  selectSceneObjects(app, [id, id, 'gone'], true);
  selectFixturesInVisualiser(app, ['b', 'c'], { add: true });
  expect(selected()).toEqual([['c', 'a', 'b'], 1]);
  selectSceneObject(app, id, true);
  expect(selected()).toEqual([['c', 'a', 'b'], 0]);
  // Somebody may have the lamps in hand while others look at a truss, and put it down again.
  selectSceneObject(app, id);
  expect(selected()).toEqual([['c', 'a', 'b'], 1]);
  const nothing = { fixtureIds: [], showObjectIds: [], additive: false };
  selectOnStage(app, nothing);
  expect(selected()).toEqual([['c', 'a', 'b'], 0]);
  selectOnStage(app, nothing);
  expect(selected()).toEqual([[], 0]);
  // Where the set is left alone nobody sees that a truss is selected.
  selectFixturesInVisualiser(app, ['a']);
  selectSceneObject(app, id);
  selectOnStage(app, { ...nothing, showObjectIds: undefined });
  expect(selected()).toEqual([[], 0]);

  // A press on a selected lamp takes it out; a frame around it alone selects it.
  const picked = { fixtureIds: ['b'], showObjectIds: [], additive: false };
  selectOnStage(app, picked);
  selectOnStage(app, { ...picked, framed: true });
  expect(selected()).toEqual([['b'], 0]);
  selectOnStage(app, picked);
  expect(selected()).toEqual([[], 0]);
});

test('a press beside all lamps leaves those alone with which somebody works', () => {
  const app = rig();
  app.services.setState({ mavrinDevices: [{ id: 'p', name: 'Anna' } as MavrinDevice] });
  const selected = () => selectedFixturesInOrder(showOf(app)).map(({ id }) => id);
  const nothing = { fixtureIds: [], showObjectIds: [], additive: false };
  handleMavrinCommand(app, { type: 'fixture.select', fixtureIds: ['a', 'b'] }, 'p');
  selectOnStage(app, nothing);
  expect([selected(), said(app)]).toEqual([['a', 'b'], 'Still selected: 1, 2, chosen by Anna. Press Clear to let go']);
  // A frame around trusses alone selects them, and they move by themselves.
  const id = showOf(app).sceneObjects[0]?.id ?? '';
  selectOnStage(app, { ...nothing, showObjectIds: [id, 'other'], framed: true });
  expect([selected(), leavesFixtures(app.programmer.getState())]).toEqual([['a', 'b'], true]);
  selectOnStage(app, { ...nothing, fixtureIds: ['c'], framed: true });
  expect(selected()).toEqual(['c']);

  toggleHighlight(app);
  selectOnStage(app, nothing);
  expect([selected(), said(app)]).toEqual([['c'], 'Still selected: 3, with Highlight on. Press Clear to let go']);
  toggleHighlight(app);
  selectOnStage(app, nothing);
  expect(selected()).toEqual([]);
});

test('a layout is copied for its panel, shows what was chosen, and leaves the others alone', () => {
  const app = rig();
  const first = layoutOf(app).id;
  const [panel] = app.layout.getState().windows;
  addVisualiserLayout(app, first, panel?.id ?? '');
  const second = app.layout.getState().windows[0]?.visualiserLayoutId ?? '';
  const shown = (show: Show, id: string) =>
    layoutFixtures(show, shownLayout(show, id) as VisualiserLayout).map((fixture) => fixture.id);
  expect(showOf(app).visualiserLayouts.map(({ name }) => name)).toEqual(['Layout 1', 'Layout 2']);
  editShow(app, ({ groups }) => groups.push({ id: 'g', number: 9, name: 'Sides', fixtureIds: ['a', 'c'] }));
  const choice = { locationIds: [], groupIds: ['g'], individualFixtureIds: [] };
  expect(saveVisualiserLayout(app, second, { ...choice, name: ' ' })).toBe('Give the layout a name');
  saveVisualiserLayout(app, second, { ...choice, name: 'House' });
  expect([shown(showOf(app), first), shown(showOf(app), second)]).toEqual([
    ['a', 'b', 'c'],
    ['a', 'c'],
  ]);

  shiftFixtures(app, { ids: new Set(['a']), way: { x: 1, y: 0 }, turn: 0 }, second);
  expect(placeOf(app, 'a')?.x).toBe(25);
  showLayout(app, second);
  expect([placeOf(app, 'a')?.x, showOf(app).visualiserLayout.a?.x]).toEqual([30, 30]);
});
