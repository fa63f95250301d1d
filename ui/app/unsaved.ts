import { letOthersIn } from '../../domain/core/steps';
import type { App } from './app';
import { perApp } from './per-app';

// The host asks about unsaved changes when it quits, and keeps an autosave only while there are some.

/** What was said last, until everybody else has had a turn: a macro changes the show thousands of times a second. */
const said = perApp(() => ({ isDirty: undefined as boolean | undefined }));

export const markShowDirty = (app: App): void => tell(app, true);
export const markShowClean = (app: App): void => tell(app, false);

function tell(app: App, isDirty: boolean): void {
  const latest = said(app);
  if (!app.bridge || latest.isDirty === isDirty) return;
  if (latest.isDirty === undefined) {
    void letOthersIn().then(() => {
      latest.isDirty = undefined;
    });
  }
  latest.isDirty = isDirty;
  app.bridge.setShowDirtyState(isDirty);
}
