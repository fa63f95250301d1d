/*
 * Takes one typed or spoken line and decides who carries it out. The line is parsed once and
 * checked for a range written with a dash. If it may be about lamps, the lighting phrase gets it
 * first; an unknown line is then tried as names to select, and what is left goes through a switch
 * on the command type. Numbers are looked up in the show and on the playback page as they are at
 * that moment.
 */
import { labelFromId } from '../../../domain/core/text';
import { findCueStep } from '../../../domain/cues/numbers';
import { playbackPageHandles } from '../../../domain/playback/handles';
import { type CommandLineCommand, meantRange, parseCommandLine } from '../../../domain/words/command-line';
import { parseTargets } from '../../../domain/words/lighting-phrase';
import type { App } from '../../app/app';
import { dispatchAction } from '../actions/dispatch';
import {
  cueListByNumber,
  goCueListByNumber,
  jumpCueList,
  releaseCueList,
  setCueListNextCue,
} from '../playback/cue-lists';
import { recordCueByNumber } from '../playback/cue-steps';
import { movePlaybackFader } from '../playback/faders';
import { releasePlayback } from '../playback/release';
import { findShownList } from '../playback/shown-list';
import { clearProgrammer } from '../programmer/clear';
import { locateFixtures } from '../programmer/locate';
import { recallPalette } from '../programmer/palettes/recall';
import { recordCueToPlayback } from '../programmer/record/cue';
import { recordPalette } from '../programmer/record/palette';
import { selectFixtures } from '../programmer/selection';
import { applyLightingPhrase } from './phrase';

/** Does what was typed or said, or says why not. Dictation ends a command with a full stop. */
export function runTypedCommand(app: App, text: string): void {
  // "Front red." becomes "Front red", and a line of nothing but full stops becomes empty and is
  // dropped.
  const command = text.trim().replace(/[.!?]+$/, '');
  if (command === '') return;
  const parsed = parseCommandLine(command, app.show.getState().show.fixtures);
  // A dash is read as minus, so "1-3" means lamp 1 without lamp 3. As a selection that does little
  // harm and goes on with a hint; "1-3 at 50" would light the wrong lamps and stops here.
  const range = meantRange(command);
  if (range && parsed.type !== 'select') {
    app.status.say(`Nothing set. For a range type ${range}`);
    return;
  }
  // What is a command as a whole is not about lamps: "playback 1 at 50" must not light lamp 1.
  const mayBePhrase = parsed.type === 'select' || parsed.type === 'unknown' || parsed.type === 'recall-palette';
  // The order matters. "Front red" ends here; "group 2" sets no light, so it goes on to be
  // selected by name; "make me a coffee" fails at both and is answered with the reason from the
  // parser.
  if (mayBePhrase && applyLightingPhrase(app, command)) return;
  if (parsed.type === 'unknown' && selectNamed(app, command)) return;
  carryOut(app, parsed, range);
}

function carryOut(app: App, command: CommandLineCommand, range?: string): void {
  switch (command.type) {
    case 'select':
      selectByNumber(app, command.fixtureNumbers, range);
      break;
    case 'locate':
      locateFixtures(app);
      break;
    case 'clear':
      clearProgrammer(app, 'all');
      break;
    case 'blackout':
      void dispatchAction(app, 'output.blackout.set', { value: command.on });
      if (command.on) sayHowBlackoutEnds(app);
      else app.status.say('Blackout ended');
      break;
    case 'record-palette':
      // No grid has a slot 0 or 2.5: what is recorded there could not be found again.
      recordPalette(app, command.paletteType, Math.max(1, Math.round(command.number)));
      break;
    case 'recall-palette':
      recallByNumber(app, command);
      break;
    case 'record-cue':
    case 'next-cue':
    case 'goto-cue':
      doWithCue(app, command);
      break;
    case 'release-playback': {
      const handle = handleInSight(app, command.number);
      if (handle) releasePlayback(app, handle.id);
      break;
    }
    // A number that is not on the page gets an answer here, while releasing such a playback is
    // passed over in silence.
    case 'playback-level': {
      const handle = handleInSight(app, command.number);
      app.status.say(handle ? `${handle.label} at ${command.level}%` : `Playback ${command.number} not found`);
      if (handle) movePlaybackFader(app, handle.id, command.level);
      break;
    }
    case 'go-cuelist':
      goCueListByNumber(app, command.number);
      break;
    case 'release-cuelist': {
      const cueList = cueListByNumber(app, command.number);
      if (cueList) releaseCueList(app, cueList.id);
      break;
    }
    case 'unknown':
      app.status.say(command.reason);
  }
}

/** A key, a phone or another window may end it as well, and the hint with it. */
function sayHowBlackoutEnds(app: App): void {
  const hint = 'Blackout: "blackout off" ends it';
  app.status.say(hint);
  // The subscription lives until the blackout ends or another message has replaced the hint. In
  // the second case it goes at the next change of the show and says nothing, so the newer message
  // stays.
  const stop = app.show.subscribe(({ show }) => {
    const isStillSaid = app.status.store.getState().text === hint;
    if (isStillSaid && show.blackout) return;
    stop();
    if (isStillSaid) app.status.say('Blackout ended');
  });
}

