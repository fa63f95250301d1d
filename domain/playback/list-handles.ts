import { playbackCueList, playbackLevel } from '../engine/playbacks';
import type { CueList } from '../records/cues';
import type { Playback, RuntimeLevels } from '../records/playback';
import type { Show } from '../records/show';

/** The handles through which a cue list gives its light. One that a song plays needs none. */
function handlesOfList(playbacks: readonly Playback[], { id, showCueDirectOutput }: CueList): Playback[] {
  if (showCueDirectOutput) return [];
  return playbacks.filter(({ assignedType, assignedId }) => assignedType === 'cue-list' && assignedId === id);
}

/** The handle that keeps a list dark, which after a GO looks like a fault of the lamps. A release has lowered it. */
export function loweredHandle(
  playbacks: readonly Playback[],
  levels: RuntimeLevels,
  cueList: CueList,
): number | undefined {
  const handles = handlesOfList(playbacks, cueList);
  return handles.every((playback) => playbackLevel(playback, levels) === 0) ? handles[0]?.handleNumber : undefined;
}

/** Another list that is on without any fader: its light would seem to come from nowhere. */
export const unseenList = ({ cueLists, playbacks }: Pick<Show, 'cueLists' | 'playbacks'>, shown: CueList) =>
  cueLists.find((list) => list.active && list !== shown && handlesOfList(playbacks, list).length === 0);

/** Whether the stage would lose the light of a running list with this handle. */
export function givesLightAlone(show: Show, levels: RuntimeLevels, playback: Playback): boolean {
  const cueList = playbackCueList(show, playback);
  if (!cueList?.active) return false;
  const lit = handlesOfList(show.playbacks, cueList).filter((handle) => playbackLevel(handle, levels) > 0);
  return lit.length === 1 && lit[0] === playback;
}
