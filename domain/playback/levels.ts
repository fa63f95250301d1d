// What happens to a playback, and to the cue list on it, when its levels come up or go down. Every function changes the
// records that it is given. Instants are milliseconds since 1970.

import { pauseCueListTimecode } from '../cues/clock';
import { goCueList, releaseCueListRuntime } from '../cues/transport';
import type { CueList } from '../records/cues';
import type { Playback, RuntimeLevels } from '../records/playback';
import type { Show } from '../records/show';

export type LevelChannel = 'fader' | 'flash';

/** What both channels stand at: the live levels, and the stored ones where there are none. */
export function liveLevels(playback: Playback, runtimeLevels: RuntimeLevels): Record<LevelChannel, number> {
  const live = Object.hasOwn(runtimeLevels, playback.id) ? runtimeLevels[playback.id] : undefined;
  return { fader: live?.fader ?? playback.level, flash: live?.flash ?? playback.flashLevel ?? 0 };
}

export function isMasterPlayback(playback: Playback): boolean {
  return playback.assignedType === 'master' && playback.assignedId !== undefined;
}

type Stage = Pick<Show, 'playbacks' | 'cueLists'>;

export function heldCueList({ cueLists }: Pick<Show, 'cueLists'>, playback: Playback): CueList | undefined {
  return playback.assignedType === 'cue-list' ? cueLists.find(({ id }) => id === playback.assignedId) : undefined;
}

/** A playback that comes up starts its cue list, unless that runs already. */
export function startHeldCueList(show: Stage, playback: Playback, now: number): void {
  const cueList = heldCueList(show, playback);
  if (cueList && !cueList.active && cueList.steps.length > 0) goCueList(cueList, now);
}

/** The list goes dark at once, and its clock stands still: otherwise it would start the list again. */
export function stopCueList(cueList: CueList, now: number): void {
  pauseCueListTimecode(cueList, now);
  cueList.active = false;
  cueList.paused = false;
}

/**
 * Sets where a channel is going. `current` is what it stands at, so that a playback on its way down still counts as active.
 * A master counts as touched whatever its level.
 */
export function setStoredLevel(
  show: Stage,
  playback: Playback,
  channel: LevelChannel,
  target: number,
  current: number,
  now: number,
): void {
  if (isMasterPlayback(playback) || (target > 0 && !playback.active)) playback.activatedAt = now;
  if (channel === 'fader') playback.level = target;
  else playback.flashLevel = target;
  playback.active = playback.level > 0 || (playback.flashLevel ?? 0) > 0 || current > 0;
  if (target > 0) startHeldCueList(show, playback, now);
}

/** A fader has been pulled to 0: its playback may be set to release the cue list then. */
export function releaseHeldCueListAtZero(
  show: Stage,
  playback: Playback,
  runtimeLevels: RuntimeLevels,
  now: number,
): void {
  const { fader, flash } = liveLevels(playback, runtimeLevels);
  if (!playback.releaseCueListOnFaderZero || playback.assignedType !== 'cue-list') return;
  if (playback.level > 0 || (playback.flashLevel ?? 0) > 0 || fader > 0 || flash > 0) return;
  const cueList = heldCueList(show, playback);
  if (cueList) {
    pauseCueListTimecode(cueList, now);
    releaseCueListRuntime(cueList, now);
  }
  playback.active = false;
}
