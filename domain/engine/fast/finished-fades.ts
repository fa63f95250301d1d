import { unseen } from '../attributes';
import type { Travel } from '../records';
import type { PlayedLayer } from './arrangement';
import { findSlot, type Plan, wheel } from './plan';

/** Values that have come to the end of their fade since the last calculation. */
export interface FinishedFade extends Pick<PlayedLayer, 'sheet' | 'fadesToFader' | 'fadeFrom' | 'level'> {
  /** 1 for each gate of the sheet that they stand behind. */
  gates: Uint8Array;
  /** Light that a step has dropped leads into the dark, all others lead home. */
  isDropped?: boolean;
}

/** Where these fades led, for each slot; NaN for all others. */
export function goalsOf(
  plan: Plan,
  finished: readonly FinishedFade[],
  released: readonly { targetId: string; key: string; value: number }[],
  travels: readonly Travel<Float64Array>[],
): Float64Array {
  const { size, flags, cells, parent, start: home, dark } = plan;
  const goals = new Float64Array(size).fill(Number.NaN);
  for (const { sheet, gates, isDropped, fadesToFader, fadeFrom, level } of finished) {
    const { count, slot, gate } = sheet;
    for (let place = 0; place < count; place++) {
      if (gate && gates[gate[place] as number] !== 1) continue;
      const at = slot[place] as number;
      // The white of a dimmer is not held: beside other colours it would stay.
      const goal = (isDropped ? dark : home)[at] as number;
      if (!fadesToFader) goals[at] = goal;
      else {
        const below = goals[at] as number;
        const captured = fadeFrom ? (fadeFrom[at] as number) : Number.NaN;
        const start = !Number.isNaN(below) ? below : Number.isNaN(captured) ? (home[at] as number) : captured;
        const share = (flags[at] as number) & wheel ? Math.ceil(level) : level;
        // What came out of the dark has no way back: it stays until something else moves it.
        if (start !== unseen) goals[at] = start + (goal - start) * share;
        else if (level > 0) goals[at] = goal;
      }
    }
  }
  for (const { targetId, key, value } of released) {
    const at = findSlot(plan, targetId, key);
    if (at >= 0) goals[at] = value;
  }
  for (let place = 0; place < cells.length; place++) {
    const cell = cells[place] as number;
    if (Number.isNaN(goals[cell] as number)) goals[cell] = goals[parent[cell] as number] as number;
  }
  // A lamp that still travels stays where it has come to.
  for (const { from } of travels)
    for (let slot = 0; slot < size; slot++) if (!Number.isNaN(from[slot] as number)) goals[slot] = Number.NaN;
  return goals;
}
