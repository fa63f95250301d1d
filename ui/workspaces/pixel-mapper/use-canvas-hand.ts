/*
 * Turns pointer and key events on the canvas into a new selection or new cell positions. A press
 * starts either a drag of cells or, away from them, a rectangle; `held` keeps it until release,
 * cancel or a change of layout, mode or editing ends it through `letGo`. Moves only note the
 * latest place of a drag, and a frame of the clock then applies it. The arrow keys take the same
 * path to the cells, but not while a pointer holds something.
 */
import { type KeyboardEvent, type PointerEvent, useEffect, useRef, useState } from 'react';
import { cellsByFixture, clampToCanvas, dragPixelCells } from '../../../domain/pixel-mapper/arrange';
import { expandPixelCellSelection, type Point } from '../../../domain/pixel-mapper/placement';
import type { PixelMapperCell } from '../../../domain/records/pixel-mapper';
import { useApp } from '../../app/context';
import { beginCellDrag, updatePixelMapperCells } from '../../commands/pixel-mapper/cells';
import { arrowSteps } from '../../shared/page/arrow-steps';
import { releasePointerCaptureSafely, setPointerCaptureSafely } from '../../shared/page/pointer-capture';
import { cellToPress } from './hit';
import { type CellChoice, pressKeys } from './use-cell-selection';

/** A hand that trembles less than this, in pixels, presses. */
const slip = 3;
/** In cells of the canvas. */
const leastWay = 0.001;

interface Drag {
  kind: 'cells';
  pointerId: number;
  from: Point;
  /** Of the page, to tell a drag from a press. */
  pressedAt: Point;
  /** As they were when the hand took them. */
  cells: readonly PixelMapperCell[];
  /**
   * The latest place that is not applied yet; `moveCells` empties it when it takes it.
   */
  to?: Point | undefined;
  hasMoved: boolean;
  /**
   * Set only while a frame is waiting, so that a drag has one at a time.
   */
  cancelFrame?: (() => void) | undefined;
}

interface Rectangle {
  kind: 'rectangle';
  pointerId: number;
  from: Point;
  to: Point;
  adds: boolean;
}

