import { mapUnchanged, withFields } from '../core/identity';
import { createRecord, isRecord, ownValue } from '../core/maps';
import { clampNumber, toNumber } from '../core/numbers';
import { capitalise } from '../core/text';
import type {
  ControlLayout,
  ControlLayoutItem,
  ControlLayoutItemKind,
  ControlWindow,
  PanelGrid,
  SavedLayout,
} from './records';

const largestGrid = 64;
const defaultBackground = '#11181d';
const itemKinds: readonly ControlLayoutItemKind[] = ['panel', 'playback', 'palette', 'executor', 'view', 'text'];
const textAligns: readonly ControlLayoutItem['textAlign'][] = ['left', 'center', 'right', 'justify'];
const verticalAligns: readonly ControlLayoutItem['verticalAlign'][] = ['top', 'middle', 'bottom'];

const isHexColour = (value: unknown): value is string => typeof value === 'string' && /^#[0-9a-f]{6}$/i.test(value);

const oneOf = <T>(values: readonly T[], value: unknown, fallback: T): T =>
  values.find((known) => known === value) ?? fallback;

/** A whole number from 1; 0 and what is no number mean that nothing was chosen. */
function gridInteger(value: unknown, fallback: number, max: number): number {
  return clampNumber(Math.round(toNumber(value)) || fallback, 1, max);
}

/** A layout from whatever a file or an older version holds. */
export function normaliseControlLayout(value?: unknown): ControlLayout {
  const layout = isRecord(value) ? value : {};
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

/** Which saved view each display shows, by show and then by display. */
export type ActiveLayoutByDisplay = Record<string, Record<string, string>>;

/** Reads the map from its stored text. Whatever is wrong with it, the rest still counts. */
export function parseActiveLayoutByDisplay(stored: unknown): ActiveLayoutByDisplay {
  const shows = createRecord<Record<string, string>>();
  for (const [showKey, displays] of Object.entries(recordOf(stored))) {
    const entries = Object.entries(isRecord(displays) ? displays : {}).filter(
      (entry): entry is [string, string] => typeof entry[1] === 'string' && entry[1] !== '',
    );
    if (entries.length > 0) shows[showKey] = createRecord(entries);
  }
  return shows;
}

function recordOf(stored: unknown): Record<string, unknown> {
  try {
    const value: unknown = typeof stored === 'string' ? JSON.parse(stored) : stored;
    return isRecord(value) ? value : {};
  } catch {
    return {};
  }
}

export function activeLayoutForDisplay(
  active: ActiveLayoutByDisplay,
  showKey: string,
  displayId: string | number,
  viewIds: readonly string[],
): string | undefined {
  const viewId = ownValue(ownValue(active, showKey), String(displayId));
  return viewId !== undefined && viewIds.includes(viewId) ? viewId : undefined;
}

export function setActiveLayoutForDisplay(
  active: ActiveLayoutByDisplay,
  showKey: string,
  displayId: string | number,
  viewId: string,
): ActiveLayoutByDisplay {
  const displays = createRecord([...Object.entries(ownValue(active, showKey) ?? {}), [String(displayId), viewId]]);
  return createRecord([...Object.entries(active), [showKey, displays]]);
}

/** Records the panels on the screen into the active saved view; the same list comes back when nothing differs. */
export function recordSavedLayoutWindows(
  views: SavedLayout[],
  activeViewId: string | undefined,
  panels: readonly ControlWindow[],
  grid: PanelGrid,
  time = Date.now(),
): SavedLayout[] {
  return mapUnchanged(views, (view) => {
    if (!activeViewId || view.id !== activeViewId) return view;
    const sameGrid = view.gridColumns === grid.columns && view.gridRows === grid.rows;
    if (sameGrid && JSON.stringify(view.windows) === JSON.stringify(panels)) return view;
    return {
      ...view,
      windows: structuredClone([...panels]),
      gridColumns: grid.columns,
      gridRows: grid.rows,
      recordedAt: time,
    };
  });
}
