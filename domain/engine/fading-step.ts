import {
  type CueListStepState,
  clockJitter,
  currentStepIndex,
  delayInOf,
  fadeInOf,
  resolveTiming,
  timingProgress,
} from '../cues/cue-timing';
import type { CueListStep } from '../records/cues';
import { followsClock } from './cue-list-phase';
import { lastArrival, longestFade } from './fade-times';
import type { CueListFade, FadeTiming, OnItsWay } from './records';

/** Milliseconds in which light goes to a cue whose fade the song has left behind. */
const catchUpTime = 1000;

/** Milliseconds between two pictures of light that moves. */
const oneFrame = 25;

/** A step as its fades go: with the times with which they began, whatever somebody has made of these since. */
export function fadingState(state: CueListStepState, fade: CueListFade<unknown> | undefined): CueListStepState {
  const { began = state.cueList, lateMs = 0, pace = 1 } = fade ?? {};
  const stepIndex = currentStepIndex(began);
  const step = began.steps[stepIndex];
  if ((began.steps === state.cueList.steps && lateMs === 0 && pace === 1) || !step) return state;
  return { cueList: began, step, stepIndex, elapsedMs: (state.elapsedMs - lateMs) * pace };
}

/**
 * A step that undo brings back, or into which a song jumps, has begun long before the last picture: its fades go on from
 * that. With a song they hurry, or wait, to arrive when it has them there.
 */
export function goOnFromLast(state: CueListStepState, fade: CueListFade<unknown>, sinceLastMs: number): void {
  const { last } = fade;
  const hasSong = state.cueList.showCuePlayback !== undefined || followsClock(state.cueList);
  // On a still stage the last picture may be old, and the song stood still since, or was elsewhere.
  const due = Math.max(0, state.elapsedMs - (hasSong ? Math.min(sinceLastMs, oneFrame) : sinceLastMs));
  if (last ? Math.abs(due - last.elapsedMs) <= clockJitter : due === 0) return;
  const longest = Math.max(longestFade(fadingState(state, fade).step) * 1000, lastArrival(fade));
  const done = last ? Math.min(longest, fadingState(last, fade).elapsedMs) : 0;
  const left = Math.max(longest - due, Math.min(longest - done, catchUpTime));
  fade.pace = hasSong && done < longest ? (longest - done) / left : 1;
  fade.lateMs = due - done / fade.pace;
}

/** How much of what comes in with a step as a whole is there, 0..1. */
export function stepFadeProgress(state: CueListStepState, fade: CueListFade<unknown> | undefined): number {
  const { step, elapsedMs } = fadingState(state, fade);
  return fadeProgress(wholeFade(step), elapsedMs);
}

/** The fade of what comes in with a step as a whole. */
export function wholeFade(step: CueListStep): FadeTiming {
  return { timing: resolveTiming(undefined, fadeInOf(step), delayInOf(step)), fadesOut: false };
}

/** How far something has come so many milliseconds after the start of its step, 0..1. Once it is there, its fade is over. */
export function followFade(fade: FadeTiming, elapsedMs: number): OnItsWay & { arrived: number } {
  const arrived = fadeProgress(fade, elapsedMs);
  return { arrived, fade: arrived < 1 ? fade : undefined };
}

/** From where it stood when the step began. */
export function fadeProgress({ timing, fadesOut, goneMs = 0, gone = 0 }: FadeTiming, elapsedMs: number): number {
  const progress = timingProgress(timing, goneMs + elapsedMs, fadesOut);
  return progress < 1 ? (progress - gone) / (1 - gone) : 1;
}
