import { mapUnchanged } from '../../../domain/core/identity';
import { createId } from '../../../domain/core/ids';
import { capitalise, messageOf } from '../../../domain/core/text';
import { normaliseControlLayout, updatePanelById } from '../../../domain/layout/control-layout';
import { freeGridAreas, type GridRectangle } from '../../../domain/layout/grid-placement';
import { tileGridOf } from '../../../domain/layout/grids';
import { panelTitles } from '../../../domain/layout/panel-kinds';
import { normaliseViewWindow } from '../../../domain/layout/views';
import type { ControlWindow, PanelGrid, PanelKind } from '../../../domain/records/layout';
import type { PaletteType } from '../../../domain/records/palettes';
import type { App } from '../../app/app';
import { ask } from '../../app/ask';
import { recordUndoHistory } from '../../app/history';
import { markShowDirty } from '../../app/unsaved';
import { storeActiveView } from '../../app/views';

/** What the operator sees a panel do before it is gone. */
const CLOSING_MS = 340;

/**
 * Changes a panel of the screen, or one inside a control layout. Without history it is something that happens all the
 * time, such as a dragged edge or a moved camera; only that goes on while the interface is locked.
 */
export function updatePanel(
  app: App,
  panelId: string,
  patch: Partial<ControlWindow>,
  { history = true }: { history?: boolean } = {},
): void {
  if (history && app.window.getState().locked) return;
  if (history) recordUndoHistory(app, 'Update panel');
  const { windows, controlGrid } = app.layout.getState();
  const changed = mapUnchanged(windows, (panel) => {
    if (panel.id !== panelId) return updatePanelById(panel, panelId, patch);
    const fitted = normaliseViewWindow({ ...panel, ...patch }, controlGrid);
    return { ...fitted, title: patch.title ?? panelTitle(fitted, panel) };
  });
  if (changed !== windows) app.layout.setState({ windows: changed });
}

/** The end of a drag that has changed the arrangement. */
export function commitPanels(app: App): void {
  storeActiveView(app);
  markShowDirty(app);
}

/** Of a new panel, in cells. */
const USUAL_WIDTH = 4;

/** The first free area in which a panel is of use. */
function areaForPanel(windows: readonly ControlWindow[], grid: PanelGrid): GridRectangle | undefined {
  const free = freeGridAreas(windows, grid);
  const firstOf = (width: number, height: number) => free.find(({ w, h }) => w >= width && h >= height);
  return firstOf(USUAL_WIDTH, 3) ?? firstOf(2, 2);
}

export function addPanel(
  app: App,
  view: PanelKind = 'fixtures',
  area?: GridRectangle,
  paletteType: PaletteType = 'colour',
): void {
  recordUndoHistory(app, 'Add panel');
  const { windows, controlGrid } = app.layout.getState();
  const tiles = tileGridOf(view);
  const label = panelTitles.get(view);
  const free = area ?? areaForPanel(windows, controlGrid);
  const place = free ?? { x: 1, y: 1, w: USUAL_WIDTH, h: 3 };
  const highest = Math.max(0, ...windows.map((panel) => panel.controlLayout?.number ?? 0));
  const added: Partial<ControlWindow> = {
    id: createId('window'),
    view,
    paletteType,
    title: view === 'palettes' ? `${capitalise(paletteType)} Palettes` : (label ?? 'Panel'),
    ...(view === 'control-layout' && { controlLayout: normaliseControlLayout({ number: highest + 1 }) }),
    ...place,
    gridRows: tiles.rows,
    // One column would be a pile of long bars there, with most groups out of sight.
    gridColumns: tiles.columns === 1 && place.w > USUAL_WIDTH ? place.w - 1 : tiles.columns,
    playbacksPerPage: 12,
    ...(view === 'visualiser' && {
      visualiserLayoutId: app.show.getState().show.activeVisualiserLayoutId,
      visualiserMode: '2d',
    }),
  };
  const panel = normaliseViewWindow(added, controlGrid);
  app.layout.setState({ windows: [panel, ...windows], addedWindowId: panel.id, drawer: null });
  const where = free ? '' : '. The view is full, so it lies over others: Edit moves it';
  app.status.say(`Added ${label ?? 'panel'} panel${where}`);
}

export async function closePanel(app: App, panelId: string): Promise<void> {
  const title = app.layout.getState().windows.find(({ id }) => id === panelId)?.title;
  if (title === undefined || !(await ask(app, { title: `Close ${title}?`, action: 'Close Panel' }))) return;
  recordUndoHistory(app, `Close ${title} panel`);
  const remove = () =>
    app.layout.setState(({ windows, closingWindowIds }) => ({
      windows: windows.filter(({ id }) => id !== panelId),
      closingWindowIds: closingWindowIds.filter((id) => id !== panelId),
    }));
  if (globalThis.matchMedia?.('(prefers-reduced-motion: reduce)').matches) {
    remove();
    return;
  }
  app.layout.setState(({ closingWindowIds }) => ({ closingWindowIds: [...closingWindowIds, panelId] }));
  app.clock.after(CLOSING_MS, remove);
}

/** The tracking sheet in a window of its own, or as a panel where there can be no further window. */
export async function openTrackingSheetWindow(app: App): Promise<void> {
  if (!app.bridge) {
    addPanel(app, 'tracking-sheet');
    return;
  }
  const failed = 'Could not open Tracking Sheet window';
  try {
    const reply = await app.bridge.openPanelWindow(
      'tracking-sheet',
      app.playback.getState().selectedCueListId ?? undefined,
    );
    app.status.say(reply.ok ? 'Opened Tracking Sheet window' : reply.error || failed);
  } catch (error) {
    app.status.say(`${failed}: ${messageOf(error)}`);
  }
}

/** A panel is called after what it shows, unless somebody has given it a title. `before` is the panel as it was. */
export function panelTitle(panel: ControlWindow, before: ControlWindow): string {
  const { title, view } = before;
  const isGiven = title !== '' && title !== panelTitles.get(view) && title !== shownTitle(before);
  return isGiven ? title : (shownTitle(panel) ?? title);
}

function shownTitle({ view, paletteType, controlLayout }: ControlWindow): string | undefined {
  if (view === 'control-layout' && controlLayout) return `${controlLayout.number} ${controlLayout.name}`;
  const label = panelTitles.get(view);
  return label && view === 'palettes' ? `${capitalise(paletteType ?? 'colour')} ${label}` : label;
}
