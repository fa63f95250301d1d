/*
 * Describes each show cue with its clock, its songs and the cue that its active song is running.
 * The active song leads to a cue list, from which the local time and the current cue follow;
 * without one they are 0 and empty. Both clocks are read at the same `desk.now`, so they belong to
 * one moment.
 */
import { cueListTimecodePosition } from '../../cues/clock';
import { TIMECODE_LOSS } from '../../cues/external-timecode';
import {
  formatSecondsAsTimecode,
  orderedShowCueSongs,
  showCuePosition,
  songDuration,
} from '../../cues/show-cue-timeline';
import type { ShowCue } from '../../records/cues';
import { byId } from '../../show/show-index';
import type { RemoteShowCue } from '../snapshot';
import type { StateInputs } from './inputs';
import { currentCue } from './playbacks';

/** A song that starts just where the show cue stands is still to come. */
const JUST_BEFORE = 0.000001;

export function remoteShowCues({ show, desk }: StateInputs): RemoteShowCue[] {
  const { cueLists } = show;
  const lists = byId(cueLists);
  return (show.showCues ?? []).map((showCue) => {
    const { id, name, timecodeSource, frameRate, playbackMode, running, position, songs } = showCue;
    const song = songs.find((entry) => entry.id === showCue.activeSongId);
    const cueList = lists.get(song?.cueListId ?? '');
    const timecode = (seconds: number) => formatSecondsAsTimecode(seconds, frameRate);
    // The next song must start later than this. With an active song at 10, another at 10 is not
    // next. Without one, at position 10, the limit is 9.999999 and a song at 10 is found.
    const after = song ? song.masterStartTime : position - JUST_BEFORE;
    return {
      id,
      name,
      timecodeSource,
      frameRate,
      playbackMode,
      running,
      position,
      waiting: isWaiting(showCue, desk.now),
      masterTime: timecode(showCuePosition(showCue, desk.now)),
      localTime: timecode(cueList ? cueListTimecodePosition(cueList, desk.now) : 0),
      currentSong: song?.name ?? '',
      nextSong: orderedShowCueSongs(showCue, cueLists).find((next) => next.masterStartTime > after)?.name ?? '',
      currentCue: currentCue(cueList),
      songs: songs.map((entry) => ({
        ...entry,
        startLabel: timecode(entry.masterStartTime),
        resolvedDuration: songDuration(entry, cueLists),
        missing: !lists.has(entry.cueListId),
      })),
    };
  });
}

function isWaiting({ armedSongId, running, timecodeSource, lastReceivedAt }: ShowCue, now: number): boolean {
  if (armedSongId) return true;
  // A source that has never been heard gives an infinite gap and so counts as waiting. A gap of
  // exactly `TIMECODE_LOSS` does not yet.
  return running && timecodeSource !== 'internal' && now - (lastReceivedAt ?? Number.NEGATIVE_INFINITY) > TIMECODE_LOSS;
}
