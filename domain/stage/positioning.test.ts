/*
 * Imports small plans and builds a show by hand to check where lamps end up, and which way up.
 * Each test compares the default places that layoutPlacements works out for lamps nobody has
 * placed with those that autoPositionFixturesOnLocations writes into the show. The first test also
 * covers distributedPlacements, the second an exchange of types. Shows are changed through
 * produce, so an earlier one stays usable for comparison.
 */
import { produce } from 'immer';
import { expect, it } from 'vitest';
import { rotationMatrix } from '../core/matrix';
import { at, emptyShow, importRig, model, testLayer, testMvr } from '../mvr/test-rig';
import { replaceFixtures } from '../patch/exchange-fixtures';
import { testFixture, testPersonality, testShow } from '../patch/test-records';
import type { PatchLocation } from '../records/patch';
import type { Show } from '../records/show';
import type { VisualiserLayout, VisualiserLayoutPosition } from '../records/visualiser';
import { distributedPlacements } from './distributing';
import { layoutPlacements } from './layouts';
import { createPatchLocation } from './locations';
import { fixturePosition3D, fixtureRotation3D, planFacing } from './placement';
import { autoPositionFixturesOnLocations } from './positioning';

/**
 * The offset is in millimetres, the length in metres: pieces of 3 at -1500 and 1500 meet at 0 and
 * together cover the same 6 m as one piece at 0.
 */
const piece = (id: string, x: number, length: number) => {
  const size = at(0, 0, 0, `{${length},0,0}{0,0.3,0}{0,0,0.3}`);
  const geometry = `<Geometries>${model('truss.glb', size)}</Geometries>`;
  return `<Truss uuid="${id}" name="${id}">${at(x, 0, 0)}${geometry}<Position>p</Position></Truss>`;
};
const level = '{1,0,0}{0,1,0}{0,0,1}';
/**
 * Metres as across, height and depth, at both ends and the middle of 6 m. The layer's -9000
 * becomes a depth of 9, its 5000 a height of 5.
 */
const levelPlaces = [
  [-3, 5, 9],
  [0, 5, 9],
  [3, 5, 9],
];

// In the last case the truss runs along 0, 0.8, 0.6 of the plan, so 3 m from its middle is 2.4 m
// in depth and 1.8 m in height: 9 - 2.4 = 6.6 and 5 + 1.8 = 6.8.
it.each([
  ['in one piece', piece('a', 0, 6), level, levelPlaces],
  ['in two pieces', piece('a', -1500, 3) + piece('b', 1500, 3), level, levelPlaces],
  ['that the plan does not draw', '', level, levelPlaces],
  [
    'in two pieces, turned and lifted at one end',
    piece('a', -1500, 3) + piece('b', 1500, 3),
    '{0,0.8,0.6}{-1,0,0}{0,-0.6,0.8}',
    [
      [0, 3.2, 11.4],
      [0, 5, 9],
      [0, 6.8, 6.6],
    ],
  ],
])('hangs lamps along a truss %s, far in front of the stage', async (_, steel, axes, places) => {
  const lamps = [-2500, 2500].map((x) => `<Fixture uuid="${x}">${at(x, 0, 0)}<Position>p</Position></Fixture>`);
  const layer = testLayer(steel + lamps.join(''), 'L1', at(0, -9000, 5000, axes));
  const plan = testMvr({ aux: '<Position uuid="p" name="Front"/>', layers: layer });
  const show = produce(await importRig(emptyShow(), plan), ({ fixtures, patchLocations }) => {
    // Has a location but no placement, and its high number puts it last in the order by fixture
    // number.
    fixtures.push(testFixture('new', { fixtureNumber: 99, locationId: patchLocations[0]?.id }));
  });
  const [layout, location] = [show.visualiserLayouts[0] as VisualiserLayout, show.patchLocations[0] as PatchLocation];
  // Adding 0 turns -0 into 0, which toEqual tells apart. Height decides the order where the truss
  // runs straight into the depth and x is the same for its lamps.
  const pointsOf = (placements: Iterable<VisualiserLayoutPosition | undefined>) =>
    [...placements]
      .map((placement) => fixturePosition3D(placement as VisualiserLayoutPosition))
      .map(({ x, y, z }) => [x, y, z].map((value) => Math.round(value * 100) / 100 + 0))
      .sort(([x = 0, y = 0], [otherX = 0, otherY = 0]) => x - otherX || y - otherY);

  expect(places).toContainEqual(pointsOf([layoutPlacements(show, layout).new])[0]);
  // Immer refuses a recipe that changes its draft and also returns a value, so void drops the
  // count.
  const positioned = produce(show, (draft) => void autoPositionFixturesOnLocations(draft));
  expect(pointsOf(Object.values(positioned.visualiserLayout))).toEqual(places);
  const distributed = distributedPlacements(show, layout, location, 'fixture-number', new Set());
  // Distributing keeps the ends free: three lamps on 6 m have 2 m each, so the first and the third
  // are 4 m apart, also on a slope.
  const [[x = 0, y = 0, z = 0] = [], , [otherX = 0, otherY = 0, otherZ = 0] = []] = pointsOf(distributed.values());
  expect(Math.hypot(otherX - x, otherY - y, otherZ - z)).toBeCloseTo(4, 1);
});

