/*
 * Holds the spreading of a cycle over targets to worked numbers. The cases go from the order of
 * the targets, through the slots they share, to the phases and positions that follow from those
 * slots, and end with the reading of stored directions.
 */
import { expect, test } from 'vitest';
import {
  effectCyclePosition,
  effectFixtureOrder,
  effectFixturePhase,
  effectFixtureSlot,
  normaliseEffectDirection,
} from './distribution';

/**
 * The neutral setting: a full cycle of spread and no sharing. Cases override just the fields they
 * are about.
 */
const even = { phase: 0, spread: 360, direction: 'normal' as const, groupSize: 0, blocks: 0, wings: 0 };

test.each([
  ['normal', [0, 1, 2, 3, 4, 5]],
  ['reverse', [5, 4, 3, 2, 1, 0]],
  ['inward', [0, 5, 1, 4, 2, 3]],
  ['outward', [3, 2, 4, 1, 5, 0]],
] as const)('a %s cycle passes six targets in its order', (direction, order) => {
  expect(effectFixtureOrder(6, direction, 'seed')).toEqual(order);
});

test('a random order holds every target once and belongs to its seed', () => {
  const order = effectFixtureOrder(20, 'random', 'chase:0:1');
  // Compares two seeds first, then repeats one, so the order has to vary with the seed and stay
  // put for the same one.
  expect(order).not.toEqual(effectFixtureOrder(20, 'random', 'chase:0:2'));
  expect(order).toEqual(effectFixtureOrder(20, 'random', 'chase:0:1'));
  expect([...order].sort((a, b) => a - b)).toEqual(effectFixtureOrder(20, 'normal', ''));
});

test.each([
  [{ blocks: 2 }, [0, 0, 1, 1, 2, 2, 3, 3], 4],
  [{ groupSize: 3 }, [0, 1, 2, 0, 1, 2, 0, 1], 3],
  [{ wings: 2 }, [0, 1, 2, 3, 3, 2, 1, 0], 4],
  [{ blocks: 2, wings: 2 }, [0, 0, 1, 1, 1, 1, 0, 0], 2],
])('eight targets with %o share slots', (setting, slots, total) => {
  // The expected slots also supply the eight indexes. With blocks and wings of 2, target 5 falls
  // into block 2, which is the first place of the mirrored second wing and so slot 1.
  const found = slots.map((_, index) => effectFixtureSlot(index, 8, { ...even, ...setting }));
  expect(found).toEqual(slots.map((index) => ({ index, total })));
});

test('later targets lag behind by their share of the spread', () => {
  const positions = [0, 1, 2, 3].map((index) => effectCyclePosition(2, index, 4, { ...even, phase: 90 }));
  expect(positions).toEqual([2.25, 2, 1.75, 1.5]);
});

test.each([
  ['reverse', [0, -0.25, -0.5, -0.75]],
  ['inward', [0, 0.5, 0.5, 0]],
  ['outward', [0.5, 0, 0, 0.5]],
] as const)('%s gives four targets their phases', (direction, phases) => {
  const found = [0, 1, 2, 3].map((index) => effectFixturePhase(index, 4, { ...even, direction }));
  expect(found.map((phase) => phase + 0)).toEqual(phases);
});

test('older effects store reverse as -1', () => {
  expect([-1, 'reverse', 'inward', 1, undefined].map(normaliseEffectDirection)).toEqual([
    'reverse',
    'reverse',
    'inward',
    'normal',
    'normal',
  ]);
});
