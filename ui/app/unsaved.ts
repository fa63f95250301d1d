import type { App } from './app';

// The host asks about unsaved changes when it quits, and keeps an autosave only while there are some.

export function markShowDirty(app: App): void {
  app.bridge?.setShowDirtyState(true);
}

export function markShowClean(app: App): void {
  app.bridge?.setShowDirtyState(false);
}
