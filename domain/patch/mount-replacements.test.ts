import { produce } from 'immer';
import { expect, it } from 'vitest';
import type { PatchLayoutType } from '../records/patch';
import type { Vector3 } from '../records/scene';
import type { Show } from '../records/show';
import type { ShowEdit } from '../show/show-edit';
import { createPatchLocation } from '../stage/locations';
import { bodyTowards } from '../stage/mounted-bodies';
import { movePlacement, planFacing, wayInSpace } from '../stage/placement';
import { isMovingHead } from '../visualiser/fixture-kinds';
import { unturnedLight } from '../visualiser/gdtf-models';
import { exchangeFixtures } from './exchange-fixtures';
import { putBackFixtures } from './put-back';
import { testFixture, testPersonality, testShow } from './test-records';

/** With its light so far over its base, and along the file's -Z as long as nothing else is said. */
const type = (id: string, attributes: string, height: number, beam = [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0]) =>
  testPersonality(id, attributes, {
    metadata: {
      gdtfModels: [{ name: 'Body', width: 0.3, height: 0.3, depth: 0.3 }],
      gdtfGeometries: [{ name: 'Lens', type: 'Beam', matrix: [...beam, 0, 0, height, 1], children: [] }],
    },
  });
const up = [1, 0, 0, 0, 0, -1, 0, 0, 0, 0, -1, 0];
const sideways = [0, 0, -1, 0, 0, 1, 0, 0, 1, 0, 0, 0];
const types = {
  head: type('head', 'pan tilt dimmer', -0.2),
  'standing head': type('standing head', 'pan tilt dimmer', 0.2, up),
  par: type('par', 'dimmer', -0.2),
  'standing par': type('standing par', 'dimmer', 0.2, up),
  panel: type('panel', 'dimmer', 0.2, sideways),
};
type TypeName = keyof typeof types;

const position = { x: 2, y: 6, z: 1 };

function rig(personalityId: TypeName, rotation: Partial<Vector3>, layoutType: PatchLayoutType): Show {
  const placed = (x: number, turned: Partial<Vector3>) =>
    movePlacement({ x: 0, y: 0, rotation: 0 }, { position: { ...position, x }, rotation: turned });
  // The front of the nearest head is upstage.
  const fixtures = { lamp: placed(2, rotation), near: placed(3, { y: 180 }), far: placed(-3, {}) };
  return testShow({
    personalities: Object.values(types),
    fixtures: Object.keys(fixtures).map((id, index) =>
      testFixture(id, {
        ...{ fixtureNumber: index + 1, address: 1 + index * 50, locationId: 'here' },
        personalityId: id === 'lamp' ? personalityId : 'head',
      }),
    ),
    patchLocations: [{ ...createPatchLocation(), id: 'here', layoutType }],
    visualiserLayouts: [{ id: 'one', name: 'One', fixtures, showObjects: [] }],
  });
}

const apply = (show: Show, { apply, status }: ShowEdit): Show => {
  if (!apply) throw new Error(status);
  return produce(show, apply);
};

/** Where the first lamp is, its body from its base and its light, or its front if it is a moving head. */
function mounted({ fixtures, personalities, visualiserLayouts }: Show) {
  const [lamp] = fixtures;
  const place = visualiserLayouts[0]?.fixtures[lamp?.id ?? ''];
  const own = personalities.find(({ id }) => id === lamp?.personalityId);
  if (!place || !own) throw new Error('The lamp has no place');
  const rounded = (way: Vector3) => [way.x, way.y, way.z].map((value) => Math.round(value * 100) / 100 + 0);
  return {
    at: place.position3D,
    body: rounded(bodyTowards(own, place)),
    light: isMovingHead(own) ? undefined : rounded(wayInSpace(place, unturnedLight(own))),
    front: isMovingHead(own) ? planFacing(place) : undefined,
  };
}

const aimed = { x: -55, y: 10, z: 5 };
const [down, upwards] = [
  [0, -1, 0],
  [0, 1, 0],
];

it.each<[TypeName, Partial<Vector3>, TypeName, object, PatchLayoutType?]>([
  // A moving head hangs or stands straight, with its front where that of the next one is.
  ['par', aimed, 'head', { body: down, front: 180 }],
  ['par', aimed, 'standing head', { body: down, front: 180 }],
  ['panel', { x: 30, z: 140 }, 'head', { body: down, front: 180 }],
  ['par', { x: 160 }, 'head', { body: upwards, front: 180 }],
  ['par', { x: 100 }, 'standing head', { body: upwards, front: 180 }, 'upstage-floor'],
  // Nobody has aimed a fixed lamp yet that comes for a moving head.
  ['head', { z: 90 }, 'par', { light: down }],
  ['standing head', { y: 30 }, 'panel', { light: upwards }],
  // A moving head stays clamped as it was.
  ['head', { z: 90 }, 'standing head', { body: [1, 0, 0] }],
])('a %s turned by %j is exchanged for a %s, and put back', (from, turned, to, expected, layoutType) => {
  const show = rig(from, turned, layoutType ?? 'straight-truss');
  const exchange = { fixtureIds: ['lamp'], personality: types[to] };
  const permanent = apply(show, exchangeFixtures(show, { ...exchange, mode: 'permanent' }));
  expect(mounted(permanent)).toMatchObject({ at: position, ...expected });

  // The old one comes back as it was, to where the other one hangs by then.
  const away = apply(show, exchangeFixtures(show, { ...exchange, mode: 'temporary' }));
  expect(mounted(away)).toEqual(mounted(permanent));
  const moved = produce(away, ({ fixtures, visualiserLayouts: [layout] }) => {
    const id = fixtures[0]?.id ?? '';
    const place = layout?.fixtures[id];
    if (layout && place) layout.fixtures[id] = movePlacement(place, { position: { y: 5 } });
  });
  const back = apply(moved, putBackFixtures(moved, [moved.fixtures[0]?.id ?? '']));
  expect(mounted(back)).toEqual({ ...mounted(show), at: { ...position, y: 5 } });
});

it('a lamp comes back as it was turned that an earlier version of the desk has exchanged', () => {
  const show = rig('par', aimed, 'straight-truss');
  const exchange = exchangeFixtures(show, { fixtureIds: ['lamp'], personality: types.head, mode: 'temporary' });
  const older = produce(apply(show, exchange), ({ fixtures, fixtureExchanges, visualiserLayouts }) => {
    for (const record of fixtureExchanges) delete record.originalTurns;
    const place = show.visualiserLayouts[0]?.fixtures.lamp;
    Object.assign(visualiserLayouts[0]?.fixtures ?? {}, { [fixtures[0]?.id ?? '']: place });
  });
  const back = apply(older, putBackFixtures(older, [older.fixtures[0]?.id ?? '']));
  expect(mounted(back)).toEqual(mounted(show));
});

it.each<[TypeName, TypeName]>([
  ['par', 'standing par'],
  ['par', 'panel'],
  ['panel', 'par'],
  ['standing par', 'panel'],
])('a fixed lamp lights where the other did: %s, %s', (from, to) => {
  const show = rig(from, aimed, 'straight-truss');
  const exchange = exchangeFixtures(show, { fixtureIds: ['lamp'], personality: types[to], mode: 'permanent' });
  const { at, light } = mounted(show);
  expect(mounted(apply(show, exchange))).toMatchObject({ at, light });
});
