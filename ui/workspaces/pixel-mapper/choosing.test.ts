/*
 * Checks which ids are chosen after a press with different modifier keys, and which cell a point
 * hits: by the nearest middle, or by the shape as drawn.
 */
import { expect, test } from 'vitest';
import type { PixelMapperCell } from '../../../domain/records/pixel-mapper';
import { cellToPress, cellUnder } from './hit';
import { stepPixelSelection } from './use-cell-selection';

const press = { adds: false, toggles: false };

test.each([
  ['a press chooses', ['a'], ['b', 'c'], press, ['b', 'c']],
  ['a press on what is chosen keeps all, to drag it', ['a', 'b', 'c'], ['b', 'c'], press, ['a', 'b', 'c']],
  ['Shift adds', ['a', 'b'], ['b', 'c'], { ...press, adds: true }, ['a', 'b', 'c']],
  ['Control adds', ['a'], ['b', 'c'], { ...press, toggles: true }, ['a', 'b', 'c']],
  ['and takes away', ['a', 'b', 'c'], ['b', 'c'], { ...press, toggles: true }, ['a']],
])('%s', (_, selected, group, keys, expected) => {
  expect(stepPixelSelection(selected, group, keys)).toEqual(expected);
});

test('a press takes the nearest cell, and the pointer names the one that is drawn there', () => {
  const cell = (id: string, x: number, fields: Partial<PixelMapperCell> = {}): PixelMapperCell => ({
    ...{ id, fixtureId: 'f', segment: 0, x, y: 0 },
    ...fields,
  });
  const cells = [cell('a', 0), cell('b', 2), cell('long', 6, { rotation: 90, scaleX: 4 })];
  const at = (x: number, y: number) => [cellToPress(cells, { x, y })?.id, cellUnder(cells, { x, y })?.id];
  expect(at(0.6, 0.6)).toEqual(['a', 'a']);
  // Both middles, at 0.5 and 2.5, are 1 away: the earlier cell wins the tie, and the point lies in
  // neither square.
  expect(at(1.5, 0.5)).toEqual(['a', undefined]);
  expect(at(4.2, 0.5)).toEqual([undefined, undefined]);
  // The middle is 1.9 away, beyond the reach of 1.5, but turned by 90 the width of 4 reaches 2
  // downwards.
  expect(at(6.5, 2.4)).toEqual([undefined, 'long']);
});
