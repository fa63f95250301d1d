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
  return !confirmsDestructiveActions(app.show.getState().show.userSettings) || ask(app, question);
}

/** On in a show that says nothing of it. */
export function confirmsDestructiveActions(userSettings: readonly { key: string; value: unknown }[]): boolean {
  return userSettings.find(({ key }) => key === 'confirmDestructiveActions')?.value !== false;
}
