/*
 * Turns pointer input on a board of cells into selection commands for the desk: a drag sends one
 * command with the ids of the covered cells, a tap sends one for the cell under the pointer. The
 * press records the cells with their places and marks, moves redraw the marks and the marquee from
 * that record, the release sends the outcome, and a cancel puts the marks back. The handlers share
 * one drag, which is null between gestures, and a deadline that tells the click of a finished
 * gesture from a later one. The screen is held from the press until release or cancel.
 */
import type { Desk } from '../../desk';
import type { Screen } from '../../screen';

/** Pixels that a finger may slip and still taps. */
const SLIP = 4;
/** Milliseconds after a drag in which a click belongs to it. */
const CLICK_PAUSE = 400;

interface Cell {
  element: Element;
  id: string;
  /**
   * The mark at the press. A cell returns to it when the rectangle leaves it again or the drag is
   * cancelled.
   */
  wasSelected: boolean;
  /**
   * Edges are measured from the board's corner, so they still fit when the board scrolls under the
   * pointer.
   */
  left: number;
  top: number;
  right: number;
  bottom: number;
}

interface Drag {
  board: HTMLElement;
  pointerId: number;
  /** It takes cells out of the selection. */
  deselects: boolean;
  cells: readonly Cell[];
  x: number;
  y: number;
  moved: boolean;
  inside: readonly Cell[];
  marquee: HTMLElement | null;
}

/** Cells are chosen by a tap, or by a rectangle that is drawn over them. */
export function serveCells(page: Document, desk: Desk, screen: Screen): void {
  let drag: Drag | null = null;
  let quietUntil = Number.NEGATIVE_INFINITY;
  const mark = ({ element }: Cell, isSelected: boolean) => element.setAttribute('aria-pressed', String(isSelected));

  const start = (event: PointerEvent) => {
    const { target, pointerId, button, altKey } = event;
    const board = target instanceof Element ? target.closest<HTMLElement>('.board') : null;
    if (!board || button !== 0) return;
    // In the capture phase this keeps the press from the cells and from bubbling listeners. It
    // comes before the check for a running drag, so a second finger is stopped too.
    event.stopPropagation();
    if (drag) return;
    const pressed = (target as Element).closest<HTMLElement>('.cell');
    pressed?.focus();
    const { left: x, top: y } = board.getBoundingClientRect();
    const cells = [...board.querySelectorAll<HTMLElement>('.cell')].map((element) => {
      const { left, top, right, bottom } = element.getBoundingClientRect();
      return {
        element,
        id: element.dataset.cell ?? '',
        wasSelected: element.getAttribute('aria-pressed') === 'true',
        left: left - x,
        top: top - y,
        right: right - x,
        bottom: bottom - y,
      };
    });
    // Alt, or a press on a cell that was selected, makes the rectangle take cells out. A press
    // between cells adds.
    drag = {
      board,
      pointerId,
      deselects: altKey || cells.some(({ element, wasSelected }) => element === pressed && wasSelected),
      cells,
      x: event.clientX - x,
      y: event.clientY - y,
      moved: false,
      inside: [],
      marquee: null,
    };
    board.setPointerCapture(pointerId);
    screen.hold('cells');
  };

  const move = (event: PointerEvent) => {
    if (event.pointerId !== drag?.pointerId) return;
    const { board, cells, deselects } = drag;
    const { left: boardLeft, top: boardTop } = board.getBoundingClientRect();
    const [x, y] = [event.clientX - boardLeft, event.clientY - boardTop];
    // Once past the slip it stays a drag, even if the pointer returns to its start. A slip of 3
    // and 3 pixels is 4.24 and counts.
    drag.moved ||= Math.hypot(x - drag.x, y - drag.y) >= SLIP;
    if (!drag.moved) return;
    const [left, right] = [Math.min(x, drag.x), Math.max(x, drag.x)];
    const [top, bottom] = [Math.min(y, drag.y), Math.max(y, drag.y)];
    // Overlap is enough, touching edges are not: a cell from 38 to 70 is in a rectangle from 60 to
    // 100, but not in one from 70.
    drag.inside = cells.filter(
      (cell) => cell.left < right && cell.right > left && cell.top < bottom && cell.bottom > top,
    );
    // Cells outside go back to their first mark, so a rectangle that shrinks gives back what it
    // had taken.
    for (const cell of cells) mark(cell, drag.inside.includes(cell) ? !deselects : cell.wasSelected);
    drag.marquee ??= board.appendChild(page.createElement('div'));
    drag.marquee.className = deselects ? 'marquee deselects' : 'marquee';
    Object.assign(drag.marquee.style, {
      left: `${left}px`,
      top: `${top}px`,
      width: `${right - left}px`,
      height: `${bottom - top}px`,
    });
  };

  const finish = (event: PointerEvent) => {
    if (event.pointerId !== drag?.pointerId) return;
    const { board, moved, inside, deselects, marquee } = drag;
    const fixtureId = board.dataset.fixture ?? '';
    // The lost capture that follows a release also calls cancel, which must find no drag or it
    // would undo the marks.
    drag = null;
    marquee?.remove();
    quietUntil = performance.now() + CLICK_PAUSE;
    if (moved) {
      desk.send({
        type: 'fixture.segments',
        fixtureId,
        segmentIds: inside.map(({ id }) => id),
        selected: !deselects,
      });
    } else {
      // The capture makes the board the target of this event, so the cell is looked up by its
      // point.
      const cell = page.elementFromPoint(event.clientX, event.clientY)?.closest<HTMLElement>('.cell');
      if (cell && board.contains(cell)) {
        desk.send({ type: 'fixture.segment', fixtureId, segmentId: cell.dataset.cell ?? '' });
      }
    }
    screen.settle();
    screen.release('cells');
  };

  const cancel = ({ pointerId }: PointerEvent) => {
    if (pointerId !== drag?.pointerId) return;
    for (const cell of drag.cells) mark(cell, cell.wasSelected);
    drag.marquee?.remove();
    drag = null;
    screen.release('cells');
  };

  const click = (event: MouseEvent) => {
    // A click from the keyboard has detail 0 and passes, so cells still answer to Enter and Space.
    const isFinger = event.detail > 0 && performance.now() < quietUntil;
    if (isFinger && event.target instanceof Element && event.target.closest('.board')) event.stopPropagation();
  };

  page.addEventListener('pointerdown', start, true);
  page.addEventListener('pointermove', move);
  page.addEventListener('pointerup', finish);
  page.addEventListener('pointercancel', cancel);
  page.addEventListener('lostpointercapture', cancel);
  page.addEventListener('click', click, true);
}
