/*
 * Checks nextTile in a sparse grid, with undefined for no tile that way.
 */
import { expect, test } from 'vitest';
import { nextTile } from './next-tile';

test('the arrow keys find the next tile, however far it is', () => {
  // Three columns, and a long gap as between fixtures 8 and 301.
  const tiles = new Set([0, 1, 2, 4, 7, 300, 302]);
  const places = { columns: 3, rows: 101, isKey: (place: number) => tiles.has(place) };
  const go = (from: number, ...arrows: string[]) => arrows.map((arrow) => nextTile(from, `Arrow${arrow}`, places));
  expect(go(0, 'Right', 'Left', 'Down', 'Up')).toEqual([1, undefined, 4, undefined]);
  expect(go(4, 'Right', 'Left', 'Down', 'Up')).toEqual([7, 2, 7, 1]);
  // Place 7 is in column 1. In row 100 the tiles 300 and 302 are equally far from it, and the
  // first one found stays.
  expect(go(7, 'Right', 'Left', 'Down', 'Up')).toEqual([300, 4, 300, 4]);
  expect(go(302, 'Right', 'Left', 'Down', 'Up')).toEqual([undefined, 300, undefined, 7]);
});
