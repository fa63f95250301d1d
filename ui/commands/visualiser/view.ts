import type { ControlWindow } from '../../../domain/records/layout';
import { readShowSetting } from '../../../domain/show/settings';
import type { App } from '../../app/app';
import { useApp } from '../../app/context';
import { perApp } from '../../app/per-app';
import { setShowSetting } from '../../app/show-changes';
import { createStore, useSlice } from '../../app/store';
import { markShowDirty } from '../../app/unsaved';
import { updatePanel } from '../layout/panels';

// How somebody looks at the stage is no edit: undo leaves it alone.

export type ViewMode = '2d' | '3d';

/** A panel has a mode of its own; the workspace's belongs to the show. */
export function useViewMode(panel: ControlWindow | undefined): ViewMode {
  const ofShow = useSlice(useApp().show, ({ show }) => readShowSetting(show.userSettings, 'visualiserMode'));
  return panel?.visualiserMode ?? ofShow;
}

export function setViewMode(app: App, mode: ViewMode, panel?: ControlWindow): void {
  if (panel) changeView(app, panel, { visualiserMode: mode });
  else setShowSetting(app, 'visualiserMode', mode);
}

type View = Pick<ControlWindow, 'visualiser3DCamera' | 'visualiserScenePanelOpen'>;

/** The view in the drawer has no panel to keep it, and is as it was when the drawer opens again. */
const drawerView = perApp(() => createStore<View>(() => ({})));

/** From where a view looks, and whether the set can be arranged in it. */
export function useView(panel: ControlWindow | undefined): View {
  const ofDrawer = useSlice(drawerView(useApp()), (state) => state);
  return panel ?? ofDrawer;
}

export function changeView(app: App, panel: ControlWindow | undefined, patch: Partial<ControlWindow>): void {
  if (panel) {
    updatePanel(app, panel.id, patch, { history: false });
    markShowDirty(app);
  } else drawerView(app).setState(patch);
}
