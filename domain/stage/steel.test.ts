/*
 * Builds trusses from separate tubes, as scene objects without a plan or locations, and checks
 * that the steel functions treat them as whole trusses. One test measures the ends that
 * endsOfSteel finds, level and sloping; the other has trussesOfSteel sort the tubes of two
 * trusses.
 */
import { expect, it } from 'vitest';
import { multiplyMatrices, rotationMatrix } from '../core/matrix';
import type { SceneObject } from '../records/scene';
import { normaliseSceneObjects } from './objects';
import { endsOfSteel, trussesOfSteel } from './steel';

/** A truss of 4 m whose underside is at 5 m in its middle, as a plan draws it that has a model for each tube. */
function tubesOfTruss(slope: number, width = 0.3): SceneObject[] {
  const truss = rotationMatrix({ x: 0, y: 0, z: slope }, { x: 0, y: 5, z: 0 });
  const tube = (id: string, size: [number, number, number], x: number, y: number, z: number) => ({
    ...{ id, kind: 'truss', name: id, dimensions: { width: size[0], height: size[1], depth: size[2] } },
    matrix: multiplyMatrices(truss, rotationMatrix({ x: 0, y: 0, z: 0 }, { x, y, z })),
  });
  const edge = width / 2 - 0.025;
  const corners = [-edge, edge].flatMap((z) => [0, width - 0.05].map((y) => [y, z] as const));
  const rungs = [-1.98, 0, 1.98].map((x) => tube(`rung ${x}`, [0.03, width - 0.1, 0.03], x, 0.05, edge));
  const chords = corners.map(([y, z]) => tube(`chord ${y} ${z}`, [4, 0.05, 0.05], 0, y, z));
  // Rungs come first, so the direction of the truss has to come from the longest piece and not
  // from the first.
  return normaliseSceneObjects([...rungs, ...chords]);
}

// Each end is 2 m from the middle, so at 10 degrees it lies 2 * sin(10°), about 0.35 m, higher or
// lower.
it.each([
  [0, 0],
  [10, 2 * Math.sin(Math.PI / 18)],
])('a truss in tubes that slopes by %d degrees ends in the middle of them all', (slope, rise) => {
  const [left, right] = endsOfSteel(tubesOfTruss(slope) as [SceneObject]);
  expect([left.low.y, right.low.y]).toEqual([expect.closeTo(5 - rise), expect.closeTo(5 + rise)]);
  expect([left.low.z, right.low.z]).toEqual([expect.closeTo(0), expect.closeTo(0)]);
  expect(right.high.y - right.low.y).toBeCloseTo(0.3 * Math.cos((slope / 180) * Math.PI));
});

it('tells two trusses above each other apart, and none of their tubes', () => {
  const above = tubesOfTruss(0).map((tube) => ({ ...tube, matrix: [...tube.matrix] }));
  for (const { matrix } of above) matrix[13] = (matrix[13] ?? 0) + 1.2;
  // Chords diagonally across the wide truss are about 0.66 m apart, within the 0.75 m allowed,
  // while the undersides of both trusses are 1.2 m apart.
  const trusses = trussesOfSteel([...tubesOfTruss(0, 0.52), ...above]);
  expect(trusses.map((truss) => truss.length)).toEqual([7, 7]);
});
