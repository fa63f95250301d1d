/*
 * Shows the cells of a mode on a board and, in editing, lets them be selected, dragged, nudged
 * with the arrow keys, arranged or reset. The positions are not kept here: each gesture makes a
 * new personality and hands it to onChange, and the board draws what comes back. Local state
 * covers the editing mode, the selection, the question before a reset and the drag under way.
 * Drags and arrow keys meet in moveCells, which shifts cells from where they are shown and stores
 * the result as custom positions.
 */
import { type KeyboardEvent, type PointerEvent, useState } from 'react';
import { createRecord } from '../../../../../domain/core/maps';
import { roundToTenth } from '../../../../../domain/core/numbers';
import { counted } from '../../../../../domain/core/text';
import {
  arrangeCellLayout,
  buildCellLayout,
  type CellArrangement,
  type CellPosition,
  cellLayoutBounds,
  setCustomCellPositions,
} from '../../../../../domain/gdtf/cell-layout';
import type { Personality, Segment } from '../../../../../domain/records/fixture-types';
import { classes, Key } from '../../../../shared';
import { formatCellNumber } from '../../../../shared/format';
import { setPointerCaptureSafely } from '../../../../shared/page/pointer-capture';
import './cell-layout.css';

/** Pixels from cell to cell. */
const UNIT = 48;

/** With the number of chosen cells from which on it does something. */
const arrangements: readonly (readonly [label: string, arrangement: CellArrangement, atLeast: number])[] = [
  ['Align left', 'left', 2],
  ['Align right', 'right', 2],
  ['Align top', 'top', 2],
  ['Align bottom', 'bottom', 2],
  ['Distribute horizontally', 'horizontal', 3],
  ['Distribute vertically', 'vertical', 3],
  ['Rotate 90°', 'rotate', 0],
  ['Mirror X', 'mirror-x', 0],
  ['Mirror Y', 'mirror-y', 0],
];

/**
 * Shift of one key press in cells, with y growing downwards as on screen. Keys that are not listed
 * give undefined and are left to the browser.
 */
const steps: Readonly<Record<string, readonly [x: number, y: number]>> = {
  ArrowLeft: [-0.1, 0],
  ArrowRight: [0.1, 0],
  ArrowUp: [0, -0.1],
  ArrowDown: [0, 0.1],
};

interface CellLayoutEditorProps {
  /** One mode, with its cell layout. */
  personality: Personality;
  onChange(personality: Personality): void;
}

/**
 * A drag keeps its origin: x and y are the pointer in page pixels at the press, ids the cells that
 * move. Moves are worked out from start and not from the last step, so roundings do not add up,
 * and a cancelled drag can hand start back unchanged.
 */
interface CellDrag {
  x: number;
  y: number;
  ids: readonly string[];
  /** As it was when the drag began. */
  start: Personality;
}

