import { activeCueListState, type CueListStepState } from '../../cues/cue-timing';
import type { CueList } from '../../records/cues';
import type { Playback } from '../../records/playback';
import type { Show } from '../../records/show';
import { isCueListPlayback, playbackCueList } from '../playbacks';
import type { Inputs, PlaybackTracking } from '../records';

/** Everything that one calculation looks at. `Values` is how the calculation keeps the values of many targets. */
export interface Moment<Values> extends Inputs {
  /** Absent in calculations that remember nothing. */
  playbackState?: PlaybackTracking<Values>;
}

/** The step that a playback of a certain level plays from its cue list. */
export function playbackCueListState(
  show: Show,
  playback: Playback,
  level: number,
  time: number,
): CueListStepState | undefined {
  const cueList = level > 0 ? playbackCueList(show, playback) : undefined;
  if (!cueList || cueList.showCueDirectOutput) return undefined;
  return activeCueListState(cueList, time, playback.activatedAt);
}

/** Lists that play by themselves: no playback holds them, or a show cue sends them straight to the output. */
export function freeCueLists(show: Show): CueList[] {
  const held = new Set<string | undefined>();
  for (const playback of show.playbacks) if (isCueListPlayback(playback)) held.add(playback.assignedId);
  return show.cueLists.filter((cueList) => !held.has(cueList.id) || cueList.showCueDirectOutput);
}
