import type { App } from '../../app/app';
import { resetGlobalMode } from './global-modes';

/** Ends every mode, and closes the editors and questions that were opened for the items on the screen. */
export function putAwayWork(app: App): void {
  resetGlobalMode(app);
  app.dialogs.getState().question?.answer(false);
  app.dialogs.setState(({ newShow, recovery }) => ({
    itemEditor: null,
    cueStepEditor: null,
    recordConflict: null,
    groupRecordChoice: null,
    newShow: newShow === 'busy' ? newShow : null,
    // Only at the start the window can't go on without an answer.
    recovery: recovery?.mode === 'startup' ? recovery : null,
  }));
}
