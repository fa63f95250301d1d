import type { CueList } from '../records/cues';
import {
  cueListTimecodePosition,
  cueListTimecodeStep,
  hasInternalClock,
  reachedStepIndex,
  startCueListTimecode,
  stepTimecodeStart,
} from './clock';
import { activeCueListState, clockJitter, currentStepIndex, timecodeAlignedStart } from './cue-timing';
import { firstTimecodeStepIndex, jumpToCueListStep, releaseOnClock, startStepAt } from './transport';

/**
 * Puts a list where a clock stands, on the step that it has reached there, or before all of them with -1, where its light goes
 * out. The step began when the clock passed its start, however late the list is placed.
 */
export function placeCueList(cueList: CueList, reached: number, time: number, isRunning: boolean, now: number): void {
  const step = cueList.steps[reached];
  const begun = cueList.active && cueList.currentStepIndex === reached ? cueList.stepStartedAt : undefined;
  if (step) cueList.releaseState = undefined;
  else if (cueList.active) releaseOnClock(cueList, now);
  cueList.manualTimecodeStep = false;
  cueList.completedLoops = 0;
  cueList.nextStepIndex = undefined;
  cueList.currentStepIndex = Math.max(0, reached);
  cueList.active = step !== undefined && !step.release;
  cueList.paused = !isRunning;
  cueList.stepStartedAt = undefined;
  if (step) {
    const onClock = now - (time - (stepTimecodeStart(step) ?? 0)) * 1000;
    // Light that comes up already doesn't go back for it.
    const isSetBack = begun !== undefined && onClock > begun && onClock - begun < clockJitter;
    const startedAt = isSetBack ? begun : onClock;
    startStepAt(cueList, startedAt);
    if (step.release) {
      releaseOnClock(cueList, startedAt, { stepIndex: Math.max(0, reached - 1), timingStep: step });
      cueList.currentStepIndex = reached;
    }
  }
  cueList.timecodePausedAt = time;
  cueList.timecodeStartedAt = now;
  cueList.timecodeRunning = isRunning;
}

/** Takes a list on timecode to a time of its clock, which goes on running or stays where it is put. */
export function seekCueListToTime(cueList: CueList, time: number, now: number): void {
  const position = Math.max(0, time);
  const reached = reachedStepIndex(cueList, position);
  const before = reached < 0 ? cueBeforeSong(cueList) : undefined;
  if (before === undefined) {
    placeCueList(cueList, reached, position, cueList.timecodeRunning === true, now);
    return;
  }
  if (before !== currentStepIndex(cueList)) jumpToCueListStep(cueList, before, now);
  const clock = { timecodePausedAt: position, timecodeStartedAt: now };
  Object.assign(cueList, { ...clock, manualTimecodeStep: false, nextStepIndex: undefined, paused: false });
}

/** Starts the list's own clock where it stands. Light that this would cut off goes as with a jump to there in the song. */
export function resumeCueListTimecode(cueList: CueList, now: number): void {
  const wasLit = isLit(cueList, now);
  startCueListTimecode(cueList, now);
  if (wasLit && !isLit(cueList, now)) seekCueListToTime(cueList, cueListTimecodePosition(cueList, now), now);
}

/** The same with the step that it has reached there. Before the first one, the list waits for that if nothing shines. */
export function runCueListOnTimecode(cueList: CueList, now: number): void {
  const wasLit = isLit(cueList, now);
  cueList.paused = false;
  resumeCueListTimecode(cueList, now);
  const reached = cueListTimecodeStep(cueList, now);
  if (reached === undefined && wasLit) return;
  Object.assign(cueList, { active: true, completedLoops: 0, nextStepIndex: undefined, releaseState: undefined });
  cueList.currentStepIndex = reached ?? firstTimecodeStepIndex(cueList);
  startStepAt(cueList, now);
}

const isLit = (cueList: CueList, now: number) => activeCueListState(cueList, now / 1000) !== undefined;

/**
 * The cue that shines until a song has reached its first one, where a list has cues of its own besides: the one that is on
 * stage, or else the one that stands before the song's.
 */
export function cueBeforeSong(cueList: CueList): number | undefined {
  const places = [currentStepIndex(cueList), firstTimecodeStepIndex(cueList) - 1];
  const isOwn = (place: number) => {
    const step = cueList.steps[place];
    return step !== undefined && !step.release && stepTimecodeStart(step) === undefined;
  };
  return cueList.active ? places.find(isOwn) : undefined;
}

/**
 * What a list showed before an edit stays on stage, though its cue has got a place in the song, or another one, until that is
 * played or jumped in. A song that plays takes the list along at once.
 */
export function keepLightOnStage(cueList: CueList, before: CueList, now: number): void {
  const time = now / 1000;
  const hasPlace = (list: CueList) =>
    timecodeAlignedStart(list, currentStepIndex(list), time, time).timecodeStart !== undefined;
  const shown = activeCueListState(before, time)?.step.id;
  const isSame = cueList.active && shown !== undefined && cueList.steps[currentStepIndex(cueList)]?.id === shown;
  if (!isSame || !hasPlace(cueList) || (hasPlace(before) && activeCueListState(cueList, time))) return;
  const isPlaying = cueList.timecodeRunning && hasInternalClock(cueList) && !cueList.showCuePlayback;
  if (isPlaying) seekCueListToTime(cueList, cueListTimecodePosition(cueList, now), now);
  else cueList.manualTimecodeStep = true;
}
