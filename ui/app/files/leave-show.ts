import type { App } from '../app';
import { hasUnsavedChanges } from '../unsaved';

interface Leaving {
  /** The question itself. */
  title: string;
  /** What is said when the present show stays. */
  refusal: string;
}

/** Asks what becomes of the present show before another one takes its place. True once that may happen. */
export function askToLeaveShow(app: App, leaving: Leaving): Promise<boolean> {
  app.dialogs.getState().leaveShow?.answer(false);
  return new Promise((resolve) => {
    const answer = (mayLeave: boolean) => {
      app.dialogs.setState({ leaveShow: null });
      resolve(mayLeave);
    };
    app.dialogs.setState({ leaveShow: { ...leaving, isBusy: false, answer } });
  });
}

/** The same where nobody needs to be asked about a show that is in its file. */
export async function mayLeaveShow(app: App, leaving: Leaving): Promise<boolean> {
  app.page.commitTyping();
  if (!(await hasUnsavedChanges(app))) return true;
  const mayLeave = await askToLeaveShow(app, leaving);
  if (!mayLeave) app.status.say(leaving.refusal);
  return mayLeave;
}
