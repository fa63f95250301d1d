import { type PointerEvent, type RefObject, useEffect, useRef, useState } from 'react';
import { normaliseControlLayout } from '../../../domain/layout/control-layout';
import {
  freeGridRectangle,
  type GridCell,
  type GridRectangle,
  rectangleBetween,
} from '../../../domain/layout/grid-placement';
import type { ControlLayout, ControlLayoutItem } from '../../../domain/records/layout';
import { ask } from '../../app/ask';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { cssVariables } from '../../shared';
import { cellAtPoint, type GridMeasure, measureGrid } from '../../shared/page/cells';
import { releasePointerCaptureSafely, setPointerCaptureSafely } from '../../shared/page/pointer-capture';
import type { WorkspaceProps } from '../workspace';
import './control-layout.css';
import { changeLayout } from './change-layout';
import { ItemDialog } from './ItemDialog';
import { LayoutItem } from './LayoutItem';
import { newItem } from './new-item';

/** A surface that the operator has designed: panels, playbacks, single keys and texts on a grid of its own. */
export function ControlLayoutEditor({ panel }: WorkspaceProps) {
  const app = useApp();
  const mode = useSlice(app.modes, ({ globalMode }) => globalMode);
  const locked = useSlice(app.window, (state) => state.locked);
  if (!panel) return null;
  const layout = panel.controlLayout ?? normaliseControlLayout();
  const change = (patch: Partial<ControlLayout>, history?: boolean) => changeLayout(app, panel, patch, history);
  const shownMode = locked ? 'none' : mode;
  // What was begun in one mode ends with it.
  return <LayoutCanvas key={shownMode} layout={layout} mode={shownMode} onChange={change} />;
}

export type LayoutMode = 'none' | 'record' | 'edit' | 'move' | 'delete';

interface LayoutCanvasProps {
  layout: ControlLayout;
  mode: LayoutMode;
  onChange(patch: Partial<ControlLayout>, history?: boolean): void;
}

function LayoutCanvas({ layout, mode, onChange }: LayoutCanvasProps) {
  const app = useApp();
  const canvas = useRef<HTMLDivElement>(null);
  const [selected, setSelected] = useState<string>();
  const [edited, setEdited] = useState<ControlLayoutItem>();
  const { items, columns, rows } = layout;
  const isEditing = mode === 'edit';
  const drawing = useDrawnBox(canvas, layout, isEditing && !edited, (area) => open(newItem(area)));

  const open = (item: ControlLayoutItem) => {
    setSelected(item.id);
    setEdited(item);
  };
  const replace = (item: ControlLayoutItem, history?: boolean) =>
    onChange({ items: items.map((one) => (one.id === item.id ? item : one)) }, history);
  const save = (item: ControlLayoutItem) => {
    if (items.some(({ id }) => id === item.id)) replace(item);
    else onChange({ items: [...items, item] });
    setEdited(undefined);
  };
  const remove = async (item: ControlLayoutItem) => {
    const yes = await ask(app, {
      title: 'Delete control?',
      text: 'This removes the item from this layout, not the original control.',
      action: 'Delete Control',
      isDangerous: true,
    });
    if (!yes) return;
    onChange({ items: items.filter(({ id }) => id !== item.id) });
    setEdited(undefined);
    setSelected(undefined);
  };
  const press = (item: ControlLayoutItem) => {
    setSelected(item.id);
    if (isEditing) open(item);
    if (mode === 'delete') remove(item);
  };

  return (
    <div className="control-layout">
      <div
        ref={canvas}
        className="control-layout-canvas"
        data-editing={mode === 'edit' || mode === 'move' || undefined}
        data-touch-drag-scroll-ignore={isEditing || mode === 'move' || undefined}
        style={{ ...cssVariables({ columns, rows }), background: layout.background }}
        {...drawing.handlers}
      >
        {items.map((item) => (
          <LayoutItem
            key={item.id}
            item={item}
            mode={mode}
            isSelected={item.id === selected}
            grid={() => (canvas.current ? measureGrid(canvas.current, layout) : undefined)}
            columns={columns}
            rows={rows}
            onPress={() => press(item)}
            onArrange={replace}
          />
        ))}
        {drawing.box && <div className="area-preview" style={cssVariables({ ...drawing.box })} />}
      </div>
      {edited && (
        <ItemDialog
          item={edited}
          isNew={!items.some(({ id }) => id === edited.id)}
          onSave={save}
          onDelete={() => remove(edited)}
          onClose={() => setEdited(undefined)}
        />
      )}
    </div>
  );
}

/** Draws the place of a new control, over others too, and marks the free cell under the pointer. */
function useDrawnBox(
  canvas: RefObject<HTMLElement | null>,
  layout: ControlLayout,
  enabled: boolean,
  onDrawn: (area: GridRectangle) => void,
) {
  const [box, setBox] = useState<GridRectangle>();
  const drawn = useRef<{ pointerId: number; from: GridCell }>(undefined);
  const hovered = useRef('');

  const cellOf = (event: PointerEvent): GridCell | undefined => {
    const grid = canvas.current && measureGrid(canvas.current, layout);
    return grid ? nearestCell(grid, layout, event.clientX, event.clientY) : undefined;
  };
  const mark = (cell: GridCell | undefined) => {
    const name = cell ? `${cell.x}:${cell.y}` : '';
    if (name === hovered.current) return;
    hovered.current = name;
    setBox(cell && freeGridRectangle(layout.items, layout, cell, cell));
  };
  const end = (event: PointerEvent) => {
    const from = drawn.current?.from;
    if (event.pointerId !== drawn.current?.pointerId) return undefined;
    drawn.current = undefined;
    hovered.current = '';
    releasePointerCaptureSafely(event.currentTarget, event.pointerId);
    setBox(undefined);
    return from;
  };
  useEffect(() => {
    if (enabled) return;
    drawn.current = undefined;
    hovered.current = '';
    setBox(undefined);
  }, [enabled]);

  const handlers = {
    onPointerDown(event: PointerEvent) {
      const from = event.target === event.currentTarget && event.button === 0 ? cellOf(event) : undefined;
      if (!from || drawn.current) return;
      event.preventDefault();
      setPointerCaptureSafely(event.currentTarget, event.pointerId);
      drawn.current = { pointerId: event.pointerId, from };
      setBox(rectangleBetween(from, from));
    },
    onPointerMove(event: PointerEvent) {
      const cell = cellOf(event);
      if (!drawn.current) mark(event.target === event.currentTarget ? cell : undefined);
      else if (event.pointerId === drawn.current.pointerId && cell) setBox(rectangleBetween(drawn.current.from, cell));
    },
    onPointerUp(event: PointerEvent) {
      const to = cellOf(event);
      const from = end(event);
      if (from) onDrawn(rectangleBetween(from, to ?? from));
    },
    onPointerCancel: end,
    onPointerLeave: () => drawn.current || mark(undefined),
  };
  return { box: enabled ? box : undefined, handlers: enabled ? handlers : {} };
}

/** A pointer that has left the canvas still means the cell at its edge. */
function nearestCell(grid: GridMeasure, layout: ControlLayout, x: number, y: number): GridCell | undefined {
  const inside = (at: number, from: number, size: number) => Math.min(from + size, Math.max(from, at));
  return cellAtPoint(grid, layout, inside(x, grid.left, grid.width), inside(y, grid.top, grid.height));
}
