import type { ExchangeEdit } from '../../domain/patch/exchange-fixtures';
import type { App } from '../app/app';
import { cancelProgrammerFade, setProgrammer } from '../app/programmer-changes';
import { updateShow } from '../app/show-changes';

/** Makes the change, if it is possible, and says what came of it. */
export function carryOut(app: App, { status, undoLabel, apply, changeProgrammer }: ExchangeEdit): boolean {
  if (apply) updateShow(app, apply, undoLabel);
  if (changeProgrammer) {
    cancelProgrammerFade(app);
    setProgrammer(app, changeProgrammer(app.programmer.getState().live));
  }
  if (status) app.status.say(status);
  return apply !== undefined;
}
