// What a hand does with cells on the canvas: drags them, lines them up, changes their place and shape. In the mode
// "fixtures" whole fixtures move and keep their shape; cells that are moved by themselves no longer follow the cell layout
// of their fixture type.

import { groupBy } from '../core/maps';
import { clampNumber, meanOf } from '../core/numbers';
import type { PixelMapperCell, PixelMapperLayout } from '../records/pixel-mapper';
import { mean, type Point, rotate } from './placement';

export type CellSelectionMode = 'fixtures' | 'subfixtures';
export type ArrangeDirection = 'horizontal' | 'vertical';
type Axis = 'x' | 'y';
type Canvas = Pick<PixelMapperLayout, 'width' | 'height'>;

/** Changes of cells, by their ids. */
export type CellPatches = Record<string, Partial<PixelMapperCell>>;

/** The fields of cells that are edited together. */
export type CellShape = Partial<
  Pick<PixelMapperCell, 'x' | 'y' | 'rotation' | 'scaleX' | 'scaleY' | 'mirrorX' | 'mirrorY'>
>;

const sizeOn = (canvas: Canvas, axis: Axis) => (axis === 'x' ? canvas.width : canvas.height);

/** Within the canvas, of which the last hundredth of a cell is outside. */
export function clampToCanvas(value: number, canvas: Canvas, axis: Axis): number {
  return clampNumber(value, 0, sizeOn(canvas, axis) - 0.01);
}

export const cellsByFixture = <Cell extends Pick<PixelMapperCell, 'fixtureId'>>(cells: readonly Cell[]) =>
  groupBy(cells, ({ fixtureId }) => fixtureId);

/** Where cells are once the hand has gone so far. `cells` are as they were when it took them. */
export function dragPixelCells(
  cells: readonly PixelMapperCell[],
  canvas: Canvas,
  way: Point,
  mode: CellSelectionMode,
): CellPatches {
  const limited = (axis: Axis) => {
    if (mode === 'subfixtures') return way[axis];
    const places = cells.map((cell) => cell[axis]);
    const room = sizeOn(canvas, axis) - 0.01 - Math.max(...places);
    return Math.max(-Math.min(...places), Math.min(room, way[axis]));
  };
  const x = limited('x');
  const y = limited('y');
  return Object.fromEntries(
    cells.map((cell) => [
      cell.id,
      {
        x: clampToCanvas(cell.x + x, canvas, 'x'),
        y: clampToCanvas(cell.y + y, canvas, 'y'),
        ...(mode === 'subfixtures' && { layoutLinked: false }),
      },
    ]),
  );
}

/** Brings cells onto one line. Fixtures move as a whole, by their middles. */
export function alignPixelCells(
  cells: readonly PixelMapperCell[],
  canvas: Canvas,
  direction: ArrangeDirection,
  mode: CellSelectionMode,
): CellPatches {
  const axis = direction === 'horizontal' ? 'y' : 'x';
  const units = unitsOf(cells, axis, mode);
  const target = meanOf(units.map(({ centre }) => centre));
  return moveUnits(
    units.map((unit) => ({ ...unit, target })),
    canvas,
    axis,
    mode,
  );
}

/** Puts cells at equal distances between the two outermost; fewer than three are aligned. */
export function distributePixelCells(
  cells: readonly PixelMapperCell[],
  canvas: Canvas,
  direction: ArrangeDirection,
  mode: CellSelectionMode,
): CellPatches {
  const axis = direction === 'horizontal' ? 'x' : 'y';
  const units = unitsOf(cells, axis, mode).sort((a, b) => a.centre - b.centre);
  const [first, last] = [units[0]?.centre ?? 0, units.at(-1)?.centre ?? 0];
  if (units.length < 3) return alignPixelCells(cells, canvas, direction, mode);
  const step = (last - first) / (units.length - 1);
  return moveUnits(
    units.map((unit, place) => ({ ...unit, target: first + step * place })),
    canvas,
    axis,
    mode,
  );
}

/** What moves as one, and where it is on the axis. */
interface Unit {
  cells: readonly PixelMapperCell[];
  centre: number;
}

function unitsOf(cells: readonly PixelMapperCell[], axis: Axis, mode: CellSelectionMode): Unit[] {
  const groups = mode === 'fixtures' ? [...cellsByFixture(cells).values()] : cells.map((cell) => [cell]);
  return groups.map((own) => ({ cells: own, centre: mean(own)[axis] }));
}

