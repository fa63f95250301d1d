import {
  cueListTimecodePosition,
  hasInternalClock,
  pauseCueListTimecode,
  playByHand,
  stepTimecodeStart,
} from '../../../domain/cues/clock';
import { activeCueListState, currentStepIndex } from '../../../domain/cues/cue-timing';
import { findCueNumberProblem } from '../../../domain/cues/editing';
import { returnToTimecode, runsPast } from '../../../domain/cues/external-timecode';
import { createCueList, cueListName } from '../../../domain/cues/factories';
import {
  keepLightOnStage,
  resumeCueListTimecode,
  runCueListOnTimecode,
  seekCueListToTime,
} from '../../../domain/cues/seek';
import { detachCueListFromShowCue } from '../../../domain/cues/show-cues';
import { cueListStepDuration } from '../../../domain/cues/step-times';
import { storeCue } from '../../../domain/cues/steps';
import {
  backCueList,
  cueListStepLabel,
  goCueList,
  jumpToCueListStep,
  nextCueListStepIndex,
  releaseCueListRuntime,
  takeOffClock,
} from '../../../domain/cues/transport';
import { trackedStepValues } from '../../../domain/engine/tracking';
import { darkenCueListHandles } from '../../../domain/playback/handles';
import { heldCueList } from '../../../domain/playback/levels';
import { loweredHandle } from '../../../domain/playback/list-handles';
import type { CueList, CueListStep } from '../../../domain/records/cues';
import type { Show } from '../../../domain/records/show';
import { byId } from '../../../domain/show/show-index';
import type { App } from '../../app/app';
import { updateShow, updateShowRuntime } from '../../app/show-changes';
import { recordMacroAction } from '../actions/recording';
import { stopCueListAudio } from './audio';
import { describeHeldByHand, describeLitByHand } from './held-by-hand';
import { describeHeldLooks } from './held-looks';
import { describeMixedColour } from './mixed-colours';
import { describeReleasedHeads } from './released-heads';
import { sayMore } from './say-more';
import { describeSetting } from './step-settings';

// The transport of cue lists. Whoever takes a list in hand takes it off the show cue that plays it. All that plays a list is
// a thing of the moment, which undo leaves alone. Only a release can be taken back, until the list plays again.

type Command = (cueList: CueList, now: number, show: Show) => void;

export function findCueList(app: App, cueListId: string | null | undefined): CueList | undefined {
  return byId(app.show.getState().show.cueLists).get(cueListId ?? '');
}

export function findStep(app: App, cueListId: string, stepId: string): CueListStep | undefined {
  return findCueList(app, cueListId)?.steps.find(({ id }) => id === stepId);
}

/** `verb` is for the undo history; without it there is no undo. */
function command(app: App, cueListId: string, change: Command, verb?: string): boolean {
  const { name } = findCueList(app, cueListId) ?? {};
  if (name === undefined) return false;
  const now = app.clock.now();
  const recipe = (show: Show) => {
    const cueList = show.cueLists.find(({ id }) => id === cueListId);
    if (!cueList) return;
    detachCueListFromShowCue(show, cueList, now);
    change(cueList, now, show);
  };
  if (verb === undefined) updateShowRuntime(app, recipe);
  else updateShow(app, recipe, `${verb} ${name}`);
  return true;
}

export function onGoCueList(app: App, cueListId: string): void {
  const before = findCueList(app, cueListId);
  if (!command(app, cueListId, goCueList)) return;
  recordMacroAction(app, 'cueList.go', { cueListId });
  const hint = before && hintAfterGo(app, before);
  app.status.say(hint ? `Cue list Go. ${hint}` : 'Cue list Go');
  const after = findCueList(app, cueListId);
  if (after && !after.active) noteReleasedList(app, after);
  else noteHeldLooks(app, cueListId, hint);
}

/** What the lamps show that isn't in the cue on stage. Beside a hint, mixed colours aren't worth the room. */
export function noteHeldLooks(app: App, cueListId: string, hint?: string): void {
  const cueList = findCueList(app, cueListId);
  const { cue } = cueList?.steps[cueList.currentStepIndex] ?? {};
  if (!cueList || !cue) return;
  if (!cueList.active) {
    if (cueList.timecodeRunning) sayMore(app, () => describeMixedColour(app, cueList));
    return;
  }
  const look = () => {
    if (loweredHandleOf(app, cueList) !== undefined) return undefined;
    // Until its song has reached the cue, nobody sees what that brings.
    const state = activeCueListState(cueList, app.clock.now() / 1000);
    const held = state && describeHeldLooks(app, cue, trackedStepValues(cueList, state.stepIndex));
    return held ?? (hint ? undefined : describeMixedColour(app, cueList));
  };
  sayMore(app, () => describeHeldByHand(app, cue) ?? look(), hint);
}

