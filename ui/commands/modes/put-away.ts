import type { App } from '../../app/app';
import { resetGlobalMode } from './global-modes';

/** Ends every mode, and closes the editors and questions that were opened for the items on the screen. */
export function putAwayWork(app: App): void {
  resetGlobalMode(app);
  app.dialogs.getState().question?.answer(false);
  const { leaveShow } = app.dialogs.getState();
  if (!leaveShow?.isBusy) leaveShow?.answer(false);
  app.dialogs.setState(({ recovery }) => ({
    itemEditor: null,
    cueStepEditor: null,
    recordConflict: null,
    groupRecordChoice: null,
    // Only at the start the window can't go on without an answer.
    recovery: recovery?.mode === 'startup' ? recovery : null,
  }));
}
