import { messageOf } from '../../../domain/core/text';
import type { ActionId } from '../../../domain/macros/catalogue';
import type { Macro, MacroStep } from '../../../domain/records/macros';
import type { App } from '../../app/app';
import { ask } from '../../app/ask';
import { dispatchAction } from '../actions/dispatch';

/** What an operator does with the macros themselves. It is no step of the macro that is being recorded. */
async function edit(app: App, actionId: ActionId, input: Record<string, unknown>): Promise<void> {
  try {
    await dispatchAction(app, actionId, input, { record: false });
  } catch (error) {
    app.status.say(messageOf(error));
  }
}

export function addMacro(app: App): Promise<void> {
  const number = Math.max(0, ...app.show.getState().show.macros.map((macro) => macro.number)) + 1;
  return edit(app, 'macro.create', { macro: { number, name: `Macro ${number}`, mode: 'steps', steps: [] } });
}

/** A macro that is half finished is kept. It cannot run before it is right. */
export function updateMacro(app: App, macroId: string, patch: Partial<Macro>): Promise<void> {
  return edit(app, 'macro.update', { macroId, patch, allowInvalidDraft: true });
}

/** Changes the steps as they are now: one may have been recorded since they were drawn. */
export function changeMacroSteps(
  app: App,
  macroId: string,
  change: (steps: readonly MacroStep[]) => MacroStep[],
): Promise<void> {
  const steps = app.show.getState().show.macros.find(({ id }) => id === macroId)?.steps ?? [];
  return updateMacro(app, macroId, { steps: change(steps) });
}

export async function deleteMacro(app: App, { id, name }: Macro): Promise<void> {
  const isSure = await ask(app, { title: `Delete ${name}?`, action: 'Delete', isDangerous: true });
  if (isSure) await edit(app, 'macro.delete', { macroId: id });
}

/** A press on a key that runs a macro. */
export async function startMacro(app: App, macroId: string): Promise<void> {
  try {
    await dispatchAction(app, 'macro.run', { macroId, arguments: {} });
  } catch (error) {
    app.status.say(`Macro failed: ${messageOf(error)}`);
  }
}
