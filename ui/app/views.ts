import { normaliseViewWindow, recordSavedLayoutWindows } from '../../domain/layout/views';
import type { SavedLayout } from '../../domain/records/layout';
import type { App } from './app';
import { perApp } from './per-app';
import type { LayoutState } from './stores/layout';
import type { ShowState } from './stores/show';

// A saved view follows the screen: what the operator moves while it is active belongs to it.

/** What stood on this screen, in step with its view, when another window changed the views. */
const overtaken = perApp(
  (): { viewId?: string | null } & Partial<Pick<LayoutState, 'windows' | 'controlGrid'>> => ({}),
);

/** The saved views, the active one with the panels that are on the screen. */
export function currentViews(app: App): SavedLayout[] {
  const { savedLayouts, activeSavedLayoutId } = app.show.getState();
  const { windows, controlGrid } = app.layout.getState();
  const old = overtaken(app);
  if (old.viewId === activeSavedLayoutId && old.windows === windows && old.controlGrid === controlGrid) {
    return savedLayouts;
  }
  const panels = windows.map((panel) => normaliseViewWindow(panel, controlGrid));
  return recordSavedLayoutWindows(savedLayouts, activeSavedLayoutId, panels, controlGrid, app.clock.date());
}

/** Brings the active view up to date at once. */
export function storeActiveView(app: App): void {
  const savedLayouts = currentViews(app);
  if (savedLayouts !== app.show.getState().savedLayouts) app.show.setState({ savedLayouts });
}

/**
 * Takes over the views as another window has changed them. Both may show the same one: until something moves on this
 * screen, its older panels say nothing about the view.
 */
export function receiveViews(app: App, savedLayouts: SavedLayout[]): void {
  const { savedLayouts: before, activeSavedLayoutId: viewId } = app.show.getState();
  const { windows, controlGrid } = app.layout.getState();
  if (currentViews(app) === before) Object.assign(overtaken(app), { viewId, windows, controlGrid });
  app.show.setState({ savedLayouts });
}

/** The panels of a view on its own grid, as a window shows them. */
export function panelsOf(view: SavedLayout) {
  const controlGrid = { rows: view.gridRows, columns: view.gridColumns };
  return { windows: view.windows.map((panel) => normaliseViewWindow(panel, controlGrid)), controlGrid };
}

/** Puts a view on the screen as it is saved. */
export function showView(app: App, view: SavedLayout): void {
  app.show.setState({ activeSavedLayoutId: view.id });
  app.layout.setState(panelsOf(view));
}

/** Puts a whole show into the window, and its active view on the screen. */
export function takeShow(
  app: App,
  next: Pick<ShowState, 'show' | 'path' | 'origin' | 'opening' | 'lastChange'>,
  views = next.show.views,
): void {
  const active = views.find((view) => view.id === next.show.activeViewId) ?? views[0];
  // Another show may well have a macro with the same id.
  app.macros.setState({ recordingMacroId: null });
  app.show.setState({ ...next, savedLayouts: views, activeSavedLayoutId: active?.id ?? null });
  if (active) app.layout.setState(panelsOf(active));
}
