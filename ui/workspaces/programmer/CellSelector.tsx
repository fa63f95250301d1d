/*
 * Lays out the cells of a fixture as a board on which a press picks one cell and a drag picks all
 * that its rectangle touches. The board captures the pointer, and only the release decides which
 * of the two it was. While dragging, the covered cells already show the outcome, but the owner
 * hears of it at the end. Keyboard presses reach the cell buttons directly.
 */
import { type PointerEvent, useRef, useState } from 'react';
import { cellLayoutBounds } from '../../../domain/gdtf/cell-layout';
import { idsIntersectingRectangle, rectangleFromPoints } from '../../../domain/programmer/marquee';
import type { Segment } from '../../../domain/records/fixture-types';
import { classes } from '../../shared';
import { formatCellNumber } from '../../shared/format';
import { setPointerCaptureSafely } from '../../shared/page/pointer-capture';

/** From one cell to the next, and of a cell itself, in pixels. */
const PITCH = 38;
/**
 * Leaves 4 pixels between neighbours. The buttons below get only their position from here, so
 * their styled size has to agree with this for the marquee to hit what is seen.
 */
const SIZE = 34;
/** A hand that trembles less than this presses a single cell. */
const THRESHOLD = 4;

interface CellSelectorProps {
  label: string;
  cells: readonly Segment[];
  selected: ReadonlySet<string>;
  programmed: ReadonlySet<string>;
  onSelect(cellId: string): void;
  /** Dragged across: `remove` when the drag began on a selected cell, or with Alt held. */
  onMarquee(cellIds: string[], remove: boolean): void;
}

interface Drag {
  /**
   * Moves and releases of other pointers are ignored.
   */
  pointerId: number;
  from: { x: number; y: number };
  to: { x: number; y: number };
  /**
   * Settled at the press; letting go of Alt later changes nothing.
   */
  remove: boolean;
  /** It has left the place where it began. */
  hasMoved: boolean;
}

/** The cells of a fixture where they lie on it. */
export function CellSelector({ label, cells, selected, programmed, onSelect, onMarquee }: CellSelectorProps) {
  const board = useRef<HTMLFieldSetElement>(null);
  const [drag, setDrag] = useState<Drag | null>(null);
  const { minX, minY, width, height } = cellLayoutBounds(cells);
  // Shifts the layout so that its smallest coordinates land at 0: with minX = −1, a cell at
  // layoutX 1 stands at 2 × 38 = 76 pixels. Cells without a layout form a row in the order of the
  // list.
  const boxes = cells.map(({ id, cellLayout }, index) => ({
    id,
    left: ((cellLayout?.layoutX ?? index) - minX) * PITCH,
    top: ((cellLayout?.layoutY ?? 0) - minY) * PITCH,
    width: SIZE,
    height: SIZE,
  }));

  // Asks the document what lies at the point, because captured events name the board and not the
  // cell. A cell of another board does not count.
  const cellUnder = ({ clientX, clientY }: PointerEvent) => {
    const cell = document.elementFromPoint(clientX, clientY)?.closest<HTMLElement>('[data-cell]');
    return cell && board.current?.contains(cell) ? cell.dataset.cell : undefined;
  };
  // Measured from the board's corner, like the boxes, so that the two can be compared.
  const point = ({ clientX, clientY }: PointerEvent) => {
    const box = board.current?.getBoundingClientRect();
    return { x: clientX - (box?.left ?? 0), y: clientY - (box?.top ?? 0) };
  };
  const press = (event: PointerEvent) => {
    // A second finger cannot replace a drag that is under way.
    if (event.button !== 0 || drag) return;
    const cell = cellUnder(event);
    const from = point(event);
    // The press belongs to the board: what it means shows when it ends.
    if (board.current) setPointerCaptureSafely(board.current, event.pointerId);
    const remove = event.altKey || (cell !== undefined && selected.has(cell));
    setDrag({ pointerId: event.pointerId, from, to: from, remove, hasMoved: false });
  };
  const move = (event: PointerEvent) => {
    if (event.pointerId !== drag?.pointerId) return;
    const to = point(event);
    const distance = Math.hypot(to.x - drag.from.x, to.y - drag.from.y);
    // Once it has moved it stays a drag, even if the pointer returns to its start. Moving 3 right
    // and 2 down is about 3.6 pixels and still a press; 3 and 3 is about 4.2 and starts the
    // marquee.
    if (drag.hasMoved || distance >= THRESHOLD) setDrag({ ...drag, to, hasMoved: true });
  };
  const area = drag?.hasMoved ? rectangleFromPoints(drag.from.x, drag.from.y, drag.to.x, drag.to.y) : null;
  // Worked out anew on each render from the drag alone, so the preview and the final selection use
  // the same cells.
  const covered = area ? idsIntersectingRectangle(boxes, area) : [];
  const end = (event: PointerEvent) => {
    if (event.pointerId !== drag?.pointerId) return;
    // Clears the state for the next render; `drag` and `covered` keep their values for the rest of
    // this call.
    setDrag(null);
    if (drag.hasMoved) {
      if (covered.length > 0) onMarquee(covered, drag.remove);
      // A drag that covers no cell ends without effect and is not taken for a press.
      return;
    }
    const cell = cellUnder(event);
    if (cell !== undefined) onSelect(cell);
  };
  // Covered cells show what the release would do to them, the others their present state.
  const isShownSelected = (id: string) => (covered.includes(id) ? !drag?.remove : selected.has(id));

  return (
    <div className="cell-selector">
      <fieldset
        ref={board}
        aria-label={label}
        title="Drag to select cells. Start on a selected cell, or hold Alt, to deselect."
        data-touch-drag-scroll-ignore="true"
        style={{ width: width * PITCH, height: height * PITCH }}
        onPointerDown={press}
        onPointerMove={move}
        onPointerUp={end}
        onPointerCancel={() => setDrag(null)}
        onLostPointerCapture={() => setDrag(null)}
      >
        {cells.map(({ id, name }, index) => (
          <button
            key={id}
            type="button"
            data-cell={id}
            className={classes('cell', isShownSelected(id) && 'selected', programmed.has(id) && 'programmed-corner')}
            aria-label={`${label}: ${name}`}
            aria-pressed={isShownSelected(id)}
            title={programmed.has(id) ? `${name} · Programmed` : name}
            style={{ left: boxes[index]?.left, top: boxes[index]?.top }}
            // From the keyboard: the board has taken those of a pointer.
            onClick={({ detail }) => detail === 0 && onSelect(id)}
          >
            {formatCellNumber(index)}
          </button>
        ))}
        {area && <i className={classes('marquee', drag?.remove && 'removing')} style={{ ...area }} />}
      </fieldset>
    </div>
  );
}