/** A level that comes up from 0 has started its list, or shows where that stands: the lamps follow as after a GO. */
export function noteRaisedList(app: App, cueList: CueList, said: string): void {
  const hint = hintOnTimecode(cueList, app.clock.now());
  app.status.say(hint ? `${said}. ${hint}` : said);
  noteHeldLooks(app, cueList.id, hint);
}

/** What stays in the light after a release, or else what moves in it. */
function noteReleasedList(app: App, cueList: CueList): void {
  const cues = cueList.steps.map(({ cue }) => cue);
  sayMore(app, () => describeLitByHand(app, cues) ?? describeReleasedHeads(app, cueList));
}

/** What timecode from outside will do with a cue that a hand has brought before its time. */
function hintOnTimecode(cueList: CueList, now: number): string | undefined {
  const { steps, mode, manualTimecodeStep, timecodeRunning } = cueList;
  const step = steps[currentStepIndex(cueList)];
  if (!step || mode !== 'timecode' || hasInternalClock(cueList) || !manualTimecodeStep) return undefined;
  const startOf = (each: CueListStep) => stepTimecodeStart(each) ?? Number.NEGATIVE_INFINITY;
  if (!timecodeRunning)
    return startOf(step) < 0 ? undefined : `Cue ${step.cue.number} is on until timecode reaches a cue`;
  const position = cueListTimecodePosition(cueList, now);
  const [next] = steps
    .filter((each) => each !== step && startOf(each) > position)
    .sort((one, other) => startOf(one) - startOf(other));
  return next && `Cue ${next.cue.number} comes at its time`;
}

const loweredHandleOf = (app: App, cueList: CueList) =>
  loweredHandle(app.show.getState().show.playbacks, app.playback.getState().levels, cueList);

/** Why the lamps stay dark though their list plays. */
function hintLowered(app: App, cueList: CueList): string | undefined {
  const lowered = loweredHandleOf(app, cueList);
  return lowered === undefined ? undefined : `Playback ${lowered} is at 0%`;
}

/** Why a GO may bring no light, or no other. */
function hintAfterGo(app: App, before: CueList): string | undefined {
  const cueList = findCueList(app, before.id);
  if (!cueList) return undefined;
  const lowered = hintLowered(app, cueList);
  const reasons = lowered === undefined ? [] : [lowered];
  const onTimecode = hintOnTimecode(cueList, app.clock.now());
  if (onTimecode) reasons.push(onTimecode);
  else if (leavesSong(before, cueList, app.clock.now())) reasons.push(SONG_WAITS);
  if (reasons.length > 0) return reasons.join('. ');
  if (!before.active || nextCueListStepIndex(before) !== undefined) return undefined;
  const none = `No cue follows ${cueListStepLabel(before.steps[currentStepIndex(before)])}`;
  return cueList.active ? `${none}: tap an empty part of a cue row to set Next` : none;
}

const SONG_WAITS = 'Its song waits for Play';

/** A cue that a hand brings takes its list off the clock, and the music stops with it. */
function leavesSong(before: CueList, cueList: CueList, now: number): boolean {
  const { manualTimecodeStep, steps, currentStepIndex } = cueList;
  const { asset } = before.audioTimeline ?? {};
  if (!asset || !manualTimecodeStep || !hasInternalClock(cueList)) return false;
  const isPlaying = before.timecodeRunning === true && cueListTimecodePosition(before, now) < (asset.duration ?? 0);
  return isPlaying || steps[currentStepIndex]?.followMode === 'timecode';
}

/** Says so when there is none. */
export function cueListByNumber(app: App, number: number): CueList | undefined {
  const cueList = app.show.getState().show.cueLists.find((list) => list.number === number);
  if (!cueList) app.status.say(`Cue list ${number} not found`);
  return cueList;
}

export function goCueListByNumber(app: App, number: number): void {
  const cueList = cueListByNumber(app, number);
  if (cueList) onGoCueList(app, cueList.id);
}

export function onBackCueList(app: App, cueListId: string): void {
  const cueList = findCueList(app, cueListId);
  if (!cueList) return;
  if (cueList.steps.length > 0) command(app, cueListId, backCueList);
  recordMacroAction(app, 'cueList.back', { cueListId });
  const after = findCueList(app, cueListId) ?? cueList;
  const waits = after.paused ? `Cue ${after.steps[after.currentStepIndex]?.cue.number} waits for GO` : undefined;
  const hint = leavesSong(cueList, after, app.clock.now()) ? SONG_WAITS : waits;
  app.status.say(hint ? `Cue list Back. ${hint}` : 'Cue list Back');
  noteHeldLooks(app, cueListId, hint);
}

