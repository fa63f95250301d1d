/*
 * Runs the scene commands against a small show on a test desk and checks where trusses, hoists and
 * lamps end up, what the desk says and what Undo brings back. A test builds its desk, selects
 * objects or lamps, calls a command and then reads the show afresh, since the commands act on the
 * current selection of the desk they are given. The selection and the editor state live on that
 * desk, so the order of the selecting calls matters. Expected places are written as plain metres,
 * rounded first.
 */
import { describe, expect, it } from 'vitest';
import { testFixture } from '../../../domain/patch/test-records';
import type { PatchLocation } from '../../../domain/records/patch';
import { generateRigSheets } from '../../../domain/rig-drawings/sheet-set';
import { setSceneObjectAxis, setSceneObjectRotationAxis } from '../../../domain/stage/edit-objects';
import { sceneObjectTemplates } from '../../../domain/stage/object-library';
import { normaliseSceneObjects } from '../../../domain/stage/objects';
import { redoShow, undoShow } from '../../app/history';
import { setSceneObjectsVisible } from '../../app/show-changes';
import { editShow } from '../../app/testing';
import { createDesk, saidBy, select, showOf } from '../programmer/test-desk';
import { selectFixturesInVisualiser, selectSceneObjects } from '../visualiser/selection';
import { alignSceneItems, distributeSceneItems } from './align';
import { saveClassification } from './classes';
import {
  deleteSelectedSceneObjects,
  duplicateSelectedSceneObjects,
  editSelectedSceneObjects,
  snapSelectedSceneObjects,
  toggleSelectedLocks,
  turnSelectedSceneObjects,
} from './edit';
import { sceneEditor } from './editor';
import { addLibraryObject, importSceneModel } from './library';

/**
 * A 4 by 4 matrix, column by column, without any turn: indexes 12, 13 and 14 hold x, y and z. That
 * is why the tests read places with slice(12, 15).
 */
const place = (x: number, y = 4, z = 0) => [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, x, y, z, 1];
const at = (x: number, y = 4, z = 0) => ({ x: 0, y: 0, rotation: 0, position3D: { x, y, z } });

/** Trusses at 0 and 4 m; lamp "a" hangs on the second, lamp "b" stands at 10 m. */
function stage() {
  return createDesk((show) => {
    // The position is tied to t2 by sceneObjectId and lamp "a" to the position by locationId, so
    // "a" reaches its truss in two steps. Lamp "b" is given no position here.
    const location = { id: 'two', name: 'Two', layoutType: 'straight-truss', lengthMeters: 2, order: 1 } as const;
    show.patchLocations = [{ ...location, sceneObjectId: 't2' } satisfies PatchLocation];
    show.sceneObjects = normaliseSceneObjects([
      { id: 't1', name: 'Truss 09', kind: 'truss', matrix: place(0), classId: 'steel' },
      { id: 't2', name: 'Truss 2', kind: 'truss', matrix: place(4), layerId: 'rig', parentId: 't1' },
    ]);
    show.fixtures = [testFixture('a', { locationId: 'two', layerId: 'rig' }), testFixture('b', { fixtureNumber: 2 })];
    // Every layout gets the same places, while the tests read back the first one.
    for (const layout of show.visualiserLayouts) layout.fixtures = { a: at(4), b: at(10) };
  });
}

type Desk = ReturnType<typeof stage>;
const layoutOf = (app: Desk) => showOf(app).visualiserLayouts[0]?.fixtures ?? {};
/**
 * The order is that of the scene objects, then lamp "a", then "b". Adding 0 at the end turns a
 * rounded -0 into 0, as toEqual tells the two apart.
 */
const positions = (app: Desk, axis: 'x' | 'z' = 'x') =>
  [
    ...showOf(app).sceneObjects.map(({ matrix }) => matrix[axis === 'x' ? 12 : 14] ?? 0),
    ...['a', 'b'].map((id) => layoutOf(app)[id]?.position3D?.[axis] ?? 0),
  ].map((value) => Math.round(value * 1e4) / 1e4 + 0);