/** Where the cells of a mode lie, for everything that chooses cells by their place. */
export function CellLayoutEditor({ personality, onChange }: CellLayoutEditorProps) {
  const { segments = [], cellLayout } = personality;
  const [isEditing, setEditing] = useState(false);
  const [selected, select] = useState<readonly string[]>([]);
  // The question is asked when the layout is custom, since a reset would discard work. An
  // automatic layout is rebuilt at once.
  const [asksReset, askReset] = useState(false);
  const [drag, setDrag] = useState<CellDrag | null>(null);
  // The board stays where it is under the hand.
  const bounds = cellLayoutBounds(drag?.start.segments ?? segments);
  // All cells in order, for Select all and for the arrangements that need no selection: rotating
  // and mirroring act on the whole layout even when some cells are selected.
  const ids = segments.map(({ id }) => id);

  const reset = () => {
    askReset(false);
    onChange(buildCellLayout(personality, true));
  };
  const press = (event: PointerEvent, id: string) => {
    // Outside editing, and for buttons other than the main one, a press does nothing.
    if (!isEditing || event.button !== 0) return;
    let next = selected;
    // With a modifier the cell is added to the selection or taken out of it. Without one, a cell
    // outside the selection becomes the sole one, while a cell inside it leaves the selection as
    // it is, so that the group can be dragged together.
    if (event.shiftKey || event.ctrlKey || event.metaKey) {
      next = selected.includes(id) ? selected.filter((other) => other !== id) : [...selected, id];
    } else if (!selected.includes(id)) next = [id];
    select(next);
    // A cell just taken out of the selection must not start a drag of the others.
    if (!next.includes(id)) return;
    // With the pointer captured, moves and the release still reach this button when the hand
    // leaves it. Without that, a quick drag could lose its cell and never end.
    setPointerCaptureSafely(event.currentTarget, event.pointerId);
    // Uses next and not selected, as the state set above is not visible until the next draw.
    setDrag({ x: event.clientX, y: event.clientY, ids: next, start: personality });
  };
  const move = ({ clientX, clientY }: PointerEvent) => {
    if (!drag) return;
    // Pixels become cells in steps of a tenth. At 48 pixels a cell, 72 pixels are 1.5 cells, and
    // 50 pixels are 1.04 and become 1.
    const x = roundToTenth((clientX - drag.x) / UNIT);
    const y = roundToTenth((clientY - drag.y) / UNIT);
    onChange(moveCells(drag.start, drag.ids, x, y));
  };
  const step = (event: KeyboardEvent, id: string) => {
    const way = steps[event.key];
    if (!isEditing || !way) return;
    // Keeps the arrow keys from scrolling the page while they move cells.
    event.preventDefault();
    // With Shift a press moves a whole cell instead of a tenth: 0.1 × 10 = 1.
    const reach = event.shiftKey ? 10 : 1;
    // A focused cell outside the selection moves alone, and the selection is left as it is.
    onChange(moveCells(personality, selected.includes(id) ? selected : [id], way[0] * reach, way[1] * reach));
  };

  return (
    <section className="cell-layout">
      <header>
        <h3>Cell Layout</h3>
        <p className="caption" role="status">
          {`${describeLayout(personality)} · ${counted(segments.length, 'cell')}`}
        </p>
        <Key latched={isEditing} disabled={segments.length === 0} onClick={() => setEditing(!isEditing)}>
          Edit Layout
        </Key>
      </header>
      {segments.length === 0 && <p className="caption">No independently addressable cells in this mode.</p>}
      {isEditing && (
        <div className="cell-layout-tools">
          <Key look="quiet" onClick={() => select(ids)}>
            Select all
          </Key>
          <Key look="quiet" onClick={() => select([])}>
            Deselect
          </Key>
          {arrangements.map(([label, arrangement, atLeast]) => (
            <Key
              key={arrangement}
              look="quiet"
              disabled={selected.length < atLeast}
              onClick={() => onChange(arrangeCellLayout(personality, atLeast === 0 ? ids : selected, arrangement))}
            >
              {label}
            </Key>
          ))}
          <Key look="quiet" onClick={() => (cellLayout?.custom ? askReset(true) : reset())}>
            Reset to Geometry
          </Key>
        </div>
      )}
      {segments.length > 0 && (
        <>
          <div className="cell-board-region">
            <fieldset
              className={classes('cell-board', isEditing && 'editing')}
              aria-label="Fixture cell layout"
              data-touch-drag-scroll-ignore={isEditing || undefined}
              style={{
                width: Math.max(288, (bounds.width + 2) * UNIT),
                height: Math.max(144, (bounds.height + 2) * UNIT),
              }}
            >
              {segments.map((segment, index) => {
                // The board leaves one cell of margin on each side. The leftmost cell, with x
                // equal to minX, gets left 48, whatever its own x; a board 8 cells wide is (8 + 2)
                // × 48 = 480 pixels, and small ones do not shrink below 288 by 144.
                const { x, y } = placeOf(segment, index);
                return (
                  <button
                    key={segment.id}
                    type="button"
                    className={classes('cell', isEditing && selected.includes(segment.id) && 'selected')}
                    aria-label={`Cell ${index + 1}: ${segment.name}`}
                    aria-pressed={isEditing ? selected.includes(segment.id) : undefined}
                    title={`${segment.name}\n${physicalText(segment)}`}
                    style={{ left: (x - bounds.minX + 1) * UNIT, top: (y - bounds.minY + 1) * UNIT }}
                    onPointerDown={(event) => press(event, segment.id)}
                    onPointerMove={move}
                    onPointerUp={() => setDrag(null)}
                    onPointerCancel={() => {
                      // A drag broken off by the system is undone, as its moves have already been
                      // handed to onChange one by one.
                      if (drag) onChange(drag.start);
                      setDrag(null);
                    }}
                    // From the keyboard: a pointer has chosen it already.
                    onClick={({ detail }) => isEditing && detail === 0 && select([segment.id])}
                    onKeyDown={(event) => step(event, segment.id)}
                  >
                    {formatCellNumber(index)}
                  </button>
                );
              })}
            </fieldset>
          </div>
          {asksReset && (
            <fieldset className="cell-layout-question" aria-label="Confirm reset">
              <p>Discard this mode’s custom layout?</p>
              <Key look="danger" onClick={reset}>
                Reset layout
              </Key>
              <Key onClick={() => askReset(false)}>Keep custom layout</Key>
            </fieldset>
          )}
          <p className="caption">
            {isEditing && 'Shift/Ctrl-click to select multiple cells, then drag. Arrow keys move selected cells. '}
            Layout changes apply to every fixture using this DMX mode. Save to keep changes; Cancel discards them.
            Physical geometry and DMX addresses are unchanged.
          </p>
        </>
      )}
    </section>
  );
}

function describeLayout({ cellLayout }: Personality): string {
  // Asked first, because a custom layout may still name the geometry as its source.
  if (cellLayout?.custom) return 'Custom layout';
  if (cellLayout?.source === 'geometry') return 'Automatic geometry layout';
  return 'Sequential fallback — no distinct cell geometry';
}

/**
 * A cell without a stored layout stands in a row by its index: the third cell lies at 2, 0. Each
 * coordinate falls back by itself. Drawing and moving both go through here, so a cell moves from
 * where it is seen.
 */
const placeOf = ({ cellLayout }: Segment, index: number) => ({
  x: cellLayout?.layoutX ?? index,
  y: cellLayout?.layoutY ?? 0,
});

function physicalText({ cellLayout }: Segment): string {
  // These are the physical positions, apart from the layout positions that the board edits.
  // Missing ones read as 0.
  const { physicalX = 0, physicalY = 0, physicalZ = 0 } = cellLayout ?? {};
  return `Physical: ${physicalX}, ${physicalY}, ${physicalZ} m`;
}

function moveCells(personality: Personality, ids: readonly string[], x: number, y: number): Personality {
  // Collects new positions for the named cells alone; the others yield an empty list, which
  // flatMap drops. A third cell without a layout, moved 0.1 to the right, goes from 2, 0 to 2.1,
  // 0. The shift has to be in cells, not pixels.
  const positions = (personality.segments ?? []).flatMap((segment, index): [string, CellPosition][] => {
    const place = placeOf(segment, index);
    return ids.includes(segment.id) ? [[segment.id, { layoutX: place.x + x, layoutY: place.y + y }]] : [];
  });
  return setCustomCellPositions(personality, createRecord(positions));
}
