import {
  type CueListStepState,
  currentStepIndex,
  delayInOf,
  fadeInOf,
  resolveTiming,
  timingProgress,
} from '../cues/cue-timing';
import type { CueListFade, FadeTiming } from './records';

/** A step as its fades go: with the times with which they began, whatever somebody has made of these since. */
export function fadingState(state: CueListStepState, fade: CueListFade<unknown> | undefined): CueListStepState {
  const { began = state.cueList, lateMs = 0, pace = 1 } = fade ?? {};
  const stepIndex = currentStepIndex(began);
  const step = began.steps[stepIndex];
  if ((began.steps === state.cueList.steps && lateMs === 0 && pace === 1) || !step) return state;
  return { cueList: began, step, stepIndex, elapsedMs: (state.elapsedMs - lateMs) * pace };
}

/** How much of what comes in with a step as a whole is there, 0..1. */
export function stepFadeProgress(state: CueListStepState, fade: CueListFade<unknown> | undefined): number {
  return waysOf(state, fade)().arrived;
}

/** How far something has come, 0..1, and in which time it goes on: in its own one, or with its step. */
interface Way {
  arrived: number;
  /** Absent once it is there. */
  fade: FadeTiming | undefined;
}

export function waysOf(
  state: CueListStepState,
  fade: CueListFade<unknown> | undefined,
): (own?: FadeTiming | undefined) => Way {
  const { step, elapsedMs } = fadingState(state, fade);
  const wayOf = (each: FadeTiming): Way => {
    const arrived = fadeProgress(each, elapsedMs);
    return { arrived, fade: arrived < 1 ? each : undefined };
  };
  const common = wayOf({ timing: resolveTiming(undefined, fadeInOf(step), delayInOf(step)), fadesOut: false });
  return (own) => (own ? wayOf(own) : common);
}

/** How far values have come so many milliseconds after the start of their step, 0..1: from where they stood then. */
export function fadeProgress({ timing, fadesOut, goneMs = 0, gone = 0 }: FadeTiming, elapsedMs: number): number {
  const progress = timingProgress(timing, goneMs + elapsedMs, fadesOut);
  return progress < 1 ? (progress - gone) / (1 - gone) : 1;
}

/** Milliseconds after the start of a step until everything has arrived that earlier ones began. */
export function lastArrival(fade: CueListFade<unknown> | undefined): number {
  if (!fade?.start) return 0;
  const { start, startShapes } = fade;
  const shown = [...start.references, ...startShapes.effects, ...startShapes.pixels];
  const running = [...(start.running?.timings ?? []), ...shown.flatMap((each) => each.fade ?? [])];
  return Math.max(0, ...running.map(timeLeft));
}

/** Milliseconds. */
export function timeLeft({ timing, fadesOut, goneMs = 0 }: FadeTiming): number {
  const { delayTime, fadeTime, delayOutTime, fadeOutTime } = timing;
  return (fadesOut ? delayOutTime + fadeOutTime : delayTime + fadeTime) * 1000 - goneMs;
}
