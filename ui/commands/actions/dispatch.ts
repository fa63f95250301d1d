import type { Fields } from '../../../domain/core/read';
import type { ActionContext, ActionResult } from '../../../domain/macros/action-context';
import { validateActionInput } from '../../../domain/macros/action-input';
import { type ActionDefinition, type ActionId, actionCatalogById } from '../../../domain/macros/catalogue';
import type { MacroEnvironment } from '../../../domain/macros/expressions';
import { resolveMacroInput } from '../../../domain/macros/values';
import type { App } from '../../app/app';
import { macroState } from '../macros/run';
import { effectHandlers } from './effects';
import type { ActionHandler, ActionHandlers } from './handler';
import { macroHandlers } from './macros';
import { playbackHandlers } from './playback';
import { programmerHandlers } from './programmer';
import { duringDispatch, recordStep } from './recording';
import { showHandlers } from './show';

/** What each action does. The compiler refuses a catalogue with more. */
const handlers: ActionHandlers<ActionId> = {
  ...programmerHandlers,
  ...playbackHandlers,
  ...effectHandlers,
  ...showHandlers,
  ...macroHandlers,
};

/** Their inputs hold the steps of macros, whose references are for the run. */
const keepReferences = new Set<ActionId>(['macro.create', 'macro.update']);

/**
 * The one road for everybody who is not at the keys of this window, and for what they may ask. It changes nothing before
 * everything is in order, and throws a sentence for whoever asked.
 */
export async function dispatchAction(
  app: App,
  actionId: string,
  input: Fields = {},
  { origin = 'ui', scopes, record = true, environment = presentEnvironment(app) }: ActionContext = {},
): Promise<ActionResult> {
  const action = actionCatalogById.get(actionId);
  if (!action) throw new Error(`Unknown Kestrane action ${actionId}`);
  const { id, scope } = action;
  if (app.window.getState().locked && needsUnlocked(action)) {
    throw new Error('Unlock the interface to change settings or edit the show.');
  }
  if (scopes && !scopes.includes(scope)) throw new Error(`Action ${id} requires ${scope}`);
  const known = keepReferences.has(id) ? input : (resolveMacroInput(input, environment) as Fields);
  const problems = validateActionInput(id, known);
  if (problems.length > 0) throw new Error(problems.join(' '));

  const { recordingMacroId } = app.macros.getState();
  const handler = handlers[id] as ActionHandler<ActionId>;
  return duringDispatch(app, async () => {
    const answer = await handler(app, known as Parameters<typeof handler>[1], { origin, scopes, environment });
    const result: ActionResult = { ok: true, ...answer };
    // A long run may end when another macro is being recorded.
    const isWanted = record && origin !== 'macro' && recordingMacroId === app.macros.getState().recordingMacroId;
    if (result.ok && isWanted) recordStep(app, id, known);
    return result;
  });
}

function needsUnlocked({ id, scope }: ActionDefinition): boolean {
  return scope === 'show:write' || scope === 'macro:write' || id === 'effect.remove' || id.startsWith('workspace.');
}

function presentEnvironment(app: App): MacroEnvironment {
  return { state: macroState(app), params: {}, vars: {}, loop: {} };
}
