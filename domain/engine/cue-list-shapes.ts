import { groupBy } from '../core/maps';
import { type CueListStepState, stepBegan, timecodeAlignedStart } from '../cues/cue-timing';
import { effectStartKey } from '../effects/phases';
import type { CueList } from '../records/cues';
import { isDimming } from './effect-outputs';
import { fadingState, followFade, wholeFade } from './fading-step';
import type { CueListFade, ShownEffect, ShownPixels, ShownShapes } from './records';
import { releaseRemainder } from './release';
import { type TrackedEffect, trackedCueListEffects, trackedPixelMapperLook } from './tracking';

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
export function shareShapes(shapes: ShownShapes, share: number): ShownShapes {
  if (share === 1) return shapes;
  const { effects, pixels } = shapes;
  const left = share <= 1 ? share : 0;
  const dimmed = effects.map((each) =>
    isDimming(each.effect) ? { ...each, faderShare: (each.faderShare ?? 1) * left } : each,
  );
  return { effects: dimmed.filter(({ faderShare }) => faderShare !== 0), pixels: lower(pixels, left) };
}

/** The pattern that tracks into a step comes in with it, out of those that were up before. */
export function stepPixels(
  state: CueListStepState,
  fade: CueListFade<unknown> | undefined,
  time: number,
): readonly ShownPixels[] {
  const { cueList, stepIndex } = state;
  const tracked = trackedPixelMapperLook(cueList, stepIndex);
  const before = fade?.startShapes.pixels ?? [];
  const { step, elapsedMs } = fadingState(state, fade);
  // Patterns that mix have one time.
  const { arrived, ...way } = followFade(before[0]?.fade ?? wholeFade(step), elapsedMs);
  const leaving = before.map((each) => ({ ...each, ...way, level: each.level * (1 - arrived) }));
  if (!tracked) return visible(leaving);
  const { pixelMapper: snapshot, originStepIndex } = tracked;
  const stepId = cueList.steps[originStepIndex]?.id ?? '';
  const began = stepBegan(cueList, originStepIndex) ?? cueList.stepStartedAt ?? 0;
  const { startedAt } = timecodeAlignedStart(cueList, originStepIndex, time, began / 1000);
  // Those that were up keep their places: one may lie over another.
  const place = before.findIndex((each) => each.stepId === stepId);
  const there = before[place]?.level ?? (wasUp(state, tracked, fade) ? 1 : 0);
  const present = { stepId, snapshot, startedAt, ...way, level: there + (1 - there) * arrived };
  const shown = place < 0 ? [...leaving, present] : leaving.with(place, present);
  return shown.filter((each) => each === present || isVisible(each));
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
  const before = fade?.startShapes.effects ?? [];
  const { step, elapsedMs } = fadingState(state, fade);
  const common = wholeFade(step);
  const wayOf = (own = common) => followFade(own, elapsedMs);
  const wayOut = (each: ShownEffect) => wayOf(each.leaves ? each.fade : undefined);
  // Until the next look is seen.
  const keepsHeads = (each: ShownEffect) => (each.keepsHeads || !each.leaves) && wayOut(each).arrived <= leastLevel;
  const leftOf = (each: ShownEffect) => each.level * (1 - wayOut(each).arrived);
  const sum = (levels: readonly number[]) => levels.reduce((all, level) => all + level, 0);
  // Nearly always everything is there.
  const isOnTheWay = wayOf().fade !== undefined || before.some((each) => wayOf(each.fade).fade);
  const runs = groupBy(isOnTheWay ? before : [], runName);
  const present = trackedCueListEffects(cueList, stepIndex).map((tracked): ShownEffect => {
    const { effect, originStepIndex } = tracked;
    const start = effectStart(state, tracked, time, activatedAt);
    const stepId = cueList.steps[originStepIndex]?.id ?? '';
    const parts = (isOnTheWay && runs.get(runName({ stepId, effect, ...start }))) || [];
    const there = wasUp(state, tracked, fade) ? 1 : sum(parts.map(({ level }) => level));
    const way = wayOf(parts.find(({ leaves }) => !leaves)?.fade);
    // Some of it may still be in the looks before.
    const level = 1 - (1 - there) * (1 - way.arrived) - sum(parts.map(leftOf));
    return { stepId, lookId: state.step.id, steps: cueList.steps, effect, level, fade: way.fade, ...start };
  });
  const leaving = before.filter((each) => leftOf(each) > leastLevel);
  return [
    ...leaving.map((each) => ({
      ...each,
      ...{ level: leftOf(each), fade: wayOut(each).fade, leaves: true, keepsHeads: keepsHeads(each) },
    })),
    ...present,
  ];
}

/** Of a list that was met in the middle, only the present step is on its way. */
const wasUp = (
  { stepIndex }: CueListStepState,
  { originStepIndex }: { originStepIndex: number },
  fade: CueListFade<unknown> | undefined,
) => !fade?.start && originStepIndex !== stepIndex;

/** A movement that tracks on runs on unbroken. */
function effectStart(
  { cueList, stepIndex }: CueListStepState,
  { effect, originStepIndex }: TrackedEffect,
  time: number,
  activatedAt: number | undefined,
) {
  const own = originStepIndex === stepIndex ? (cueList.stepStartedAt ?? activatedAt) : undefined;
  const began = own ?? stepBegan(cueList, originStepIndex);
  return timecodeAlignedStart(cueList, originStepIndex, time, began === undefined ? effect.startedAt : began / 1000);
}

/** The same for all looks through which an effect tracks. */
export function runName(shown: Pick<ShownEffect, 'stepId' | 'effect' | 'startedAt' | 'timecodeStart'>): string {
  return `${shown.stepId} ${effectStartKey(shown)} ${shown.effect.id}`;
}

function lower<Shown extends { level: number }>(shown: readonly Shown[], remainder: number): Shown[] {
  return visible(shown.map((each) => ({ ...each, level: each.level * remainder })));
}

const isVisible = ({ level }: { level: number }) => level > leastLevel;

/** Without what still waits for its delay. */
export const visible = <Shown extends { level: number }>(shown: readonly Shown[]) => shown.filter(isVisible);
