import { letOthersIn } from '../../domain/core/steps';
import type { App } from './app';
import { perApp } from './per-app';

// The host asks about unsaved changes when it quits, and keeps an autosave only while there are some.

const reports = perApp(() => ({
  /** What was said last, until everybody else has had a turn: a macro changes the show thousands of times a second. */
  said: undefined as boolean | undefined,
  isDirty: false,
}));

export const markShowDirty = (app: App): void => tell(app, true);
export const markShowClean = (app: App): void => tell(app, false);

/** The desktop's host has heard all windows. Elsewhere there is only this one. */
export async function hasUnsavedChanges(app: App): Promise<boolean> {
  return (await app.bridge?.hasUnsavedShowChanges?.()) ?? reports(app).isDirty;
}

function tell(app: App, isDirty: boolean): void {
  const latest = reports(app);
  latest.isDirty = isDirty;
  if (!app.bridge || latest.said === isDirty) return;
  if (latest.said === undefined) {
    void letOthersIn().then(() => {
      latest.said = undefined;
    });
  }
  latest.said = isDirty;
  app.bridge.setShowDirtyState(isDirty);
}
