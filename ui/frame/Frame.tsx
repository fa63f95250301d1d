import { movesSelectedControl } from '../../domain/control/targets';
import { readShowSetting } from '../../domain/show/settings';
import { shownName } from '../../domain/show-file/file-name';
import { useApp } from '../app/context';
import { useSlice } from '../app/store';
import { midiLearn } from '../commands/control/learn';
import { OnScreenKeyboard } from '../fields';
import { PanelGrid } from '../panels/PanelGrid';
import { classes, cssVariables, StatusLine } from '../shared';
import { View } from '../workspaces/View';
import { Dialogs } from './dialogs/Dialogs';
import './frame.css';
import { LearnBanner } from './learn/LearnBanner';
import { LockKey } from './lock/LockKey';
import { Sidebar } from './Sidebar';
import { sidebarWidth, useChrome, useWindowWidth } from './sizes';
import { TopBar, useAwaited } from './TopBar';
import { WorkspaceDrawer } from './WorkspaceDrawer';

/** What a window shows: the console, or one workspace that has a window to itself. */
export function Frame() {
  const app = useApp();
  const popOutPanel = useSlice(app.window, (state) => state.popOutPanel);
  const locked = useSlice(app.window, (state) => state.locked);
  return (
    <>
      {popOutPanel ? (
        <div className={classes('panel-popout-shell', locked && 'interface-limited')}>
          <WindowStrip />
          <section className={`panel-popout-content view-${popOutPanel}`}>
            <View id={popOutPanel} />
          </section>
        </div>
      ) : (
        <Console />
      )}
      <Keyboard />
    </>
  );
}

function Console() {
  const app = useApp();
  const locked = useSlice(app.window, (state) => state.locked);
  const collapsed = useSlice(app.layout, (state) => state.sidebarCollapsed);
  const isDeleting = useSlice(app.modes, (state) => state.deleteAnimation);
  const hasFreeFader = useSlice(app.show, ({ show }) => movesSelectedControl(show.midiMappings));
  const isLearning = useSlice(midiLearn(app), ({ active }) => active);
  const windowWidth = useWindowWidth();
  const width = useSlice(app.layout, (state) => sidebarWidth(state, windowWidth));
  const { sidebar, topBar } = useChrome();
  const hasSidebar = !locked && sidebar !== 'none';
  const hasTopBar = !locked && topBar !== 'none';

  return (
    <div
      className={classes(
        'app-shell',
        locked && 'interface-limited',
        isDeleting && 'delete-poof-active',
        isLearning && 'midi-learn-active',
        hasFreeFader && 'has-free-fader',
        !locked && sidebar !== 'left' && `sidebar-${sidebar}`,
        !locked && topBar !== 'top' && `topbar-${topBar}`,
        collapsed && 'sidebar-is-collapsed',
      )}
      style={cssVariables({
        'sidebar-width': `${width}px`,
        'drawer-top': topBar === 'top' ? undefined : '0px',
        'drawer-bottom': topBar === 'bottom' ? 'var(--top-bar)' : undefined,
      })}
    >
      <WindowStrip />
      {hasSidebar && <Sidebar />}
      <div className="main-area">
        {/* First, so that Tab goes on from the sidebar into the drawer that it has opened. */}
        {!locked && <WorkspaceDrawer />}
        {hasTopBar && <TopBar />}
        <PanelGrid />
        <LearnBanner />
      </div>
      <Dialogs />
    </div>
  );
}

/** Beside the menu that the host draws. While the top bar is away, the desk speaks here. */
function WindowStrip() {
  const app = useApp();
  const name = useSlice(app.show, ({ show, path }) => shownName(show.name, path));
  const locked = useSlice(app.window, (state) => state.locked);
  const said = useSlice(app.status.store, ({ text }) => text);
  const awaited = useAwaited();
  const { topBar } = useChrome();
  return (
    <div className="window-strip">
      {(locked || topBar === 'none') && <StatusLine awaited={awaited}>{said}</StatusLine>}
      <span className="show-name">{name}</span>
      <LockKey />
    </div>
  );
}

function Keyboard() {
  const app = useApp();
  const enabled = useSlice(app.show, ({ show }) => readShowSetting(show.userSettings, 'onscreenKeyboardEnabled'));
  const selectAllOnFocus = useSlice(app.show, ({ show }) =>
    readShowSetting(show.userSettings, 'onscreenKeyboardSelectAll'),
  );
  return <OnScreenKeyboard enabled={enabled} selectAllOnFocus={selectAllOnFocus} bridge={app.bridge} />;
}
