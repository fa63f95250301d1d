import type { App } from './app';
import { watch } from './store';
import type { WindowState } from './stores/window';
import { isPrimary } from './window-context';

/** Tells of a window whether the page that began something there is gone, and with it whoever would end it. */
type IsLost = (windowId: string) => boolean;

/**
 * Calls `look` once this page can answer for others, and whenever windows come or go. What its own window held before it
 * loaded anew is lost, and in the primary window what windows held that are closed.
 */
export function followLostWindows(app: App, look: (isLost: IsLost) => void): () => void {
  const contextOnceReady = ({ context, sharedStateReady, recoveryCheckDone }: WindowState) =>
    sharedStateReady && recoveryCheckDone ? context : null;
  let isNew = true;
  const follow = (context: WindowState['context']) => {
    if (!context) return;
    const open = new Set(context.windows.map(({ windowId }) => windowId));
    look((windowId) => (windowId === context.windowId ? isNew : isPrimary(app) && !open.has(windowId)));
    isNew = false;
  };
  follow(contextOnceReady(app.window.getState()));
  return watch(app.window, contextOnceReady, follow);
}
