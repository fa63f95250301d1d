import { Folder } from 'lucide-react';
import { useEffect } from 'react';
import type { PanelKind } from '../../domain/records/layout';
import { useApp } from '../app/context';
import { useSlice, watch } from '../app/store';
import { Drawer } from '../shared';
import { finishTyping } from '../shared/page/text-entry';
import { drawerArea } from '../shared/tables/areas';
import { useWorkspacePart } from '../workspaces/loading';
import { View } from '../workspaces/View';
import { workspaceOf, workspaceTabs } from '../workspaces/workspaces';
import { ShowDrawer } from './ShowDrawer';
import { maxDrawerWidth, resizeDrawer, useChrome, useWindowWidth } from './sizes';

const tabs = new Map<string, (typeof workspaceTabs)[number]>(workspaceTabs.map((tab) => [tab.id, tab]));

/** The open workspace over the panels. */
export function WorkspaceDrawer() {
  const app = useApp();
  const id = useSlice(app.layout, (state) => state.drawer);
  const width = useSlice(app.layout, (state) => state.drawerWidth);
  // A controller or another program can open something else while somebody types.
  useEffect(
    () =>
      watch(
        app.layout,
        (state) => state.drawer,
        () => finishTyping(document.querySelector('.workspace-drawer')),
      ),
    [app],
  );
  const { sidebar } = useChrome();
  const maxWidth = maxDrawerWidth(app, useWindowWidth());
  const isShow = id === 'show';
  const tab = isShow ? { label: 'Show', icon: Folder } : tabs.get(id ?? '');
  if (!id || !tab) return null;
  return (
    <Drawer
      key={id}
      title={tab.label}
      subtitle={isShow ? 'The show on the desk, its file, and earlier versions of it.' : <Subtitle id={id} />}
      icon={tab.icon}
      data-midi-scope={`drawer:${id}`}
      bodyClassName={`drawer-${id}`}
      side={sidebar === 'right' ? 'right' : 'left'}
      width={Math.min(width, maxWidth)}
      minWidth={drawerArea.min}
      maxWidth={maxWidth}
      onResize={(wanted) => resizeDrawer(app, wanted)}
      onClose={() => app.layout.setState({ drawer: null })}
    >
      {isShow ? <ShowDrawer /> : <View id={id as PanelKind} />}
    </Drawer>
  );
}

/** What a workspace is for, or what a press in it does now. */
function Subtitle({ id }: { id: string }) {
  const Changing = useWorkspacePart(id, 'subtitle');
  return Changing ? <Changing /> : workspaceOf(id).subtitle;
}
