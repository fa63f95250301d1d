import { ownValue } from '../core/maps';
import { isFiniteNumber } from '../core/numbers';
import { finiteOr } from '../core/read';
import type { Cue, CueList, CueListStep, CueValue, TimingCurve, ValueTiming } from '../records/cues';
import { cueListTimecodePosition } from './clock';

/** Seconds. */
export type FullTiming = Required<ValueTiming>;

export function applyFadeCurve(progress: number, curve: TimingCurve | undefined): number {
  const x = progress > 0 ? Math.min(1, progress) : 0;
  switch (curve) {
    case 'ease-in':
      return x * x;
    case 'ease-out':
      return 1 - (1 - x) ** 2;
    case 'ease-in-out':
      return x < 0.5 ? 2 * x * x : 1 - (2 - 2 * x) ** 2 / 2;
    case 'step':
      return x >= 1 ? 1 : 0;
    default:
      return x;
  }
}

const seconds = (value: number | undefined, fallback: number) =>
  Math.max(0, Number.isFinite(value) ? (value as number) : fallback);

/** Seconds. What the step says itself goes before its cue. */
export const fadeInOf = ({ fadeTime, cue }: CueListStep): number => fadeTime ?? cue.fadeIn ?? 0;

export const fadeOutOf = (step: CueListStep): number => finiteOr(step.cue.fadeOut, fadeInOf(step));

/** A time out that was the same as the time in takes on a new one, or only what comes up would fade or wait. */
export const followTimeIn = <Time extends number | undefined>(out: Time, before: Time, now: Time): Time =>
  out === before ? now : out;

export const delayInOf = ({ delayTime, cue }: CueListStep): number => delayTime ?? cue.delayIn ?? 0;

/** Lays a timing over defaults. One that sets only a fade time sets the fade-out to the same time. */
export function resolveTiming(
  timing: ValueTiming | undefined,
  fadeTime: number,
  delayTime: number,
  fadeOutTime = fadeTime,
  delayOutTime = 0,
): FullTiming {
  return {
    fadeTime: seconds(timing?.fadeTime, fadeTime),
    delayTime: seconds(timing?.delayTime, delayTime),
    fadeOutTime: seconds(timing?.fadeOutTime, seconds(timing?.fadeTime, fadeOutTime)),
    delayOutTime: seconds(timing?.delayOutTime, delayOutTime),
    curve: timing?.curve ?? 'linear',
  };
}

/** Value over fixture over step over cue. A step's own fade time leaves the fade-out to the cue. */
export function layeredTiming(
  cue: Cue,
  step: CueListStep | undefined,
  fixtureTiming: ValueTiming | undefined,
  valueTiming: ValueTiming | undefined,
): FullTiming {
  const fade = Math.max(0, step?.fadeTime ?? cue.fadeIn ?? 0);
  const delay = Math.max(0, step?.delayTime ?? cue.delayIn ?? 0);
  const fadeOut = seconds(cue.fadeOut, fade);
  const delayOut = Math.max(0, cue.delayOut ?? 0);
  const fixture = resolveTiming(fixtureTiming, fade, delay, fadeOut, delayOut);
  const value = resolveTiming(
    valueTiming,
    fixture.fadeTime,
    fixture.delayTime,
    fixture.fadeOutTime,
    fixture.delayOutTime,
  );
  return { ...value, curve: valueTiming?.curve ?? fixture.curve };
}

export function effectiveValueTiming(
  cue: Cue,
  step: CueListStep | undefined,
  targetId: string,
  value: Pick<CueValue, 'timing'>,
): FullTiming {
  const fixtureTiming = Object.hasOwn(cue.fixtureTimings, targetId) ? cue.fixtureTimings[targetId] : undefined;
  return layeredTiming(cue, step, fixtureTiming, value.timing);
}

/** How far a value has come, 0..1, so many milliseconds after its fade was started. */
export function timingProgress(timing: FullTiming, elapsedMs: number, fadesOut: boolean): number {
  const delay = (fadesOut ? timing.delayOutTime : timing.delayTime) * 1000;
  const fade = (fadesOut ? timing.fadeOutTime : timing.fadeTime) * 1000;
  if (elapsedMs < delay) return 0;
  return fade === 0 ? 1 : applyFadeCurve((elapsedMs - delay) / fade, timing.curve);
}

