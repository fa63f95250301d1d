export interface Rectangle {
  left: number;
  top: number;
  width: number;
  height: number;
}

/** The rectangle between two corners. */
export function rectangleFromPoints(x1: number, y1: number, x2: number, y2: number): Rectangle {
  return { left: Math.min(x1, x2), top: Math.min(y1, y2), width: Math.abs(x2 - x1), height: Math.abs(y2 - y1) };
}

/** Those that lie in it at least in part; edges that touch don't count. */
export function idsIntersectingRectangle(
  boxes: readonly (Rectangle & { id: string })[],
  { left, top, width, height }: Rectangle,
): string[] {
  return boxes
    .filter(
      (box) =>
        box.left < left + width && box.left + box.width > left && box.top < top + height && box.top + box.height > top,
    )
    .map(({ id }) => id);
}