/** Chooses cells on the canvas, and moves them: with a pointer, or with the arrow keys. */
export function useCanvasHand(choice: CellChoice, isEditing: boolean) {
  const app = useApp();
  // A ref, so that handlers see a change at once, before the next render; the state beside it only
  // shows the rectangle.
  const held = useRef<Drag | Rectangle | null>(null);
  const [rectangle, showRectangle] = useState<Rectangle | null>(null);
  const { layout, mode } = choice;

  // Runs from a frame or from `letGo`, whichever comes first; the other then finds no `to` and
  // does nothing. The way is counted from the start and applied to the cells as they were taken,
  // so steps don't add up: moves to 2 and then to 3 cells away end at 3, not 5.
  const moveCells = (drag: Drag) => {
    drag.cancelFrame?.();
    drag.cancelFrame = undefined;
    const { from, to } = drag;
    drag.to = undefined;
    if (!to) return;
    const way = { x: to.x - from.x, y: to.y - from.y };
    // Only the first step must be long enough. Later a way of zero counts too, or cells could not
    // be dragged back to their start.
    if (!drag.hasMoved && Math.abs(way.x) < leastWay && Math.abs(way.y) < leastWay) return;
    if (!drag.hasMoved) beginCellDrag(app);
    drag.hasMoved = true;
    updatePixelMapperCells(app, layout.id, dragPixelCells(drag.cells, layout, way, mode));
  };

  // Applies a place that still waits for its frame, then hands back what was held. On a cancel
  // nobody takes the answer, so a rectangle vanishes without choosing.
  const letGo = () => {
    const { current } = held;
    held.current = null;
    showRectangle(null);
    if (current?.kind === 'cells') moveCells(current);
    return current;
  };
  // React runs the cleanups of a commit before its new effects. When layout or mode changes, this
  // therefore still holds the `letGo` of the render before, and the drag ends on the layout it
  // began on.
  const latestLetGo = useRef(letGo);
  useEffect(() => {
    latestLetGo.current = letGo;
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: what a hand holds ends with these
  useEffect(() => () => void latestLetGo.current(), [isEditing, layout.id, mode]);

  // While one pointer holds something, presses of others are ignored. The focus brings the arrow
  // keys here.
  const press = (event: PointerEvent<HTMLElement>) => {
    if (!isEditing || event.button !== 0 || held.current) return;
    event.preventDefault();
    event.currentTarget.focus({ preventScroll: true });
    const { pointerId, currentTarget, clientX, clientY } = event;
    const from = canvasPoint(event, layout);
    const keys = pressKeys(event);
    const cell = cellToPress(layout.cells, from);
    if (!cell) {
      setPointerCaptureSafely(currentTarget, pointerId);
      const drawn: Rectangle = { kind: 'rectangle', pointerId, from, to: from, adds: keys.adds || keys.toggles };
      held.current = drawn;
      showRectangle(drawn);
      return;
    }
    const selected = choice.step(cell.id, keys);
    // A toggling press only changes the selection; it never starts a drag.
    if (keys.toggles) return;
    setPointerCaptureSafely(currentTarget, pointerId);
    // Uses the answer of `step`, because `choice.ids` is still that of the last render.
    const dragged = new Set(selected.includes(cell.id) ? selected : [cell.id]);
    held.current = {
      kind: 'cells',
      pointerId,
      from,
      pressedAt: { x: clientX, y: clientY },
      cells: layout.cells.filter(({ id }) => dragged.has(id)),
      hasMoved: false,
    };
  };

  const move = (event: PointerEvent<HTMLElement>) => {
    const { current } = held;
    if (event.pointerId !== current?.pointerId) return;
    const to = canvasPoint(event, layout);
    if (current.kind === 'rectangle') {
      held.current = { ...current, to };
      showRectangle(held.current);
      return;
    }
    const { pressedAt } = current;
    const isPress = Math.hypot(event.clientX - pressedAt.x, event.clientY - pressedAt.y) < slip;
    // Once a place was noted, a way shorter than `slip` counts as well, so the cells follow the
    // hand back to where it began.
    if (isPress && !current.hasMoved && !current.to) return;
    current.to = to;
    // The latest place counts, once for each picture of the screen.
    current.cancelFrame ??= app.clock.frame(() => moveCells(current));
  };

  const release = (event: PointerEvent<HTMLElement>) => {
    if (event.pointerId !== held.current?.pointerId) return;
    const done = letGo();
    releasePointerCaptureSafely(event.currentTarget, event.pointerId);
    // `hasMoved` is read after `letGo`, which may have made the first step only now.
    if (done?.kind === 'rectangle') selectInside(done);
    else if (done?.hasMoved) app.status.say(`Updated ${done.cells.length} pixel cell position(s)`);
  };

  const selectInside = ({ from, to, adds }: Rectangle) => {
    const isInside = (cell: PixelMapperCell, axis: 'x' | 'y') =>
      cell[axis] >= Math.min(from[axis], to[axis]) && cell[axis] <= Math.max(from[axis], to[axis]);
    const inside = layout.cells.filter((cell) => isInside(cell, 'x') && isInside(cell, 'y'));
    const found = new Set(
      expandPixelCellSelection(
        layout.cells,
        inside.map(({ id }) => id),
        mode,
      ),
    );
    // Without `adds` the found cells replace the selection, so a rectangle around nothing empties
    // it.
    choice.select(adds ? [...new Set([...choice.ids, ...found])] : [...found]);
    if (found.size === 0) return;
    const fixtures = cellsByFixture(layout.cells.filter(({ id }) => found.has(id))).size;
    app.status.say(mode === 'fixtures' ? `Selected ${fixtures} fixture(s)` : `Selected ${found.size} sub-fixture(s)`);
  };

  /** By one cell of the canvas; with Shift by a tenth. */
  const key = (event: KeyboardEvent) => {
    const way = arrowSteps[event.key];
    if (!isEditing || !way || held.current || choice.cells.length === 0) return;
    event.preventDefault();
    const step = event.shiftKey ? 0.1 : 1;
    const [x = 0, y = 0] = way.map((sign) => sign * step);
    beginCellDrag(app, { always: false });
    updatePixelMapperCells(app, layout.id, dragPixelCells(choice.cells, layout, { x, y }, mode));
  };

  return {
    rectangle,
    isHolding: () => held.current !== null,
    handlers: {
      onPointerDown: press,
      onPointerMove: move,
      onPointerUp: release,
      onPointerCancel: letGo,
      onKeyDown: key,
    },
  };
}

/** In cells of the layout, however large the canvas is drawn. */
export function canvasPoint(
  { clientX, clientY, currentTarget }: PointerEvent<HTMLElement>,
  layout: { width: number; height: number },
): Point {
  // On a canvas 800 pixels wide that begins at 100, a pointer at 300 is at 200 / 800 * 40 = 10 in
  // a layout of 40 columns. A canvas without size divides by 1 instead of 0.
  const { left, top, width, height } = currentTarget.getBoundingClientRect();
  return {
    x: clampToCanvas(((clientX - left) / (width || 1)) * layout.width, layout, 'x'),
    y: clampToCanvas(((clientY - top) / (height || 1)) * layout.height, layout, 'y'),
  };
}
