import { type CueListStepState, layeredTiming } from '../cues/cue-timing';
import type { CueList } from '../records/cues';
import type { RuntimeLevels } from '../records/playback';
import type { Show } from '../records/show';
import { isRelease } from './cue-list-phase';
import { isCueListPlayback, playbackLevel } from './playbacks';
import type { CueListFade, CueListShown, LeavingLight, ShownShapes } from './records';

/**
 * A release leaves the fader behind. Raised since, it must not throw up the rest of the light when the next step begins:
 * that takes only this share of it. With more than 1 the fader is lower, and must not cut the light off.
 */
export function releasedShare(
  show: Show,
  runtimeLevels: RuntimeLevels,
  { id, showCueDirectOutput }: CueList,
  { phase, start, began }: CueListFade<unknown>,
): number {
  if (!isRelease(phase) || !start || start.level === 0 || start.faderMode === 'fade-to-fader') return 1;
  const holders = show.playbacks.filter((each) => isCueListPlayback(each) && each.assignedId === id);
  // A song has a clock of its own.
  if (showCueDirectOutput || began.showCuePlayback || holders.length === 0) return 1;
  const level = Math.max(...holders.map((each) => playbackLevel(each, runtimeLevels))) / 100;
  return start.level / level;
}

/** Goes out beside its list, in the time in which that leaves what it gave before. */
export function leavingLight<Values>(
  cueList: CueList,
  state: CueListStepState | undefined,
  start: CueListShown<Values>,
  shapes: ShownShapes,
  time: number,
): LeavingLight<Values> | undefined {
  const timing = state && layeredTiming(state.step.cue, state.step, undefined, undefined);
  const duration = timing ? timing.delayOutTime + timing.fadeOutTime : (cueList.releaseState?.duration ?? 0);
  if (start.level === 0 || duration === 0) return undefined;
  const releaseState = { behaviour: 'timed', stepIndex: 0, startedAt: time * 1000, duration } as const;
  // It needs a name of its own.
  const left = { ...cueList, id: `${cueList.id} leaving`, steps: [], active: false, releaseState };
  return { cueList: left, start, shapes };
}
