import { expect, test } from 'vitest';
import { multiplyMatrices, rotationMatrix } from '../../../domain/core/matrix';
import { testFixture, testPersonality, testShow } from '../../../domain/patch/test-records';
import type { Show } from '../../../domain/records/show';
import type { VisualiserLayout, VisualiserLayoutPosition } from '../../../domain/records/visualiser';
import { fixtureTransform } from '../../../domain/stage/fixture-transform';
import { createPatchLocation } from '../../../domain/stage/locations';
import { normaliseSceneObjects } from '../../../domain/stage/objects';
import { bodyOf, type FittedBody } from './stage-3d/rig';
import { fixtureMoves, StageStates, stageTransform } from './stage-state';

const degrees = (radians: number) => (radians / Math.PI) * 180;

/** How the 3D view turns what it is told; what stands is turned onto its head first. */
function turnInView({ rotation: { x, y, z } }: ReturnType<typeof stageTransform>, standing: boolean): number[] {
  const turn = rotationMatrix({ x: degrees(x), y: degrees(y), z: degrees(z) });
  return standing ? multiplyMatrices(turn, rotationMatrix({ x: 180, y: 0, z: 0 })) : turn;
}

test.each([
  ['hanging', false, { x: 10, y: 40, z: -25 }],
  ['standing', true, { x: 180, y: 180, z: 0 }],
  ['leaning', true, { x: 160, y: -30, z: 15 }],
])(
  'a %s lamp is turned in the view as its placement says, and a drag brings the same numbers back',
  (_, standing, rotation3D) => {
    const placement: VisualiserLayoutPosition = { x: 60, y: 40, rotation: rotation3D.y, elevation: 3, rotation3D };
    const transform = stageTransform(placement, 4, standing);
    expect(transform.position).toEqual({ x: 2, y: 3, z: -1.5 });
    const expected = rotationMatrix({ ...rotation3D, y: -rotation3D.y });
    for (const [cell, value] of turnInView(transform, standing).entries())
      expect(value).toBeCloseTo(expected[cell] ?? 0, 9);
    const [move] = fixtureMoves([{ id: 'a', ...transform }], () => standing);
    for (const axis of ['x', 'y', 'z'] as const) expect(move?.rotation?.[axis]).toBeCloseTo(rotation3D[axis], 9);
  },
);

test('only what has changed is told anew', () => {
  const location = { ...createPatchLocation(), id: 'floor', layoutType: 'upstage-floor' as const };
  const fixtures = [testFixture('a'), testFixture('b', { locationId: 'floor' })];
  const layout: VisualiserLayout = { id: 'l', name: 'L', fixtures: {}, showObjects: [] };
  const personalities = [testPersonality('spot', 'dimmer pan tilt')];
  const show = testShow({ fixtures, personalities, patchLocations: [location], visualiserLayouts: [layout] });
  const states = new StageStates();
  const none: string[] = [];
  const first = states.next(show, layout, none);
  expect(first.fixtures).toMatchObject([{ kind: 'moving-head', standing: false }, { standing: true }]);
  expect(first.fixtures[1]?.transform.position.y).toBe(0.28);
  expect(states.next({ ...show, grandMaster: 50 } as Show, layout, none)).toBe(first);
  const selected = { ...show, fixtures: [{ ...testFixture('a'), selected: true }, fixtures[1]] } as Show;
  const second = states.next(selected, layout, none);
  expect(second.revision).toBe(first.revision + 1);
  expect(second.fixtures[0]).not.toBe(first.fixtures[0]);
  expect(second.fixtures[1]).toBe(first.fixtures[1]);
});

test.each([
  ['as plans place it', 1.2, 1.2],
  ['placed by its middle', 1.48, 1.2],
  ['under the deck', 0.28, 0],
  ['in a pit', -0.9, -0.9],
])('a lamp of the floor stands on what is under it, and not in it: %s', (_, y, foot) => {
  const location = { ...createPatchLocation(), id: 'floor', layoutType: 'upstage-floor' as const };
  const fixtures = [testFixture('a', { locationId: 'floor' })];
  const placement = { x: 50, y: 50, rotation: 0, position3D: { x: 0, y, z: 0 } };
  const layout: VisualiserLayout = { id: 'l', name: 'L', fixtures: { a: placement }, showObjects: [] };
  const deck = { id: 'deck', kind: 'stage', dimensions: { width: 4, height: 1.2, depth: 4 } };
  const show = testShow({ fixtures, patchLocations: [location], sceneObjects: normaliseSceneObjects([deck]) });
  const [lamp] = new StageStates().next(show, layout, []).fixtures;
  expect(lamp && bodyOf(lamp, {} as FittedBody, 0).position[1]).toBeCloseTo(foot);
});

test('the arrows of lamps go the way in which their fields count, and Y up on a tower as well', () => {
  const turns = { gallery: { y: 90 }, parallel: { y: 90 }, tower: { z: 90 }, sloping: { z: 20 } };
  const sceneObjects = Object.entries(turns).map(([id, turn]) => {
    return { id, name: id, kind: 'truss', matrix: rotationMatrix({ x: 0, y: 0, z: 0, ...turn }, { x: 3, y: 2, z: 1 }) };
  }) as Show['sceneObjects'];
  const patchLocations = sceneObjects.map(({ id }) => ({ ...createPatchLocation(), id, sceneObjectId: id }));
  const stateWith = (ids: string[], objects: string[] = [], position3D = { x: 3.2, y: 1, z: 1 }) => {
    const fixtures = [...Object.keys(turns), 'free'].map((id) => {
      return { ...testFixture(id, { locationId: id }), selected: ids.includes(id) };
    });
    const placement = { x: 50, y: 50, rotation: 0, position3D };
    const layout = {
      id: 'l',
      name: 'L',
      fixtures: Object.fromEntries(ids.map((id) => [id, placement])),
      showObjects: [],
    };
    const show = testShow({ fixtures, patchLocations, sceneObjects, visualiserLayouts: [layout] });
    const [lamp] = fixtures.filter(({ selected }) => selected);
    const { axes } = new StageStates().next(show, layout, objects);
    return { axes, fields: lamp && fixtureTransform(show, layout, lamp)?.position };
  };
  for (const id of Object.keys(turns)) {
    const { axes = [], fields } = stateWith([id]);
    for (const [index, axis] of (['x', 'y', 'z'] as const).entries()) {
      // A metre along that arrow.
      const [x = 0, y = 0, z = 0] = axes.slice(4 * index);
      const after = stateWith([id], [], { x: 3.2 + x, y: 1 + y, z: 1 + z }).fields;
      for (const field of ['x', 'y', 'z'] as const) {
        expect((after?.[field] ?? 0) - (fields?.[field] ?? 0)).toBeCloseTo(field === axis ? 1 : 0, 6);
      }
      if (id === 'tower') expect(y).toBe(axis === 'y' ? 1 : 0);
    }
  }
  expect(stateWith(['gallery', 'parallel']).axes).toEqual(stateWith(['gallery']).axes);
  for (const ids of [['gallery', 'sloping'], ['gallery', 'free'], ['free'], []]) {
    expect(stateWith(ids).axes).toBeUndefined();
  }
  expect(stateWith(['gallery'], ['parallel']).axes).toBeUndefined();
});
