import { expect, test } from 'vitest';
import type { MvrScene } from '../records/scene';
import { middleOfStage } from './middle-of-stage';
import { normaliseSceneObjects } from './objects';

const deck = (x: number, z: number, width = 14, depth = 8) => {
  const matrix = [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, x, 0, z, 1];
  return { id: `${x}:${z}`, kind: 'stage', matrix, dimensions: { width, height: 0.6, depth } };
};
const row = (x: number, z: number) => [-6, 0, 6].map((way) => ({ x: x + way, y: 6, z }));

test.each([
  ['from a corner of the building', [deck(12, -25)], row(12, -16), 0, { x: 12, z: -21 }],
  ['from there, with the audience to its right', [deck(12, -25)], row(12, -16), Math.PI / 2, { x: 19, z: -25 }],
  ['from the corner behind a wide stage', [deck(15, 8, 30, 16)], [], 0, { x: 15, z: 16 }],
  ['from a corner, without a stage', [], [...row(12, -16), ...row(12, -26)], 0, { x: 12, z: -21 }],
  ['from the front edge, with lamps over the audience', [deck(0, -4)], row(0, 14), 0, { x: 0, z: 0 }],
  ['from the front edge of a deep stage', [deck(0, -12, 20, 22)], [], 0, { x: 0, z: 0 }],
  ['from the front edge, with only a riser', [deck(6, -5, 2, 2)], [], 0, { x: 0, z: 0 }],
  ['from the stage, without one', [], [...row(0, -4), ...row(0, 24)], 0, { x: 0, z: 0 }],
])('finds the stage of a plan that counts %s', (_, decks, lamps, audience, expected) => {
  const sceneObjects = normaliseSceneObjects(decks);
  expect(middleOfStage({ sceneObjects, mvrScene: {} as MvrScene }, lamps, audience)).toEqual(expected);
  expect(middleOfStage({ sceneObjects }, lamps, audience)).toEqual({ x: 0, z: 0 });
});
