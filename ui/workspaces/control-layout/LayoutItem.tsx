/*
 * Draws one item at its cells and, in the edit, move and delete modes, lays a button over it that
 * takes the presses in place of the content. In move mode, pointer travel and arrow keys are
 * turned into whole cells, and each new place goes out through `onArrange`. No place is kept here:
 * the changed item has to come back as a prop before it is drawn there.
 */
import { type CSSProperties, type KeyboardEvent, memo, type PointerEvent, useRef } from 'react';
import { controlLayoutPanelTitle, normaliseControlLayoutItem } from '../../../domain/layout/control-layout';
import type { ControlLayoutItem, ControlWindow } from '../../../domain/records/layout';
import { classes, cssVariables, Panel } from '../../shared';
import { arrowSteps } from '../../shared/page/arrow-steps';
import type { GridMeasure } from '../../shared/page/cells';
import { setPointerCaptureSafely } from '../../shared/page/pointer-capture';
import { PanelActions } from '../PanelActions';
import { View } from '../View';
import { workspaces } from '../workspaces';
import type { LayoutMode } from './ControlLayoutEditor';
import { SingleControl } from './SingleControl';

interface LayoutItemProps {
  item: ControlLayoutItem;
  mode: LayoutMode;
  isSelected: boolean;
  columns: number;
  rows: number;
  /**
   * Asked during each pointer move, so a drag works with the cell size of that moment. Moves are
   * skipped while it gives undefined.
   */
  grid(): GridMeasure | undefined;
  onPress(): void;
  /** The first change of a drag is the one that undo takes back. */
  onArrange(item: ControlLayoutItem, history?: boolean): void;
}

const overlayNames = { edit: 'Edit item', move: 'Move item', delete: 'Delete item' } as const;

export function LayoutItem({ item, mode, isSelected, columns, rows, grid, onPress, onArrange }: LayoutItemProps) {
  const { x, y, w, h } = item;
  // Undefined in any other mode, which leaves the content live. Otherwise the name labels the
  // overlay, and the content is inert, so neither pointer nor keyboard reaches the controls below.
  const overlay = mode === 'edit' || mode === 'move' || mode === 'delete' ? overlayNames[mode] : undefined;
  const arrange = useItemArranging({ item, columns, rows, grid, onPress, onArrange });
  return (
    <div
      className={classes('control-layout-item', overlay && isSelected && 'selected')}
      style={cssVariables({ x, y, w, h })}
    >
      <div className="control-layout-content" inert={overlay !== undefined}>
        <ItemContent item={item} />
      </div>
      {overlay && (
        <button
          type="button"
          className="control-layout-overlay"
          aria-label={overlay}
          onClick={onPress}
          {...(mode === 'move' && arrange('move'))}
        />
      )}
      {mode === 'move' && (
        <button type="button" className="control-layout-resize" aria-label="Resize item" {...arrange('resize')}>
          ↘
        </button>
      )}
    </div>
  );
}

/** Memoised: a control that is not touched is left alone while another one is dragged. */
const ItemContent = memo(function ItemContent({ item }: { item: ControlLayoutItem }) {
  if (item.kind === 'text') return <TextItem item={item} />;
  if (item.kind === 'panel') return item.panel ? <PanelItem panel={item.panel} /> : null;
  return <SingleControl item={item} />;
});

/**
 * CSS does not know 'top', 'middle' and 'bottom' for align-content, so the record's words are
 * translated.
 */
const placements: Record<ControlLayoutItem['verticalAlign'], CSSProperties['alignContent']> = {
  top: 'start',
  middle: 'center',
  bottom: 'end',
};

function TextItem({ item }: { item: ControlLayoutItem }) {
  const { text, fontSize, fontWeight, colour, textAlign, verticalAlign, backgroundColour } = item;
  return (
    <p
      className="control-layout-text"
      style={{
        alignContent: placements[verticalAlign],
        fontSize,
        fontWeight,
        color: colour,
        textAlign,
        background: backgroundColour,
      }}
    >
      {text}
    </p>
  );
}

