import { type PointerEvent, useRef, useState } from 'react';
import type { Segment } from '../../../domain/fixtures/records';
import { idsIntersectingRectangle, type Rectangle, rectangleFromPoints } from '../../../domain/programmer/marquee';
import { classes, cssVariables } from '../../shared';
import { setPointerCaptureSafely } from '../../shared/page/pointer-capture';

interface CellSelectorProps {
  label: string;
  cells: readonly Segment[];
  selected: ReadonlySet<string>;
  programmed: ReadonlySet<string>;
  onSelect(cellId: string): void;
  /** Dragged across: `remove` when the drag began on a selected cell, or with Alt held. */
  onMarquee(cellIds: string[], remove: boolean): void;
}

/** The cells of a fixture where they lie on it. */
export function CellSelector({ label, cells, selected, programmed, onSelect, onMarquee }: CellSelectorProps) {
  const board = useRef<HTMLFieldSetElement>(null);
  const start = useRef<{ x: number; y: number; remove: boolean } | null>(null);
  const [area, setArea] = useState<Rectangle | null>(null);
  const places = cells.map((cell, index) => ({
    x: cell.cellLayout?.layoutX ?? index,
    y: cell.cellLayout?.layoutY ?? 0,
  }));
  const columns = [...new Set(places.map(({ x }) => x))].sort((a, b) => a - b);
  const rows = [...new Set(places.map(({ y }) => y))].sort((a, b) => a - b);

  const point = ({ clientX, clientY }: PointerEvent) => {
    const box = board.current?.getBoundingClientRect();
    return { x: clientX - (box?.left ?? 0), y: clientY - (box?.top ?? 0) };
  };
  const press = (event: PointerEvent) => {
    if (event.button !== 0) return;
    const cell = (event.target as Element).closest<HTMLElement>('[data-cell]')?.dataset.cell;
    start.current = { ...point(event), remove: event.altKey || (cell !== undefined && selected.has(cell)) };
  };
  const move = (event: PointerEvent) => {
    const from = start.current;
    if (!from || !(event.buttons & 1)) return;
    const { x, y } = point(event);
    if (!area && Math.hypot(x - from.x, y - from.y) < 6) return;
    // From here on the press belongs to the marquee, and the cell under it gets no click.
    if (!area && board.current) setPointerCaptureSafely(board.current, event.pointerId);
    setArea(rectangleFromPoints(from.x, from.y, x, y));
  };
  const end = () => {
    const from = start.current;
    start.current = null;
    setArea(null);
    if (!area || !from || !board.current) return;
    const origin = board.current.getBoundingClientRect();
    const boxes = [...board.current.querySelectorAll<HTMLElement>('[data-cell]')].map((element) => {
      const { left, top, width, height } = element.getBoundingClientRect();
      return { id: element.dataset.cell ?? '', left: left - origin.left, top: top - origin.top, width, height };
    });
    const ids = idsIntersectingRectangle(boxes, area);
    if (ids.length > 0) onMarquee(ids, from.remove);
  };

  return (
    <fieldset
      ref={board}
      className="cell-selector"
      aria-label={label}
      data-touch-drag-scroll-ignore="true"
      style={cssVariables({ columns: columns.length, rows: rows.length })}
      onPointerDown={press}
      onPointerMove={move}
      onPointerUp={end}
      onPointerCancel={end}
    >
      {cells.map((cell, index) => (
        <button
          key={cell.id}
          type="button"
          data-cell={cell.id}
          className={classes(
            'cell',
            selected.has(cell.id) && 'selected',
            programmed.has(cell.id) && 'programmed-corner',
          )}
          aria-pressed={selected.has(cell.id)}
          title={cell.name}
          style={{
            gridColumn: columns.indexOf(places[index]?.x ?? 0) + 1,
            gridRow: rows.indexOf(places[index]?.y ?? 0) + 1,
          }}
          onClick={() => onSelect(cell.id)}
        >
          {index + 1}
        </button>
      ))}
      {area && <i className="marquee" style={{ ...area }} />}
    </fieldset>
  );
}
