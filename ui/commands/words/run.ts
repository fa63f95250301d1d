import { findPersonality } from '../../../domain/fixtures/built-in-types';
import { playbackPageHandles } from '../../../domain/playback/handles';
import { selectedFixturesInOrder } from '../../../domain/programmer/selection';
import type { Playback } from '../../../domain/records/playback';
import { type CommandLineCommand, parseCommandLine, writeOutLevel } from '../../../domain/words/command-line';
import { parseLightingPhrase, valuesFor } from '../../../domain/words/lighting-phrase';
import type { App } from '../../app/app';
import { dispatchAction } from '../actions/dispatch';
import { recordMacroAction } from '../actions/recording';
import { goCueListByNumber } from '../playback/cue-lists';
import { releasePlayback } from '../playback/release';
import { clearProgrammer } from '../programmer/clear';
import { describeHeldLevels } from '../programmer/held-levels';
import { locateFixtures } from '../programmer/locate';
import { recordCueToPlayback } from '../programmer/record/cue';
import { recordPalette } from '../programmer/record/palette';
import { selectFixtures } from '../programmer/selection';
import { setProgrammerValues } from '../programmer/values';

/** Does what was typed or said, or says why not. Dictation ends a command with a full stop. */
export function runTypedCommand(app: App, text: string): void {
  const command = text.trim().replace(/[.!?]+$/, '');
  if (command === '') return;
  const parsed = parseCommandLine(command, app.show.getState().show.fixtures);
  // Whoever says only that means the stage, and not the lamps that happen to be selected.
  if (parsed.type !== 'blackout' && applyLightingPhrase(app, writeOutLevel(command))) return;
  carryOut(app, parsed);
}

/** False for words that say nothing about light. */
function applyLightingPhrase(app: App, text: string): boolean {
  const { show } = app.show.getState();
  const phrase = parseLightingPhrase(text, show);
  const { fixtureIds, values, valueLabels, targetLabel, warnings, notUnderstood } = phrase;
  if (valueLabels.length === 0) return false;
  const wanted = valueLabels.join(', ');
  if (fixtureIds.length === 0) {
    app.status.say(`AI understood ${wanted}, but no fixtures matched`);
    return true;
  }
  const meant = new Set(fixtureIds);
  const targets = show.fixtures.filter(({ id }) => meant.has(id));
  const wantedOf = new Map(
    [...new Set(targets.map(({ personalityId }) => personalityId))].map((id) => [
      id,
      valuesFor(findPersonality(id, show.personalities), phrase),
    ]),
  );
  const changes = targets.flatMap(({ id, personalityId }) =>
    (wantedOf.get(personalityId) ?? []).map(([attribute, value]) => ({
      fixtureId: id,
      attribute,
      value,
      source: 'ai' as const,
    })),
  );
  if (changes.length === 0) {
    app.status.say(`AI matched ${targets.length} fixture(s), but none support ${wanted}`);
    return true;
  }
  const ids = (phrase.isSelection ? selectedFixturesInOrder(show) : targets).map(({ id }) => id);
  // Selecting them anew would lose their order and their cells.
  if (phrase.isSelection) recordMacroAction(app, 'fixture.select', { fixtureIds: ids, mode: 'replace' });
  else selectFixtures(app, ids);
  setProgrammerValues(app, changes, { label: 'Programmer change' });
  const held = values.dimmer === undefined ? undefined : describeHeldLevels(app, targets);
  const left = notUnderstood.length > 0 ? [`not understood: ${notUnderstood.join(', ')}`] : [];
  const notes = [...warnings, ...left, ...(held ? [held] : [])];
  const warning = notes.length > 0 ? ` (${notes.join('; ')})` : '';
  app.status.say(`AI set ${wanted} on ${targets.length} fixture(s): ${targetLabel}${warning}`);
  return true;
}

function carryOut(app: App, command: CommandLineCommand): void {
  switch (command.type) {
    case 'select':
      selectByNumber(app, command.fixtureNumbers);
      break;
    case 'locate':
      locateFixtures(app);
      break;
    case 'clear':
      clearProgrammer(app, 'all');
      break;
    case 'blackout':
      void dispatchAction(app, 'output.blackout.set', { value: command.on });
      app.status.say(command.on ? 'Blackout: "blackout off" ends it' : 'Blackout ended');
      break;
    case 'record-palette':
      // No grid has a slot 0 or 2.5: what is recorded there could not be found again.
      recordPalette(app, command.paletteType, Math.max(1, Math.round(command.number)));
      break;
    case 'record-cue': {
      const handle = handleForCue(app);
      if (handle) recordCueToPlayback(app, handle.id, command.number);
      break;
    }
    case 'release-playback': {
      const handle = handlesInSight(app).find(({ handleNumber }) => handleNumber === command.number);
      if (handle) releasePlayback(app, handle.id);
      break;
    }
    case 'go-cuelist':
      goCueListByNumber(app, command.number);
      break;
    case 'unknown':
      app.status.say(command.reason);
  }
}

function selectByNumber(app: App, fixtureNumbers: readonly number[]): void {
  const numbers = new Set(fixtureNumbers);
  const { fixtures } = app.show.getState().show;
  const ids = fixtures.filter(({ fixtureNumber }) => numbers.has(fixtureNumber)).map(({ id }) => id);
  selectFixtures(app, ids);
  app.status.say(`Selected ${ids.length} fixture(s)`);
}

/** The one that was chosen, else the first free one. */
function handleForCue(app: App): Playback | undefined {
  const { selectedPlaybackId } = app.playback.getState();
  const chosen = app.show.getState().show.playbacks.find(({ id }) => id === selectedPlaybackId);
  const handles = handlesInSight(app);
  return chosen ?? handles.find(({ assignedType }) => assignedType === 'empty') ?? handles[0];
}

const handlesInSight = (app: App) =>
  playbackPageHandles(app.show.getState().show.playbacks, app.playback.getState().activePageId);
