import { expect, test } from 'vitest';
import { clampInteger, clampNumber, clampTenths, mapRange } from './numbers';

test.each([
  ['7.6', 3, 8],
  ['no number', 0, 1],
  [null, 5, 1],
  [undefined, 5, 5],
  [{ valueOf: 1, toString: 1 }, 5, 5],
  [2.5, 1, 3],
  [1e9, 1, 512],
])('a whole number from %j', (value, fallback, expected) => {
  expect(clampInteger(value, fallback, 1, 512)).toBe(expected);
});

test('limits numbers and counts anything else as 0', () => {
  expect([clampNumber(130), clampNumber('50'), clampNumber(Number.NaN, 10)]).toEqual([100, 0, 10]);
  expect([clampTenths(0.25, 60), clampTenths(61, 60), clampTenths(undefined, 60)]).toEqual([0.3, 60, 0]);
  expect([mapRange(5, 0, 10, 0, 100), mapRange(-1, 0, 10, 20, 0), mapRange(5, 3, 3, 7, 9)]).toEqual([50, 20, 7]);
});
