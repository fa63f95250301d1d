import * as edit from '../../../domain/patch/edit-universes';
import type { DmxUniverse } from '../../../domain/records/output';
import type { App } from '../../app/app';
import { askUnlessSwitchedOff } from '../../app/ask';
import { carryOut } from '../carry-out';
import { changeRouting } from './change-routing';

/** Answers with the number of the new universe. */
export function addUniverse(app: App): number {
  const added = edit.addUniverse(app.show.getState().show);
  carryOut(app, added);
  return added.universe;
}

export function updateUniverse(app: App, universe: number, fields: Partial<DmxUniverse>): void {
  carryOut(app, edit.updateUniverse(app.show.getState().show, universe, fields));
}

/** True when it has gone. */
export async function removeUniverse(app: App, universe: number): Promise<boolean> {
  const remove = () => edit.removeUniverse(app.show.getState().show, universe);
  const { question } = remove();
  const isSure =
    !question || (await askUnlessSwitchedOff(app, { title: question, action: 'Remove', isDangerous: true }));
  // What stands in its way is said here too.
  return isSure && changeRouting(app, remove());
}