/** How far a release has brought a value home. Values without an out time of their own take the release's. */
export function releaseProgress(timing: FullTiming | undefined, elapsedMs: number, releaseMs: number): number {
  const delay = (timing?.delayOutTime ?? 0) * 1000;
  const out = delay + (timing?.fadeOutTime ?? 0) * 1000;
  const span = out === 0 ? releaseMs : out;
  if (elapsedMs < delay) return 0;
  if (span <= delay) return 1;
  return applyFadeCurve((elapsedMs - delay) / Math.max(1, span - delay), timing?.curve);
}

export function elapsedMs(time: number, startedAt: number): number {
  return Math.max(0, time * 1000 - startedAt);
}

/** Milliseconds since the current step began: on the song's clock where a show cue plays the list. */
export function stepElapsedMs(cueList: CueList, activatedAt: number | undefined, time: number): number {
  if (cueList.showCuePlayback) {
    const step = cueList.steps[currentStepIndex(cueList)];
    return Math.max(0, cueListTimecodePosition(cueList, time * 1000) - (step?.timecodeStart ?? 0)) * 1000;
  }
  return elapsedMs(time, cueList.stepStartedAt ?? activatedAt ?? time * 1000);
}

export function currentStepIndex(cueList: CueList): number {
  return clampCueListStepIndex(cueList, cueList.currentStepIndex);
}

export function clampCueListStepIndex(cueList: CueList, index: number): number {
  return Math.max(0, Math.min(isFiniteNumber(index) ? index : 0, cueList.steps.length - 1));
}

/** Milliseconds by which the start of a step may wander while its list follows a clock, or music whose sound begins late. */
export const clockJitter = 250;

/** A list that follows timecode waits for the start of its step. */
function isStepReached(cueList: CueList, step: CueListStep, time: number): boolean {
  if (cueList.manualTimecodeStep || cueList.mode !== 'timecode' || !Number.isFinite(step.timecodeStart)) return true;
  return cueListTimecodePosition(cueList, time * 1000) >= (step.timecodeStart as number);
}

/** The instant at which a step last began, in milliseconds. What tracks on from it keeps counting from there. */
export function stepBegan(cueList: CueList, stepIndex: number): number | undefined {
  return ownValue(cueList.stepStarts, cueList.steps[stepIndex]?.id ?? '');
}

/** Where a step's effects and pixel looks count from. */
interface StepStart {
  /** Seconds. */
  startedAt: number;
  /** On timecode the start is worked out anew in every calculation; the step's own start on the clock stays the same. */
  timecodeStart?: number;
}

/** On timecode, the instant at which the clock passed the step's start; else the given start. All in seconds. */
export function timecodeAlignedStart(cueList: CueList, stepIndex: number, time: number, fallback: number): StepStart {
  const start = cueList.steps[stepIndex]?.timecodeStart;
  const onTimecode = cueList.showCuePlayback !== undefined || cueList.mode === 'timecode';
  if (!onTimecode || cueList.manualTimecodeStep || !Number.isFinite(start)) return { startedAt: fallback };
  const passed = Math.max(0, cueListTimecodePosition(cueList, time * 1000) - (start as number));
  return { startedAt: time - passed, timecodeStart: start };
}

/** The step that follows, as move in dark sees it; -1 at the end of the list. */
export function followingStepIndex(cueList: CueList, stepIndex: number): number {
  const { steps, nextStepIndex } = cueList;
  const linked = steps[stepIndex]?.linkStepId;
  if (linked) {
    const target = steps.findIndex((step) => step.id === linked);
    if (target >= 0) return target;
  }
  if (Number.isFinite(nextStepIndex) && nextStepIndex !== stepIndex) {
    return clampCueListStepIndex(cueList, nextStepIndex as number);
  }
  const forward = cueList.direction !== 'reverse';
  const next = stepIndex + (forward ? 1 : -1);
  if (next >= 0 && next < steps.length) return next;
  if (!cueList.loop || steps.length === 0) return -1;
  return forward ? 0 : steps.length - 1;
}

/** What a cue list plays at this moment. */
export interface CueListStepState {
  cueList: CueList;
  step: CueListStep;
  stepIndex: number;
  elapsedMs: number;
}

/** Nothing while the list is idle, or waits for the timecode of its step. */
export function activeCueListState(cueList: CueList, time: number, activatedAt?: number): CueListStepState | undefined {
  if (!cueList.active) return undefined;
  const stepIndex = currentStepIndex(cueList);
  const step = cueList.steps[stepIndex];
  if (!step || !isStepReached(cueList, step, time)) return undefined;
  return { cueList, step, stepIndex, elapsedMs: stepElapsedMs(cueList, activatedAt, time) };
}

export function stepLabel(step: CueListStep): string {
  return step.label || step.cue.name;
}
