/*
 * Runs the manager's check and turns its answer into one of three message boxes: failed, update
 * available or up to date. The texts come from the answer first, then from the updater state, then
 * from fixed words.
 */
import type { MessageBoxOptions, Shell, ShellWindow } from '../../shell/types';
import type { UpdateManager } from './manager';

interface MenuCheckServices {
  shell: Shell;
  manager: UpdateManager;
  version: string;
  /** Where the answer is shown. */
  owner(): ShellWindow | null;
}

/** The check behind the menu item: it answers in a box of its own. Choosing it again joins the one that runs. */
export function createMenuCheck({ shell, manager, version, owner }: MenuCheckServices): () => Promise<void> {
  let running: Promise<void> | null = null;

  async function check(): Promise<void> {
    // Asked for before the wait, so the box belongs to the window that was the owner when the
    // check began.
    const window = owner();
    const answer = await manager.check();
    const state = answer.updaterState;
    // That window may have closed during the check; the box then appears without an owner.
    const show = (options: Omit<MessageBoxOptions, 'buttons'>) =>
      shell.showMessageBox(window?.closed ? null : window, { ...options, buttons: ['OK'] });

    if (!answer.ok) {
      await show({
        type: 'error',
        title: 'Update Check Failed',
        message: 'Kestrane could not check for updates.',
        detail: answer.error ?? state.error ?? 'The update service did not return a valid response.',
      });
    } else if (answer.updateAvailable) {
      const controls = 'the update controls in Settings';
      // Where the state forbids a download, as in a build that isn't packaged, its own message
      // explains why.
      await show({
        type: 'info',
        title: 'Update Available',
        message: `Kestrane ${answer.latest?.version ?? state.version ?? version} is available.`,
        detail: state.canDownload
          ? `Open ${controls} to download and install it.`
          : state.message || `Open ${controls} for details.`,
      });
    } else {
      await show({
        type: 'info',
        title: 'No Update Available',
        message: 'Kestrane is up to date.',
        detail: `Installed version: ${answer.currentVersion ?? version}`,
      });
    }
  }

  return () => {
    // `check` also awaits its box, so choosing the item while the box is open doesn't bring up a
    // second one.
    running ??= check().finally(() => {
      running = null;
    });
    return running;
  };
}
