/*
 * Checks the arranging functions by the places that cells end up at. Rows of three-cell bars are
 * built, dragged, aligned, spread, transformed or resized, and the places are compared as rounded
 * pairs. Dragging and aligning return patches by cell id, which have to be laid over the cells
 * first; transforming and resizing return whole cells.
 */
import { expect, test } from 'vitest';
import type { CellLayoutCell, Segment } from '../records/fixture-types';
import type { PixelMapperCell } from '../records/pixel-mapper';
import {
  alignPixelCells,
  type CellSelectionMode,
  type CellShape,
  distributePixelCells,
  dragPixelCells,
  resizePixelLayout,
  transformPixelFixtures,
} from './arrange';
import { autoPlacePixelMapperFixtures, resyncPixelMapperCells } from './placement';

const canvas = { width: 20, height: 10 };

/** Three cells of a fixture, one above the other, for each place. */
const bars = (...middles: [x: number, y: number][]): PixelMapperCell[] =>
  middles.flatMap(([x, y], bar) =>
    [-1, 0, 1].map((offset, segment) => ({
      id: `${bar}.${segment}`,
      fixtureId: `bar-${bar}`,
      segment,
      x,
      y: y + offset,
    })),
  );

/**
 * Rounded to three decimals, since turning by sine and cosine leaves tiny errors that toEqual
 * would not forgive.
 */
const places = (cells: readonly PixelMapperCell[]) => cells.map(({ x, y }) => [x, y].map((place) => +place.toFixed(3)));
const moved = (cells: readonly PixelMapperCell[], patches: Record<string, Partial<PixelMapperCell>>) =>
  cells.map((cell) => ({ ...cell, ...patches[cell.id] }));

test('a dragged fixture stops at the edge in its shape, cells each for themselves', () => {
  const cells = bars([4, 5]);
  const drag = (mode: CellSelectionMode) => moved(cells, dragPixelCells(cells, canvas, { x: 40, y: -4.5 }, mode));
  // The lowest cell is at y 4, so the whole bar goes up by 4 instead of 4.5; across, 20 - 0.01 is
  // the last place.
  expect(places(drag('fixtures'))).toEqual([0, 1, 2].map((y) => [19.99, y]));
  // The patch must leave the field out, so that a value which the cell already has survives.
  expect(drag('fixtures')[0]).not.toHaveProperty('layoutLinked');
  // Here 4 - 4.5 is cut to 0 for the first cell alone, which brings it closer to the second.
  expect(places(drag('subfixtures'))).toEqual([0, 0.5, 1.5].map((y) => [19.99, y]));
  expect(drag('subfixtures').map((cell) => cell.layoutLinked)).toEqual([false, false, false]);
});

test('fixtures are lined up and spread by their middles, pairs only lined up', () => {
  const row = bars([1, 4], [9, 5], [2, 6]);
  const middles = (cells: readonly PixelMapperCell[]) => places(cells.filter(({ segment }) => segment === 1));
  const arrange = (place: typeof alignPixelCells, cells = row) =>
    middles(moved(cells, place(cells, canvas, 'horizontal', 'fixtures')));
  expect(arrange(alignPixelCells)).toEqual([1, 9, 2].map((x) => [x, 5]));
  // Sorted middles 1, 2 and 9 give a step of 4, so the third bar goes from 2 to 5; the order of
  // the cells stays.
  expect(arrange(distributePixelCells)).toEqual([
    [1, 4],
    [9, 5],
    [5, 6],
  ]);
  expect(arrange(distributePixelCells, bars([1, 4], [9, 6]))).toEqual([1, 9].map((x) => [x, 5]));
  const cells = bars([3, 3]);
  expect(places(moved(cells, alignPixelCells(cells, canvas, 'horizontal', 'subfixtures')))).toEqual(
    Array(3).fill([3, 3]),
  );
});

test.each<[CellShape, number[][]]>([
  [{ x: 10 }, [4, 5, 6].map((y) => [10, y])],
  [{ y: 0 }, [0, 1, 2].map((y) => [4, y])],
  [{ rotation: 90 }, [5, 4, 3].map((x) => [x, 5])],
  [{ scaleY: 2 }, [3, 5, 7].map((y) => [4, y])],
  [{ mirrorY: true }, [6, 5, 4].map((y) => [4, y])],
])('%o is set for a fixture as a whole', (shape, expected) => {
  // The slice drops the second bar-0, leaving bar-1 as the fixture that must not change.
  const [own, other] = [bars([4, 5]), bars([0, 0], [9, 5]).slice(3)];
  const changed = transformPixelFixtures([...own, ...other], ['bar-0'], shape, canvas);
  expect(places(changed)).toEqual([...expected, ...places(other)]);
  if (shape.rotation)
    expect(changed.map(({ rotation }) => rotation)).toEqual([90, 90, 90, ...Array(3).fill(undefined)]);
});

test('what follows its cell layout keeps its shape through a turn, a scale and another canvas', () => {
  const layoutOf = (shift: number) => [0, 1, 2].map((x) => ({ layoutX: x + shift, layoutY: 0 }));
  const source = { fixtureId: 'bar-0', x: 40, y: 50, rotation: 90, segmentCount: 3, cellLayout: layoutOf(0) };
  const placed = autoPlacePixelMapperFixtures([source], 20, 10).map((cell, id) => ({ ...cell, id: `${id}` }));
  const turned = transformPixelFixtures(placed, ['bar-0'], { rotation: 180, scaleX: 1.5 }, canvas);
  // Width doubles and height halves; at 180 degrees scaleX becomes 1.5 * 2 = 3 and scaleY 0.5.
  const { cells } = resizePixelLayout({ id: '', name: '', ...canvas, cells: turned }, 40, 5);
  expect(places(cells)).toEqual(places(turned).map(([x = 0, y = 0]) => [x * 2, y / 2]));
  // The type's layout moves as a whole, which changes nothing on the canvas.
  const segments = layoutOf(1).map((cellLayout) => ({ cellLayout: cellLayout as CellLayoutCell }) as Segment);
  const synced = resyncPixelMapperCells(cells, 'bar-0', { segments });
  // A new array shows that the resync did not just hand back its input, which would make the next
  // check empty.
  expect(synced).not.toBe(cells);
  expect(places(synced)).toEqual(places(cells));
});