function moveUnits(
  units: readonly (Unit & { target: number })[],
  canvas: Canvas,
  axis: Axis,
  mode: CellSelectionMode,
): CellPatches {
  return Object.fromEntries(
    units.flatMap(({ cells, centre, target }) =>
      cells.map((cell) => [
        cell.id,
        {
          [axis]: clampToCanvas(cell[axis] + target - centre, canvas, axis),
          ...(mode === 'subfixtures' && { layoutLinked: false }),
        },
      ]),
    ),
  );
}

/**
 * Sets a place or shape of fixtures as wholes: their middle goes to the place, and turning, scaling and mirroring happen
 * around it. They stay on the canvas as far as they fit.
 */
export function transformPixelFixtures(
  cells: readonly PixelMapperCell[],
  fixtureIds: Iterable<string>,
  shape: CellShape,
  canvas: Canvas,
): PixelMapperCell[] {
  const ids = new Set(fixtureIds);
  const changed = new Map<PixelMapperCell, PixelMapperCell>();
  for (const [fixtureId, own] of cellsByFixture(cells)) {
    if (!ids.has(fixtureId)) continue;
    const transformed = transformFixture(own, shape, canvas);
    for (const [place, cell] of own.entries()) changed.set(cell, transformed[place] as PixelMapperCell);
  }
  return cells.map((cell) => changed.get(cell) ?? cell);
}

function transformFixture(own: readonly PixelMapperCell[], shape: CellShape, canvas: Canvas): PixelMapperCell[] {
  const middle = mean(own);
  const before = own[0]?.rotation ?? 0;
  // Cells that look different ways, as around a ring, go on doing so.
  const turn = (shape.rotation ?? before) - before;
  const moved = own.map((cell) => {
    const { scaleX = 1, scaleY = 1, mirrorX = false, mirrorY = false } = cell;
    const next = { scaleX, scaleY, mirrorX, mirrorY, ...shape };
    const local = rotate({ x: cell.x - middle.x, y: cell.y - middle.y }, -before);
    const { x, y } = rotate(
      {
        x: local.x * (next.scaleX / scaleX) * (next.mirrorX === mirrorX ? 1 : -1),
        y: local.y * (next.scaleY / scaleY) * (next.mirrorY === mirrorY ? 1 : -1),
      },
      before + turn,
    );
    const rotation = (cell.rotation ?? 0) + turn;
    return { ...cell, ...next, rotation, x: (shape.x ?? middle.x) + x, y: (shape.y ?? middle.y) + y };
  });
  const x = wayInside(moved, canvas, 'x');
  const y = wayInside(moved, canvas, 'y');
  return x === 0 && y === 0 ? moved : moved.map((cell) => ({ ...cell, x: cell.x + x, y: cell.y + y }));
}

/** How far cells have to go to be on the canvas. What is longer than it stays where it is. */
function wayInside(cells: readonly PixelMapperCell[], canvas: Canvas, axis: Axis): number {
  const places = cells.map((cell) => cell[axis]);
  const low = Math.min(...places);
  const high = Math.max(...places);
  const last = sizeOn(canvas, axis) - 0.01;
  if (high - low > last) return 0;
  return low < 0 ? -low : Math.min(0, last - high);
}

/** A canvas of another size, on which everything has the place and shape that it had, in percent of the canvas. */
export function resizePixelLayout(
  layout: PixelMapperLayout,
  width: number,
  height: number,
): Pick<PixelMapperLayout, 'width' | 'height' | 'cells'> {
  const canvas = { width, height };
  const by = { x: width / layout.width, y: height / layout.height };
  const cells = layout.cells.map((cell) => {
    const along = rotate({ x: 1, y: 0 }, cell.rotation ?? 0);
    return {
      ...cell,
      x: clampToCanvas(cell.x * by.x, canvas, 'x'),
      y: clampToCanvas(cell.y * by.y, canvas, 'y'),
      scaleX: stretched(cell.scaleX, along.x * by.x, along.y * by.y),
      scaleY: stretched(cell.scaleY, along.y * by.x, along.x * by.y),
    };
  });
  return { width, height, cells };
}

const stretched = (scale = 1, x: number, y: number) => Math.max(0.05, scale * Math.hypot(x, y));
