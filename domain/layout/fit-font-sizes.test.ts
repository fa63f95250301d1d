/*
 * Simulates a page with fixed size limits to check the search for fitting font sizes.
 */
import { expect, test } from 'vitest';
import { fitFontSizes } from './fit-font-sizes';

test('each text gets the largest size that fits, all in a few tries', () => {
  const limits = [20, 12, 7.5, 0];
  let tries = 0;
  const sizes = fitFontSizes([12, 12, 12, 12], (tried) => {
    tries++;
    return tried.map((size, text) => size <= (limits[text] ?? 0));
  });
  expect(sizes.slice(0, 2)).toEqual([12, 12]);
  expect(sizes[2]).toBeGreaterThan(7.45);
  expect(sizes[2]).toBeLessThanOrEqual(7.5);
  expect(sizes[3]).toBe(1);
  // One try at the base sizes and nine halvings.
  expect(tries).toBe(10);
});