const undoLabels = (app: Desk) => app.history.getState().undo.map(({ label }) => label);

describe('several things in line', () => {
  it('are spread evenly, lamps where they belong and not twice as far, and one Undo takes it back', () => {
    const app = stage();
    select(app, 'a', 'b');
    // The third argument keeps the two lamps in the selection, so four things are spread.
    selectSceneObjects(app, ['t1', 't2'], true);
    distributeSceneItems(app, 'x');
    // The outer two stay at 0 and 10, which makes the step 10 / 3. Lamp "a" goes from 4 to 6.6667
    // in its own right; with the shift of its truss from 4 to 3.3333 on top, it would end at 6.
    expect(positions(app)).toEqual([0, 3.3333, 6.6667, 10]);
    expect(undoLabels(app).at(-1)).toBe('Distribute selected scene items x');
    undoShow(app);
    expect(positions(app)).toEqual([0, 4, 4, 10]);
    alignSceneItems(app, 'x', 'center');
    // Halfway between the outermost, 0 and 10. The mean of the four places would be 4.5.
    expect(positions(app)).toEqual([5, 5, 5, 5]);
  });

  it('leave out lamps that were selected before, until somebody picks them too', () => {
    const app = stage();
    select(app, 'a', 'b');
    // Selecting without the third argument leaves the lamps out, and adding trusses in the next
    // call does not bring them back in.
    selectSceneObjects(app, ['t1']);
    selectSceneObjects(app, ['t1', 't2'], true);
    alignSceneItems(app, 'x', 'min');
    // One hangs on the truss.
    expect(positions(app)).toEqual([0, 0, 0, 10]);
    // With lamp "b" added, the furthest place is 10 instead of 0, and the trusses follow it there.
    // Lamp "a" still isn't picked, but goes along with t2.
    selectFixturesInVisualiser(app, ['b'], { add: true });
    alignSceneItems(app, 'x', 'max');
    expect(positions(app)).toEqual([10, 10, 10, 10]);
  });

  it('leave out what is locked', () => {
    const app = stage();
    selectSceneObjects(app, ['t1']);
    toggleSelectedLocks(app);
    selectSceneObjects(app, ['t1', 't2']);
    // The locked truss at 0 doesn't count as the minimum either: t2 is alone in the line, so its
    // own 4 is the smallest and it stays.
    alignSceneItems(app, 'x', 'min');
    expect(positions(app)).toEqual([0, 4, 4, 10]);
  });
});

