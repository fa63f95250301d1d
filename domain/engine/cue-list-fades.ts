import { isSameData } from '../core/identity';
import {
  activeCueListState,
  type CueListStepState,
  elapsedMs,
  type FadePace,
  layeredTiming,
  pacedMs,
  stepElapsedMs,
  stepFadeProgress,
  timingProgress,
} from '../cues/cue-timing';
import type { CueList, CueListStep } from '../cues/records';
import type { RuntimeLevels } from '../playback/records';
import type { Show } from '../show/records';
import { type CueColumns, cueColumns } from './cue-columns';
import { isCueListPlayback, playbackLevel } from './playbacks';
import type { CueListFade, CueListShown } from './records';

/** Milliseconds by which a step must start later than before to count as started anew. */
const restartStep = 250;

/**
 * A list that goes to another step or into a release fades from what it showed, not from a finished look. `shown` tells
 * what that was, with a share of its light.
 */
export function updateCueListFades<Values>(
  show: Show,
  runtimeLevels: RuntimeLevels,
  time: number,
  fades: Map<string, CueListFade<Values>>,
  shown: (cueListId: string, fade: CueListFade<Values>, share: number) => CueListShown<Values>,
): void {
  const present = new Set<string>();
  for (const cueList of show.cueLists) {
    present.add(cueList.id);
    const { phase, startedAt, state } = phaseOf(cueList, time);
    const releasedMs = phase === 'release' ? releaseElapsedMs(cueList, startedAt, time) : undefined;
    const fade = fades.get(cueList.id);
    if (!fade) {
      const released = phase === 'release' ? cueList : undefined;
      const times = { releasedMs, releasedBefore: releasedMs };
      fades.set(cueList.id, { phase, startedAt, last: state, released, startPixels: [], shownPixels: [], ...times });
      continue;
    }
    const restarted = !cueList.showCuePlayback && startedAt > fade.startedAt + restartStep;
    const begins = phase !== fade.phase || restarted;
    fade.releasedBefore = begins ? 0 : fade.releasedMs;
    fade.releasedMs = releasedMs;
    if (begins) fade.startPixels = fade.shownPixels;
    fade.shownPixels = [];
    if (fade.leaving) followLeaving(fade, phase, begins, time);
    const share = begins && state ? leaveRelease(show, runtimeLevels, cueList, fade) : 1;
    if (begins) {
      fade.released = phase === 'release' ? cueList : undefined;
      fade.times = undefined;
      fade.pace = undefined;
    }
    if (phase !== 'idle' && begins) {
      const start = shown(cueList.id, fade, share);
      // A show cue may place a list right into a release, which then plays from its stored look.
      const placed = phase === 'release' && cueList.showCuePlayback && start.level === 0;
      fade.start = placed ? undefined : start;
    } else if (state && !cueList.showCuePlayback) keepTimes(fade, state);
    fade.last = state;
    fade.phase = phase;
    fade.startedAt = startedAt;
  }
  for (const id of fades.keys()) if (!present.has(id)) fades.delete(id);
}

/**
 * Changed times must not move light that has arrived, nor make a fade leap to where it would be with them. What is under way
 * goes on with its own, only faster or slower.
 */
function keepTimes(fade: CueListFade<unknown>, state: CueListStepState): void {
  const times = fade.times ?? fade.last;
  if (!times || fade.last?.cueList.steps === state.cueList.steps) return;
  const differ = haveOtherTimes(times.cueList.steps, state);
  if (differ || fade.pace) fade.pace = newPace(fade.pace, times.step, state);
  fade.times = differ ? times : undefined;
}

/** The step ends when the new times say so, but never in greater haste than they have. */
function newPace(pace: FadePace | undefined, old: CueListStep, { step, elapsedMs }: CueListStepState): FadePace {
  const [before, now] = [wholeTimes(old), wholeTimes(step)];
  const [whole, present] = before.in === now.in ? [before.out, now.out] : [before.in, now.in];
  const reached = pacedMs(elapsedMs, pace);
  if (reached >= whole) return { since: elapsedMs, reached, rate: 1, whole };
  if (present === 0) return { since: elapsedMs, reached: whole, rate: 1, whole };
  const rest = present > elapsedMs ? (whole - reached) / (present - elapsedMs) : Number.POSITIVE_INFINITY;
  return { since: elapsedMs, reached, rate: Math.min(rest, whole / present), whole };
}

/** Milliseconds that a step takes to bring values in and out that have no time of their own. */
function wholeTimes(step: CueListStep): { in: number; out: number } {
  const { delayTime, fadeTime, delayOutTime, fadeOutTime } = layeredTiming(step.cue, step, undefined, undefined);
  return { in: (delayTime + fadeTime) * 1000, out: (delayOutTime + fadeOutTime) * 1000 };
}

/** A step as its fades go: with the times that count for them, and so far on their way. */
export function fadingState(
  state: CueListStepState,
  fade: Pick<CueListFade<unknown>, 'times' | 'pace'> | undefined,
): CueListStepState {
  if (!fade?.pace) return state;
  return { ...(fade.times ?? state), elapsedMs: pacedMs(state.elapsedMs, fade.pace) };
}

