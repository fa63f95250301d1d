import { type GridRectangle, gridOccupancy } from '../../../domain/layout/grid-placement';
import type { ControlLayout } from '../../../domain/records/layout';

/** Where the next control goes: a place of 4 by 4 when there is one, else a single cell. Top and left first. */
export function findFreeSpot({ items, columns, rows }: ControlLayout): GridRectangle | undefined {
  const taken = gridOccupancy(items, columns, rows);
  const find = (w: number, h: number): GridRectangle | undefined => {
    for (let top = 0; top + h <= rows; top += 1) {
      for (let left = 0; left + w <= columns; left += 1) {
        const isFree = taken.slice(top, top + h).every((row) => !row.slice(left, left + w).includes(true));
        if (isFree) return { x: left + 1, y: top + 1, w, h };
      }
    }
  };
  return find(Math.min(4, columns), Math.min(4, rows)) ?? find(1, 1);
}
