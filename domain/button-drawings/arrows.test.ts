/*
 * Writes looks into ids and dash patterns and reads them back, including an older form of id.
 */
import { expect, test } from 'vitest';
import { arrowId, dashPattern, lineStyleOf, lineStyles, readArrowId } from './arrows';

test('an arrow is known again by its id', () => {
  const look = { start: true, end: false, arrowShape: 'stealth', lineStyle: 'dash-dot' } as const;
  expect(arrowId(look, 'm1x-7')).toBe('button-drawing-arrow-1-0-stealth-dashdot-m1x-7');
  expect(readArrowId(arrowId(look, 'm1x-7'))).toEqual({ ...look, suffix: 'm1x-7' });
  expect(readArrowId('button-drawing-arrow-0-1-m1x-7')).toEqual({
    ...{ start: false, end: true, arrowShape: 'triangle', lineStyle: 'solid', suffix: 'm1x-7' },
  });
  expect(readArrowId('arrow-0-1-m1x-7')).toBeUndefined();
});

test('a dash pattern is known at every width, also after it was rounded', () => {
  for (const style of lineStyles) {
    // Rounding turns 8.75 into itself but may shift other lengths by 0.005, well inside the
    // tolerance. Solid has no pattern, and undefined must still read as solid.
    const written = dashPattern(style, 7)?.map((length) => Number(length.toFixed(2)));
    expect(lineStyleOf(written, 7)).toBe(style);
  }
  expect(lineStyleOf([5, 5], 7)).toBeUndefined();
});
