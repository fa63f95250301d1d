import type { GridCell } from '../../../domain/layout/grid-placement';
import type { PanelGrid } from '../../../domain/records/layout';

/** What one column and one row of a grid take on the screen, with the gap that follows them. */
export interface GridMeasure {
  left: number;
  top: number;
  width: number;
  height: number;
  column: number;
  row: number;
}

/** A grid that can't be measured, such as one that is not drawn, still has cells of a usual size. */
const USUAL = { column: 88, row: 98 };

export function measureGrid(element: Element, { columns, rows }: PanelGrid): GridMeasure {
  const box = element.getBoundingClientRect();
  const style = getComputedStyle(element);
  const pixels = (length: string) => Number.parseFloat(length) || 0;
  const left = box.left + pixels(style.paddingLeft);
  const top = box.top + pixels(style.paddingTop);
  const width = box.right - pixels(style.paddingRight) - left;
  const height = box.bottom - pixels(style.paddingBottom) - top;
  // A gap stands after each cell but the last.
  const column = (width + pixels(style.columnGap)) / columns;
  const row = (height + pixels(style.rowGap)) / rows;
  return { left, top, width, height, column: column > 0 ? column : USUAL.column, row: row > 0 ? row : USUAL.row };
}

/** The cell under a point, from 1. Nothing outside the grid. */
export function cellAtPoint(
  grid: GridMeasure,
  { columns, rows }: PanelGrid,
  x: number,
  y: number,
): GridCell | undefined {
  const right = x - grid.left;
  const down = y - grid.top;
  if (right < 0 || down < 0 || right > grid.width || down > grid.height) return undefined;
  return {
    x: Math.min(columns, Math.floor(right / grid.column) + 1),
    y: Math.min(rows, Math.floor(down / grid.row) + 1),
  };
}
