/*
 * Checks that a truss location and its scene object agree on one place, given in percent on the
 * plan and in metres in the scene. Data goes from the location into an object, back out of the
 * object's matrix, and on to the fixtures that hang along it. A turn on the plan has the opposite
 * sign of the matrix's turn about Y, so the matrices here are built from a negated angle. The last
 * case covers the repair of stored scene objects, which several other cases rely on to build
 * theirs.
 */
import { produce } from 'immer';
import { describe, expect, it } from 'vitest';
import { identityMatrix, turnedMatrix } from '../core/matrix';
import { testFixture, testShow } from '../patch/test-records';
import type { PatchLocation } from '../records/patch';
import type { VisualiserLayout } from '../records/visualiser';
import { positionAlongSceneObject, sceneObjectPlacement, syncLocationsWithSceneObjects } from './location-objects';
import { normaliseSceneObjects } from './objects';
import { ensureTrussSceneObject } from './own-trusses';

const truss: PatchLocation = { id: 'truss', name: 'Truss 1', layoutType: 'straight-truss', lengthMeters: 12, order: 1 };

/**
 * The default map is made anew on each call, so two layouts never share placements that a sync
 * writes into.
 */
function layout(fixtures: VisualiserLayout['fixtures'] = {}): VisualiserLayout {
  return { id: 'layout', name: 'Layout 1', fixtures, showObjects: [] };
}

describe('the truss of a location', () => {
  it('is made once, shown in every layout, and gives the location back its place', () => {
    const start = testShow({
      patchLocations: [{ ...truss, visualiserX: 30, visualiserY: 60, visualiserRotation: 135 }],
      visualiserLayouts: [layout(), { ...layout(), id: 'other' }],
    });
    // The second call comes after the length has changed and gets no id maker: it has to find the
    // linked object and resize it to 8 m, not add another.
    const made = produce(start, (show) => {
      for (const location of show.patchLocations) {
        ensureTrussSceneObject(show, location, (prefix) => `${prefix}-1`);
        location.lengthMeters = 8;
        ensureTrussSceneObject(show, location);
      }
    });
    expect(made.sceneObjects).toMatchObject([
      { id: 'scene-object-1', kind: 'truss', dimensions: { width: 8, height: 0.3, depth: 0.3 } },
    ]);
    // Identity, not equality: a layout with a copy of the list would miss later edits to the scene
    // objects.
    for (const { showObjects } of made.visualiserLayouts) expect(showObjects).toBe(made.sceneObjects);
    // Immer throws when a recipe both changes its draft and returns a value, so `void` drops the
    // count that the sync returns.
    const placed = produce(made, (show) => void syncLocationsWithSceneObjects(show));
    const [location] = placed.patchLocations;
    // The place has gone through metres and a matrix and back, so it is compared only up to
    // rounding.
    expect(location?.visualiserX).toBeCloseTo(30);
    expect(location?.visualiserY).toBeCloseTo(60);
    expect(location?.visualiserRotation).toBeCloseTo(135);
  });

  it('is not made for a floor', () => {
    const show = testShow();
    expect(ensureTrussSceneObject(show, { ...truss, layoutType: 'upstage-floor' })).toBeUndefined();
    expect(show.sceneObjects).toEqual([]);
  });
});

describe('placement of a scene object', () => {
  it.each([0, 45, 90, 120, 180, -135])('reads a turn of %i degrees as such, whatever the scale', (angle) => {
    // Doubles the axes but not the translation in elements 12 to 14, so the object is scaled while
    // its origin stays at 5, -1, 3.
    const matrix = turnedMatrix({ x: 5, y: -1, z: 3 }, -angle).map((value, index) => (index < 12 ? value * 2 : value));
    const { x, y, elevation, rotation } = sceneObjectPlacement({ matrix });
    // One metre is 5 percent across and 20/3 percent down, from a centre at 50: 50 + 5 × 5 = 75
    // and 50 + 3 × 20/3 = 70.
    expect([x, y, elevation]).toEqual([75, 70, -1]);
    expect(Math.abs(rotation)).toBeCloseTo(Math.abs(angle));
    // 180 and -180 are the same heading, so the sign counts only for the smaller turns.
    if (Math.abs(angle) < 180) expect(rotation).toBeCloseTo(angle);
  });

  it('hangs fixtures along the object, the front chord towards the audience', () => {
    const [object] = normaliseSceneObjects([{ kind: 'truss', dimensions: { width: 4, height: 1, depth: 1 } }]);
    if (!object) throw new Error('no object');
    // The fraction 1.4 is held at 1, half the width from the origin: 0.5 × 4 = 2. The object's own
    // width wins over the location's 12 m.
    expect(positionAlongSceneObject(truss, object, 1.4, 'front').position3D).toEqual({ x: 2, y: 0, z: 0.15 });
    // Without dimensions the length of the location is used: (0 - 0.5) × 12 = -6.
    expect(positionAlongSceneObject(truss, { ...object, dimensions: undefined }, 0).position3D?.x).toBe(-6);
    const assetBounds = { min: { x: -2, y: -0.15, z: -0.15 }, max: { x: 2, y: 0.15, z: 0.15 } };
    const drawnByOthers = { ...object, assetBounds, matrix: turnedMatrix({ x: 0, y: 6, z: 0 }, 0) };
    // This model has its origin in mid-height, so the fixture hangs at its underside: 6 - 0.15 =
    // 5.85.
    expect(positionAlongSceneObject(truss, drawnByOthers, 0.5).position3D).toEqual({ x: 0, y: 5.85, z: 0 });
  });
});