/**
 * A release leaves the fader behind. Raised since, it must not throw up the rest of the light when the next step begins, of
 * which that takes the share that is told here. Lowered, it must not cut it off.
 */
function leaveRelease<Values>(
  show: Show,
  runtimeLevels: RuntimeLevels,
  { id, showCueDirectOutput }: CueList,
  fade: CueListFade<Values>,
): number {
  const { phase, start, released } = fade;
  const holders = show.playbacks.filter((each) => isCueListPlayback(each) && each.assignedId === id);
  if (phase !== 'release' || !released || !start || start.faderMode === 'fade-to-fader') return 1;
  // A song has a clock of its own.
  if (showCueDirectOutput || released.showCuePlayback || holders.length === 0) return 1;
  const level = Math.max(...holders.map((each) => playbackLevel(each, runtimeLevels))) / 100;
  if (level > start.level) return start.level / level;
  const isTimed = released.releaseState?.behaviour === 'timed';
  // It needs a name of its own beside the list.
  if (level < start.level && isTimed) fade.leaving = { released: { ...released, id: `${id} leaving` }, start };
  return 1;
}

function followLeaving<Values>(fade: CueListFade<Values>, phase: string, begins: boolean, time: number): void {
  const { leaving } = fade;
  const level = phase === 'idle' ? 0 : leavingLevel(fade, time);
  if (!leaving || level === 0) fade.leaving = undefined;
  else if (begins) fade.leaving = { ...leaving, start: { ...leaving.start, level } };
}

/** 0..1. */
export function leavingLevel(fade: CueListFade<unknown>, time: number): number {
  const { leaving, last } = fade;
  const release = leaving?.released.releaseState;
  if (!release || elapsedMs(time, release.startedAt) >= release.duration * 1000) return 0;
  if (!last) return leaving.start.level;
  const { step, elapsedMs: elapsed } = fadingState(last, fade);
  const timing = layeredTiming(step.cue, step, undefined, undefined);
  return leaving.start.level * (1 - timingProgress(timing, elapsed, true));
}

/** Earlier steps count, too: values track on with their times. */
function haveOtherTimes(before: readonly CueListStep[], { cueList: { steps }, stepIndex }: CueListStepState): boolean {
  if (before === steps) return false;
  const old = new Map(before.map((step) => [step.id, step]));
  return steps.slice(0, stepIndex + 1).some((step) => hasOtherTimes(old.get(step.id) ?? step, step));
}

function hasOtherTimes(before: CueListStep, after: CueListStep): boolean {
  if (before === after) return false;
  const [old, present] = [timesOf(before), timesOf(after)];
  return !isSameData(old.times, present.times) || areOtherTimings(old.columns, present.columns);
}

function timesOf({ cue, fadeTime, delayTime }: CueListStep) {
  const { fadeIn, fadeOut, delayIn, delayOut, fixtureTimings } = cue;
  return {
    times: { fadeTime, delayTime, fadeIn, fadeOut, delayIn, delayOut, fixtureTimings },
    columns: cueColumns(cue.values),
  };
}

/** Where values have come or gone, theirs are no correction. */
function areOtherTimings(before: CueColumns, after: CueColumns): boolean {
  if (before.timing.length !== after.timing.length) return false;
  return (
    !isSameData(before.timings, after.timings) || before.timing.some((entry, place) => entry !== after.timing[place])
  );
}

/** How much of what comes in with a step as a whole is there, 0..1. */
export function stepArrival(state: CueListStepState, fade: CueListFade<unknown> | undefined): number {
  const { step, elapsedMs } = fadingState(state, fade);
  return stepFadeProgress(step, elapsedMs);
}

interface Phase {
  phase: string;
  startedAt: number;
  /** While the list plays a step. */
  state?: CueListStepState;
}

function phaseOf(cueList: CueList, time: number): Phase {
  const state = activeCueListState(cueList, time);
  if (state) return { phase: `step ${state.step.id}`, startedAt: cueList.stepStartedAt ?? 0, state };
  if (isReleasing(cueList)) return { phase: 'release', startedAt: cueList.releaseState?.startedAt ?? 0 };
  return { phase: 'idle', startedAt: 0 };
}

/** Immediate releases and those that restore the previous look give nothing themselves. */
export function isReleasing(cueList: CueList): boolean {
  const behaviour = cueList.releaseState?.behaviour;
  return !cueList.active && (behaviour === 'timed' || behaviour === 'preserve');
}

export function releaseElapsedMs(cueList: CueList, startedAt: number, time: number): number {
  return cueList.showCuePlayback ? stepElapsedMs(cueList, startedAt, time) : elapsedMs(time, startedAt);
}

/** How much is left of what a released list showed, 0..1. A preserved one keeps all. */
export function releaseRemainder(cueList: CueList, time: number): number {
  const { releaseState: release } = cueList;
  if (release?.behaviour !== 'timed') return 1;
  const span = Math.max(0, release.duration * 1000);
  const elapsed = releaseElapsedMs(cueList, release.startedAt, time);
  return 1 - (span === 0 ? 1 : Math.min(1, elapsed / span));
}
