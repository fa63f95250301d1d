/*
 * Checks that a placement says the same on the plan and in space after a move, and that facing and
 * turning on the plan hold for lamps in different postures. The cases all start from one hanging
 * lamp, which can be shared because movePlacement returns a new object.
 */
import { expect, test } from 'vitest';
import { fixtureRotationRadians, movePlacement, planFacing, rotationFromRadians, rotationOnPlan } from './placement';

const hung = { x: 50, y: 50, rotation: 0, elevation: 6 };

test('a turn to the right on the plan is negative in space, and comes back as it was', () => {
  const turned = movePlacement(hung, { rotation: { x: 10, y: 90, z: -20 } });
  expect(turned).toMatchObject({ rotation: 90, rotationX: 10, rotationZ: -20, rotation3D: { x: 10, y: 90, z: -20 } });
  const inSpace = fixtureRotationRadians(turned);
  expect(inSpace.y).toBeCloseTo(-Math.PI / 2, 10);
  expect(inSpace.x).toBeCloseTo(Math.PI / 18, 10);
  const back = rotationFromRadians(inSpace);
  for (const [axis, angle] of [
    ['x', 10],
    ['y', 90],
    ['z', -20],
  ] as const)
    expect(back[axis]).toBeCloseTo(angle, 10);
});

test('the plan and the space say the same after a move, and what is no number moves nothing', () => {
  // On a stage of 20 by 15 metres, 5 / 20 adds 25 to the middle's 50 and -3 / 15 takes 20 away.
  // 190 degrees folds to -170.
  const moved = movePlacement(hung, { position: { x: 5, z: -3 }, rotation: { y: 190 } });
  expect(moved).toMatchObject({ x: 75, y: 30, elevation: 6, rotation: -170, position3D: { x: 5, y: 6, z: -3 } });
  expect(movePlacement(moved, { position: { x: Number.NaN, y: -2 }, rotation: { y: Number.NaN } })).toMatchObject({
    ...{ x: 75, y: 30, elevation: -2, rotation: -170 },
    position3D: { x: 5, y: -2, z: -3 },
  });
});

// The last two columns are the facing and the own-axis angle after a turn of 10. With x beyond 90
// that angle falls, as from 180 to 170.
test.each([
  ['hanging', { y: 30 }, 30, 40],
  ['standing', { x: 180, y: 180 }, 0, 170],
  ['standing', { x: 180, y: 150 }, 30, 140],
  ['rolled over', { y: 20, z: 180 }, 20, 30],
  ['rolled back', { x: 180, y: 150, z: 180 }, 30, 140],
  // Turned by 60 and then tilted by 50: as a plan has it, the yoke stays where it is.
  ['tilted', { x: 67.2395, y: 33.8258, z: 52.9955 }, 60, 43.8258],
])('a %s fixture (%o) looks %i degrees to the right, and turns there', (_, rotation, facing, turned) => {
  const placement = movePlacement(hung, { rotation });
  expect(planFacing(placement)).toBeCloseTo(facing, 1);
  expect(rotationOnPlan(placement, 10)).toBeCloseTo(turned, 3);
});
