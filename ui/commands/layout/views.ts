/*
 * Puts saved views on the screen, records the screen into slots and resets it. The layout store
 * holds the panels on the screen and their grid; the show store holds the saved views and the id
 * of the active one. A command that makes another view active first takes an undo step, then
 * stores the screen into the view active until then, and only afterwards writes the new id. In
 * another order the panels could end up in the wrong view.
 */
import { createId } from '../../../domain/core/ids';
import { normalisePanelGrid } from '../../../domain/layout/grids';
import { defaultViewWindows, normaliseViewWindow } from '../../../domain/layout/views';
import type { SavedLayout } from '../../../domain/records/layout';
import type { App } from '../../app/app';
import { ask } from '../../app/ask';
import { recordUndoHistory } from '../../app/history';
import { panelsOf, storeActiveView } from '../../app/views';
import { endRecordMode } from '../modes/global-modes';
import { pressItem } from '../modes/items';
import { moveSourceTo } from '../modes/move/move';
import { askRecordOver } from '../modes/record-conflict';

/** A press on a saved view: what the mode says, or the view comes onto the screen. */
export function pressView(app: App, view: SavedLayout): void {
  const { id, name, slot } = view;
  const record = () =>
    askRecordOver(app, { kind: 'layout', targetId: id, targetName: name, resolve: () => recordOver(app, id) });
  // True means that the mode has dealt with the press; the view is then not recalled and the
  // drawer is left alone.
  if (pressItem(app, { kind: 'layout', id, label: name, slot, record })) return;
  recallView(app, view);
  app.layout.setState({ drawer: null });
}

export function pressEmptyViewSlot(app: App, slot: number): void {
  const { globalMode } = app.modes.getState();
  if (globalMode === 'move') moveSourceTo(app, 'layout', slot);
  else if (globalMode === 'record') {
    recordView(app, slot);
    endRecordMode(app);
  } else app.status.say('Press Record, then select an empty View slot');
}

/** Puts a view on the screen. Panels that are locked to all views stay, in front of those that come. */
export function recallView(app: App, view: SavedLayout): void {
  recordUndoHistory(app, `Recall view ${view.name}`);
  storeActiveView(app);
  // Storing may have replaced the entry of this very view, so it is looked up again; `view` could
  // still hold an older arrangement.
  const recalled = app.show.getState().savedLayouts.find(({ id }) => id === view.id) ?? view;
  const controlGrid = normalisePanelGrid({ rows: recalled.gridRows, columns: recalled.gridColumns });
  const kept = app.layout.getState().windows.filter((panel) => panel.locked);
  const keptIds = new Set(kept.map(({ id }) => id));
  // Locked panels are fitted to the new grid, and stored ones with the same id are dropped. With
  // one of four panels locked, it comes first and the other three follow.
  const windows = [
    ...kept.map((panel) => normaliseViewWindow(panel, controlGrid)),
    ...panelsOf(recalled).windows.filter(({ id }) => !keptIds.has(id)),
  ];
  app.show.setState({ activeSavedLayoutId: recalled.id });
  app.layout.setState({ windows, controlGrid, addedWindowId: null });
  app.status.say(`Loaded view ${recalled.name}`);
}

export function recordView(app: App, slot: number): void {
  recordUndoHistory(app, `Record view ${slot}`);
  storeActiveView(app);
  const view: SavedLayout = { id: createId('layout'), slot, name: `Layout ${slot}`, ...panelsOnScreen(app) };
  // The spread makes a new array, so sorting does not touch the one in the store.
  const savedLayouts = [...app.show.getState().savedLayouts, view].sort((a, b) => a.slot - b.slot);
  app.show.setState({ savedLayouts, activeSavedLayoutId: view.id });
  app.status.say(`Recorded view ${view.name}`);
}

/** False when the view is gone. */
function recordOver(app: App, id: string): boolean {
  const view = app.show.getState().savedLayouts.find((one) => one.id === id);
  if (!view) return false;
  recordUndoHistory(app, `Override ${view.name}`);
  // The view that was active keeps its own arrangement.
  storeActiveView(app);
  // Recording does not change the screen, so only the saved entry and the active id are written.
  const recorded = panelsOnScreen(app);
  app.show.setState(({ savedLayouts }) => ({
    savedLayouts: savedLayouts.map((one) => (one.id === id ? { ...one, ...recorded } : one)),
    activeSavedLayoutId: id,
  }));
  return true;
}

/**
 * The grid is stored along with the panels, since `recallView` sets the grid of the screen from
 * it.
 */
function panelsOnScreen(app: App) {
  const { windows, controlGrid } = app.layout.getState();
  return {
    windows: windows.map((panel) => normaliseViewWindow(panel, controlGrid)),
    gridRows: controlGrid.rows,
    gridColumns: controlGrid.columns,
    recordedAt: app.clock.date(),
  };
}

export async function resetView(app: App): Promise<void> {
  const yes = await ask(app, {
    title: 'Reset this View to the default panel layout?',
    text: 'The current panel arrangement will be replaced.',
    action: 'Reset',
    isDangerous: true,
  });
  if (!yes) return;
  recordUndoHistory(app, 'Reset view');
  const { controlGrid } = app.layout.getState();
  // The default panels are fitted to the grid in use, which itself is not reset.
  app.layout.setState({ windows: defaultViewWindows.map((panel) => normaliseViewWindow(panel, controlGrid)) });
  app.status.say('View reset to the default panel layout');
}
