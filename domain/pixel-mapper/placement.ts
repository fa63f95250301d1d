// Puts fixtures onto a pixel layout and keeps their cells in the shape of the fixture type.

import { clampNumber, clampPercent, roundToHundredth } from '../core/numbers';
import type { CellLayoutCell, Personality } from '../records/fixture-types';
import type { PixelMapperCell } from '../records/pixel-mapper';

export interface Point {
  x: number;
  y: number;
}

/** One fixture to place, where it stands on the stage. */
export interface PixelPlacementSource {
  fixtureId: string;
  /** Percent of the canvas. */
  x: number;
  y: number;
  /** Degrees. */
  rotation: number;
  segmentCount: number;
  /** The place of each cell within the fixture. */
  cellLayout?: readonly Pick<CellLayoutCell, 'layoutX' | 'layoutY'>[];
}

/** Cells stand at most so far apart, in cells of the canvas. */
const spacing = 0.8;

/**
 * Cell coordinates have whole numbers at the cell centres, so an axis runs from 0 to size - 1. An
 * axis of one cell or fewer leaves only 0.
 */
function clampToPixelAxis(value: number, size: number): number {
  return clampNumber(value, 0, Math.max(0, size - 1));
}

/** One cell for each segment, still without ids. */
export function autoPlacePixelMapperFixtures(
  sources: readonly PixelPlacementSource[],
  width: number,
  height: number,
): Omit<PixelMapperCell, 'id'>[] {
  const size = { x: Math.max(1, width), y: Math.max(1, height) };
  return sources.flatMap((source) => {
    // Rounded and at least 1, so a fixture without segments still gets one cell.
    const count = Math.max(1, Math.round(source.segmentCount));
    const rotation = Number.isFinite(source.rotation) ? source.rotation : 0;
    // Percent run from edge to edge, but cell 0 has its centre at 0, hence the half cell off. On a
    // width of 10, 50 % gives 4.5, between cells 4 and 5, and 100 % gives 9.5, held at 9.
    const centre = {
      x: clampToPixelAxis((source.x / 100) * size.x - 0.5, size.x),
      y: clampToPixelAxis((source.y / 100) * size.y - 0.5, size.y),
    };
    const { cellLayout } = source;
    const shape = { rotation, scaleX: 1, scaleY: 1, mirrorX: false, mirrorY: false };
    // A missing layout, or one with another number of entries, can't be matched to the segments.
    // These cells get no layoutPosition, so resyncPixelMapperCells later leaves them where they
    // are.
    if (cellLayout?.length !== count) {
      return placeInLine(count, centre, rotation, size).map((point, segment) => ({
        fixtureId: source.fixtureId,
        segment,
        ...point,
        ...shape,
      }));
    }
    const layout = cellLayout.map(({ layoutX, layoutY }) => ({ x: layoutX, y: layoutY }));
    const { points, unit } = placeInShape(layout, centre, rotation, size);
    return points.map((point, segment) => ({
      fixtureId: source.fixtureId,
      segment,
      ...point,
      ...shape,
      layoutPosition: { ...(layout[segment] as Point), unit },
      layoutLinked: true,
    }));
  });
}

function placeInLine(count: number, centre: Point, rotation: number, size: Point): Point[] {
  // Five cells take 0.8 × 4 = 3.2, unless the longer side of the canvas less one cell is shorter;
  // then they stand closer together.
  const length = Math.min(Math.max(size.x, size.y) - 1, Math.max(0, spacing * (count - 1)));
  return Array.from({ length: count }, (_, index) => {
    // Runs from minus half the length to plus half: -1.6, -0.8, 0, 0.8, 1.6 for five cells. A
    // single cell would divide 0 by 0, so it stays at the centre.
    const distance = count === 1 ? 0 : (index / (count - 1) - 0.5) * length;
    const { x, y } = rotate({ x: distance, y: 0 }, rotation);
    // Held point by point, so cells of a line near an edge may end up on the same place, whereas
    // placeInShape keeps the distances in proportion.
    return { x: clampToPixelAxis(centre.x + x, size.x), y: clampToPixelAxis(centre.y + y, size.y) };
  });
}

/** As large as fits, and moved into the canvas as a whole. */
function placeInShape(
  layout: Point[],
  centre: Point,
  rotation: number,
  size: Point,
): { points: Point[]; unit: number } {
  const middle = mean(layout);
  // Turned before it is measured, because the turned shape is what has to fit into the canvas.
  const rotated = layout.map(({ x, y }) => rotate({ x: x - middle.x, y: y - middle.y }, rotation));
  const low = { x: Math.min(...rotated.map(({ x }) => x)), y: Math.min(...rotated.map(({ y }) => y)) };
  const high = { x: Math.max(...rotated.map(({ x }) => x)), y: Math.max(...rotated.map(({ y }) => y)) };
  // The scale from layout steps to cells. A row of four, 3 steps long, on a canvas 3 wide and 9
  // high gets 2 / 3, as 0.8 would stick out. An axis on which the shape has no extent counts as 1,
  // which avoids dividing by zero.
  const unit = Math.min(spacing, (size.x - 1) / (high.x - low.x || 1), (size.y - 1) / (high.y - low.y || 1));
  // Moves the centre just far enough that both ends lie inside. With a reach of 1.5 steps each
  // way, unit 0.8 and a width of 10, the centre must lie within 1.2..7.8, so 9 becomes 7.8.
  const inside = (axis: 'x' | 'y') =>
    Math.max(-low[axis] * unit, Math.min(size[axis] - 1 - high[axis] * unit, centre[axis]));
  const moved = { x: inside('x'), y: inside('y') };
  return { points: rotated.map(({ x, y }) => ({ x: moved.x + x * unit, y: moved.y + y * unit })), unit };
}

