/*
 * Checks what adding, changing and auto-positioning locations does to a show. Each of these calls
 * answers with an edit, which changes nothing until it is carried out on a show; the cases chain
 * such edits and look at the result. They follow a location together with its linked truss, the
 * copies of scene objects in the layouts, and the fixtures placed there, also where an imported
 * plan has its stage away from the origin and turned.
 */
import { produce } from 'immer';
import { describe, expect, it } from 'vitest';
import {
  identityMatrix,
  invertMatrix,
  isSameMatrix,
  multiplyMatrices,
  transformPoint,
  turnedMatrix,
} from '../core/matrix';
import { testFixture, testShow } from '../patch/test-records';
import type { Dimensions, MvrScene, SceneObject, Vector3 } from '../records/scene';
import type { Show } from '../records/show';
import type { ShowEdit } from '../show/show-edit';
import {
  addPatchLocation,
  autoPositionLocations,
  type PatchLocationChange,
  updatePatchLocation,
} from './edit-locations';
import { createPatchLocation } from './locations';
import { fixturePosition3D, normaliseDegrees, stageXFromPercent, stageZFromPercent } from './placement';

/**
 * Immer leaves the given show as it was and answers with a changed one. The void drops what apply
 * returns, since Immer would take a returned value for the new state. An edit without apply
 * changes nothing.
 */
const carryOut = (show: Show, edit: ShowEdit) => produce(show, (draft) => void edit.apply?.(draft));

const layouts = ['one', 'two'].map((id) => ({ id, name: id, fixtures: {}, showObjects: [] }));

const ownTruss: SceneObject = {
  id: 'own',
  name: 'House truss',
  kind: 'truss',
  source: 'glb',
  matrix: identityMatrix(),
  dimensions: { width: 12, height: 0.4, depth: 0.4 },
  visible: true,
  locked: false,
  drawingVisible: true,
  transparency: 0,
  wireframe: false,
};

/** One location with its truss and three fixtures, and a truss of the operator's own. */
function rig(): Show {
  const empty = testShow({ visualiserLayouts: layouts, sceneObjects: [ownTruss], defaultPatchLocationId: '' });
  const edit = addPatchLocation(empty);
  const show = carryOut(empty, edit);
  // The edit already knows the id of its location before it is carried out. The fixtures join
  // afterwards, so no layout has a place for them yet.
  const fixtures = [1, 2, 3].map((number) =>
    testFixture(`f${number}`, { fixtureNumber: number, locationId: edit.location.id }),
  );
  return { ...show, fixtures };
}

it('adds a truss after the others, and new fixtures go to the first one', () => {
  // The gap in the orders matters: the next one is the highest plus one, 6, and not the number of
  // locations plus one, 4.
  const show = testShow({
    patchLocations: [1, 2, 5].map((order) => ({ ...createPatchLocation(), id: `l${order}`, order })),
    defaultPatchLocationId: '',
  });
  const edit = addPatchLocation(show);
  const added = carryOut(show, edit);
  const location = added.patchLocations[3];
  expect(edit.status).toBe('Added location Truss 6');
  expect(location).toMatchObject({ name: 'Truss 6', order: 6, lengthMeters: 10 });
  expect(added.sceneObjects).toMatchObject([
    { id: location?.sceneObjectId, name: 'Truss 6', dimensions: { width: 10 } },
  ]);
  expect(added.defaultPatchLocationId).toBe(location?.id);
  const again = carryOut(added, addPatchLocation(added));
  // The first location added has become the default, and a second one does not take that over.
  expect(again.defaultPatchLocationId).toBe(location?.id);
  expect(again.patchLocations.slice(3).map(({ visualiserY }) => visualiserY)).toEqual([34, 66]);
});

