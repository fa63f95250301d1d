import { Suspense } from 'react';
import type { ControlWindow, PanelKind } from '../../domain/layout/records';
import { useApp } from '../app/context';
import { useSlice } from '../app/store';
import { EmptyState } from '../shared';
import { panelViewTypes } from '../shared/tables/workspaces';
import { ViewBoundary } from './ViewBoundary';
import type { Workspace } from './workspace';
import { workspaces } from './workspaces';

const rows = new Map<string, Workspace>(Object.entries(workspaces));

export const workspaceOf = (id: string): Workspace => rows.get(id) ?? workspaces.settings;

const titles = new Map<string, string>(panelViewTypes.map(({ id, label }) => [id, label]));

/** A workspace, wherever it stands. Ids come from show files too: one that nobody knows leads to the settings. */
export function View({ id, panel }: { id: PanelKind; panel?: ControlWindow }) {
  const app = useApp();
  const locked = useSlice(app.window, (state) => state.locked);
  const { component: Component, whileLocked } = workspaceOf(id);
  const title = titles.get(id);

  if (locked && !(whileLocked && rows.has(id))) {
    return <p className="limited-panel-notice">{`Unlock to access ${title ?? 'this panel'}.`}</p>;
  }
  if (!Component) {
    return <EmptyState title={title ?? 'Settings'} body="This version of Kestrane does not have this workspace yet." />;
  }
  return (
    <ViewBoundary>
      <Suspense fallback={<p className="caption">{`Loading ${title?.toLowerCase()}…`}</p>}>
        <Component panel={panel} />
      </Suspense>
    </ViewBoundary>
  );
}