/** A layout inside a layout stays empty. */
function PanelItem({ panel }: { panel: ControlWindow }) {
  if (panel.view === 'control-layout') return null;
  return (
    <Panel
      title={controlLayoutPanelTitle(panel)}
      icon={workspaces[panel.view]?.icon}
      hideHeader={panel.hideHeader}
      actions={<PanelActions panel={panel} />}
    >
      <View id={panel.view} panel={panel} />
    </Panel>
  );
}

type Grip = 'move' | 'resize';

type ArrangingProps = Pick<LayoutItemProps, 'item' | 'columns' | 'rows' | 'grid' | 'onPress' | 'onArrange'>;

/** Moves and resizes by whole cells, inside the layout. A whole drag is one step for undo. */
function useItemArranging({ item, columns, rows, grid, onPress, onArrange }: ArrangingProps) {
  // A ref, because the next pointer event needs the value at once and no render depends on it.
  // `before` is the item as it was at the press, and `last` stays '' until a change has been
  // reported.
  const drag = useRef<{ pointerId: number; x: number; y: number; before: ControlLayoutItem; last: string }>(undefined);

  // Works from the item it is given, not from the last result, so rounding does not add up over a
  // drag. An item at x 3 moved by -5 would come to -2 and is held at 1; a width of 2 resized by -5
  // is held at 1 too.
  const arranged = (before: ControlLayoutItem, grip: Grip, dx: number, dy: number) => {
    const { x, y, w, h } = before;
    const place = grip === 'move' ? { x: x + dx, y: y + dy } : { w: w + dx, h: h + dy };
    // 0 would stand for the usual size.
    const atLeastOne = Object.fromEntries(Object.entries(place).map(([name, value]) => [name, Math.max(1, value)]));
    return normaliseControlLayoutItem({ ...before, ...atLeastOne }, columns, rows);
  };

  return (grip: Grip) => ({
    onPointerDown(event: PointerEvent) {
      // Takes the main button alone, and ignores a second finger while a drag is running.
      if (event.button !== 0 || drag.current) return;
      onPress();
      const { pointerId, clientX, clientY } = event;
      drag.current = { pointerId, x: clientX, y: clientY, before: item, last: '' };
      // Keeps the moves coming to this button after the pointer has left it, which happens quickly
      // with the small resize handle.
      setPointerCaptureSafely(event.currentTarget, pointerId);
    },
    onPointerMove(event: PointerEvent) {
      const held = drag.current;
      const cell = grid();
      if (event.pointerId !== held?.pointerId || !cell) return;
      // The step falls at half a cell: with columns of 40 pixels, 19 pixels give 0, 20 give 1 and
      // 70 give 2.
      const dx = Math.round((event.clientX - held.x) / cell.column);
      const dy = Math.round((event.clientY - held.y) / cell.row);
      const travel = `${dx}:${dy}`;
      // Nothing is reported while the pointer stays within the same step, nor before the first
      // step. A return to '0:0' after a change does count, or the item could not be dragged back
      // to where it began.
      if (travel === held.last || (held.last === '' && travel === '0:0')) return;
      // Has to run before `last` is set, as the empty string marks the first change. Going from
      // '1:0' to '2:0' reports true, then false.
      onArrange(arranged(held.before, grip, dx, dy), held.last === '');
      held.last = travel;
    },
    onPointerUp: () => {
      drag.current = undefined;
    },
    onPointerCancel: () => {
      drag.current = undefined;
    },
    onKeyDown(event: KeyboardEvent) {
      // Other keys pass through untouched, so Tab and Enter still work. For arrows the default is
      // prevented to keep the page from scrolling, and the step starts from the present item.
      const travel = arrowSteps[event.key];
      if (!travel) return;
      event.preventDefault();
      onArrange(arranged(item, grip, ...travel));
    },
  });
}
