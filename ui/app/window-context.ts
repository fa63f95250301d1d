import type { WindowContext } from '../../host/bridge/channels';
import type { App } from './app';
import { watch } from './store';

/** The window a page is before the host has told more, and for good when there is no host. */
export const loneWindow = (windowId: string): WindowContext => ({
  windowId,
  isPrimary: true,
  displayId: 0,
  displays: [],
  windowCount: 1,
  windows: [],
});

/** The one window that sends the output, autosaves and serves the remotes. */
export function isPrimary(app: App): boolean {
  return app.window.getState().context?.isPrimary ?? false;
}

/** Does something whenever this is the primary window, and for as long. `begin` answers with the way to end it. */
export function whilePrimary(app: App, begin: () => (() => void) | undefined): () => void {
  let end: (() => void) | undefined;
  const follow = (isOn: boolean) => {
    end?.();
    end = isOn ? begin() : undefined;
  };
  follow(isPrimary(app));
  const stopWatching = watch(app.window, () => isPrimary(app), follow);
  return () => {
    stopWatching();
    end?.();
  };
}

export function setWindowContext(app: App, context: WindowContext | null): void {
  app.window.setState({ context });
  app.page.showTitle(windowTitle(app));
}

function windowTitle(app: App): string {
  const { context, popOutPanel } = app.window.getState();
  if (popOutPanel) return 'Tracking Sheet - Kestrane';
  if (!context || context.isPrimary) return 'Kestrane';
  return `Kestrane - ${context.windowId.replace('window-', 'Window ')}`;
}