export function jumpCueList(app: App, cueListId: string, stepId: string): void {
  const before = findCueList(app, cueListId);
  const jumped = command(app, cueListId, (cueList, now) => {
    const index = cueList.steps.findIndex(({ id }) => id === stepId);
    if (index < 0) return;
    jumpToCueListStep(cueList, index, now);
    takeOffClock(cueList, now);
  });
  if (!jumped) return;
  recordMacroAction(app, 'cueList.goto', { cueListId, stepId });
  const cueList = findCueList(app, cueListId);
  const waits = before && cueList && leavesSong(before, cueList, app.clock.now()) ? SONG_WAITS : undefined;
  const hint = (cueList && hintLowered(app, cueList)) ?? waits;
  app.status.say(hint ? `Jumped cue list. ${hint}` : 'Jumped cue list');
  noteHeldLooks(app, cueListId, hint);
}

const FADE_GOES_ON = 'A running fade goes on.';
export const PAUSE_HINT = `Holds follows and timecode. ${FADE_GOES_ON}`;

/** For a list on timecode from outside. */
export const BY_HAND = 'It is played by hand until its timecode starts again';
const withHand = (said: string, cueList?: CueList) => (cueList?.playedByHand ? `${said}. ${BY_HAND}` : said);

function isFading(cueList: CueList | undefined, now: number): boolean {
  const step = cueList?.steps[cueList.currentStepIndex];
  if (!cueList?.active || !step) return false;
  const { followTime = 0, waitTime = 0 } = step;
  const seconds = cueListStepDuration(step) - followTime - waitTime;
  return now < (cueList.stepStartedAt ?? now) + seconds * 1000;
}

export function pauseCueList(app: App, cueListId: string): void {
  const paused = command(app, cueListId, (cueList, now) => {
    if (cueList.timecodeRunning) playByHand(cueList);
    pauseCueListTimecode(cueList, now);
    cueList.paused = true;
  });
  if (!paused) return;
  recordMacroAction(app, 'cueList.pause', { cueListId });
  const cueList = findCueList(app, cueListId);
  const said = withHand('Cue list paused', cueList);
  app.status.say(isFading(cueList, app.clock.now()) ? `${said}. ${FADE_GOES_ON}` : said);
}

export function resumeCueList(app: App, cueListId: string): void {
  if (!findCueList(app, cueListId)) return;
  recordMacroAction(app, 'cueList.resume', { cueListId });
  if (goOnWithTimecode(app, cueListId)) return;
  command(app, cueListId, (cueList, now) => {
    cueList.paused = false;
    if (cueList.mode === 'timecode') resumeCueListTimecode(cueList, now);
  });
  app.status.say(withHand('Cue list resumed', findCueList(app, cueListId)));
}

/** A list that was held while its timecode ran goes on with that. False where none runs. */
export function goOnWithTimecode(app: App, cueListId: string): boolean {
  const cueList = findCueList(app, cueListId);
  if (!cueList || !runsPast(cueList, app.clock.now())) return false;
  command(app, cueListId, returnToTimecode);
  app.status.say(`${cueList.name} goes on with its timecode`);
  return true;
}

/** Whether the list's own clock runs, with its song. */
export function sayClock(app: App, cueListId: string, stands = 'Paused'): void {
  const cueList = findCueList(app, cueListId);
  if (cueList) app.status.say(withHand(`${cueList.timecodeRunning ? 'Playing' : stands} ${cueList.name}`, cueList));
}

/** Runs the list's own clock from where it stands, or stops it there. */
export function toggleCueListTimecode(app: App, cueListId: string): void {
  const isRunning = findCueList(app, cueListId)?.timecodeRunning;
  command(app, cueListId, isRunning ? pauseCueListTimecode : runCueListOnTimecode);
  sayClock(app, cueListId);
}

export function setCueListTimecode(app: App, cueListId: string, seconds: number): void {
  command(app, cueListId, (cueList, now) => {
    const { active, paused, timecodeRunning } = cueList;
    // What shines goes along, as with a jump in the song.
    if (active && cueList.mode === 'timecode' && !cueList.manualTimecodeStep) seekCueListToTime(cueList, seconds, now);
    const timecodeStartedAt = timecodeRunning ? now : undefined;
    Object.assign(cueList, { paused, timecodeOffset: seconds, timecodePausedAt: seconds, timecodeStartedAt });
  });
}

