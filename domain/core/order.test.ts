import { expect, test } from 'vitest';
import {
  computeFanTiming,
  directionFactors,
  fanValuesByDirection,
  interleaveFixturesByType,
  orderByDirection,
  shiftValuesWithinLimits,
  spreadPosition,
} from './order';

test('orders of five and four items', () => {
  expect(orderByDirection(5, 'normal')).toEqual([0, 1, 2, 3, 4]);
  expect(orderByDirection(5, 'reverse')).toEqual([4, 3, 2, 1, 0]);
  expect(orderByDirection(5, 'inward')).toEqual([0, 1, 2, 1, 0]);
  expect(orderByDirection(5, 'outward')).toEqual([2, 1, 0, 1, 2]);
  expect(orderByDirection(4, 'outward')).toEqual([1, 0, 0, 1]);
  // Always taking the first place turns the list by one: 1, 2, 3, 0.
  expect(orderByDirection(4, 'random', () => 0)).toEqual([3, 0, 1, 2]);
});

test('a fan in time ends with the whole change', () => {
  const timing = (overlap: number) => computeFanTiming([0, 1, 2, 3], 4, overlap);
  expect(timing(2)).toEqual({ delaySeconds: [0, 1, 2, 3], fixtureFadeSeconds: 1, totalSeconds: 4 });
  expect(timing(0.5)).toEqual({ delaySeconds: [0, 0.5, 1, 1.5], fixtureFadeSeconds: 2.5, totalSeconds: 4 });
  expect(timing(Number.NaN)).toEqual({ delaySeconds: [0, 0, 0, 0], fixtureFadeSeconds: 4, totalSeconds: 4 });
});

test('a fan of values', () => {
  const fan = (ids: string[], direction: 'normal' | 'inward') =>
    fanValuesByDirection(ids, [50, 50, 95], 50, 60, direction);
  expect(fan(['a', 'b', 'c'], 'normal')).toEqual([40, 50, 100]);
  expect(fan(['a'], 'normal')).toEqual([60]);
  expect(fan(['a', 'b'], 'inward')).toEqual([50, 50]);
  const ids = Array.from({ length: 20 }, (_, index) => `fixture-${index}`);
  expect(directionFactors(ids, 'random')).toEqual(directionFactors(ids, 'random'));
  expect(directionFactors(ids, 'random')).not.toEqual(directionFactors(ids.toReversed(), 'random'));
});

test('moves values together as far as all can go', () => {
  const entries = [10, 90].map((value, index) => ({ fixtureId: `${index}`, value, min: 0, max: 100 }));
  expect(shiftValuesWithinLimits(entries, 50).map((entry) => entry.value)).toEqual([20, 100]);
  expect(shiftValuesWithinLimits(entries, Number.NaN)).toEqual([]);
});

test('places along a line', () => {
  expect([spreadPosition(2, 3), spreadPosition(0, 1), spreadPosition(0, 3, true)]).toEqual([1, 0.5, 0.25]);
  const types = ['A', 'A', 'A', 'A', 'B', 'B'];
  const fixtures = types.map((personalityId, index) => ({ id: `${index}`, fixtureNumber: index + 1, personalityId }));
  const mixed = interleaveFixturesByType(fixtures.toReversed());
  expect(mixed.map((fixture) => fixture.personalityId).join('')).toBe('ABAABA');
});