// A turn of 200 is read as -160. Being more than 90 from the audience, it is taken for a truss
// turned round by hand, and its fixtures get -160 + 180 = 20. An object that carries the
// location's own id keeps -160, since its front is known from the plan.
it.each([
  ['askew', 20, {}, 20],
  ['turned round by hand', 200, {}, 20],
  ['before an audience on the other side of its plan', 200, { locationId: truss.id }, -160],
])('turns fixtures with a truss that is %s', (_, turn, planned, expected) => {
  const matrix = turnedMatrix({ x: 0, y: 6, z: 0 }, -turn);
  const [object] = normaliseSceneObjects([{ kind: 'truss', matrix, ...planned }]);
  if (!object) throw new Error('no object');
  const { rotation, rotation3D } = positionAlongSceneObject(truss, object, 0.5);
  expect([rotation, rotation3D?.y]).toEqual([expect.closeTo(expected), expect.closeTo(expected)]);
});

// The object stands at 50 - 12 × 5 = -10 percent, left of the plan. Only `held`, exactly on the
// limit of 2, counts as stuck and goes to -10; 2.5 and -20 are left as they are. The fixture
// called `__proto__` has no placement of its own and must not add to the count.
it('puts fixtures held at the edge of the plan back onto the line of their location', () => {
  const matrix = identityMatrix();
  matrix[12] = -12;
  const show = testShow({
    patchLocations: [{ ...truss, sceneObjectId: 'far' }],
    sceneObjects: normaliseSceneObjects([{ id: 'far', matrix }]),
    fixtures: ['held', 'free', 'beyond', '__proto__'].map((id) => testFixture(id, { locationId: 'truss' })),
    visualiserLayouts: [
      layout({
        held: { x: 2, y: 40, rotation: 0 },
        free: { x: 2.5, y: 40, rotation: 0 },
        beyond: { x: -20, y: 50, rotation: 0 },
      }),
    ],
    activeVisualiserLayoutId: 'layout',
  });
  expect(syncLocationsWithSceneObjects(show)).toBe(1);
  // With neither a 3D position nor an elevation stored, the height of 4 comes from the default
  // trim of the layout type. The result is read from the show's single map, so this also covers
  // the mirroring of the active layout.
  expect(show.visualiserLayout).toMatchObject({
    held: { x: -10, position3D: { x: -12, y: 4 } },
    free: { x: 2.5 },
    beyond: { x: -20 },
  });
});

// The null entry leaves nothing behind. Unusable values give way to defaults or are dropped, such
// as dimensions with a height of 0, while the rest of the object is kept.
it('repairs damaged scene objects', () => {
  const [first, second, ...rest] = normaliseSceneObjects([
    null,
    { kind: 'spaceship', matrix: [1, 2], transparency: 4, notes: 5, dimensions: { width: 1, height: 0, depth: 1 } },
    {
      id: 'screen',
      kind: 'screen',
      visible: false,
      assetDataUrl: 'https://example.invalid/model.glb',
      assetBounds: { min: { x: 0, y: 0, z: 0 }, max: { x: 1, y: 0, z: 1 } },
    },
  ]);
  expect(rest).toEqual([]);
  expect(first).toEqual({
    id: 'show-object-1',
    name: 'Show object 1',
    kind: 'scenery',
    source: 'proxy',
    matrix: identityMatrix(),
    visible: true,
    locked: false,
    drawingVisible: true,
    transparency: 1,
    wireframe: false,
  });
  expect(second).toMatchObject({ id: 'screen', kind: 'screen', visible: false });
  // The `??` gives the bounds when there is no asset, so either of the two surviving would fail
  // here.
  expect(second?.assetDataUrl ?? second?.assetBounds).toBeUndefined();
});
