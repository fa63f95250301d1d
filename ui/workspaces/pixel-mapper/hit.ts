import { type Point, rotate } from '../../../domain/pixel-mapper/placement';
import type { PixelMapperCell } from '../../../domain/records/pixel-mapper';

/** So near, in cells of the canvas, a press takes a cell. */
const reach = 1.5;

/** The cell whose middle is nearest, however small it is drawn. */
export function cellToPress(cells: readonly PixelMapperCell[], point: Point): PixelMapperCell | undefined {
  let nearest: PixelMapperCell | undefined;
  let least = reach;
  for (const cell of cells) {
    const distance = Math.hypot(cell.x + 0.5 - point.x, cell.y + 0.5 - point.y);
    if (distance > least || (nearest && distance === least)) continue;
    nearest = cell;
    least = distance;
  }
  return nearest;
}

/** The topmost cell that is drawn at the point. */
export function cellUnder(cells: readonly PixelMapperCell[], point: Point): PixelMapperCell | undefined {
  return cells.findLast(({ x, y, rotation = 0, scaleX = 1, scaleY = 1 }) => {
    const within = rotate({ x: point.x - x - 0.5, y: point.y - y - 0.5 }, -rotation);
    return Math.abs(within.x) <= Math.max(0.25, scaleX / 2) && Math.abs(within.y) <= Math.max(0.25, scaleY / 2);
  });
}
