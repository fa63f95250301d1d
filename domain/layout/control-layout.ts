import { mapUnchanged, withFields } from '../core/identity';
import { isRecord } from '../core/maps';
import { clampNumber, toNumber } from '../core/numbers';
import { asObject, oneOf } from '../core/read';
import { capitalise } from '../core/text';
import type { ControlLayout, ControlLayoutItem, ControlLayoutItemKind, ControlWindow } from '../records/layout';

const largestGrid = 64;
const defaultBackground = '#11181d';
const itemKinds: readonly ControlLayoutItemKind[] = ['panel', 'playback', 'palette', 'executor', 'view', 'text'];
const textAligns: readonly ControlLayoutItem['textAlign'][] = ['left', 'center', 'right', 'justify'];
const verticalAligns: readonly ControlLayoutItem['verticalAlign'][] = ['top', 'middle', 'bottom'];

const isHexColour = (value: unknown): value is string => typeof value === 'string' && /^#[0-9a-f]{6}$/i.test(value);

/** A whole number from 1; 0 and what is no number mean that nothing was chosen. */
function gridInteger(value: unknown, fallback: number, max: number): number {
  return clampNumber(Math.round(toNumber(value)) || fallback, 1, max);
}

/** A layout from whatever a file or an older version holds. */
export function normaliseControlLayout(value?: unknown): ControlLayout {
  const layout = asObject(value);
  const columns = gridInteger(layout.columns, 12, largestGrid);
  const rows = gridInteger(layout.rows, 12, largestGrid);
  const items = Array.isArray(layout.items) ? layout.items : [];
  return {
    number: gridInteger(layout.number, 1, 99_999),
    name: typeof layout.name === 'string' ? layout.name : 'Control Layout',
    columns,
    rows,
    background: isHexColour(layout.background) ? layout.background : defaultBackground,
    items: items
      .filter((item) => isRecord(item) && itemKinds.some((kind) => kind === item.kind))
      .map((item) => normaliseControlLayoutItem(item, columns, rows)),
  };
}

/** Narrows an item to the grid and moves it left or up until it fits. */
export function normaliseControlLayoutItem(
  item: Partial<ControlLayoutItem> & Pick<ControlLayoutItem, 'id' | 'kind'>,
  columns: number,
  rows: number,
): ControlLayoutItem {
  const w = gridInteger(item.w, 2, columns);
  const h = gridInteger(item.h, 2, rows);
  return withFields(item as ControlLayoutItem, {
    w,
    h,
    x: gridInteger(item.x, 1, columns - w + 1),
    y: gridInteger(item.y, 1, rows - h + 1),
    fontSize: gridInteger(item.fontSize, 24, 300),
    fontWeight: gridInteger(item.fontWeight, 400, 900),
    textAlign: oneOf(textAligns, item.textAlign, 'left'),
    verticalAlign: oneOf(verticalAligns, item.verticalAlign, 'top'),
    backgroundColour: isHexColour(item.backgroundColour) ? item.backgroundColour : 'transparent',
  });
}

export function controlLayoutPanelTitle(panel: Pick<ControlWindow, 'view' | 'title' | 'paletteType'>): string {
  if (panel.view !== 'palettes') return panel.title;
  return panel.paletteType === 'pixel-map' ? 'Pixel Map' : capitalise(panel.paletteType ?? 'colour');
}

/** The frame of a layout's panel takes on a little of a background that the operator chose. */
export function controlLayoutBackgroundTint(colour: unknown): string | undefined {
  if (!isHexColour(colour) || colour.toLowerCase() === defaultBackground) return undefined;
  return `color-mix(in srgb, ${colour} 25%, #20272d)`;
}

/** Changes the panel with this id, be it the given one or one that its control layout holds. */
export function updatePanelById(panel: ControlWindow, panelId: string, patch: Partial<ControlWindow>): ControlWindow {
  if (panel.id === panelId) return { ...panel, ...patch };
  const layout = panel.controlLayout;
  if (!layout) return panel;
  const items = mapUnchanged(layout.items, (item) =>
    item.panel?.id === panelId ? { ...item, panel: { ...item.panel, ...patch } } : item,
  );
  return withFields(panel, { controlLayout: withFields(layout, { items }) });
}
