// Moves a cue list through its steps. Every operation changes the list that it is given, and only its own fields:
// steps and cues are shared with older versions of the show. Instants are milliseconds since 1970.

import { memoised } from '../core/identity';
import { copyRecord } from '../core/maps';
import { isFiniteNumber } from '../core/numbers';
import { finiteOr } from '../core/read';
import { snapshot } from '../core/snapshot';
import type { Cue, CueList, CueListReleaseState, CueListStep } from '../records/cues';
import { cueListTimecodePosition, hasInternalClock, isOnOutsideTimecode, stepTimecodeStart } from './clock';
import { clampCueListStepIndex, currentStepIndex, effectiveValueTiming } from './cue-timing';
import { isAutoFollowDue, startsNextAtOnce } from './step-times';

interface CueListMove {
  /** The step on which the move lands. */
  index: number;
  /** The move ran past the end and did not wrap. */
  finished: boolean;
  completedLoops: number;
}

/**
 * Where a move of so many steps would lead. A link goes before the direction, but never backwards. The way back leads from
 * look to look: a step that starts the next one at once would only lead forward again.
 */
export function advanceCueListIndex(cueList: CueList, count: number): CueListMove {
  const { steps } = cueList;
  const here = { index: currentStepIndex(cueList), completedLoops: cueList.completedLoops ?? 0 };
  if (steps.length === 0) return { ...here, finished: true };

  let move = moveFrom(cueList, here, count);
  for (let left = steps.length; count < 0 && left > 0 && startsNextAtOnce(cueList, steps[move.index]); left--) {
    const further = moveFrom(cueList, move, -1);
    move = { ...further, finished: move.finished || further.finished };
  }
  return move.finished && !cueList.autoReset ? { ...here, finished: true } : move;
}

function moveFrom(cueList: CueList, from: Omit<CueListMove, 'finished'>, count: number): CueListMove {
  const { steps, loopCount } = cueList;
  const { index, completedLoops } = from;
  const linked = count > 0 ? linkedIndex(cueList, index) : -1;
  const move = cueList.direction === 'reverse' ? -count : count;
  const target = linked >= 0 ? linked : index + move;
  if (steps[target]) return { index: target, finished: false, completedLoops };

  const start = move < 0 ? steps.length - 1 : 0;
  if (cueList.loop && (!loopCount || completedLoops + 1 <= loopCount)) {
    return { index: start, finished: false, completedLoops: completedLoops + 1 };
  }
  return { index: cueList.autoReset ? start : index, finished: true, completedLoops };
}

function linkedIndex(cueList: CueList, index: number): number {
  const link = cueList.steps[index]?.linkStepId;
  return link ? cueList.steps.findIndex((step) => step.id === link) : -1;
}

export function jumpToCueListStep(cueList: CueList, index: number, now: number): void {
  const target = clampCueListStepIndex(cueList, index);
  const left = cueList.active ? currentStepIndex(cueList) : clampCueListStepIndex(cueList, target - 1);
  cueList.currentStepIndex = target;
  cueList.nextStepIndex = undefined;
  cueList.active = cueList.steps.length > 0;
  cueList.paused = false;
  cueList.releaseState = undefined;
  cueList.manualTimecodeStep = undefined;
  startStepAt(cueList, now);
  const step = cueList.steps[target];
  if (step?.release) releaseCueListRuntime(cueList, now, { stepIndex: left, timingStep: step });
}

/** Notes when the current step starts; effects that track on keep counting from there. */
export function startStepAt(cueList: CueList, startedAt: number): void {
  cueList.stepStartedAt = startedAt;
  const step = cueList.steps[cueList.currentStepIndex];
  if (!step) return;
  const starts = copyRecord(cueList.stepStarts);
  starts[step.id] = startedAt;
  cueList.stepStarts = starts;
}

