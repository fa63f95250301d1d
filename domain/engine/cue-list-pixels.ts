import { type CueListStepState, stepBegan, timecodeAlignedStart } from '../cues/cue-timing';
import { stepArrival } from './fading-step';
import type { CueListFade, ShownPixels } from './records';
import { trackedPixelMapperLook } from './tracking';

/** Less of a pattern can't be seen. */
const leastLevel = 0.002;

/** The patterns that a cue list gives: those of its step, or what is left of them, 0..1, in a release. */
export function cueListPixels(fade: CueListFade<unknown>, time: number, remainder = 0): readonly ShownPixels[] {
  return fade.last ? stepPixels(fade.last, fade, time) : lowerPixels(fade.startPixels, remainder);
}

/** The pattern that tracks into a step comes in with it, out of those that were up before. */
export function stepPixels(
  state: CueListStepState,
  fade: CueListFade<unknown> | undefined,
  time: number,
): readonly ShownPixels[] {
  const { cueList, stepIndex } = state;
  const arrived = stepArrival(state, fade);
  const tracked = trackedPixelMapperLook(cueList, stepIndex);
  const before = fade?.startPixels ?? [];
  if (!tracked) return lowerPixels(before, 1 - arrived);
  const { pixelMapper: snapshot, originStepIndex } = tracked;
  const stepId = cueList.steps[originStepIndex]?.id ?? '';
  const began = stepBegan(cueList, originStepIndex) ?? cueList.stepStartedAt ?? 0;
  const { startedAt } = timecodeAlignedStart(cueList, originStepIndex, time, began / 1000);
  // Of a list that was met in the middle, only the present step is on its way.
  const wasUp = !fade?.start && originStepIndex !== stepIndex;
  // Those that were up keep their places: one may lie over another.
  const place = before.findIndex((each) => each.stepId === stepId);
  const there = before[place]?.level ?? (wasUp ? 1 : 0);
  const present = { stepId, snapshot, startedAt, level: there + (1 - there) * arrived };
  const leaving = before.map((each) => ({ ...each, level: each.level * (1 - arrived) }));
  return visible(place < 0 ? [...leaving, present] : leaving.with(place, present));
}

export function lowerPixels(pixels: readonly ShownPixels[], remainder: number): ShownPixels[] {
  return visible(pixels.map((each) => ({ ...each, level: each.level * remainder })));
}

const visible = (pixels: readonly ShownPixels[]) => pixels.filter(({ level }) => level > leastLevel);
