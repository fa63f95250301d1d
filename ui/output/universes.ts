import * as edit from '../../domain/output/edit-universes';
import type { DmxUniverse } from '../../domain/output/records';
import type { App } from '../app/app';
import { askUnlessSwitchedOff } from '../frame/ask';
import { carryOut, tell } from './carry-out';

/** Answers with the number of the new universe. */
export function addUniverse(app: App): number {
  const added = edit.addUniverse(app.show.getState().show);
  carryOut(app, added);
  return added.universe;
}

export function updateUniverse(app: App, universe: number, change: Partial<DmxUniverse>): void {
  carryOut(app, edit.updateUniverse(app.show.getState().show, universe, change));
}

/** True when it has gone. */
export async function removeUniverse(app: App, universe: number): Promise<boolean> {
  const { question, status } = edit.removeUniverse(app.show.getState().show, universe);
  if (!question) {
    if (status) tell(app, status);
    return false;
  }
  const isSure = await askUnlessSwitchedOff(app, { title: question, action: 'Remove', isDangerous: true });
  return isSure && carryOut(app, edit.removeUniverse(app.show.getState().show, universe));
}
