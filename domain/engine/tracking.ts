import { createRecord } from '../core/maps';
import type { Cue, CueList, CueListStep, CueValue, CueValues, PlaybackReference, TrackingMode } from '../records/cues';
import type { EffectInstance } from '../records/effects';
import type { PixelMapperSnapshot } from '../records/pixel-mapper';
import { cueValue } from './cue-columns';

/** The rules by which one kind of content carries on from step to step. */
interface TrackingRules {
  releaseClears: boolean;
  clearing: ReadonlySet<TrackingMode>;
  /** A cue-only step counts on itself alone. */
  cueOnlyEnds: boolean;
}

const blockAndSolo: ReadonlySet<TrackingMode> = new Set(['block', 'solo']);
const blockAndEverySolo: ReadonlySet<TrackingMode> = new Set(['block', 'solo', 'solo-excluding-shapes']);

/** "Solo excluding shapes" leaves effects and pixel looks alone; a release step leaves references alone. */
const valueRules: TrackingRules = { releaseClears: true, clearing: blockAndEverySolo, cueOnlyEnds: true };
const referenceRules: TrackingRules = { releaseClears: false, clearing: blockAndEverySolo, cueOnlyEnds: false };
const shapeRules: TrackingRules = { releaseClears: true, clearing: blockAndSolo, cueOnlyEnds: true };

export type TrackingVerdict = 'clear' | 'add' | 'clear-and-add' | 'skip';

/** What a step does to the values that have tracked up to it. `isLast` is true for the step that is asked about. */
export function valueTracking(step: CueListStep | undefined, isLast: boolean): TrackingVerdict {
  return verdict(step, isLast, valueRules);
}

/** Whether one step does the same as another to all that has tracked up to it. */
export function tracksAlike(one: CueListStep, other: CueListStep, isLast: boolean): boolean {
  return [valueRules, referenceRules, shapeRules].every(
    (rules) => verdict(one, isLast, rules) === verdict(other, isLast, rules),
  );
}

function verdict(step: CueListStep | undefined, isLast: boolean, rules: TrackingRules): TrackingVerdict {
  if (!step || (step.release && rules.releaseClears)) return 'clear';
  const clears = rules.clearing.has(step.trackingMode);
  const adds = isLast || !rules.cueOnlyEnds || step.trackingMode !== 'cue-only';
  if (clears) return adds ? 'clear-and-add' : 'clear';
  return adds ? 'add' : 'skip';
}

function walk(
  cueList: CueList,
  stepIndex: number,
  rules: TrackingRules,
  clear: () => void,
  add: (step: CueListStep, index: number) => void,
): void {
  for (let index = 0; index <= stepIndex && index < cueList.steps.length; index++) {
    const step = cueList.steps[index];
    const found = verdict(step, index === stepIndex, rules);
    if (found === 'clear' || found === 'clear-and-add') clear();
    if (step && (found === 'add' || found === 'clear-and-add')) add(step, index);
  }
}

export interface TrackedValues {
  values: CueValues;
  /** The index of the step that each value came from. */
  origins: Record<string, Record<string, number>>;
}

export function trackCueListValues(cueList: CueList, stepIndex: number): TrackedValues {
  const tracked: TrackedValues = { values: createRecord(), origins: createRecord() };
  walk(
    cueList,
    stepIndex,
    valueRules,
    () => {
      tracked.values = createRecord();
      tracked.origins = createRecord();
    },
    (step, index) => {
      for (const [targetId, values] of Object.entries(step.cue.values)) {
        tracked.values[targetId] ??= createRecord<CueValue>();
        tracked.origins[targetId] ??= createRecord<number>();
        for (const [key, value] of Object.entries(values)) {
          (tracked.values[targetId] as Record<string, CueValue>)[key] = value;
          (tracked.origins[targetId] as Record<string, number>)[key] = index;
        }
      }
    },
  );
  return tracked;
}

/** One value that tracks into a step, and the cue that holds it. */
export function trackedValue(
  { steps }: CueList,
  stepIndex: number,
  targetId: string,
  key: string,
): { cue: Cue; value: CueValue } | undefined {
  for (let index = Math.min(stepIndex, steps.length - 1); index >= 0; index--) {
    const step = steps[index];
    const found = valueTracking(step, index === stepIndex);
    const value = step && (found === 'add' || found === 'clear-and-add') && cueValue(step.cue.values, targetId, key);
    if (value) return { cue: step.cue, value };
    if (found === 'clear' || found === 'clear-and-add') return undefined;
  }
  return undefined;
}

export function trackedStepValues(cueList: CueList, stepIndex: number): CueValues {
  return trackCueListValues(cueList, stepIndex).values;
}

/** A cue with a list of references, even an empty one, replaces the whole list. */
export function trackedPlaybackReferences(cueList: CueList, stepIndex: number): readonly PlaybackReference[] {
  let references: readonly PlaybackReference[] = [];
  walk(
    cueList,
    stepIndex,
    referenceRules,
    () => {
      references = [];
    },
    (step) => {
      references = step.cue.playbackReferences ?? references;
    },
  );
  return references;
}

export interface TrackedPixelLook {
  pixelMapper: PixelMapperSnapshot;
  originStepIndex: number;
}

export function trackedPixelMapperLook(cueList: CueList, stepIndex: number): TrackedPixelLook | undefined {
  let look: TrackedPixelLook | undefined;
  walk(
    cueList,
    stepIndex,
    shapeRules,
    () => {
      look = undefined;
    },
    (step, index) => {
      if (step.cue.pixelMapper) look = { pixelMapper: step.cue.pixelMapper, originStepIndex: index };
    },
  );
  return look;
}

export interface TrackedEffect {
  effect: EffectInstance;
  originStepIndex: number;
}

/** An effect of a later step takes the place of one with the same id. */
export function trackedCueListEffects(cueList: CueList, stepIndex: number): TrackedEffect[] {
  const effects = new Map<string, TrackedEffect>();
  walk(
    cueList,
    stepIndex,
    shapeRules,
    () => effects.clear(),
    (step, index) => {
      for (const effect of step.cue.effects) effects.set(effect.id, { effect, originStepIndex: index });
    },
  );
  return [...effects.values()];
}
