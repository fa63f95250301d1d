import { readShowSetting } from '../../domain/show/settings';
import type { App } from './app';
import type { Question } from './stores/dialogs';

/** Asks before something is done. A question that comes while another one is open takes its place: that one is a no. */
export function ask(app: App, question: Omit<Question, 'answer'>): Promise<boolean> {
  app.dialogs.getState().question?.answer(false);
  return new Promise((resolve) => {
    const answer = (yes: boolean) => {
      app.dialogs.setState({ question: null });
      resolve(yes);
    };
    app.dialogs.setState({ question: { ...question, answer } });
  });
}

/** The same for what operators can choose not to be asked about. */
export async function askUnlessSwitchedOff(app: App, question: Omit<Question, 'answer'>): Promise<boolean> {
  const { userSettings } = app.show.getState().show;
  return !readShowSetting(userSettings, 'confirmDestructiveActions') || ask(app, question);
}
