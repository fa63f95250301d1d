import { type CueListStepState, currentStepIndex, stepFadeProgress } from '../cues/cue-timing';
import type { CueListFade } from './records';

/** A step as its fades go: with the times with which they began, whatever somebody has made of these since. */
export function fadingState(state: CueListStepState, fade: CueListFade<unknown> | undefined): CueListStepState {
  const { began = state.cueList, lateMs = 0, pace = 1 } = fade ?? {};
  const stepIndex = currentStepIndex(began);
  const step = began.steps[stepIndex];
  if ((began.steps === state.cueList.steps && lateMs === 0 && pace === 1) || !step) return state;
  return { cueList: began, step, stepIndex, elapsedMs: (state.elapsedMs - lateMs) * pace };
}

/** How much of what comes in with a step as a whole is there, 0..1. */
export function stepArrival(state: CueListStepState, fade: CueListFade<unknown> | undefined): number {
  const { step, elapsedMs } = fadingState(state, fade);
  return stepFadeProgress(step, elapsedMs);
}
