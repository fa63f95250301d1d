import { activeCueListState, type CueListStepState } from '../../cues/cue-timing';
import type { Playback } from '../../records/playback';
import type { Show } from '../../records/show';
import { playbackCueList } from '../playbacks';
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
