import { Suspense } from 'react';
import { panelTitles } from '../../domain/layout/panel-kinds';
import type { ControlWindow, PanelKind } from '../../domain/records/layout';
import { useApp } from '../app/context';
import { useSlice } from '../app/store';
import { forgetFailure, useWorkspace } from './loading';
import { ViewBoundary } from './ViewBoundary';
import './view.css';
import { isWorkspace, workspaceOf } from './workspaces';

interface ViewProps {
  id: PanelKind;
  panel?: ControlWindow;
}

/** A workspace, wherever it stands. */
export function View({ id, panel }: ViewProps) {
  const app = useApp();
  const locked = useSlice(app.window, (state) => state.locked);
  if (locked && !(isWorkspace(id) && workspaceOf(id).whileLocked)) {
    return <p className="limited-panel-notice">{`Unlock to access ${panelTitles.get(id) ?? 'this panel'}.`}</p>;
  }
  return (
    <ViewBoundary onReopen={() => forgetFailure(workspaceOf(id))}>
      <Content id={id} panel={panel} />
    </ViewBoundary>
  );
}

function Content({ id, panel }: ViewProps) {
  const title = panelTitles.get(id);
  const workspace = useWorkspace(id);
  if (workspace instanceof Error) throw workspace;
  const loading = <p className="caption view-loading">{`Loading ${title?.toLowerCase() ?? 'settings'}…`}</p>;
  if (!workspace) return loading;
  const { component: Component } = workspace;
  return (
    <Suspense fallback={loading}>
      <Component panel={panel} />
    </Suspense>
  );
}
