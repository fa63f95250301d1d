import { isCueListDrivenByShowCue } from '../cues/show-cues';
import type { Playback } from '../records/playback';
import type { Show } from '../records/show';
import { stopCueList } from './levels';

/**
 * A cue list that runs without a handle plays at full. So whoever takes the last handle from a list stops it in the same
 * change. A list that a show cue drives goes on. `before` are the handles as they were; changes the show.
 */
export function stopAbandonedCueLists(show: Show, before: readonly Playback[], now: number): void {
  const held = cueListIds(before);
  for (const id of cueListIds(show.playbacks)) held.delete(id);
  if (held.size === 0) return;
  for (const cueList of show.cueLists) {
    if (held.has(cueList.id) && !isCueListDrivenByShowCue(show, cueList.id)) stopCueList(cueList, now);
  }
}

function cueListIds(playbacks: readonly Playback[]): Set<string | undefined> {
  return new Set(playbacks.filter(({ assignedType }) => assignedType === 'cue-list').map((entry) => entry.assignedId));
}