export function advanceCueList(cueList: CueList, count: number, now: number): void {
  const left = currentStepIndex(cueList);
  const move = advanceCueListIndex(cueList, count);
  cueList.completedLoops = move.completedLoops;
  jumpToCueListStep(cueList, move.index, now);
  // What fades out is the step that was live, not the one on which a reset landed.
  if (move.finished && cueList.autoRelease && cueList.active) releaseCueListRuntime(cueList, now, { stepIndex: left });
}

/** True when the list should go on by itself now. At its end, it would otherwise restart its last step all the time. */
export function isFollowMoveDue(cueList: CueList, now: number): boolean {
  if (!isAutoFollowDue(cueList, now)) return false;
  const move = advanceCueListIndex(cueList, 1);
  return cueList.autoRelease || !move.finished || move.index !== cueList.currentStepIndex;
}

/** Back to the look before, which stays: a list that would go on by itself is paused there. */
export function backCueList(cueList: CueList, now: number): void {
  advanceCueList(cueList, -1, now);
  takeOffClock(cueList, now);
  // A stopped list starts its first look, which the next steps complete.
  if (startsNextAtOnce(cueList, cueList.steps[cueList.currentStepIndex])) return;
  if (isFollowMoveDue(cueList, Number.POSITIVE_INFINITY)) cueList.paused = true;
}

export function goCueList(cueList: CueList, now: number): void {
  if (cueList.steps.length === 0) return;
  const wasActive = cueList.active;
  const chosen = explicitNextStepIndex(cueList);
  if (!wasActive) {
    const next = nextCueListStepIndex(cueList) ?? currentStepIndex(cueList);
    cueList.completedLoops = 0;
    jumpToCueListStep(cueList, next, now);
  } else if (chosen !== undefined) jumpToCueListStep(cueList, chosen, now);
  else advanceCueList(cueList, 1, now);
  takeOverFromClock(cueList, wasActive, now);
}

/** After a step back or a jump by hand: a clock that stands elsewhere must not leave the stage dark. */
export const takeOffClock = (cueList: CueList, now: number) => takeOverFromClock(cueList, true, now);

/** A GO from the top starts the clock of a list that has no other. Any other takes the list off its clock until that is resumed. */
function takeOverFromClock(cueList: CueList, wasActive: boolean, now: number): void {
  if (cueList.mode !== 'timecode' || !cueList.active) return;
  const internal = hasInternalClock(cueList);
  const isFirst = !wasActive && currentStepIndex(cueList) === firstTimecodeStepIndex(cueList);
  const fromTop = isFirst && !isOnOutsideTimecode(cueList);
  cueList.manualTimecodeStep = !fromTop;
  if (!internal) return;
  const start = Math.max(0, cueList.steps[currentStepIndex(cueList)]?.timecodeStart ?? 0);
  cueList.timecodeRunning = fromTop;
  cueList.timecodePausedAt = fromTop ? 0 : start;
  cueList.timecodeStartedAt = fromTop ? now : undefined;
  if (fromTop) startStepAt(cueList, now + start * 1000);
}

interface ReleaseOptions {
  /** The step whose look is released; the current one when absent. */
  stepIndex?: number;
  /** The step whose fade time counts when the cues have no out times. */
  timingStep?: CueListStep;
}

export function releaseCueListRuntime(cueList: CueList, now: number, options: ReleaseOptions = {}): void {
  const stepIndex = clampCueListStepIndex(cueList, options.stepIndex ?? cueList.currentStepIndex);
  const timingStep = options.timingStep ?? cueList.steps[stepIndex];
  const behaviour = cueList.releaseBehaviour ?? 'timed';
  const duration =
    behaviour === 'timed' ? cueListReleaseTime(cueList, stepIndex) || Math.max(0, timingStep?.fadeTime ?? 0) : 0;
  cueList.releaseState = { behaviour, stepIndex, startedAt: now, duration };
  cueList.active = false;
  cueList.paused = false;
  cueList.currentStepIndex = 0;
  cueList.nextStepIndex = undefined;
  cueList.stepStartedAt = undefined;
  cueList.completedLoops = 0;
  cueList.timecodeRunning = false;
  cueList.timecodePausedAt = 0;
  cueList.timecodeStartedAt = undefined;
  cueList.manualTimecodeStep = undefined;
  cueList.showCueDirectOutput = undefined;
}

