import { percentToEffectValue } from '../../effects/targets';
import type { Show } from '../../records/show';
import type { Target } from '../../show/show-index';
import { cueValue } from '../cue-columns';
import type { EffectRun } from '../gather/effect-runs';
import { resolvePaletteValue } from '../palette-values';
import type { EngineOptions } from '../records';
import type { EffectPlan } from './effect-plan';
import type { LabelTable } from './labels';
import type { MergeLists } from './merge-lists';
import type { EffectPhases } from './phases';
import type { Plan } from './plan';
import type { Tracker } from './tracker';

/** What effects and pixels find and change. */
export interface EffectStage {
  show: Show;
  plan: Plan;
  /** Seconds. */
  time: number;
  options: EngineOptions;
  value: Float64Array;
  source: Int32Array;
  /** See `EngineMemory`. */
  centres: Float64Array;
  labels: LabelTable;
  lists: MergeLists;
  phases: EffectPhases;
  tracker: Tracker;
  /** The colours that lie beneath the first effect, where no layer gives them. */
  below: (slot: number) => number;
  /** What speed and size masters make of each fixture; absent when there are none. */
  speedScales?: Float64Array;
  sizeScales?: Float64Array;
}

export type PlayedEffect = EffectRun<Float64Array>;

/** The values of all lanes, one after the other, in percent; NaN for what the effect does not drive now. */
let outputs = new Float64Array(1024);

export function roomForOutputs({ lanes, targets }: Pick<EffectPlan, 'lanes' | 'targets'>): Float64Array {
  const needed = targets.length * lanes.length;
  if (outputs.length < needed) outputs = new Float64Array(needed * 2);
  return outputs;
}

/** The target's value, or its fixture's, or home; NaN for an attribute that neither has. */
export function currentValue({ plan, value }: EffectStage, own: number, fixture: number): number {
  const first = own < 0 ? Number.NaN : (value[own] as number);
  if (!Number.isNaN(first)) return first;
  const second = fixture < 0 ? Number.NaN : (value[fixture] as number);
  if (!Number.isNaN(second)) return second;
  return own >= 0 || fixture >= 0 ? (plan.start[own >= 0 ? own : fixture] as number) : Number.NaN;
}

/** A movement goes around the look under all movements; NaN where there is none. The programmer's joins the others. */
export function positionBase(
  { show, centres }: EffectStage,
  run: PlayedEffect,
  targets: EffectPlan['targets'],
  place: number,
  key: string,
  own: number,
  fixture: number,
  current: number,
): number {
  if (run.programmer) return current;
  const centre = centres[own < 0 ? fixture : own] ?? Number.NaN;
  if (Number.isNaN(centre)) return centre;
  if (run.faderMode === 'fade-to-fader' && run.baseValues) {
    const { id, fixture: whole } = targets[place] as Target;
    const holder = cueValue(run.baseValues, id, key) ? id : whole.id;
    const stored = cueValue(run.baseValues, holder, key);
    if (stored) return percentToEffectValue(key, resolvePaletteValue(show, holder, key, stored));
  }
  return percentToEffectValue(key, centre);
}

export function sourceAt(source: Int32Array, slot: number): number {
  return slot < 0 ? 0 : (source[slot] as number);
}