describe('an edit of the scene', () => {
  it('turns a truss with its lamps', () => {
    const app = stage();
    selectSceneObjects(app, ['t2']);
    editSelectedSceneObjects(app, (object) => setSceneObjectAxis(object, 'z', 2));
    expect(positions(app, 'z')).toEqual([0, 2, 2, 0]);
    editSelectedSceneObjects(app, (object) => setSceneObjectRotationAxis(object, 'y', 30));
    // The lamp hangs exactly at the middle of its truss, so the turn changes its angle and not its
    // place. Angles on the plan run the other way: 30 about y becomes -30.
    expect(layoutOf(app).a).toMatchObject({ rotation: expect.closeTo(-30), position3D: { x: 4, z: 2 } });
    expect(showOf(app).patchLocations[0]).toMatchObject({ visualiserRotation: expect.closeTo(-30), visualiserX: 70 });
    // Each angle is typed on top of the last one.
    for (const angle of [135, 140]) {
      // Angles beyond 90 are the hard ones, because a matrix can then be read back as a different
      // set of three angles. The second must replace the first: -140, and not -275.
      editSelectedSceneObjects(app, (object) => setSceneObjectRotationAxis(object, 'y', angle));
      expect(showOf(app).patchLocations[0]?.visualiserRotation).toBeCloseTo(-angle);
    }
    // Things from a plan can have a scale. Turned about one axis, they stay as they are about the others.
    editSelectedSceneObjects(app, (object) => {
      // The first twelve numbers hold turn and scale; doubling them leaves the place at 12 to 14
      // alone. The angle has to be read without that scale.
      object.matrix = object.matrix.map((value, index) => (index < 12 ? value * 2 : value));
      setSceneObjectRotationAxis(object, 'x', 10);
    });
    expect(showOf(app).patchLocations[0]?.visualiserRotation).toBeCloseTo(-140);
  });

  it.each([
    ['in pieces', [-1.5, 1.5], {}],
    ['as one', [0], { sceneObjectId: 'steel 0' }],
  ])('takes the hoists of a truss along that a plan has drawn %s, and no others', (_, pieces, link) => {
    // In pieces, two trusses of 3 m at -1.5 and 1.5 make up the 6 m, joined by their locationId
    // alone. As one, a single truss of 6 m at 0 is also named by the position.
    const app = createDesk((show) => {
      const location = { id: 'back', name: 'Back', layoutType: 'straight-truss', lengthMeters: 6, order: 1 } as const;
      show.patchLocations = [{ ...location, visualiserX: 50, visualiserY: 50, ...link }];
      const size = { width: 6 / pieces.length, height: 0.3, depth: 0.3 };
      const ofPlan = { kind: 'truss', locationId: 'back' };
      // Both hoists stand at the same spot and differ in their locationId, so nearness alone can't
      // decide which one belongs to the truss.
      const hoist = { ...ofPlan, mvrTag: 'Support', dimensions: { width: 0.3, height: 2, depth: 0.3 } };
      show.sceneObjects = normaliseSceneObjects([
        ...pieces.map((x) => ({ ...ofPlan, id: `steel ${x}`, mvrUuid: `${x}`, dimensions: size, matrix: place(x) })),
        { ...hoist, id: 'hoist', mvrUuid: 'a', matrix: place(2, 4.3) },
        { ...hoist, id: 'other', mvrUuid: 'b', matrix: place(2, 4.3), locationId: 'front' },
      ]);
    });
    const placesOf = (...ids: string[]) =>
      ids.map((id) => {
        const matrix = showOf(app).sceneObjects.find((object) => object.id === id)?.matrix ?? [];
        return matrix.slice(12, 15).map((metres) => Math.round(metres * 100) / 100 + 0);
      });
    const steel = `steel ${pieces[0]}`;
    selectSceneObjects(app, [steel]);
    // One piece goes from 4 down to 3, and the hoist of Back follows by the same metre, from 4.3
    // to 3.3.
    editSelectedSceneObjects(app, (object) => setSceneObjectAxis(object, 'y', 3));
    expect(placesOf('hoist', 'other')).toEqual([
      [2, 3.3, 0],
      [2, 4.3, 0],
    ]);
    expect(saidBy(app)).toContain('1 hoist of Back moved along');
    // Also when it is turned with its truss: about the middle of that, and not about itself.
    selectSceneObjects(app, [steel, 'hoist']);
    // The truss has its middle at x 0, so a quarter turn takes the hoist from x 2 to z -2. Turned
    // about itself, it would have stayed at x 2.
    turnSelectedSceneObjects(app, 'y', 90);
    expect(placesOf('hoist')).toEqual([[0, 3.3, -2]]);
    // It hangs plumb from a truss that slopes.
    turnSelectedSceneObjects(app, 'y', 0);
    selectSceneObjects(app, [steel]);
    turnSelectedSceneObjects(app, 'z', 10);
    // From 2 m along and 0.3 m above the middle at height 3, a slope of 10 degrees gives x = 2 cos
    // 10 - 0.3 sin 10 = 1.92 and y = 3 + 2 sin 10 + 0.3 cos 10 = 3.64.
    expect(placesOf('hoist')).toEqual([[1.92, 3.64, 0]]);
    expect(showOf(app).patchLocations[0]?.visualiserX).toBeCloseTo(50);
    // Index 5 is the upright part of the hoist's own y axis. Tilted with the truss it would be cos
    // 10, about 0.985, which is too far from 1 to pass.
    expect(showOf(app).sceneObjects.find(({ id }) => id === 'hoist')?.matrix[5]).toBeCloseTo(1);
  });

  it.each([
    ['as one', ['truss']],
    ['in pieces', ['truss-1', 'truss-2']],
  ])('takes along what is listed under a truss that a plan has drawn %s, with its lamps', (_, pieces) => {
    const app = createDesk((show) => {
      const location = { layoutType: 'straight-truss', lengthMeters: 6, visualiserX: 50, visualiserY: 50 } as const;
      // In the second case no object has the id "truss", though the pipe and the locked thing name
      // it as their parent. They must be found through the pieces of Front all the same.
      show.patchLocations = [
        { ...location, id: 'front', name: 'Front', order: 1, sceneObjectId: pieces.length > 1 ? undefined : 'truss' },
        { ...location, id: 'under', name: 'Under', order: 2, sceneObjectId: 'pipe' },
      ];
      const steel = { kind: 'truss', dimensions: { width: 6 / pieces.length, height: 0.3, depth: 0.3 } };
      const thing = { kind: 'scenery', dimensions: { width: 1, height: 1, depth: 0.1 } };
      show.sceneObjects = normaliseSceneObjects([
        ...pieces.map((id, index) => {
          // Two pieces come to stand at -1.5 and 1.5, a single one at 0, so the middle is the same
          // in both cases and so are the expected places.
          const matrix = place(3 * index - 1.5 * (pieces.length - 1), 6);
          return { ...steel, id, mvrUuid: id, locationId: 'front', matrix };
        }),
        { ...steel, id: 'pipe', mvrUuid: 'pipe', locationId: 'under', parentId: 'truss', matrix: place(1, 5) },
        { ...thing, id: 'sign', parentId: 'pipe', matrix: place(2, 4) },
        { ...thing, id: 'locked', parentId: 'truss', locked: true, matrix: place(0, 3) },
        { ...thing, id: 'under locked', parentId: 'locked', matrix: place(0, 2) },
      ]);
      show.fixtures = [testFixture('a', { locationId: 'under' })];
      for (const layout of show.visualiserLayouts) layout.fixtures = { a: at(2, 4.8) };
    });
    // Skips the pieces themselves. What remains is the pipe, the sign, the locked thing, the one
    // under it and, last, the lamp.
    const places = () =>
      [
        ...showOf(app)
          .sceneObjects.slice(pieces.length)
          .map(({ matrix }) => matrix.slice(12, 15)),
        Object.values(layoutOf(app).a?.position3D ?? {}),
      ].map((point) => point.map((metres) => Math.round(metres * 1000) / 1000 + 0).join(' '));
    const last = pieces.at(-1) ?? '';
    selectSceneObjects(app, [last]);
    editSelectedSceneObjects(app, (object) => setSceneObjectAxis(object, 'y', 5.5));
    // The truss comes down from 6 to 5.5, and the pipe, the sign under it and the lamp come down
    // by 0.5 too. The locked thing stays, and so does what is listed under it, though that isn't
    // locked itself.
    expect(places()).toEqual(['1 4.5 0', '2 3.5 0', '0 3 0', '0 2 0', '2 4.3 0']);
    expect(saidBy(app)).toMatch(/2 other objects and 1 fixture of .*Under moved along$/);
    turnSelectedSceneObjects(app, 'y', 90);
    // The turn is about the middle of the whole truss at x 0, also when the selected piece stands
    // at 1.5: the pipe goes from x 1 to z -1, the sign and the lamp from x 2 to z -2.
    expect(places()).toEqual(['0 4.5 -1', '0 3.5 -2', '0 3 0', '0 2 0', '0 4.3 -2']);
    // Whoever places both gets both where they want them, also the one that is there already.
    selectSceneObjects(app, [last, 'pipe']);
    // The truss goes down by 1 m while the pipe is at 4.5 already. Carried along as well, the pipe
    // would end at 3.5.
    editSelectedSceneObjects(app, (object) => setSceneObjectAxis(object, 'y', 4.5));
    expect(places()[0]).toBe('0 4.5 -1');
  });

  it('takes a truss that a plan has drawn in pieces as one, with its lamps, and what hangs above it as another', () => {
    const app = createDesk((show) => {
      const location = { id: 'back', name: 'Back', layoutType: 'straight-truss', lengthMeters: 6, order: 1 } as const;
      show.patchLocations = [{ ...location, visualiserX: 50, visualiserY: 50 }];
      // None of these is given a locationId, and Back names no object, so the place has to tell
      // what belongs to it. "own" stands just where "right" does but has no mvrUuid, and it is
      // expected to stay behind.
      const steel = { kind: 'truss', dimensions: { width: 3, height: 0.3, depth: 0.3 } };
      show.sceneObjects = normaliseSceneObjects([
        { ...steel, id: 'left', mvrUuid: '1', matrix: place(-1.5) },
        { ...steel, id: 'right', mvrUuid: '2', matrix: place(1.5) },
        { ...steel, id: 'drape', mvrUuid: '3', matrix: place(0, 5) },
        { ...steel, id: 'own', matrix: place(1.5) },
      ]);
      show.fixtures = ['a', 'b'].map((id) => testFixture(id, { locationId: 'back' }));
      for (const layout of show.visualiserLayouts) layout.fixtures = { a: at(-2, 3.8), b: at(2, 3.8) };
    });
    const heights = () => [
      ...showOf(app).sceneObjects.map(({ matrix }) => matrix[13]),
      ...['a', 'b'].map((id) => Number(layoutOf(app)[id]?.position3D?.y.toFixed(3))),
    ];
    const move = (id: string, axis: 'y' | 'z', metres: number) => {
      app.clock.advance(5000);
      selectSceneObjects(app, [id]);
      editSelectedSceneObjects(app, (object) => setSceneObjectAxis(object, axis, metres));
    };
    for (const piece of ['left', 'right']) move(piece, 'y', 4.5);
    // Moving "left" by 0.5 lifts "right" too, so the second move finds its piece at 4.5 already.
    // The lamps therefore rise once, from 3.8 to 4.3.
    expect(heights()).toEqual([4.5, 4.5, 5, 4, 4.3, 4.3]);
    undoShow(app);
    undoShow(app);
    expect(heights()).toEqual([4, 4, 5, 4, 3.8, 3.8]);
    for (const other of ['drape', 'own']) move(other, 'y', 5.2);
    expect(heights()).toEqual([4, 4, 5.2, 5.2, 3.8, 3.8]);

    // Its position goes along on the plan, or the next move would find no steel there.
    move('right', 'z', 2);
    move('left', 'y', 4.4);
    expect(heights()).toEqual([4.4, 4.4, 5.2, 5.2, 4.2, 4.2]);
    expect(layoutOf(app).b?.position3D?.z).toBe(2);
    expect(saidBy(app)).toBe('1 other piece and 2 fixtures of Back moved along');

    // Whoever turns a piece means the truss: its middle stays.
    app.clock.advance(5000);
    turnSelectedSceneObjects(app, 'y', 90);
    // Back now has its middle at x 0, z 2. "left" goes from x -1.5 to z 3.5 and "right" from x 1.5
    // to z 0.5, with the lamps at z 4 and 0; "drape" and "own" don't turn.
    expect([positions(app), positions(app, 'z')]).toEqual([
      [0, 0, 0, 1.5, 0, 0],
      [3.5, 0.5, 0, 0, 4, 0],
    ]);
    undoShow(app);

    selectSceneObjects(app, ['right']);
    toggleSelectedLocks(app);
    move('left', 'y', 4);
    // The locked piece holds its end of the truss: lamp "a" at x -2 goes down by 0.4 with "left",
    // while "b" at x 2 stays at 4.2 with "right".
    expect(heights()).toEqual([4, 4.4, 5.2, 5.2, 3.8, 4.2]);
  });

  it('copies, removes and snaps, each as one step', () => {
    const app = stage();
    selectSceneObjects(app, ['t1']);
    duplicateSelectedSceneObjects(app);
    const [, , copy] = showOf(app).sceneObjects;
    expect(copy).toMatchObject({ name: 'Truss 10', classId: 'steel' });
    expect(app.programmer.getState().selectedSceneObjectIds).toEqual([copy?.id]);

    app.clock.advance(5000);
    selectSceneObjects(app, ['t2', 't1']);
    deleteSelectedSceneObjects(app);
    expect(showOf(app).sceneObjects).toEqual([copy]);
    // The position outlives its truss. It loses the link but keeps its place on the plan, 70 for x
    // 4, where 50 stands for x 0.
    expect(showOf(app).patchLocations[0]).toMatchObject({ sceneObjectId: undefined, visualiserX: 70 });
    undoShow(app);
    expect(showOf(app).sceneObjects).toHaveLength(3);
    redoShow(app);
    // The redo has left the copy as the sole object, so there is no stage in the show and the snap
    // can only say so.
    selectSceneObjects(app, [copy?.id ?? '']);
    sceneEditor(app).setState({ snapTarget: 'stage' });
    snapSelectedSceneObjects(app);
    expect(saidBy(app)).toBe('No stage available to snap to');
  });

  it('says what a deletion does to the lamps that hung there', () => {
    const app = stage();
    editShow(app, (show) => {
      // Inside this callback "at" is the index and hides the helper of that name, which the next
      // line uses again. Lamps "a" and "b" get no place in the layouts, "c" does.
      show.fixtures = ['a', 'b', 'c'].map((id, at) => testFixture(id, { locationId: 'two', fixtureNumber: at + 1 }));
      for (const layout of show.visualiserLayouts) layout.fixtures = { c: at(5) };
    });
    const remove = (...ids: string[]) => {
      app.clock.advance(5000);
      selectSceneObjects(app, ids);
      deleteSelectedSceneObjects(app);
      return saidBy(app);
    };
    expect(remove('t1')).toBe('Deleted Truss 09');
    undoShow(app);
    // The one in the middle stays where it is, and so does the one that somebody has placed.
    expect(remove('t2')).toBe('Deleted Truss 2. 1 fixture hangs elsewhere now');
    undoShow(app);
    const sheets = generateRigSheets(showOf(app), ['two']);
    // The void drops the number that push returns, so the callback gives nothing back. With a
    // sheet of this position in the show, the same deletion also asks for a new print.
    editShow(app, ({ rigDrawings }) => void rigDrawings.sheets.push(...sheets));
    expect(remove('t1', 't2')).toBe('Deleted 2 scene objects. 1 fixture hangs elsewhere now: print the drawings again');
  });

  it('gives each copy a name of its own', () => {
    const app = stage();
    for (let round = 0; round < 2; round++) {
      // Duplicating selects the copies, so the originals are picked again. In the second round 10
      // and 3 are taken, and the count has to go on to 11 and 4.
      selectSceneObjects(app, ['t1', 't2']);
      duplicateSelectedSceneObjects(app);
    }
    const names = showOf(app).sceneObjects.map(({ name }) => name);
    expect(names.slice(2)).toEqual(['Truss 10', 'Truss 3', 'Truss 11', 'Truss 4']);
  });

  it('changes only what is free', () => {
    const app = stage();
    selectSceneObjects(app, ['t1']);
    toggleSelectedLocks(app);
    selectSceneObjects(app, ['t1', 't2']);
    editSelectedSceneObjects(app, (object) => Object.assign(object, { notes: 'up' }));
    expect(showOf(app).sceneObjects.map(({ notes }) => notes)).toEqual([undefined, 'up']);
    // A lock holds off edits but not hiding: t1 is still locked here and disappears along with t2.
    setSceneObjectsVisible(app, ['t1', 't2'], false);
    expect(showOf(app).visualiserLayouts[0]?.showObjects.every(({ visible }) => !visible)).toBe(true);
  });
});

