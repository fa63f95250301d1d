import type { CueList, CueListStep } from '../../records/cues';
import { valueTracking } from '../tracking';
import { columnSlots } from './column-slots';
import type { Plan } from './plan';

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
  /** What was asked for last: several sheets are made from one step, and others from the next one. */
  private last: { steps: readonly CueListStep[]; index: number; tracked: TrackedSlots }[] = [];

  constructor(private readonly plan: Plan) {}

  track({ id, steps }: CueList, index: number): TrackedSlots {
    const last = this.last.find((each) => each.steps === steps && each.index === index);
    if (last) return last.tracked;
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
    this.last = [{ steps, index, tracked }, ...this.last.slice(0, 2)];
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
    const slots = columnSlots(this.plan, step.cue.values);
    for (let place = 0; place < slots.length; place++) {
      const slot = slots[place] as number;
      if (slot < 0) continue;
      origin[slot] = index;
      entry[slot] = place;
    }
  }
}

/** An edited list keeps what tracked up to the step that was changed. */
function startsAlike({ steps, index }: Carried, now: readonly CueListStep[]): boolean {
  if (steps === now) return true;
  for (let place = 0; place <= index; place++) if (steps[place] !== now[place]) return false;
  return true;
}
