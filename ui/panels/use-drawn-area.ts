import { type PointerEvent, type RefObject, useEffect, useRef, useState } from 'react';
import {
  freeGridRectangle,
  type GridCell,
  type GridRectangle,
  largestFreeGridRectangle,
} from '../../domain/layout/grid-placement';
import { useApp } from '../app/context';
import { cellAtPoint, measureGrid } from '../shared/page/cells';
import { releasePointerCaptureSafely, setPointerCaptureSafely } from '../shared/page/pointer-capture';

/** Less travel is a press, which asks for all the room that there is. */
const TRAVEL = 5;

interface Draw {
  pointerId: number;
  cell: GridCell;
  x: number;
  y: number;
  moved: boolean;
}

/** Lets an area for a new panel be drawn on the free cells of the grid, and shows what a press would give. */
export function useDrawnArea(
  element: RefObject<HTMLElement | null>,
  enabled: boolean,
  onDrawn: (area: GridRectangle) => void,
) {
  const app = useApp();
  const [preview, setPreview] = useState<GridRectangle>();
  const draw = useRef<Draw>(undefined);
  // The search for the largest area is long: once for each cell that the pointer enters.
  const shown = useRef('');

  useEffect(() => {
    if (enabled) return;
    draw.current = undefined;
    shown.current = '';
    setPreview(undefined);
  }, [enabled]);

  const show = (cell: GridCell | undefined) => {
    const { windows, controlGrid } = app.layout.getState();
    const from = draw.current?.cell;
    const key = cell ? `${cell.x}:${cell.y}:${from !== undefined}` : '';
    if (key === shown.current) return;
    shown.current = key;
    if (!cell) setPreview(undefined);
    else if (from) setPreview(freeGridRectangle(windows, controlGrid, from, cell));
    else setPreview(largestFreeGridRectangle(windows, controlGrid, cell));
  };
  const cellOf = (event: PointerEvent) => {
    const { controlGrid } = app.layout.getState();
    if (!element.current) return undefined;
    return cellAtPoint(measureGrid(element.current, controlGrid), controlGrid, event.clientX, event.clientY);
  };
  const end = (event: PointerEvent) => {
    const ended = draw.current;
    if (event.pointerId !== ended?.pointerId) return undefined;
    draw.current = undefined;
    releasePointerCaptureSafely(event.currentTarget, event.pointerId);
    show(undefined);
    return ended;
  };

  const handlers = {
    onPointerDown(event: PointerEvent) {
      if (event.target !== event.currentTarget || event.button !== 0 || draw.current) return;
      const cell = cellOf(event);
      const { windows, controlGrid } = app.layout.getState();
      if (!cell || !freeGridRectangle(windows, controlGrid, cell, cell)) return;
      event.preventDefault();
      setPointerCaptureSafely(event.currentTarget, event.pointerId);
      draw.current = { pointerId: event.pointerId, cell, x: event.clientX, y: event.clientY, moved: false };
      show(cell);
    },
    onPointerMove(event: PointerEvent) {
      const drawn = draw.current;
      if (drawn && event.pointerId !== drawn.pointerId) return;
      if (drawn) drawn.moved ||= Math.hypot(event.clientX - drawn.x, event.clientY - drawn.y) >= TRAVEL;
      show(drawn || event.target === event.currentTarget ? cellOf(event) : undefined);
    },
    onPointerUp(event: PointerEvent) {
      const cell = cellOf(event);
      const drawn = end(event);
      if (!drawn) return;
      const { windows, controlGrid } = app.layout.getState();
      const area = drawn.moved
        ? freeGridRectangle(windows, controlGrid, drawn.cell, cell ?? drawn.cell)
        : largestFreeGridRectangle(windows, controlGrid, drawn.cell);
      if (area) onDrawn(area);
    },
    onPointerCancel: end,
    onPointerLeave: () => draw.current || show(undefined),
  };
  return { preview: enabled ? preview : undefined, handlers: enabled ? handlers : {} };
}
