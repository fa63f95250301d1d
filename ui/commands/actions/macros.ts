/*
 * Runs, creates, changes, deletes and cancels macros for callers of the action dispatch. Creating
 * and updating build the complete macro first, check its number and its faults, and write to the
 * show only after that, so a refusal leaves the show as it was. Playback handles refer to macros
 * by id, so renaming and deleting also go through the handles. The selected macro and the one
 * being recorded are kept in the macro store, apart from the show.
 */
import { createId } from '../../../domain/core/ids';
import { isRecord } from '../../../domain/core/maps';
import { toNumber } from '../../../domain/core/numbers';
import { asList, asObject, asText, finiteOr, hasText } from '../../../domain/core/read';
import type { macroActions } from '../../../domain/macros/actions/macros';
import { normaliseMacro } from '../../../domain/macros/normalise';
import { withStepIds } from '../../../domain/macros/steps';
import { emptyHandle } from '../../../domain/playback/handles';
import type { Macro } from '../../../domain/records/macros';
import type { Show } from '../../../domain/records/show';
import type { App } from '../../app/app';
import { updateShow } from '../../app/show-changes';
import { cancelMacroRun, macroFaults, runMacroById } from '../macros/run';
import { macroRuns } from '../macros/runs';
import { takeStoredLevels } from '../playback/levels';
import { type ActionHandlers, findItem } from './handler';
import { stopMacroRecording } from './recording';

const macrosOf = (app: App) => app.show.getState().show.macros;

function macroOf(app: App, { macroId, id }: { macroId: unknown; id: unknown }): Macro {
  // Without an id there is no macro to fall back on, so update and delete throw rather than pick
  // one.
  return findItem('Macro', macrosOf(app), [macroId, id], () => false);
}

function refuseFaults(macro: Macro): void {
  const faults = macroFaults(macro);
  if (faults.length > 0) throw new Error(faults.join(' '));
}

export const macroHandlers: ActionHandlers<keyof typeof macroActions> = {
  async 'macro.run'(app, { macroId, number, arguments: given }, { environment, scopes }) {
    // Read from the environment of the call, so the new run is given the stack and the scopes of
    // its caller.
    const callStack = asList(asObject(environment.macro).callStack).map(asText);
    const reference = hasText(macroId) ? macroId : toNumber(number);
    return { ...(await runMacroById(app, reference, isRecord(given) ? given : {}, { callStack, scopes })) };
  },

  'macro.create'(app, input) {
    const wanted = asObject(input.macro);
    const macros = macrosOf(app);
    // One above the highest: 1 and 2 lead to 3, 1 and 5 to 6, and an empty list to 1.
    const number = finiteOr(wanted.number, Math.max(0, ...macros.map((own) => own.number)) + 1);
    const id = hasText(wanted.id) ? wanted.id : createId('macro');
    const now = app.clock.date();
    const steps = withStepIds(wanted.steps);
    const macro = normaliseMacro({ ...wanted, steps, id, number, createdAt: now, updatedAt: now }, macros.length);
    if (macros.some((own) => own.id === id || own.number === macro.number)) {
      throw new Error(`Macro ${macro.number} already exists`);
    }
    refuseFaults(macro);
    updateShow(app, (show) => show.macros.push(macro), `Create ${macro.name}`);
    app.macros.setState({ selectedMacroId: id });
    return { macro };
  },

  'macro.update'(app, input, { origin }) {
    const stored = macroOf(app, input);
    const { id, createdAt, number } = stored;
    // What must not change comes after the patch and so wins over it.
    const changed = { ...stored, ...asObject(input.patch), id, createdAt, updatedAt: app.clock.date() };
    const macro = normaliseMacro({ ...changed, steps: withStepIds(changed.steps) }, number - 1);
    // Its own entry is left out, or no macro could be saved under the number it has.
    if (macrosOf(app).some((own) => own.id !== id && own.number === macro.number)) {
      throw new Error(`Macro ${macro.number} already exists`);
    }
    // Only who edits on the screen may leave a macro half finished.
    if (origin !== 'ui' || input.allowInvalidDraft !== true) refuseFaults(macro);
    updateShow(app, (show) => replaceMacro(show, macro), `Update ${macro.name}`);
    return { macro };
  },

  'macro.delete'(app, input) {
    const { id, name } = macroOf(app, input);
    // Gathered before the update, which empties these handles; afterwards `holds` would find none.
    const handles = app.show.getState().show.playbacks.filter((handle) => holds(handle, id));
    if (app.macros.getState().recordingMacroId === id) stopMacroRecording(app);
    updateShow(
      app,
      (show) => {
        show.macros = show.macros.filter((macro) => macro.id !== id);
        for (const handle of show.playbacks) if (holds(handle, id)) emptyHandle(handle);
      },
      `Delete ${name}`,
    );
    takeStoredLevels(
      app,
      handles.map((handle) => handle.id),
    );
    // Read again after the deletion, so the selection falls on the first remaining macro, or on
    // null.
    app.macros.setState({ selectedMacroId: macrosOf(app)[0]?.id ?? null });
    return undefined;
  },

  'macro.cancel'(app, { runId, id }) {
    const wanted = [runId, id].find(hasText) ?? '';
    if (!cancelMacroRun(app, wanted)) throw new Error('Macro run was not found or is no longer active');
    return { runId: wanted };
  },

  'macro.runs.list': (app) => ({ runs: macroRuns(app) }),
};

/** Puts a macro in the place of the one with its id. */
export function replaceMacro({ macros, playbacks }: Show, macro: Macro): void {
  // The macro has to be in the list already; `macro.update` has looked it up before.
  const place = macros.findIndex(({ id }) => id === macro.id);
  // Read before the splice, since afterwards the old name is gone and a rename could not be told.
  const before = macros[place]?.name;
  macros.splice(place, 1, macro);
  // A handle that was given a name of its own keeps it until the macro gets another one.
  if (macro.name !== before) for (const handle of playbacks) if (holds(handle, macro.id)) handle.label = macro.name;
}

function holds({ assignedType, assignedId }: { assignedType: string; assignedId?: string }, macroId: string): boolean {
  return assignedType === 'macro' && assignedId === macroId;
}