it('takes layers away from whatever was on them', () => {
  const app = stage();
  sceneEditor(app).setState({ layerId: 'rig' });
  const layersOf = () => showOf(app).mvrScene?.layers ?? [];
  // The third argument is the list as the editor found it when it opened, the fourth the list to
  // save. Names are trimmed, and a blank one becomes "Layer".
  saveClassification(
    app,
    'layers',
    [],
    [
      { id: 'rig', name: ' Rig ' },
      { id: 'set', name: ' ' },
    ],
  );
  expect(showOf(app).mvrScene?.layers.map(({ name }) => name)).toEqual(['Rig', 'Layer']);
  const taken = layersOf();
  // "rig" was in the list at opening and is missing from the one saved, which counts as a removal:
  // the truss, the lamp and the editor's current layer let go of it.
  saveClassification(app, 'layers', taken, [{ id: 'set', name: 'Set' }]);
  const { sceneObjects, fixtures } = showOf(app);
  expect([sceneObjects[1]?.layerId, fixtures[0]?.layerId, sceneEditor(app).getState().layerId]).toEqual([
    undefined,
    undefined,
    '',
  ]);

  // An editor that was opened before all this brings nothing back, and takes away nothing that came since.
  saveClassification(app, 'layers', taken.slice(0, 1), [{ id: 'rig', name: 'Old' }]);
  expect(layersOf().map(({ name }) => name)).toEqual(['Set']);
});

