/*
 * Checks that fixtures spread evenly along a truss, boom, curve or circle while they keep their
 * aim and their distance from its line. Each case builds a show with one location from the places
 * of its lamps, distributes them, and compares the new places in metres, rounded to centimetres.
 */
import { expect, it } from 'vitest';
import { turnedMatrix } from '../core/matrix';
import { testFixture, testShow } from '../patch/test-records';
import type { PatchLocation } from '../records/patch';
import type { Vector3 } from '../records/scene';
import type { VisualiserLayout, VisualiserLayoutPosition } from '../records/visualiser';
import { distributedPlacements } from './distributing';
import { createPatchLocation } from './locations';
import { normaliseSceneObjects } from './objects';
import { fixturePosition3D } from './placement';

const aim = { x: 40, y: -15, z: 5 };
/**
 * The place on the plan is the same for every lamp; what tells them apart is position3D.
 */
const at = (x: number, y: number, z: number): VisualiserLayoutPosition => ({
  ...{ x: 50, y: 50, rotation: aim.y },
  position3D: { x, y, z },
  rotation3D: aim,
});

/** Lamps 1, 2, 3 and so on, on a truss of 12 m that is turned round. */
function rig(
  placements: readonly (VisualiserLayoutPosition | undefined)[],
  parts: Partial<PatchLocation> = { sceneObjectId: 'truss' },
) {
  // A case that passes its own parts replaces the default ones whole, so its location has no truss
  // unless it names one.
  const location = { ...createPatchLocation(), id: 'here', visualiserX: 50, visualiserY: 50, ...parts };
  const ids = placements.map((_, index) => `${index + 1}`);
  const placed = placements.flatMap((placement, index) => (placement ? [[ids[index], placement]] : []));
  const layout: VisualiserLayout = { id: 'one', name: 'One', fixtures: Object.fromEntries(placed), showObjects: [] };
  const truss = { id: 'truss', kind: 'truss', matrix: turnedMatrix({ x: 0, y: 6, z: 0 }, 180) };
  const show = testShow({
    fixtures: ids.map((id, index) =>
      testFixture(id, { fixtureNumber: index + 1, locationId: 'here', personalityId: index < 2 ? 'spot' : 'wash' }),
    ),
    patchLocations: [location],
    sceneObjects: normaliseSceneObjects([{ ...truss, dimensions: { width: 12, height: 0.3, depth: 0.3 } }]),
    visualiserLayouts: [layout],
  });
  return { show, layout, location };
}

function distribute({ show, layout, location }: ReturnType<typeof rig>, elsewhere: string[] = [], byType = false) {
  const mode = byType ? 'by-type' : 'fixture-number';
  // Sorted by id, so the first result belongs to lamp 1 whatever order the mode has put the lamps
  // in.
  return [...distributedPlacements(show, layout, location, mode, new Set(elsewhere))]
    .sort(([a], [b]) => a.localeCompare(b))
    .map(([, placement]) => placement);
}

/**
 * Adding 0 turns -0 into 0, which toEqual would tell apart.
 */
const rounded = ({ x, y, z }: Vector3) => [x, y, z].map((value) => Math.round(value * 100) / 100 + 0);
const placesOf = (placements: readonly VisualiserLayoutPosition[]) =>
  placements.map((placement) => rounded(fixturePosition3D(placement)));

// Four lamps leave half a gap free at both ends of the 12 m: an eighth is 1.5 m, so they hang at
// -4.5, -1.5, 1.5 and 4.5.
it('moves lamps only along their truss, in the order of their numbers from the end where these begin', () => {
  const lamps = [at(-5.9, 5.8, 0.12), at(-1, 5.2, -0.1), at(-2, 5.8, 0.12), at(3, 5.8, 0.4)];
  const next = distribute(rig(lamps));
  expect(placesOf(next)).toEqual([
    [-4.5, 5.8, 0.12],
    [-1.5, 5.2, -0.1],
    [1.5, 5.8, 0.12],
    [4.5, 5.8, 0.4],
  ]);
  for (const { rotation3D } of next) expect(rotation3D).toEqual(aim);
  expect(placesOf(distribute(rig(lamps.toReversed()))).map(([x]) => x)).toEqual([4.5, 1.5, -1.5, -4.5]);
  // By type, spots 1 and 2 alternate with washes 3 and 4, so lamp 3 comes before lamp 2. A whole
  // gap stays free at the ends: 12 m in fifths gives -3.6 to 3.6.
  expect(placesOf(distribute(rig(lamps), [], true)).map(([x]) => x)).toEqual([-3.6, 1.2, -1.2, 3.6]);
});

it('brings lamps to the truss that are not there yet', () => {
  // Lamp 3 has a place but counts as being elsewhere, so only lamp 1 keeps its height and aim; the
  // others come to the line itself.
  const next = distribute(rig([at(-5, 5.8, 0), undefined, at(8, 0, 6)]), ['3']);
  expect(placesOf(next)).toEqual([
    [-4, 5.8, 0],
    [0, 6, 0],
    [4, 6, 0],
  ]);
  expect(next.map(({ rotation }) => rotation)).toEqual([aim.y, 0, 0]);
});

// Each row gives the location, its lamps and where they should go. On the 4 m boom two lamps go to
// a quarter and three quarters, 1 m and 3 m, and stay 0.1 m beside it.
it.each<[string, Partial<PatchLocation>, number[][], number[][]]>([
  [
    'a boom, upwards',
    { layoutType: 'vertical-boom', lengthMeters: 4 },
    [
      [0.1, 2, 0],
      [0.1, 2.2, 0],
    ],
    [
      [0.1, 1, 0],
      [0.1, 3, 0],
    ],
  ],
  [
    'a boom that lies on the plan',
    { layoutType: 'vertical-boom' },
    [
      [0, 2.4, -3],
      [0, 2.4, 1],
    ],
    [
      [0, 2.4, -1.5],
      [0, 2.4, 1.5],
    ],
  ],
  [
    'a curve, which is turned as its truss is',
    { layoutType: 'curve-down', sceneObjectId: 'truss', lengthMeters: 12 },
    [
      [-6, 5, 0],
      [-3.6, 5, -0.576],
      [6, 5, 0],
    ],
    [
      [-4, 5, -0.5],
      [0, 5, -0.9],
      [4, 5, -0.5],
    ],
  ],
  [
    'a circle',
    { layoutType: 'circle-truss' },
    [
      [-1.53, 5, -0.77],
      [2, 5, 0],
      [-1.53, 5, 0.77],
    ],
    [
      [-0.12, 5, -1.2],
      [2, 5, 0],
      [-0.12, 5, 1.2],
    ],
  ],
])('follows %s', (_, parts, lamps, expected) => {
  const placed = lamps.map(([x = 0, y = 0, z = 0]) => at(x, y, z));
  expect(placesOf(distribute(rig(placed, parts)))).toEqual(expected);
});
