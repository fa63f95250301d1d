import type { CueListStepState } from '../../cues/cue-timing';
import type { CueList } from '../../records/cues';
import type { Show } from '../../records/show';
import type { CueListShown, FadeTiming, RunningFades } from '../records';
import { valueTracking } from '../tracking';
import { columnSlots } from './column-slots';
import { intensity, type Plan } from './plan';
import type { SheetMaker } from './sheets';

/** See `LastPicture`. */
export function findKeptSince(
  show: Show,
  plan: Plan,
  maker: SheetMaker,
  { values, activatedAt, keptSince }: CueListShown<Float64Array>,
  lit: Float64Array,
  lastIndex: number,
  { cueList, stepIndex }: CueListStepState,
  chases: boolean,
): Float64Array | undefined {
  const { origin } = maker.tracker.track(cueList, stepIndex);
  let dark: Uint8Array | undefined;
  let kept: Float64Array | undefined;
  for (let slot = 0; slot < plan.size; slot++) {
    const from = origin[slot] as number;
    if (from < 0 || from === stepIndex || Number.isNaN(values[slot] as number)) continue;
    // They go by their fader.
    if ((plan.flags[slot] as number) & intensity) continue;
    if (Number.isNaN(lit[slot] as number)) {
      if (chases) continue;
      dark ??= maker.darkSlots(show, cueList, stepIndex);
      if (dark[slot] === 0) continue;
    }
    kept ??= new Float64Array(plan.size).fill(Number.NaN);
    const before = keptSince ? (keptSince[slot] as number) : Number.NaN;
    kept[slot] = Number.isNaN(before) ? activatedAt : before;
  }
  if (kept) dropChanged(plan, cueList, lastIndex, stepIndex, kept);
  return kept;
}

/** See `LastPicture`. */
export function goesOn(
  plan: Plan,
  maker: SheetMaker,
  { places, timings }: RunningFades<Float64Array>,
  lastIndex: number,
  { cueList, stepIndex }: CueListStepState,
): RunningFades<Float64Array> {
  const { origin } = maker.tracker.track(cueList, stepIndex);
  const kept = places.slice();
  dropChanged(plan, cueList, lastIndex, stepIndex, kept);
  // Only those that are still needed: one GO may follow the other.
  const left: FadeTiming[] = [];
  const moved = new Map<number, number>();
  for (let slot = 0; slot < plan.size; slot++) {
    const place = places[slot] as number;
    if (Number.isNaN(place)) continue;
    const timing = timings[place] as FadeTiming;
    const from = origin[slot] as number;
    const isSame = from >= 0 && from !== stepIndex && !Number.isNaN(kept[slot] as number);
    if (timing.isDropped ? from >= 0 : !isSame) {
      kept[slot] = Number.NaN;
      continue;
    }
    if (!moved.has(place)) moved.set(place, left.push(timing) - 1);
    kept[slot] = moved.get(place) as number;
  }
  return { places: kept, timings: left };
}

/** Drops what comes from other steps in one of two looks than in the other. A GO has few steps to go through for that. */
function dropChanged(plan: Plan, { steps }: CueList, lastIndex: number, stepIndex: number, kept: Float64Array): void {
  const [first, last] = lastIndex < stepIndex ? [lastIndex, stepIndex] : [stepIndex, lastIndex];
  for (let index = first; index <= last; index++) {
    const step = steps[index];
    // Both looks have what tracks on from the first one.
    if (!step || (index === first && step.trackingMode !== 'cue-only')) continue;
    const verdict = valueTracking(step, index === first || index === last);
    if (verdict === 'clear' || verdict === 'clear-and-add') kept.fill(Number.NaN);
    else if (verdict === 'add') {
      for (const slot of columnSlots(plan, step.cue.values)) if (slot >= 0) kept[slot] = Number.NaN;
    }
  }
}
