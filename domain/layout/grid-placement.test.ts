/*
 * Checks on small and 12 by 12 grids which cells count as taken and which free rectangles are
 * found.
 */
import { expect, test } from 'vitest';
import { freeGridAreas, freeGridRectangle, gridOccupancy, largestFreeGridRectangle } from './grid-placement';

const cell = (x: number, y: number) => ({ x, y });
const item = (x: number, y: number, w = 1, h = 1) => ({ x, y, w, h });
const grid = { columns: 12, rows: 12 };

test('marks what stands in the grid and ignores the rest', () => {
  // The first item runs past the right edge and is cut there. The second has x 0 and w 0.2, which
  // both become 1.
  const taken = gridOccupancy([item(2, 1, 9, 1), item(0, 3, 0.2, 9)], 3, 3);
  expect(taken).toEqual([
    [false, true, true],
    [false, false, false],
    [true, false, false],
  ]);
});

test('the rectangle between two cells', () => {
  expect(freeGridRectangle([], grid, cell(5, 4), cell(2, 1))).toEqual(item(2, 1, 4, 4));
  expect(freeGridRectangle([], grid, cell(-3, 4), cell(99, 4))).toEqual(item(1, 4, 12, 1));
  expect(freeGridRectangle([item(3, 3)], grid, cell(5, 4), cell(2, 1))).toBeUndefined();
});

test('all that is free, in rectangles beside each other', () => {
  expect(freeGridAreas([], grid)).toEqual([item(1, 1, 12, 12)]);
  // The scan meets the free cell 9,6 first and takes 4 by 7 there, which leaves 8 by 3 at the
  // bottom left.
  expect(freeGridAreas([item(1, 1, 12, 5), item(1, 6, 8, 4)], grid)).toEqual([item(9, 6, 4, 7), item(1, 10, 8, 3)]);
  expect(freeGridAreas([item(1, 1, 12, 12)], grid)).toEqual([]);
});

test('the largest free rectangle around a cell', () => {
  expect(largestFreeGridRectangle([], grid, cell(7, 3))).toEqual(item(1, 1, 12, 12));
  // Two cells side by side and two stacked are equally large; the flat one is found first and
  // stays.
  expect(largestFreeGridRectangle([item(2, 2)], { columns: 2, rows: 2 }, cell(1, 1))).toEqual(item(1, 1, 2, 1));
  expect(largestFreeGridRectangle([item(7, 3)], grid, cell(7, 3))).toBeUndefined();
  expect(largestFreeGridRectangle([item(5, 1, 1, 12), item(1, 6, 12, 1)], grid, cell(9, 9))).toEqual(item(6, 7, 7, 6));
});