/**
 * Turns about the origin, so callers pass offsets from their centre. 90 degrees take (1, 0) to (0,
 * 1).
 */
export function rotate({ x, y }: Point, degrees: number): Point {
  const angle = (degrees * Math.PI) / 180;
  const cos = Math.cos(angle);
  const sin = Math.sin(angle);
  return { x: x * cos - y * sin, y: x * sin + y * cos };
}

/** The middle of some places. */
export function mean(points: readonly Point[]): Point {
  // An empty list gives NaN. The callers here pass at least one point.
  const sum = points.reduce((total, { x, y }) => ({ x: total.x + x, y: total.y + y }), { x: 0, y: 0 });
  return { x: sum.x / points.length, y: sum.y / points.length };
}

/** After a change of the fixture type's cell layout: moves the fixture's linked cells along. Else the same list. */
export function resyncPixelMapperCells(
  cells: PixelMapperCell[],
  fixtureId: string,
  personality: Pick<Personality, 'segments'>,
): PixelMapperCell[] {
  const segments = personality.segments ?? [];
  const own = cells.filter((cell) => cell.fixtureId === fixtureId);
  const mapped = new Set(own.map((cell) => cell.segment));
  // Equal counts and a cell for each index together mean exactly one cell per segment. Segments 0,
  // 1, 1 of three fail, as 2 is missing.
  if (own.length === 0 || own.length !== segments.length || !segments.every((_, index) => mapped.has(index))) {
    return cells;
  }
  const layout: Point[] = [];
  for (const { cellLayout } of segments) {
    if (!cellLayout) return cells;
    layout.push({ x: cellLayout.layoutX, y: cellLayout.layoutY });
  }
  const isInPlace = ({ segment, layoutPosition }: PixelMapperCell) =>
    layoutPosition?.x === layout[segment]?.x && layoutPosition?.y === layout[segment]?.y;
  // One cell that is unlinked or has no layoutPosition keeps the whole fixture as it is; a
  // layoutLinked left undefined counts as linked. The same array comes back when nothing moves, so
  // callers can compare by identity.
  if (own.some((cell) => cell.layoutLinked === false || !cell.layoutPosition) || own.every(isInPlace)) return cells;

  // The new shape is built around where the cells stand now, not around the fixture's place on the
  // stage, so a fixture moved by hand stays there.
  const centre = mean(own);
  const middle = mean(layout);
  // The first cell's rotation turns the whole fixture, so that its cells keep one common shape.
  const rotation = own[0]?.rotation ?? 0;
  return cells.map((cell) => {
    const { layoutPosition } = cell;
    const place = layout[cell.segment];
    if (cell.fixtureId !== fixtureId || !layoutPosition || !place) return cell;
    const { unit, unitX = unit, unitY = unit } = layoutPosition;
    // Scale and mirror work along the fixture's own axes, so they come before the turn. One step
    // right of the middle, at unitX 0.8, scaleX 2 and mirrored, becomes -1.6.
    const moved = rotate(
      {
        x: (place.x - middle.x) * unitX * (cell.scaleX ?? 1) * (cell.mirrorX ? -1 : 1),
        y: (place.y - middle.y) * unitY * (cell.scaleY ?? 1) * (cell.mirrorY ? -1 : 1),
      },
      rotation,
    );
    // Keeps the place just used, so that the next call with the same layout finds the cells in
    // place and changes nothing.
    return {
      ...cell,
      x: centre.x + moved.x,
      y: centre.y + moved.y,
      layoutPosition: { ...place, unit, unitX, unitY },
    };
  });
}

/** The ids to select for chosen cells: these alone, or every cell of their fixtures. */
export function expandPixelCellSelection(
  cells: readonly PixelMapperCell[],
  chosenIds: Iterable<string>,
  mode: 'fixtures' | 'subfixtures',
): string[] {
  // Works as a filter on the cells: the ids come out in the order of the cells, without duplicates
  // in the choice or ids that no cell has.
  const chosen = new Set(chosenIds);
  const direct = cells.filter((cell) => chosen.has(cell.id));
  if (mode === 'subfixtures') return direct.map((cell) => cell.id);
  const fixtures = new Set(direct.map((cell) => cell.fixtureId));
  return cells.filter((cell) => fixtures.has(cell.fixtureId)).map((cell) => cell.id);
}

/** A place in cells as percent of the canvas, in hundredths. */
export function pixelToPercent(value: number, size: number): number {
  // A size below 1 or not finite counts as 1, so the division holds. 5 of 20 cells are 25 %,
  // without the half cell that placing fixtures takes off.
  const length = Math.max(1, Number.isFinite(size) ? size : 1);
  return toHundredths(((Number.isFinite(value) ? value : 0) / length) * 100);
}

export function percentToPixel(percent: number, size: number): number {
  // Stays 0.01 below the size, so that 100 % of 20 is 19.99 and still falls within the last cell.
  return Math.max(0, Math.min(size - 0.01, (toHundredths(percent) / 100) * size));
}

function toHundredths(percent: number): number {
  return roundToHundredth(clampPercent(percent));
}
