import { Folder } from 'lucide-react';
import type { KeyboardEvent } from 'react';
import { panelKinds } from '../../domain/layout/panel-kinds';
import type { App } from '../app/app';
import { useApp } from '../app/context';
import { useSlice } from '../app/store';
import { classes, control, Icon, Logo, ResizeHandle } from '../shared';
import { sidebarArea } from '../shared/tables/areas';
import { workspaceTabs } from '../workspaces/workspaces';
import { isNarrow, resizeSidebar, sidebarWidth, useChrome, useWindowWidth } from './sizes';

const rows = [{ id: 'show', label: 'Show', icon: Folder } as const, ...workspaceTabs];

/** A second press on the open workspace closes it. */
function toggleDrawer(app: App, id: string): void {
  app.layout.setState(({ drawer }) => ({ drawer: drawer === id ? null : id }));
}

export function Sidebar() {
  const app = useApp();
  const open = useSlice(app.layout, (state) => state.drawer);
  const windowWidth = useWindowWidth();
  const width = useSlice(app.layout, (state) => sidebarWidth(state, windowWidth));
  const collapsed = useSlice(app.layout, (state) => state.sidebarCollapsed);
  const isRecording = useSlice(app.macros, ({ recordingMacroId }) => recordingMacroId !== null);
  /** What is done from now on goes into a macro, wherever one works. */
  const records = (id: string) => id === 'macros' && isRecording;

  return (
    <aside className={classes('sidebar', collapsed && 'collapsed')} aria-label="Workspaces">
      <div className="brand">
        <Logo />
        <span>Kestrane</span>
      </div>
      <nav aria-label="Workspaces">
        {rows.map(({ id, label, icon }) => (
          <button
            key={id}
            type="button"
            title={records(id) ? 'Recording a macro' : label}
            aria-label={label}
            aria-expanded={id === open}
            className={
              classes(
                id === open && 'active',
                records(id) && 'recording',
                id !== 'show' && panelKinds[id].beginsGroup && 'begins-group',
              ) || undefined
            }
            {...control(`Open ${label} panel`, 'workspace:<id>', { id })}
            onClick={() => toggleDrawer(app, id)}
          >
            <Icon of={icon} />
            <span>{label}</span>
          </button>
        ))}
      </nav>
      {!isNarrow(windowWidth) && <SidebarEdge width={width} />}
    </aside>
  );
}

function SidebarEdge({ width }: { width: number }) {
  const app = useApp();
  const { sidebar } = useChrome();
  const outwards = sidebar === 'right' ? 'ArrowLeft' : 'ArrowRight';

  // The hand pulls it past the limit; one key does the same.
  const foldByKey = (event: KeyboardEvent) => {
    const isFolded = width < sidebarArea.min;
    const folds = width === sidebarArea.min && event.key !== outwards;
    if (!event.key.startsWith('Arrow') || !(isFolded || folds)) return;
    event.preventDefault();
    event.stopPropagation();
    resizeSidebar(app, folds || event.key !== outwards ? 0 : sidebarArea.min);
  };
  return (
    <ResizeHandle
      className="sidebar-resize-handle"
      label="Resize sidebar"
      title="Drag to resize the sidebar"
      min={sidebarArea.min}
      max={sidebarArea.max}
      width={width}
      edge={sidebar === 'right' ? 'left' : 'right'}
      onResize={(wanted) => resizeSidebar(app, wanted)}
      onKeyDownCapture={foldByKey}
    />
  );
}