it('lets lamps hang and stand whose files are drawn hanging or standing, also after an exchange', () => {
  const type = (id: string, light: number) => {
    // Away from the base.
    const down = -Math.sign(light);
    // For a light at 0.2, down is -1 and flips two axes, which is a half turn and no mirroring.
    const matrix = [1, 0, 0, 0, 0, down, 0, 0, 0, 0, down, 0, 0, 0, light, 1];
    const metadata = {
      gdtfModels: [{ name: 'Body', width: 0.3, height: 0.3, depth: 0.3 }],
      gdtfGeometries: [{ name: 'Lens', type: 'Beam', matrix, children: [] }],
    };
    return testPersonality(id, 'dimmer', { metadata });
  };
  const types = ['hanging', 'standing'];
  const places = { truss: 'straight-truss', floor: 'downstage-floor' } as const;
  const show = testShow({
    personalities: [type('hanging', -0.2), type('standing', 0.2)],
    fixtures: Object.keys(places).flatMap((locationId) =>
      types.map((personalityId) => testFixture(`${personalityId} ${locationId}`, { locationId, personalityId })),
    ),
    patchLocations: Object.entries(places).map(([id, layoutType]) => ({ ...createPatchLocation(), id, layoutType })),
    visualiserLayouts: [{ id: 'one', name: 'One', fixtures: {}, showObjects: [] }],
  });
  /** Which way up the file is, and where the front looks. */
  const turns = (placed: Show) => {
    const placements = layoutPlacements(placed, placed.visualiserLayouts[0] as VisualiserLayout);
    return Object.fromEntries(
      placed.fixtures.map(({ id }) => {
        const placement = placements[id] as VisualiserLayoutPosition;
        const { x, y, z } = fixtureRotation3D(placement);
        // Element 5 is the upward part of the file's own up axis: 1 as drawn, -1 upside down.
        return [id, [Math.round(rotationMatrix({ x, y: -y, z })[5] ?? 0), planFacing(placement)]];
      }),
    );
  };
  // A floor turns a lamp over, and so does a file drawn standing; both together cancel out, which
  // gives 1 for a standing file on the floor.
  const right = {
    'hanging truss': [1, 0],
    'standing truss': [-1, 0],
    'hanging floor': [-1, 0],
    'standing floor': [1, 0],
  };
  expect(turns(show)).toEqual(right);
  const positioned = produce(show, (draft) => void autoPositionFixturesOnLocations(draft));
  expect(turns(positioned)).toEqual(right);

  const exchanged = produce(positioned, (draft) => {
    const others = positioned.fixtures.map((fixture) => ({
      ...fixture,
      personalityId: types.find((id) => id !== fixture.personalityId) ?? '',
    }));
    replaceFixtures(draft, positioned.fixtures, others);
  });
  // The keys are still the ids from before, so 'hanging truss' now has the standing type and must
  // be upside down. The front looks the same way as before.
  expect(turns(exchanged)).toEqual({
    ...{ 'hanging truss': [-1, 0], 'standing truss': [1, 0], 'hanging floor': [1, 0], 'standing floor': [-1, 0] },
  });
});