/**
 * Picks the commands with the given type out of the union; with several types it gives the union
 * of those.
 */
type CommandOf<Type> = Extract<CommandLineCommand, { type: Type }>;

function recallByNumber(app: App, { paletteType, number, targets }: CommandOf<'recall-palette'>): void {
  const { show } = app.show.getState();
  const palette = show.palettes.find((entry) => entry.type === paletteType && entry.number === number);
  const fixtureIds = targets === undefined ? undefined : parseTargets(targets, show);
  // A missing palette is told first: "coffee position 1" hears about the palette, and "coffee
  // colour 1" about the coffee if that palette exists. Without `targets` the palette goes to the
  // present selection.
  if (!palette) app.status.say(`${labelFromId(paletteType)} palette ${number} not found`);
  else if (targets !== undefined && !fixtureIds?.length) app.status.say(`Nothing set. Not understood: ${targets}`);
  else {
    // The recall is told no lamps, so those that were named have to be selected before it.
    if (fixtureIds) selectFixtures(app, fixtureIds);
    recallPalette(app, palette);
  }
}

/** In the list that was named, else in the selected one. */
function doWithCue(app: App, { type, number, cueList: list }: CommandOf<'record-cue' | 'next-cue' | 'goto-cue'>): void {
  // Only recording without a named list goes to a playback. The other two commands then take the
  // selected list.
  if (type === 'record-cue' && list === undefined) {
    recordOnHandle(app, number);
    return;
  }
  const { show } = app.show.getState();
  const cueList =
    list === undefined
      ? findShownList(app, show, app.playback.getState().selectedCueListId)
      : cueListByNumber(app, list);
  // The lookup has already said that the list was not found. Going on would cover that with a
  // message about the cue.
  if (list !== undefined && !cueList) return;
  if (type === 'record-cue') {
    recordCueByNumber(app, cueList, number);
    return;
  }
  const step = cueList && findCueStep(cueList, number);
  if (!step) app.status.say(`Cue ${number} not found${cueList ? ` in ${cueList.name}` : ''}`);
  else if (type === 'goto-cue') jumpCueList(app, cueList.id, step.id);
  else setCueListNextCue(app, cueList.id, step.id);
}

/** On the playback that was chosen, else on the first free one. Who meant a cue list hears how to say so. */
function recordOnHandle(app: App, number: number): void {
  const { selectedPlaybackId } = app.playback.getState();
  const { show } = app.show.getState();
  const handles = handlesInSight(app);
  const chosen = show.playbacks.find(({ id }) => id === selectedPlaybackId);
  // The chosen playback may be on another page, but a free one is looked for only on the page in
  // sight. If none is empty there, the first one is taken although it is in use.
  const handle = chosen ?? handles.find(({ assignedType }) => assignedType === 'empty') ?? handles[0];
  if (!handle) return;
  const list = findShownList(app, show, app.playback.getState().selectedCueListId);
  const note = list ? `. For a cue list type record cue ${number} cuelist ${list.number}` : '';
  // The last argument ends the message: " 2. For a cue list type record cue 7 cuelist 1" follows
  // the name of the cue and the word playback.
  recordCueToPlayback(app, handle.id, number, ` ${handle.handleNumber}${note}`);
}

function selectByNumber(app: App, fixtureNumbers: readonly number[], range?: string): void {
  const numbers = new Set(fixtureNumbers);
  const { fixtures } = app.show.getState().show;
  // The ids follow the order of the show, not the typed one. Numbers that no lamp has are passed
  // over, so "fixture 5" without such a lamp empties the selection.
  const ids = fixtures.filter(({ fixtureNumber }) => numbers.has(fixtureNumber)).map(({ id }) => id);
  selectFixtures(app, ids);
  app.status.say(`Selected ${ids.length} fixture(s)${range ? `. For a range type ${range}` : ''}`);
}

/** "Group 2 + 5", "select all spots". False for words that say more than whom they mean, or name nobody. */
function selectNamed(app: App, text: string): boolean {
  const names = text.replace(/^select +/i, '');
  // "group 2 thru" is not finished, so group 2 alone must not be selected. The word boundary lets
  // a name like "band" pass, though it ends in "and".
  const isUnfinished = /(?:[+@-]|\b(?:and|thru|through|minus|at))$/i.test(names);
  const ids = isUnfinished || meantRange(names) ? [] : (parseTargets(names, app.show.getState().show) ?? []);
  if (ids.length === 0) return false;
  selectFixtures(app, ids);
  app.status.say(`Selected ${ids.length} fixture(s)`);
  return true;
}

/**
 * Handle numbers count within the active page, so the same number can mean another playback once
 * the page has been turned.
 */
const handlesInSight = (app: App) =>
  playbackPageHandles(app.show.getState().show.playbacks, app.playback.getState().activePageId);

const handleInSight = (app: App, wanted: number) =>
  handlesInSight(app).find(({ handleNumber }) => handleNumber === wanted);
