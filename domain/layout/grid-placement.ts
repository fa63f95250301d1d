import { clampNumber } from '../core/numbers';
import type { PanelGrid } from '../records/layout';

// Where a new panel or control fits between those that are there. Columns and rows count from 1.

export interface GridCell {
  x: number;
  y: number;
}

export interface GridRectangle extends GridCell {
  w: number;
  h: number;
}

const atLeastOne = (value: number) => Math.max(1, Math.round(value));

/** For each row and column whether something stands there. */
export function gridOccupancy(items: readonly GridRectangle[], columns: number, rows: number): boolean[][] {
  const taken = Array.from({ length: rows }, () => new Array<boolean>(columns).fill(false));
  for (const item of items) {
    const left = atLeastOne(item.x);
    const top = atLeastOne(item.y);
    for (const row of taken.slice(top - 1, top - 1 + atLeastOne(item.h))) {
      row.fill(true, left - 1, left - 1 + atLeastOne(item.w));
    }
  }
  return taken;
}

class FreeCells {
  readonly columns: number;
  readonly rows: number;
  private readonly taken: boolean[][];

  constructor(items: readonly GridRectangle[], grid: PanelGrid) {
    this.columns = atLeastOne(grid.columns);
    this.rows = atLeastOne(grid.rows);
    this.taken = gridOccupancy(items, this.columns, this.rows);
  }

  nearest(cell: GridCell): GridCell {
    return {
      x: clampNumber(Math.round(cell.x), 1, this.columns),
      y: clampNumber(Math.round(cell.y), 1, this.rows),
    };
  }

  isFree({ x, y, w, h }: GridRectangle): boolean {
    return this.taken.slice(y - 1, y - 1 + h).every((row) => !row.slice(x - 1, x - 1 + w).includes(true));
  }
}

/** Holds both cells, in whichever order. */
export function rectangleBetween(a: GridCell, b: GridCell): GridRectangle {
  return {
    x: Math.min(a.x, b.x),
    y: Math.min(a.y, b.y),
    w: Math.abs(a.x - b.x) + 1,
    h: Math.abs(a.y - b.y) + 1,
  };
}

/** The rectangle between two cells when all of it is free. */
export function freeGridRectangle(
  items: readonly GridRectangle[],
  grid: PanelGrid,
  from: GridCell,
  to: GridCell,
): GridRectangle | undefined {
  const cells = new FreeCells(items, grid);
  const rectangle = rectangleBetween(cells.nearest(from), cells.nearest(to));
  return cells.isFree(rectangle) ? rectangle : undefined;
}

/** All that is free, in few rectangles beside each other. */
export function freeGridAreas(items: readonly GridRectangle[], grid: PanelGrid): GridRectangle[] {
  const areas: GridRectangle[] = [];
  let cells = new FreeCells(items, grid);
  for (let y = 1; y <= cells.rows; y += 1) {
    for (let x = 1; x <= cells.columns; x += 1) {
      let best = { x, y, w: 0, h: 0 };
      let w = cells.columns - x + 1;
      for (let h = 1; y + h - 1 <= cells.rows; h += 1) {
        while (w > 0 && !cells.isFree({ x, y: y + h - 1, w, h: 1 })) w -= 1;
        if (w * h > best.w * best.h) best = { x, y, w, h };
      }
      if (best.w === 0) continue;
      areas.push(best);
      cells = new FreeCells([...items, ...areas], grid);
    }
  }
  return areas;
}

/** The largest free rectangle around a cell; of equally large ones the topmost, then the lowest, then the leftmost. */
export function largestFreeGridRectangle(
  items: readonly GridRectangle[],
  grid: PanelGrid,
  around: GridCell,
): GridRectangle | undefined {
  const cells = new FreeCells(items, grid);
  const cell = cells.nearest(around);
  let best: GridRectangle = { ...cell, w: 1, h: 1 };
  if (!cells.isFree(best)) return undefined;
  for (let top = 1; top <= cell.y; top += 1) {
    for (let bottom = cell.y; bottom <= cells.rows; bottom += 1) {
      for (let left = 1; left <= cell.x; left += 1) {
        for (let right = cell.x; right <= cells.columns; right += 1) {
          const rectangle = { x: left, y: top, w: right - left + 1, h: bottom - top + 1 };
          if (rectangle.w * rectangle.h > best.w * best.h && cells.isFree(rectangle)) best = rectangle;
        }
      }
    }
  }
  return best;
}
