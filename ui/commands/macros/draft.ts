/*
 * Sends a description to the host, turns the reply into a macro of the show, and stores it when no
 * check objects. A faulty first reply goes back once with its errors; a second faulty one is
 * refused. The show can change during each wait, so replies are read against the show of that
 * moment, and its id is compared with the one at the start before anything is stored.
 */
import { createId } from '../../../domain/core/ids';
import { isFiniteNumber } from '../../../domain/core/numbers';
import { normaliseAiMacro } from '../../../domain/macros/drafts/normalise-reply';
import { aiMacroContentProblem, findAiMacroQualityIssues } from '../../../domain/macros/drafts/quality';
import { buildMacroAiRequest, type MacroAiRequest } from '../../../domain/macros/drafts/request';
import { findUnknownItems } from '../../../domain/macros/drafts/unknown-items';
import { normaliseMacro } from '../../../domain/macros/normalise';
import type { Macro } from '../../../domain/records/macros';
import type { Show } from '../../../domain/records/show';
import type { KestraneBridge } from '../../../host/bridge/channels';
import type { App } from '../../app/app';
import { updateShow } from '../../app/show-changes';
import { replaceMacro } from '../actions/macros';
import { macroFaults } from './run';
import { macroRuns } from './runs';

const desktopOnly = 'AI macro generation is only available in the desktop application';
const gone = 'The macro being updated no longer exists';

/**
 * Has a macro written from a description, and stores it once nothing is wrong with it. With an id it takes the place of
 * that macro. Throws a sentence for who asked.
 */
export async function generateMacroDraft(app: App, description: string, macroId?: string): Promise<Macro> {
  const { bridge } = app;
  // The checks up to here and below throw before the busy flag is set, so a refused request leaves
  // it alone.
  if (!bridge) throw new Error(desktopOnly);
  const prompt = description.trim();
  if (!prompt) throw new Error('Describe the macro you want to create');
  const { show } = app.show.getState();
  // Without an id this finds nothing, which means a new macro.
  const updated = show.macros.find(({ id }) => id === macroId);
  if (macroId && !updated) throw new Error(gone);

  app.services.setState({ aiBusy: true });
  app.status.say(updated ? `AI is updating ${updated.name}` : 'AI is drafting a macro');
  try {
    const desk = { show, activePageId: app.playback.getState().activePageId, runs: macroRuns(app) };
    const request = buildMacroAiRequest(desk, prompt);
    const draft = await askForMacro(bridge, request, 'AI did not return a macro');
    let candidate = readDraft(app, draft, prompt, macroId);
    if (candidate.errors.length > 0) {
      app.status.say('AI returned an incomplete draft; asking it to repair the macro');
      // The service gets its own raw reply back, not the normalised macro, beside the original
      // request.
      const repair = { ...request, previousDraft: draft, validationErrors: candidate.errors };
      const repaired = await askForMacro(bridge, repair, 'AI could not repair the macro draft');
      candidate = readDraft(app, repaired, prompt, macroId);
    }
    // There is no await from the last reading to the storing, so the number found free is still
    // free when it is used.
    const { macro, errors } = candidate;
    if (errors.length > 0) throw new Error(`AI draft was rejected: ${errors.join(' ')}`);
    // Edits to the same show during the wait are fine; just a different id stops the draft.
    if (app.show.getState().show.id !== show.id) throw new Error('Another show was opened meanwhile');
    storeDraft(app, macro, macroId);
    return macro;
  } finally {
    // Runs after failures too, or the interface would stay busy.
    app.services.setState({ aiBusy: false });
  }
}

async function askForMacro(bridge: KestraneBridge, request: MacroAiRequest, failure: string): Promise<unknown> {
  const answer = await bridge.generateMacroWithAi({ ...request });
  // An empty error text also falls back to the general sentence.
  if (!answer.ok || !answer.macro) throw new Error(answer.error || failure);
  return answer.macro;
}

/** The answer as a macro of this show, and what is wrong with it. */
function readDraft(app: App, draft: unknown, prompt: string, macroId: string | undefined) {
  // Read anew: macros may have been added or deleted while the service was writing.
  const { show } = app.show.getState();
  const written = normaliseAiMacro(draft);
  const updated = show.macros.find(({ id }) => id === macroId);
  const now = app.clock.date();
  // A macro that is replaced keeps its id, number and creation time; the reply decides none of
  // these. The script hash is taken out here, so the stored draft carries none, whatever the reply
  // said.
  const { trustedScriptHash, ...macro } = normaliseMacro(
    {
      ...written,
      id: updated?.id ?? createId('macro'),
      number: updated?.number ?? freeNumber(show.macros, written.number),
      aiPrompt: prompt,
      createdAt: updated?.createdAt ?? now,
      updatedAt: now,
    },
    show.macros.length,
  );
  const empty = aiMacroContentProblem(macro);
  const errors = [
    ...macroFaults(macro),
    ...findUnknownItems(macro, show),
    ...findAiMacroQualityIssues(prompt, macro),
    ...(empty ? [empty] : []),
  ];
  return { macro, errors };
}

function freeNumber(macros: readonly Macro[], wanted: unknown): number {
  // With 4 and 9 taken, a wanted 7.4 becomes 7, while a wanted 4 or no number gives 10. Zero
  // stands for no usable wish, and an empty show begins at 1.
  const number = isFiniteNumber(wanted) ? Math.round(wanted) : 0;
  const taken = macros.map((macro) => macro.number);
  return number > 0 && !taken.includes(number) ? number : Math.max(0, ...taken) + 1;
}

function storeDraft(app: App, macro: Macro, macroId: string | undefined): void {
  const { id, number, name } = macro;
  // If the macro was deleted during the wait, readDraft gave the draft a fresh id. That id is not
  // in the show, so the update fails here instead of adding a macro.
  const isThere = app.show.getState().show.macros.some((stored) => stored.id === id);
  if (macroId && !isThere) throw new Error(gone);
  const store = (show: Show) => {
    if (macroId) replaceMacro(show, macro);
    else show.macros.push(macro);
  };
  updateShow(app, store, `${macroId ? 'Update' : 'Create'} AI macro ${name}`);
  app.macros.setState({ selectedMacroId: id });
  const done = macroId ? 'AI updated macro' : 'AI created draft macro';
  app.status.say(`${done} ${number} ${name}; review it before running`);
}
