import { remember } from '../core/identity';
import { effectiveValueTiming } from '../cues/cue-timing';
import type { Cue, CueListStep } from '../records/cues';
import { cueColumns } from './cue-columns';

const fadeTimes = new WeakMap<Cue | CueListStep, number>();

/** Seconds from the moment a cue is raised, or the step that plays it begins, until its last value has arrived. */
export function longestFadeIn(cue: Cue, step?: CueListStep): number {
  let longest = fadeTimes.get(step ?? cue);
  if (longest === undefined) {
    longest = 0;
    // The worker has the values as columns only.
    const { targets, ends, timing, timings } = cueColumns(cue.values);
    let entry = 0;
    for (const [place, targetId] of targets.entries()) {
      // Nearly all values of a large cue have no time of their own. Those of one target share theirs.
      let last: number | undefined;
      for (; entry < (ends[place] as number); entry++) {
        const next = timing[entry] as number;
        if (next === last) continue;
        last = next;
        const value = { timing: timings[next - 1] };
        const { delayTime, fadeTime } = effectiveValueTiming(cue, step, targetId, value);
        longest = Math.max(longest, delayTime + fadeTime);
      }
    }
    remember(fadeTimes, step ?? cue, longest);
  }
  return longest;
}