/** The light of a list goes out as in a release, while its clock and its song stay as they are. */
export function releaseOnClock(cueList: CueList, now: number, options?: ReleaseOptions): void {
  const { timecodeRunning, timecodePausedAt, timecodeStartedAt, showCueDirectOutput } = cueList;
  releaseCueListRuntime(cueList, now, options);
  Object.assign(cueList, { timecodeRunning, timecodePausedAt, timecodeStartedAt, showCueDirectOutput });
}

/** Whether the list has ended. Before its first cue, and on a release cue, a song only has no light: its clock says so. */
export function hasEndedWithRelease(cueList: CueList): boolean {
  const { active, releaseState, showCuePlayback, timecodeRunning, timecodePausedAt } = cueList;
  if (active || releaseState === undefined || showCuePlayback) return false;
  return !timecodeRunning && timecodePausedAt === 0;
}

/** Seconds until the last value that may have tracked into the step is out. */
export function cueListReleaseTime({ steps }: { steps: readonly CueListStep[] }, stepIndex: number): number {
  return steps
    .slice(0, stepIndex + 1)
    .reduce((longest, { cue }) => Math.max(longest, cueReleaseTime(snapshot(cue))), 0);
}

/** A large list holds millions of values, so each cue is read once. */
const cueReleaseTime = memoised((cue: Cue): number => {
  const fadeOut = Math.max(0, finiteOr(cue.fadeOut, cue.fadeIn ?? 0));
  let longest = fadeOut + Math.max(0, cue.delayOut ?? 0);
  for (const targetId of Object.keys(cue.values)) {
    const values = cue.values[targetId] ?? {};
    const hasOwnTiming = Object.hasOwn(cue.fixtureTimings, targetId);
    for (const key in values) {
      const value = values[key];
      if (!value || (!value.timing && !hasOwnTiming)) continue;
      const timing = effectiveValueTiming(cue, undefined, targetId, value);
      longest = Math.max(longest, timing.fadeOutTime + timing.delayOutTime);
    }
  }
  return longest;
});

/** Removes steps while the list may run. True when that stopped the list. */
export function deleteCueListSteps(cueList: CueList, stepIds: ReadonlySet<string>, now: number): boolean {
  const { steps, releaseState } = cueList;
  const current = steps[currentStepIndex(cueList)];
  const nextIndex = explicitNextStepIndex(cueList);
  const next = nextIndex === undefined ? undefined : steps[nextIndex];
  const released = releaseState && steps[releaseState.stepIndex];
  const isDeleted = (step: CueListStep | undefined) => step !== undefined && stepIds.has(step.id);
  if (!steps.some(isDeleted)) return false;

  const stops = (cueList.active && isDeleted(current)) || isDeleted(released);
  if (stops) stopWhereItStands(cueList, now);

  cueList.steps = steps
    .filter((step) => !isDeleted(step))
    .map((step) => (step.linkStepId && stepIds.has(step.linkStepId) ? { ...step, linkStepId: undefined } : step));
  const indexOf = (step: CueListStep | undefined) =>
    step ? cueList.steps.findIndex((remaining) => remaining.id === step.id) : -1;

  const index = indexOf(current);
  cueList.currentStepIndex = index >= 0 ? index : currentStepIndex(cueList);
  cueList.nextStepIndex = indexOf(next) >= 0 ? indexOf(next) : undefined;
  if (cueList.releaseState && indexOf(released) >= 0) {
    cueList.releaseState = { ...cueList.releaseState, stepIndex: indexOf(released) };
  }
  if (cueList.steps.length === 0) {
    cueList.active = false;
    cueList.paused = false;
  }
  return stops;
}

