import { type CueListStepState, stepBegan, timecodeAlignedStart } from '../cues/cue-timing';
import type { CueList } from '../records/cues';
import { isDimming } from './effect-outputs';
import { stepArrival } from './fading-step';
import type { CueListFade, ShownEffect, ShownPixels, ShownShapes } from './records';
import { releaseRemainder } from './release';
import { trackedCueListEffects, trackedPixelMapperLook } from './tracking';

// Effects and patterns come and go with the steps of their cue list, as its values do.

/** Less of them can't be seen. */
const leastLevel = 0.002;

export const noShapes: ShownShapes = { effects: [], pixels: [] };

/** What a cue list gives: the shapes of its step, or what is left of them in a release. */
export function cueListShapes(fade: CueListFade<unknown>, time: number): ShownShapes {
  const { last, startShapes, began } = fade;
  if (!last) return releasedShapes(began, startShapes, time);
  return { effects: stepEffects(last, fade, time), pixels: stepPixels(last, fade, time) };
}

/** What is left of the shapes with which a list was released. */
export function releasedShapes(released: CueList, { effects, pixels }: ShownShapes, time: number): ShownShapes {
  const left = effects.map((each) => {
    const level = each.level * releaseRemainder(released, time, each.outTime);
    // Whatever takes it over has a time of its own.
    return { ...each, level, outTime: undefined };
  });
  return { effects: visible(left), pixels: lower(pixels, releaseRemainder(released, time)) };
}

/** What a step takes over from a release whose fader has moved since: of its light only this share, or none above 1. */
export function shareShapes({ effects, pixels }: ShownShapes, share: number): ShownShapes {
  const left = share <= 1 ? share : 0;
  const [lights, others] = [true, false].map((dims) => effects.filter(({ effect }) => isDimming(effect) === dims));
  return { effects: [...lower(lights ?? [], left), ...(others ?? [])], pixels: lower(pixels, left) };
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
  const before = fade?.startShapes.pixels ?? [];
  if (!tracked) return lower(before, 1 - arrived);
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

/**
 * The effects of a step come in with it, and those of the steps before it go out. One that tracks on is in both: together
 * all of it is there. `activatedAt` counts where nobody knows when the step began, in milliseconds.
 */
export function stepEffects(
  state: CueListStepState,
  fade: CueListFade<unknown> | undefined,
  time: number,
  activatedAt?: number,
): readonly ShownEffect[] {
  const { cueList, stepIndex } = state;
  const arrived = stepArrival(state, fade);
  const present = trackedCueListEffects(cueList, stepIndex).map(({ effect, originStepIndex }): ShownEffect => {
    const isCurrent = originStepIndex === stepIndex;
    // A movement that tracks on runs on unbroken.
    const began =
      (isCurrent ? (cueList.stepStartedAt ?? activatedAt) : undefined) ?? stepBegan(cueList, originStepIndex);
    return {
      stepId: cueList.steps[originStepIndex]?.id ?? '',
      lookId: state.step.id,
      effect,
      ...timecodeAlignedStart(cueList, originStepIndex, time, began === undefined ? effect.startedAt : began / 1000),
      level: isCurrent || fade?.start ? arrived : 1,
    };
  });
  const leaving = lower(fade?.startShapes.effects ?? [], 1 - arrived);
  return [...leaving.map((each) => ({ ...each, leaves: true })), ...visible(present)];
}

function lower<Shown extends { level: number }>(shown: readonly Shown[], remainder: number): Shown[] {
  return visible(shown.map((each) => ({ ...each, level: each.level * remainder })));
}

const visible = <Shown extends { level: number }>(shown: readonly Shown[]) =>
  shown.filter(({ level }) => level > leastLevel);
