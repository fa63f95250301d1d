/*
 * Gives a workspace the settings of its tile grid together with a function that changes them. With
 * a panel, both go through that panel and `updatePanel`; without one, they go through a field of
 * the layout store that `windowGrids` picks by kind.
 */
import { fillDrawer, resolveWindowGridSettings } from '../../../domain/layout/grids';
import type { ControlWindow, GridSettings } from '../../../domain/records/layout';
import type { App } from '../../app/app';
import { useApp } from '../../app/context';
import { recordUndoHistory } from '../../app/history';
import { useSlice } from '../../app/store';
import { updatePanel } from './panels';

// A grid of tiles belongs to its panel. One that stands in the drawer belongs to the window.

const windowGrids = {
  fixtures: { field: 'fixtureGrid', label: 'Update fixture grid' },
  groups: { field: 'groupGrid', label: 'Update group grid' },
  palettes: { field: 'paletteGrid', label: 'Update palette grid' },
  executors: { field: 'executorGrid', label: 'Update executor grid' },
  views: { field: 'viewsGrid', label: 'Update Views sidebar grid' },
} as const;

/** The grid of a workspace, and how to change it, wherever the workspace stands. */
export function useTileGrid(
  kind: keyof typeof windowGrids,
  panel: ControlWindow | undefined,
): [settings: GridSettings, change: (patch: Partial<GridSettings>) => void] {
  const app = useApp();
  const { field, label } = windowGrids[kind];
  // Both slices are read before the branch on `panel`, because hooks must run in the same order on
  // every render.
  const ofWindow = useSlice(app.layout, (state) => state[field]);
  const drawerWidth = useSlice(app.layout, (state) => state.drawerWidth);
  if (panel) {
    const settings = resolveWindowGridSettings(panel);
    return [settings, (patch) => updatePanelGridSettings(app, panel.id, { ...settings, ...patch })];
  }
  const change = (patch: Partial<GridSettings>) => {
    recordUndoHistory(app, label);
    // A patch that sets the columns also sets `ownColumns`; other patches leave that mark as it
    // was.
    const own = patch.columns === undefined ? patch : { ...patch, ownColumns: true };
    app.layout.setState((state) => ({ [field]: { ...state[field], ...own } }));
  };
  // The settings handed out are fitted to the width of the drawer, while `change` merges into the
  // stored ones, so fitted values are not written back.
  return [fillDrawer(ofWindow, drawerWidth), change];
}

function updatePanelGridSettings(app: App, panelId: string, settings: GridSettings): void {
  // Called with history, so the change is a step to undo and does nothing while the interface is
  // locked.
  updatePanel(app, panelId, panelGridFields(settings));
}

/** The settings as a panel keeps them. */
export function panelGridFields(settings: GridSettings): Partial<ControlWindow> {
  return {
    gridRows: settings.rows,
    gridColumns: settings.columns,
    hideEmptyFixtureSlots: settings.hideEmptySlots,
    showFixtureTypeFilter: settings.showTypeFilter,
    showFixtureSelectionOrder: settings.showSelectionOrder,
    fixtureTypeFilter: settings.typeFilter || undefined,
  };
}