/** The list goes out as it is set to, and its faders go down with it. */
export function releaseCueList(app: App, cueListId: string): void {
  const released = command(
    app,
    cueListId,
    (cueList, now, show) => {
      pauseCueListTimecode(cueList, now);
      releaseCueListRuntime(cueList, now);
      darkenCueListHandles(show.playbacks, cueListId);
    },
    'Release',
  );
  if (!released) return;
  stopCueListAudio(app, [cueListId]);
  recordMacroAction(app, 'cueList.release', { cueListId });
  app.status.say('Cue list released');
  const cueList = findCueList(app, cueListId);
  if (cueList) noteReleasedList(app, cueList);
}

/** The step that the next GO starts. */
export function setCueListNextCue(app: App, cueListId: string, stepId: string): void {
  const cueList = findCueList(app, cueListId);
  const index = cueList?.steps.findIndex(({ id }) => id === stepId) ?? -1;
  const step = cueList?.steps[index];
  if (!step) {
    app.status.say('Cue target not found');
    return;
  }
  updateCueList(app, cueListId, { nextStepIndex: index }, 'Set cue-list next cue');
  app.status.say(`Next cue set to ${cueListStepLabel(step)}`);
}

/** Brings a list onto the screen, in place of whatever workspace is open. */
export function openCueList(app: App, cueListId: string): void {
  if (!findCueList(app, cueListId)) return;
  app.playback.setState({ selectedCueListId: cueListId });
  const { drawer } = app.layout.getState();
  app.layout.setState({ trackingSheetVisible: false, showCuesOpen: false, ...(drawer && { drawer: 'cue-list' }) });
}

/** Answers with the id of the new list. */
export function createEmptyCueList(app: App): string {
  const { cueLists } = app.show.getState().show;
  const cueList = createCueList(Math.max(0, ...cueLists.map(({ number }) => number)) + 1);
  updateShow(app, (show) => show.cueLists.push(cueList), `Create cue list ${cueList.number}`);
  app.status.say(`Created cue list ${cueList.number}`);
  return cueList.id;
}

export function updateCueList(app: App, cueListId: string, fields: Partial<CueList>, label: string): void {
  const before = findCueList(app, cueListId);
  if (!before) return;
  const { cueLists } = app.show.getState().show;
  if (cueLists.some(({ id, number }) => id !== cueListId && number === fields.number)) {
    app.status.say(`Cue list ID ${fields.number} is already used`);
    return;
  }
  updateShow(
    app,
    (show) => {
      const cueList = show.cueLists.find(({ id }) => id === cueListId);
      if (!cueList) return;
      const { name, number } = cueList;
      if (name === cueListName(number)) cueList.name = cueListName(fields.number ?? number);
      Object.assign(cueList, fields);
      keepLightOnStage(cueList, before, app.clock.now());
      const handles = show.playbacks.filter((handle) => heldCueList(show, handle) === cueList);
      for (const handle of handles) if (handle.label === name) handle.label = cueList.name;
    },
    label,
  );
}

export interface StepChange {
  stepId: string;
  fields: Partial<CueListStep>;
}

/** A step that is given a time on the clock follows the clock. */
export function updateCueListSteps(app: App, cueListId: string, changes: readonly StepChange[], label: string): void {
  const before = findCueList(app, cueListId);
  if (!before || !changes.some(({ stepId }) => before.steps.some(({ id }) => id === stepId))) return;
  updateShow(
    app,
    (show) => {
      const cueList = show.cueLists.find(({ id }) => id === cueListId);
      if (!cueList) return;
      for (const { stepId, fields } of changes) {
        const step = cueList.steps.find(({ id }) => id === stepId);
        if (!step) continue;
        Object.assign(step, fields, Number.isFinite(fields.timecodeStart) && { followMode: 'timecode' });
        if (fields.cue) storeCue(show, fields.cue);
      }
      keepLightOnStage(cueList, before, app.clock.now());
    },
    label,
  );
}

export const DELAY_HINT = "Lights that go out can have a Delay out of their own, in the cue's editor.";

export function updateCueListStep(app: App, cueListId: string, stepId: string, fields: Partial<CueListStep>): void {
  const { show: before } = app.show.getState();
  const list = findCueList(app, cueListId);
  const number = findStep(app, cueListId, stepId)?.cue.number;
  const problem = list && fields.cue && findCueNumberProblem(list, stepId, fields.cue.number);
  if (problem) {
    app.status.say(problem);
    return;
  }
  updateCueListSteps(app, cueListId, [{ stepId, fields }], `Edit cue ${number}`);
  const cueList = findCueList(app, cueListId);
  const step = findStep(app, cueListId, stepId);
  if (!cueList || !step) return;
  const isRenumbered = step.cue.number !== number;
  const said = isRenumbered
    ? `Cue ${number} is now cue ${step.cue.number}`
    : describeSetting(app, before, cueList, step, fields);
  if (said) app.status.say(said);
}
