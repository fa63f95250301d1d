import { type AppCommand, events } from '../bridge/channels';
import {
  APP_ICON_PATH,
  APPLICATION_AUTHOR,
  APPLICATION_NAME,
  APPLICATION_VERSION,
  DOCUMENTATION_URL,
} from '../settings/build';
import type { MenuItem, Shell } from '../shell/types';
import { displayDetails } from './displays';
import type { Windows } from './windows';

interface MenuServices {
  shell: Shell;
  windows: Windows;
  developerTools: boolean;
  /** Absent as long as the application has no update service. */
  checkForUpdates?: () => void;
}

const separator: MenuItem = { type: 'separator' };

/** Built from the displays of now; every item looks for its window when it is chosen. */
export async function installApplicationMenu({
  shell,
  windows,
  developerTools,
  checkForUpdates,
}: MenuServices): Promise<void> {
  const displays = (await shell.displays()).map(displayDetails);

  const command = (label: string, appCommand: AppCommand, accelerator?: string): MenuItem => ({
    label,
    accelerator,
    click: () => windows.focusedOrPrimary()?.send(events.onAppCommand.channel, appCommand),
  });
  const onEachDisplay = (act: (displayId: number) => Promise<unknown>): MenuItem[] =>
    displays.map(({ id, label }) => ({ label, click: () => run(act(id)) }));

  shell.setMenu([
    {
      label: 'File',
      submenu: [
        command('Save', 'save', 'CmdOrCtrl+S'),
        command('Settings', 'open-settings', 'CmdOrCtrl+,'),
        separator,
        { role: 'quit' },
      ],
    },
    {
      label: 'Edit',
      submenu: [
        command('Undo', 'undo', 'CmdOrCtrl+Z'),
        command('Redo', 'redo', 'CmdOrCtrl+Shift+Z'),
        separator,
        { role: 'cut' },
        { role: 'copy' },
        { role: 'paste' },
        { role: 'select-all' },
      ],
    },
    {
      label: 'View',
      submenu: [
        { role: 'reload' },
        ...(developerTools ? [{ role: 'developer-tools' } as const] : []),
        separator,
        { role: 'actual-size' },
        { role: 'zoom-in' },
        { role: 'zoom-out' },
        separator,
        {
          label: 'Sidebar',
          submenu: [
            command('Left', 'sidebar-left'),
            command('Right', 'sidebar-right'),
            command('None', 'sidebar-none'),
          ],
        },
        {
          label: 'Top Bar',
          submenu: [command('Top', 'topbar-top'), command('Bottom', 'topbar-bottom'), command('None', 'topbar-none')],
        },
        separator,
        { role: 'full-screen' },
      ],
    },
    {
      label: 'Window',
      submenu: [
        { label: 'New Window', accelerator: 'CmdOrCtrl+Shift+N', click: () => run(windows.create()) },
        {
          label: 'New Window on Display',
          submenu: onEachDisplay((displayId) => windows.create({ displayId })),
        },
        {
          label: 'Move Window to Display',
          submenu: onEachDisplay((displayId) => windows.moveToDisplay(windows.focusedOrPrimary(), displayId)),
        },
        separator,
        { role: 'minimise' },
        { role: 'maximise' },
      ],
    },
    {
      label: 'Help',
      submenu: [
        {
          label: 'Kestrane Documentation',
          enabled: DOCUMENTATION_URL !== '',
          click: () => run(shell.openExternal(DOCUMENTATION_URL)),
        },
        separator,
        { label: 'About Kestrane', click: () => run(showAboutDialog(shell, windows)) },
        separator,
        { label: 'Check for Updates...', enabled: checkForUpdates !== undefined, click: () => checkForUpdates?.() },
      ],
    },
  ]);
}

function showAboutDialog(shell: Shell, windows: Windows): Promise<number> {
  const detail = [`Version ${APPLICATION_VERSION}`];
  if (APPLICATION_AUTHOR) detail.push(`Created by ${APPLICATION_AUTHOR}.`);
  return shell.showMessageBox(windows.focusedOrPrimary(), {
    type: 'info',
    icon: APP_ICON_PATH,
    title: `About ${APPLICATION_NAME}`,
    message: APPLICATION_NAME,
    detail: detail.join('\n'),
    buttons: ['OK'],
    defaultId: 0,
  });
}

/** Nobody waits for what a menu item does. */
function run(work: Promise<unknown>): void {
  work.catch((error) => console.warn('A menu command failed:', error));
}
