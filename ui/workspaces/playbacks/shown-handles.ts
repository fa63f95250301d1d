import { isPlaybackAssigned, playbackPageHandles } from '../../../domain/playback/handles';
import type { Playback } from '../../../domain/records/playback';

/**
 * The handles that have room. A handle that is locked to all pages stands beside the page's own one of its number; where
 * something recorded would fall off the end for that, the empty one gives way.
 */
export function shownHandles(playbacks: readonly Playback[], pageId: string, count: number): Playback[] {
  const handles = playbackPageHandles(playbacks, pageId);
  if (!handles.slice(count).some(isPlaybackAssigned)) return handles.slice(0, count);
  const locked = new Set(handles.filter((handle) => handle.locked).map(({ handleNumber }) => handleNumber));
  return handles
    .filter((handle) => handle.locked || isPlaybackAssigned(handle) || !locked.has(handle.handleNumber))
    .slice(0, count);
}
