/*
 * Samples the path of an animation wheel at chosen progress values, on arcs, on a line and with a
 * doubled point, and checks the view box text. Progress outside 0 to 1 has to stay at an end.
 */
import { expect, it } from 'vitest';
import { animationSystemViewBox, interpolateAnimationSystem } from './animation-path';

type Point = [x: number, y: number];
type Case = [string, [Point, Point, Point], ...[progress: number, x: number, y: number][]];

/**
 * Cosine and sine of 45 degrees: progress 0.25 is halfway through the first quarter turn.
 */
const diagonal = Math.SQRT1_2;

it.each([
  [
    'over the top, against the clock',
    [
      [1, 0],
      [0, 1],
      [-1, 0],
    ],
    [0.25, diagonal, diagonal],
    [1, -1, 0],
  ],
  [
    'over the top, with the clock',
    [
      [-1, 0],
      [0, 1],
      [1, 0],
    ],
    [0.25, -diagonal, diagonal],
    [0.75, diagonal, diagonal],
  ],
  [
    'along a line',
    [
      [0, 0],
      [1, 0],
      [2, 0],
    ],
    [0.25, 0.5, 0],
    [7, 2, 0],
  ],
  [
    'out of a point that is there twice',
    [
      [0, 0],
      [0, 0],
      [2, 0],
    ],
    [-1, 0, 0],
    [0.75, 1, 0],
  ],
] satisfies Case[])('runs %s', (_, path, ...steps) => {
  for (const [progress, x, y] of steps) {
    const point = interpolateAnimationSystem(path, progress);
    expect(point.map((value) => expect.closeTo(value))).toEqual([x, y]);
  }
});

it('frames the piece at the start of the path', () => {
  // The cast lets an incomplete point through. For `[0.5, 1 / 3]` and 0.25, the left edge is 0.5 +
  // 0.25 - 0.125 = 0.625.
  const frame = (p1: unknown, radius: number) => animationSystemViewBox({ p1: p1 as [number, number], radius });
  expect(frame([0, 0], 0.5)).toBe('0.25 0.25 0.5 0.5');
  expect(frame([0.5, 1 / 3], 0.25)).toBe('0.625 0.208333 0.25 0.25');
  expect([frame([0, 0], 0), frame([0], 0.5), animationSystemViewBox(undefined)]).toEqual([
    undefined,
    undefined,
    undefined,
  ]);
});
