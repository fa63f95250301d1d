import type { CueValues } from '../../records/cues';
import { type CueColumns, cueColumns } from '../cue-columns';
import { findTarget, type Plan } from './plan';

const known = new WeakMap<CueColumns, { plan: Plan; slots: Int32Array }>();

/** The slot of each value of a cue; -1 for targets and keys that the rig does not have. */
export function columnSlots(plan: Plan, values: CueValues): Int32Array {
  const columns = cueColumns(values);
  const last = known.get(columns);
  if (last?.plan === plan) return last.slots;
  const slots = findSlots(plan, columns);
  known.set(columns, { plan, slots });
  return slots;
}

function findSlots(plan: Plan, { targets, ends, keys, key }: CueColumns): Int32Array {
  const slots = new Int32Array(key.length).fill(-1);
  // Targets of one kind have the same slots for the same keys.
  const slotsByKind = new Map<ReadonlyMap<string, number>, Int32Array>();
  let entry = 0;
  for (const [place, targetId] of targets.entries()) {
    const end = ends[place] as number;
    const target = findTarget(plan, targetId);
    if (target) {
      let offsets = slotsByKind.get(target.slots);
      if (!offsets) {
        offsets = Int32Array.from(keys, (name) => target.slots.get(name) ?? -1);
        slotsByKind.set(target.slots, offsets);
      }
      for (; entry < end; entry++) {
        const offset = offsets[key[entry] as number] as number;
        if (offset >= 0) slots[entry] = target.base + offset;
      }
    }
    entry = end;
  }
  return slots;
}
