import { upsertButtonDrawing } from '../../../domain/button-drawings/drawings';
import { normalisePanelGrid } from '../../../domain/layout/grids';
import { normaliseViewWindow } from '../../../domain/layout/views';
import type { ButtonImage } from '../../../domain/records/button-drawings';
import type { SavedLayout } from '../../../domain/records/layout';
import type { Show } from '../../../domain/records/show';
import type { App } from '../../app/app';
import { recordUndoHistory } from '../../app/history';
import { updateShow } from '../../app/show-changes';
import { currentViews, showView, storeActiveView } from '../../app/views';

export type ViewDraft = Pick<SavedLayout, 'name' | 'gridRows' | 'gridColumns' | 'windows'> & ButtonImage;

/** The panels of the active view are those on the screen. */
export function draftView(app: App, view: SavedLayout): ViewDraft {
  return currentViews(app).find(({ id }) => id === view.id) ?? view;
}

/**
 * Stores what the editor of a view has made of it, and shows it when it is on the screen. Without a name, or while its
 * picture is read, it does nothing.
 */
export function saveView(app: App, id: string, draft: ViewDraft): string | undefined {
  const name = draft.name.trim();
  if (!name || draft.isImageBusy) return '';
  const grid = normalisePanelGrid({ rows: draft.gridRows, columns: draft.gridColumns });
  const windows = draft.windows.map((panel) => normaliseViewWindow(panel, grid));
  const edited = {
    ...{ name, windows, gridRows: grid.rows, gridColumns: grid.columns, recordedAt: app.clock.date() },
    buttonDrawingId: draft.buttonDrawingId,
  };
  recordUndoHistory(app, 'Edit view');
  const { newDrawings = [] } = draft;
  if (newDrawings.length > 0) {
    const store = (show: Show) => {
      for (const drawing of newDrawings) upsertButtonDrawing(show, drawing);
    };
    updateShow(app, store, undefined, { history: false });
  }
  storeActiveView(app);
  app.show.setState(({ savedLayouts }) => ({
    savedLayouts: savedLayouts.map((view) => (view.id === id ? { ...view, ...edited } : view)),
  }));
  const { savedLayouts, activeSavedLayoutId } = app.show.getState();
  const active = savedLayouts.find((view) => view.id === id && view.id === activeSavedLayoutId);
  if (active) showView(app, active);
  app.status.say(`Updated view ${name}`);
  return undefined;
}
