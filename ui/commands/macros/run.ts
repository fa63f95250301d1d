import { createId } from '../../../domain/core/ids';
import { createRecord } from '../../../domain/core/maps';
import { messageOf } from '../../../domain/core/text';
import type { ActionContext, ActionResult } from '../../../domain/macros/action-context';
import { actionCatalogById } from '../../../domain/macros/catalogue';
import { type MacroRunContext, macroParameters, runMacro } from '../../../domain/macros/runner';
import type { MacroRunLogEntry } from '../../../domain/macros/runs';
import { buildMacroStateSnapshot, type MacroStateSnapshot } from '../../../domain/macros/state';
import { macroStepTitle } from '../../../domain/macros/steps';
import { validateMacro, validateMacroSteps } from '../../../domain/macros/validation';
import type { Macro } from '../../../domain/records/macros';
import type { App } from '../../app/app';
import { drawLater } from '../../app/drawing';
import { recordUndoHistory } from '../../app/history';
import { perApp } from '../../app/per-app';
import { watch } from '../../app/store';
import { dispatchAction } from '../actions/dispatch';
import { addMacroRun, appendMacroRunLog, updateMacroRun } from './runs';
import { runJavaScriptMacro } from './script';
import { markScriptTrusted } from './trust';

interface MacroCallContext extends Pick<ActionContext, 'scopes'> {
  /** The macros that led to this call. */
  callStack?: readonly string[];
}

const knownActionIds = new Set<string>(actionCatalogById.keys());

/** The way to stop each run that is under way. */
const activeRuns = perApp(() => new Map<string, AbortController>());

/** The desk as macros see it now. */
export function macroState(app: App): MacroStateSnapshot {
  const { activePageId, levels } = app.playback.getState();
  return buildMacroStateSnapshot(app.show.getState().show, app.programmer.getState().live.values, activePageId, levels);
}

/** Everything that keeps the macro from running; nothing when it may run. */
export function macroFaults(macro: Macro): string[] {
  return [...validateMacro(macro, knownActionIds).errors, ...validateMacroSteps(macro)];
}

/**
 * Runs the macro with this id or number, and answers when it has ended. All that it changes in the show is one step of the
 * undo history. A run that fails is thrown; only one that was cancelled answers without `ok`.
 */
export async function runMacroById(
  app: App,
  reference: string | number,
  given: Readonly<Record<string, unknown>> = {},
  { callStack = [], scopes }: MacroCallContext = {},
): Promise<ActionResult> {
  const { macros } = app.show.getState().show;
  const macro = macros.find(({ id, number }) => (typeof reference === 'number' ? number : id) === reference);
  if (!macro) throw new Error(`Macro ${reference} was not found`);
  if (callStack.includes(macro.id)) {
    throw new Error(`Recursive macro call detected: ${[...callStack, macro.id].join(' -> ')}`);
  }
  const faults = macroFaults(macro);
  if (faults.length > 0) throw new Error(faults.join(' '));
  await markScriptTrusted(app, macro);

  const { id: macroId, name, timeoutMs } = macro;
  const runId = createId('macro-run');
  const abort = new AbortController();
  const { signal } = abort;
  activeRuns(app).set(runId, abort);
  addMacroRun(app, {
    id: runId,
    macroId,
    macroName: name,
    state: 'running',
    startedAt: app.clock.date(),
    actionCount: 0,
    logs: [],
  });
  app.status.say(`Running ${name}`);
  recordUndoHistory(app, `Run macro ${name}`, { always: true });
  countRunning(app, 1);
  // Its steps are for the show that it belongs to.
  const stopWatching = watch(
    app.show,
    ({ show }) => show.id,
    () => abort.abort(),
  );
  let timedOut = false;
  const stopTimer = app.clock.after(timeoutMs, () => {
    timedOut = true;
    abort.abort();
  });

  const run: Run = { id: runId, signal, scopes };
  try {
    const { actionCount } = await runMacro(macro, contextOf(app, run, macroParameters(macro, given)), callStack);
    updateMacroRun(app, runId, { state: 'completed', finishedAt: app.clock.date(), actionCount });
    app.status.say(`Completed ${name}`);
    return { ok: true, runId };
  } catch (failure) {
    const isCancelled = signal.aborted && !timedOut;
    const error = timedOut ? `${name} timed out after ${timeoutMs}ms` : messageOf(failure);
    appendMacroRunLog(app, runId, { level: isCancelled ? 'warning' : 'error', message: error, ...run.at });
    const state = isCancelled ? 'cancelled' : 'failed';
    updateMacroRun(app, runId, { state, finishedAt: app.clock.date(), error });
    app.status.say(isCancelled ? `Cancelled ${name}` : `Macro failed: ${error}`);
    if (isCancelled) return { ok: false, runId, error };
    throw timedOut ? new Error(error) : failure;
  } finally {
    stopTimer();
    stopWatching();
    activeRuns(app).delete(runId);
    countRunning(app, -1);
  }
}

interface Run extends Pick<ActionContext, 'scopes'> {
  id: string;
  signal: AbortSignal;
  /** The step that it has come to. */
  at?: Pick<MacroRunLogEntry, 'stepId' | 'step'>;
}

/** What the runner needs of this desk. */
function contextOf(app: App, run: Run, parameters: Record<string, unknown>): MacroRunContext {
  const { signal, scopes } = run;
  const log = (entry: Omit<MacroRunLogEntry, 'at'>) => appendMacroRunLog(app, run.id, entry);
  const state = () => macroState(app);
  const dispatch: MacroRunContext['dispatch'] = (actionId, input, environment) =>
    dispatchAction(app, actionId, input, { origin: 'macro', environment, record: false, scopes });
  return {
    signal,
    parameters,
    variables: createRecord(),
    state,
    dispatch,
    getMacro: (id) => app.show.getState().show.macros.find((macro) => macro.id === id),
    async runJavaScript(macro, environment) {
      await markScriptTrusted(app, macro);
      let actions = 0;
      await runJavaScriptMacro(app, macro, {
        signal,
        parameters: environment.params as Record<string, unknown>,
        state,
        dispatch(actionId, input) {
          drawLater();
          actions += 1;
          return dispatch(actionId, input, { ...environment, state: state() });
        },
        log: (message) => log({ level: 'info', message }),
      });
      return actions;
    },
    after: app.clock.after,
    onStep(step, place) {
      drawLater();
      run.at = { stepId: step.id, step: `${place} ${macroStepTitle(step)}` };
      log({ level: 'info', message: `Executing ${step.kind}`, ...run.at });
    },
    onWarning(message, step, place) {
      log({ level: 'warning', message, stepId: step.id, step: `${place} ${macroStepTitle(step)}` });
    },
  };
}

/** What comes after a run is no part of it: it gets an undo entry of its own. */
function countRunning(app: App, change: 1 | -1): void {
  const runningMacros = Math.max(0, app.history.getState().runningMacros + change);
  app.history.setState({ runningMacros, ...(runningMacros === 0 && { quietUntil: 0 }) });
}

/** False when there is no such run, or it has ended. */
export function cancelMacroRun(app: App, runId: string): boolean {
  const abort = activeRuns(app).get(runId);
  abort?.abort();
  return abort !== undefined;
}
