import { expect, test } from 'vitest';
import { gripOffset, levelAt } from './fader-level';

const track = { top: 100, bottom: 328 };

test('the ends of the thumb’s way are 0 and 100', () => {
  expect([400, 314, 214, 114, 0].map((y) => levelAt(y, track))).toEqual([0, 0, 50, 100, 100]);
});

test('the thumb is held where it was touched, and comes to a press elsewhere', () => {
  expect(gripOffset(224, track, 50)).toBe(10);
  expect(levelAt(224, track, gripOffset(224, track, 50))).toBe(50);
  expect(levelAt(184, track, gripOffset(184, track, 50))).toBe(65);
});

test('a fader lower than its thumb still goes from 0 to 100', () => {
  const low = { top: 100, bottom: 120 };
  expect([111, 110, 109].map((y) => levelAt(y, low))).toEqual([0, 0, 100]);
});
