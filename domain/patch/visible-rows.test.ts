/*
 * Checks that rows share the height left by their gaps: 100 px holds 4 rows of (100 - 12) / 4 =
 * 22.
 */
import { expect, it } from 'vitest';
import { fitVisibleRows } from './visible-rows';

it.each([
  [100, 1, 4, 20, 4, 22],
  [100, 6, 4, 20, 6, 20],
  [5000, 1, 0, 20, 32, 156.25],
  [0, 3, 4, 20, 3, 20],
])('%i px high, from %i rows, %i apart, of %i px', (height, rows, gap, rowHeight, visibleRows, tall) => {
  expect(fitVisibleRows(height, rows, gap, rowHeight)).toEqual({ visibleRows, rowHeight: tall });
});