function stopWhereItStands(cueList: CueList, now: number): void {
  if (cueList.timecodeRunning && hasInternalClock(cueList)) {
    cueList.timecodePausedAt = cueListTimecodePosition(cueList, now);
    cueList.timecodeRunning = false;
  }
  cueList.releaseState = fadeOutOfDeleted(cueList, now);
  cueList.active = false;
  cueList.paused = false;
  cueList.timecodeStartedAt = undefined;
  cueList.stepStartedAt = undefined;
  cueList.manualTimecodeStep = undefined;
}

/** Nobody has asked for a cut who only tidies a list: where its cues have no times, the light goes out in a second. */
function fadeOutOfDeleted(cueList: CueList, now: number): CueListReleaseState {
  const { active, releaseState } = cueList;
  if (!active && releaseState?.behaviour === 'timed') return { ...releaseState, stepIndex: -1 };
  const duration = cueListReleaseTime(cueList, releaseState?.stepIndex ?? currentStepIndex(cueList)) || 1;
  return { behaviour: 'timed', stepIndex: -1, startedAt: now, duration };
}

/** The step that the operator has chosen for the next GO. */
function explicitNextStepIndex(cueList: CueList): number | undefined {
  if (!isFiniteNumber(cueList.nextStepIndex)) return undefined;
  return clampCueListStepIndex(cueList, Math.round(cueList.nextStepIndex));
}

/** The step that a GO starts; nothing at the end of the list. */
export function nextCueListStepIndex(cueList: CueList): number | undefined {
  const chosen = explicitNextStepIndex(cueList);
  if (chosen !== undefined) return chosen;
  const current = currentStepIndex(cueList);
  if (!cueList.active && !cueList.steps[current]?.release) return current;
  return neighbourIndex(cueList, 1);
}

function neighbourIndex(cueList: CueList, count: 1 | -1): number | undefined {
  const move = advanceCueListIndex(cueList, count);
  return move.finished && move.index === currentStepIndex(cueList) ? undefined : move.index;
}

interface AdjacentCueListSteps {
  previous?: CueListStep;
  current?: CueListStep;
  next?: CueListStep;
  /** The step before which the list starts over. */
  boundaryBefore?: 'current' | 'next';
}

/** A list that doesn't run has no current step, and the next one is what GO starts. */
export function adjacentCueListSteps(cueList: CueList): AdjacentCueListSteps {
  const { steps, active } = cueList;
  if (!active) {
    const next = steps[nextCueListStepIndex(cueList) ?? -1];
    return next ? { next } : {};
  }
  const current = currentStepIndex(cueList);
  const previous = neighbourIndex(cueList, -1);
  const next = explicitNextStepIndex(cueList) ?? neighbourIndex(cueList, 1);
  const last = steps.length - 1;
  const isReverse = cueList.direction === 'reverse';
  const [end, start] = isReverse ? [0, last] : [last, 0];
  const adjacent: AdjacentCueListSteps = { current: steps[current] };
  if (previous !== undefined) adjacent.previous = steps[previous];
  if (next !== undefined) adjacent.next = steps[next];
  if (cueList.autoReset) {
    const hasWrapped = previous !== undefined && (isReverse ? previous <= current : previous >= current);
    if (hasWrapped) adjacent.boundaryBefore = 'current';
    else if (current === end && next === start) adjacent.boundaryBefore = 'next';
  }
  return adjacent;
}

/** The step with which a list on timecode begins. */
export function firstTimecodeStepIndex(cueList: CueList): number {
  let first = 0;
  let earliest = Number.POSITIVE_INFINITY;
  for (const [index, step] of cueList.steps.entries()) {
    const start = stepTimecodeStart(step) ?? Number.POSITIVE_INFINITY;
    if (start >= earliest) continue;
    first = index;
    earliest = start;
  }
  return first;
}

/** "1.5 Blue wash". */
export function cueListStepLabel(step: CueListStep | undefined): string {
  return step ? `${step.cue.number} ${step.label || step.cue.name}` : '';
}
