import type { CueList, CueListStep, CueValues } from '../../cues/records';
import { cueColumns } from '../cue-columns';
import { valueTracking } from '../tracking';
import { findTarget, type Plan, type PlannedTarget } from './plan';

/** The values that track into a step, by slot: the step that each came from, and its place in that step's columns. */
export interface TrackedSlots {
  /** -1 where nothing tracks. */
  origin: Int16Array;
  entry: Uint32Array;
}

/** What the steps up to one of them leave to those after it. */
interface Carried extends TrackedSlots {
  steps: readonly CueListStep[];
  /** The last step that is in it. */
  index: number;
}

/** Follows the values of cue lists through their steps. It remembers where it was, so that a GO walks one step. */
export class Tracker {
  private readonly carried = new Map<string, Carried>();

  constructor(private readonly plan: Plan) {}

  track({ id, steps }: CueList, index: number): TrackedSlots {
    let carried = this.carried.get(id);
    if (!carried || carried.index >= index || !startsAlike(carried, steps)) carried = this.startOf(steps);
    carried.steps = steps;
    while (carried.index < Math.min(index, steps.length) - 1) {
      carried.index++;
      this.lay(carried, steps[carried.index], carried.index, false);
    }
    this.carried.set(id, carried);
    const tracked = { origin: carried.origin.slice(), entry: carried.entry.slice() };
    if (index >= 0 && index < steps.length) this.lay(tracked, steps[index], index, true);
    return tracked;
  }

  /** Forgets the lists that are no longer in the show. */
  keepOnly(cueLists: readonly CueList[]): void {
    const ids = new Set(cueLists.map(({ id }) => id));
    for (const id of this.carried.keys()) if (!ids.has(id)) this.carried.delete(id);
  }

  private startOf(steps: readonly CueListStep[]): Carried {
    const { size } = this.plan;
    return { steps, index: -1, origin: new Int16Array(size).fill(-1), entry: new Uint32Array(size) };
  }

  private lay({ origin, entry }: TrackedSlots, step: CueListStep | undefined, index: number, isLast: boolean): void {
    const verdict = valueTracking(step, isLast);
    if (verdict === 'clear' || verdict === 'clear-and-add') origin.fill(-1);
    if (!step || verdict === 'clear' || verdict === 'skip') return;
    const { key } = cueColumns(step.cue.values);
    forEachColumnTarget(this.plan, step.cue.values, ({ base }, slots, from, to) => {
      for (let place = from; place < to; place++) {
        const slot = slots[key[place] as number] as number;
        if (slot < 0) continue;
        origin[base + slot] = index;
        entry[base + slot] = place;
      }
    });
  }
}

/** An edited list keeps what tracked up to the step that was changed. */
function startsAlike({ steps, index }: Carried, now: readonly CueListStep[]): boolean {
  if (steps === now) return true;
  for (let place = 0; place <= index; place++) if (steps[place] !== now[place]) return false;
  return true;
}

/** The targets of a cue's columns that the rig has. `slots` gives the slot for each key of the columns, or -1. */
export function forEachColumnTarget(
  plan: Plan,
  values: CueValues,
  visit: (target: PlannedTarget, slots: Int32Array, from: number, to: number, targetId: string) => void,
): void {
  const { targets, ends, keys } = cueColumns(values);
  const slotsOf = new Map<ReadonlyMap<string, number>, Int32Array>();
  let from = 0;
  for (const [place, targetId] of targets.entries()) {
    const to = ends[place] as number;
    const target = findTarget(plan, targetId);
    if (target) {
      let slots = slotsOf.get(target.slots);
      if (!slots) {
        slots = Int32Array.from(keys, (key) => target.slots.get(key) ?? -1);
        slotsOf.set(target.slots, slots);
      }
      visit(target, slots, from, to, targetId);
    }
    from = to;
  }
}
