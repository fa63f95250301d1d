import { remember } from '../core/identity';
import { effectiveValueTiming, layeredTiming } from '../cues/cue-timing';
import type { Cue, CueListStep } from '../records/cues';
import { cueColumns } from './cue-columns';
import type { CueListFade, FadeTiming } from './records';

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

/** Seconds until a step has arrived, with all that tracks on into it. */
export function longestFade(step: CueListStep): number {
  const { cue } = step;
  return [undefined, ...Object.values(cue.fixtureTimings)].reduce(
    (longest, own) => {
      const { delayTime, fadeTime, delayOutTime, fadeOutTime } = layeredTiming(cue, step, own, undefined);
      return Math.max(longest, delayTime + fadeTime, delayOutTime + fadeOutTime);
    },
    longestFadeIn(cue, step),
  );
}

/** Milliseconds after the start of a step until everything has arrived that earlier ones began. */
export function lastArrival(fade: CueListFade<unknown> | undefined): number {
  if (!fade?.start) return 0;
  const { start, startShapes } = fade;
  const shown = [...start.references, ...startShapes.effects, ...startShapes.pixels];
  const running = [...(start.running?.timings ?? []), ...shown.flatMap((each) => each.fade ?? [])];
  return Math.max(0, ...running.map(timeLeft));
}

/** Milliseconds. */
export function timeLeft({ timing, fadesOut, goneMs = 0 }: FadeTiming): number {
  const { delayTime, fadeTime, delayOutTime, fadeOutTime } = timing;
  return (fadesOut ? delayOutTime + fadeOutTime : delayTime + fadeTime) * 1000 - goneMs;
}