it.each([0, 12, 90, 168])(
  'puts locations onto the stage of a plan that lies elsewhere, turned by %i degrees',
  (turn) => {
    // Leads from the stage's own coordinates to those of the plan. Things are described as if the
    // deck stood square at the origin, and this matrix carries them to where the plan has them.
    const onStage = turnedMatrix({ x: -20, y: 0.5, z: -30 }, -turn);
    const thing = (id: string, kind: SceneObject['kind'], { x, y, z }: Vector3, dimensions: Dimensions) => {
      const matrix = multiplyMatrices(onStage, turnedMatrix({ x, y, z }, 0));
      return { ...ownTruss, ...{ id, name: id, kind, source: 'proxy' as const, matrix, dimensions } };
    };
    const sceneObjects = [
      thing('Deck', 'stage', { x: 0, y: 0, z: 0 }, { width: 16, height: 1, depth: 10 }),
      thing('Seats', 'audience', { x: 0, y: 0, z: 12 }, { width: 16, height: 1, depth: 8 }),
    ];
    const mvrScene = { importedAt: '2026-01-01' } as MvrScene;
    const before = testShow({ visualiserLayouts: layouts, sceneObjects, mvrScene });
    const edit = addPatchLocation(before);
    const { id } = edit.location;
    const fixtures = [1, 2, 3].map((number) => testFixture(`f${number}`, { fixtureNumber: number, locationId: id }));
    const hung = { ...carryOut(before, edit), fixtures };
    // The way back, so that the same expected numbers hold for every turn.
    const toStage = invertMatrix(onStage) ?? [];
    const truss = multiplyMatrices(toStage, hung.sceneObjects[2]?.matrix ?? []);
    // Seen from the stage, the truss hangs square over the middle of the deck. Its height of 5 is
    // the 1 m of the deck and the 4 m that a truss gets without a plan.
    expect(isSameMatrix(truss, [...identityMatrix().slice(0, 12), 0, 5, 0, 1])).toBe(true);
    // The same edit is carried out on a show without the plan and puts the truss at the origin, so
    // the place is worked out from the show that apply receives.
    const withoutPlan = carryOut({ ...before, mvrScene: undefined }, edit);
    expect(withoutPlan.sceneObjects[2]?.matrix.slice(12)).toEqual([0, 4, 0, 1]);

    const lampsOf = (show: Show) => {
      const placed = carryOut(show, autoPositionLocations(show, [id])).visualiserLayouts[0]?.fixtures ?? {};
      return Object.values(placed).map((placement) => {
        const { x, y, z } = transformPoint(toStage, fixturePosition3D(placement));
        // The placement's rotation grows with the turn while the matrix was made with its
        // negative, so taking the turn off leaves 0 for a lamp that is square to the stage.
        const facing = normaliseDegrees(Math.round(placement.rotation - turn));
        return { x: Math.round(x) + 0, y, z: Math.round(z) + 0, facing };
      });
    };
    // Unlike even distribution, this uses the ends: three lamps on 10 m hang at -5, 0 and 5.
    expect(lampsOf(hung)).toMatchObject([-5, 0, 5].map((x) => ({ x, z: 0, facing: 0 })));
    const floor = lampsOf(carryOut(hung, updatePatchLocation(hung, id, { layoutType: 'upstage-floor' })));
    expect(floor.map(({ y }) => y)).toEqual([1, 1, 1]);
    // The deck is 16 m by 10 m, so these lamps stand well inside its edges, and on top of it at a
    // height of 1.
    expect(floor.every(({ x, z }) => Math.abs(x) < 5 && Math.abs(z) < 2)).toBe(true);
  },
);

