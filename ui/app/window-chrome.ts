import type { WindowContext } from '../../host/bridge/channels';
import type { App } from './app';
import { readWindowChrome, windowOfChromeKey, writeWindowChrome } from './storage/window-settings';
import { watch } from './store';
import type { WindowChrome } from './stores/window';

// Each window has its sidebar and top bar where it likes them, and Settings shows those of all windows.

export function windowId(app: App): string {
  return app.window.getState().context?.windowId ?? 'web';
}

export function ownChrome(app: App): WindowChrome {
  return chromeOf(app, windowId(app));
}

export function setWindowChrome(app: App, id: string, change: Partial<WindowChrome>): void {
  const chrome = { ...chromeOf(app, id), ...change };
  writeWindowChrome(app.storage, id, chrome);
  show(app, id, chrome);
}

/** Reads the chrome of the windows that there are, and follows what other windows store. */
export function followWindowChrome(app: App): () => void {
  const readAll = (context: WindowContext | null) => {
    const ids = context ? knownWindowIds(context, app.bridge !== undefined) : ['web'];
    const chromes = ids.map((id) => [id, readWindowChrome(app.storage, id)]);
    app.window.setState({ chromeByWindow: Object.fromEntries(chromes) });
  };
  readAll(app.window.getState().context);
  const stops = [
    watch(app.window, ({ context }) => context, readAll),
    app.page.onStored((key) => {
      const id = windowOfChromeKey(key);
      if (id) show(app, id, readWindowChrome(app.storage, id));
    }),
  ];
  return () => {
    for (const stop of stops) stop();
  };
}

/** A host that does not list its windows numbers them from 1, or so that this one is the last. */
export function knownWindowIds({ windowId, windows, windowCount }: WindowContext, hasHost: boolean): string[] {
  const listed = [...new Set([windowId, ...windows.map((window) => window.windowId)])];
  if (!hasHost || windows.length > 0) return listed;
  const count = Math.max(1, windowCount);
  const own = Number(/^window-(\d+)/.exec(windowId)?.[1] ?? 0);
  const first = own > count ? own - count + 1 : 1;
  const ids = Array.from({ length: count }, (_, index) => `window-${first + index}`);
  return ids.includes(windowId) ? ids : [...ids.slice(0, -1), windowId];
}

function chromeOf(app: App, id: string): WindowChrome {
  return app.window.getState().chromeByWindow[id] ?? readWindowChrome(app.storage, id);
}

function show(app: App, id: string, chrome: WindowChrome): void {
  app.window.setState(({ chromeByWindow }) => ({ chromeByWindow: { ...chromeByWindow, [id]: chrome } }));
}