it('puts things from the shelf onto the current layer, in the class of their kind', async () => {
  const app = stage();
  const entry = (name: string) => {
    const found = sceneObjectTemplates.find((template) => template.name === name);
    return { ...found, dimensions: found?.dimensions } as Parameters<typeof addLibraryObject>[1];
  };
  expect(await addLibraryObject(app, entry('Black drape'))).toBe(true);
  // Without a current layer the drape goes in without creating an mvrScene. The truss added after
  // choosing a layer brings one, with four classes at once.
  expect(showOf(app).mvrScene).toBeUndefined();
  sceneEditor(app).setState({ layerId: 'rig' });
  await addLibraryObject(app, entry('Box truss'));
  expect(showOf(app).sceneObjects.slice(2)).toMatchObject([
    { name: 'Black drape', colour: '#202329', source: 'proxy' },
    { name: 'Box truss', layerId: 'rig', classId: 'kestrane-class-truss', dimensions: { width: 4 } },
  ]);
  expect(showOf(app).mvrScene?.classes).toHaveLength(4);
  editShow(app, (show) => {
    Object.assign(show.mvrScene ?? {}, { importedAt: '2026-01-01' });
    show.sceneObjects.push(...normaliseSceneObjects([{ id: 'deck', kind: 'stage', matrix: place(30, 0, 20) }]));
  });
  await addLibraryObject(app, entry('Box truss'));
  // The new truss lands at the x and z of the deck, 30 and 20, and not at the origin. Its height
  // is left open.
  expect(showOf(app).sceneObjects.at(-1)?.matrix.slice(12)).toMatchObject([30, expect.any(Number), 20, 1]);
  expect(await importSceneModel(app, new File([''], 'set.3ds'))).toBe(false);
  expect(saidBy(app)).toBe('Could not import scene model: Choose a GDTF or GLB file.');
});