describe('a location and the truss that it hangs on', () => {
  // A truss made for a location has an id that a case cannot know beforehand, so it is marked
  // 'made' here instead.
  const objects = (show: Show) =>
    show.sceneObjects.map(({ id, name, dimensions }) => `${id === 'own' ? '' : 'made '}${name} ${dimensions?.width}`);

  // Each row gives the changes in order, the trusses left and some fields of the location.
  // Choosing the operator's truss removes the made one and takes over its 12 m; going back to no
  // link makes a new one that keeps the 12. A later length reaches the operator's truss, but a new
  // name does so only while both share the old one: 'Mid' leaves 'House truss' alone until the
  // location has been called 'House truss' too.
  it.each<[string, PatchLocationChange[], string[], object]>([
    [
      'a name and a length',
      [{ name: 'Mid', lengthMeters: 14 }],
      ['House truss 12', 'made Mid 14'],
      { lengthMeters: 14 },
    ],
    ['lengths out of bounds', [{ lengthMeters: 150 }], ['House truss 12', 'made Truss 1 100'], { lengthMeters: 100 }],
    [
      'no number',
      [{ lengthMeters: 'x', order: 'x' }],
      ['House truss 12', 'made Truss 1 1'],
      { lengthMeters: 1, order: 1 },
    ],
    [
      'a truss of the operator',
      [{ sceneObjectId: 'own' }],
      ['House truss 12'],
      { sceneObjectId: 'own', lengthMeters: 12 },
    ],
    [
      'its length and name afterwards',
      [{ sceneObjectId: 'own' }, { lengthMeters: 8, name: 'Mid' }],
      ['House truss 8'],
      { name: 'Mid' },
    ],
    [
      'a new name for both that had one',
      [{ sceneObjectId: 'own' }, { name: 'House truss' }, { name: 'Mid' }],
      ['Mid 12'],
      { name: 'Mid' },
    ],
    ['no link', [{ sceneObjectId: 'own' }, { sceneObjectId: '' }], ['House truss 12', 'made Truss 1 12'], {}],
    ['an object that is gone', [{ sceneObjectId: 'gone' }], ['House truss 12', 'made Truss 1 10'], {}],
    ['a floor', [{ layoutType: 'upstage-floor' }], ['House truss 12'], { sceneObjectId: undefined }],
    [
      'a floor, and a truss again',
      [{ layoutType: 'upstage-floor' }, { layoutType: 'straight-truss' }],
      ['House truss 12', 'made Truss 1 10'],
      {},
    ],
    [
      'an unknown type',
      [{ layoutType: 'balloon' }],
      ['House truss 12', 'made Truss 1 10'],
      { layoutType: 'straight-truss' },
    ],
  ])('takes %s', (_, changes, expected, fields) => {
    // Every change is worked out from the show that the one before it has left.
    const show = changes.reduce((current, change) => {
      const id = current.patchLocations[0]?.id ?? '';
      return carryOut(current, updatePatchLocation(current, id, change));
    }, rig());
    const [location] = show.patchLocations;
    expect(objects(show)).toEqual(expected);
    expect(location).toMatchObject(fields);
    const linked = show.sceneObjects.some(({ id }) => id === location?.sceneObjectId);
    expect(linked).toBe(location?.layoutType === 'straight-truss');
    // The layouts hold the scene objects as well, and have to match them after any of these
    // changes.
    for (const layout of show.visualiserLayouts) expect(layout.showObjects).toEqual(show.sceneObjects);
  });

  it('has its fixtures placed along a truss that is chosen, in every layout', () => {
    const before = rig();
    const show = carryOut(
      before,
      updatePatchLocation(before, before.patchLocations[0]?.id ?? '', { sceneObjectId: 'own' }),
    );
    for (const { fixtures } of show.visualiserLayouts) {
      // The chosen truss is 12 m wide with its middle at 0, so the lamps take both ends and the
      // middle.
      expect(Object.values(fixtures).map(({ position3D }) => position3D?.x)).toEqual([-6, 0, 6]);
    }
  });

  it('leaves fixtures as they hang that somebody has placed there, in each layout', () => {
    const before = rig();
    // The truss lies at height 0, so this lamp hangs just under it and counts as placed. The next
    // one is too far off on the plan, and the one at elevation 4 is above the truss; both are
    // placed anew.
    const hung = { x: 35, y: 51, elevation: -0.1, rotation: 40 };
    const far = { x: 35, y: 90, elevation: -0.1, rotation: 40 };
    const placed = [{ f1: hung, f2: far }, { f1: { ...hung, elevation: 4 } }];
    const visualiserLayouts = before.visualiserLayouts.map((layout, index) => ({
      ...layout,
      fixtures: placed[index] ?? {},
    }));
    const id = before.patchLocations[0]?.id ?? '';
    const edit = updatePatchLocation({ ...before, visualiserLayouts }, id, { sceneObjectId: 'own' });
    const [one, two] = carryOut({ ...before, visualiserLayouts }, edit).visualiserLayouts;
    // Lamp 1 stays at its own spot but still counts: lamp 2 gets the middle at 0 and lamp 3 the
    // end at 6, as if all three had been spread.
    expect(one?.fixtures).toMatchObject({ f1: hung, f2: { position3D: { x: 0 } }, f3: { position3D: { x: 6 } } });
    // Over the truss, and not on it.
    expect(two?.fixtures.f1).toMatchObject({ rotation: 0, position3D: { x: -6 } });
  });

  // The bounds begin at 0, so the truss reaches from its origin to one side instead of lying
  // around it. From x = -6 a length of 8 m gives lamps at -6, -2 and 2, and half of the 0.3 m
  // depth puts them at z = 0.15. Each row has the far corner, the turn of the matrix, the rotation
  // expected on the plan, and the places as x and z.
  it.each<[string, Vector3, number, number, number[][]]>([
    [
      'across',
      { x: 8, y: 0.3, z: 0.3 },
      0,
      0,
      [
        [-6, 0.15],
        [-2, 0.15],
        [2, 0.15],
      ],
    ],
    [
      'across, and turned',
      { x: 8, y: 0.3, z: 0.3 },
      -90,
      90,
      [
        [-6.15, 0],
        [-6.15, 4],
        [-6.15, 8],
      ],
    ],
    [
      'towards the audience',
      { x: 0.3, y: 0.3, z: 8 },
      0,
      90,
      [
        [-5.85, 0],
        [-5.85, 4],
        [-5.85, 8],
      ],
    ],
  ])('lies along a truss that a plan has drawn %s from its end', (_, max, angle, rotation, places) => {
    const matrix = turnedMatrix({ x: -6, y: 5, z: 0 }, angle);
    const assetBounds = { min: { x: 0, y: 0, z: 0 }, max };
    // Without dimensions, the length has to come from the bounds.
    const drawn: SceneObject = { ...ownTruss, source: 'mvr', dimensions: undefined, matrix, assetBounds };
    const before = { ...rig(), sceneObjects: [drawn] };
    const id = before.patchLocations[0]?.id ?? '';
    const show = carryOut(before, updatePatchLocation(before, id, { sceneObjectId: 'own' }));
    const { lengthMeters, visualiserX = 0, visualiserY = 0, visualiserRotation } = show.patchLocations[0] ?? {};
    expect([lengthMeters, Math.round(visualiserRotation ?? 0)]).toEqual([8, rotation]);
    const lamps = Object.values(show.visualiserLayouts[0]?.fixtures ?? {});
    const found = [...lamps, { x: visualiserX, y: visualiserY }].map(({ x, y }) => [
      Number(stageXFromPercent(x).toFixed(3)),
      Number(stageZFromPercent(y).toFixed(3)) + 0,
    ]);
    // The last place found is that of the location itself, which sits in the middle of its truss,
    // where the second lamp hangs.
    expect(found).toEqual([...places, places[1]]);
  });
});

it('places fixtures in the active layout, and says when there are none to place', () => {
  const show = { ...rig(), activeVisualiserLayoutId: 'two' };
  // No ids are given, so the fixtures of the show's one location are placed, and only in the
  // active layout 'two'.
  const edit = autoPositionLocations(show, undefined, 'by-type');
  expect(edit.status).toBe('Distributed 3 fixture(s) evenly by type');
  expect(carryOut(show, edit).visualiserLayouts.map(({ fixtures }) => Object.keys(fixtures).length)).toEqual([0, 3]);
  // With nothing to place, the answer is a status without anything to apply.
  expect(autoPositionLocations({ ...show, fixtures: [] })).toEqual({
    status: 'No fixtures have assigned locations to auto-position',
  });
});
