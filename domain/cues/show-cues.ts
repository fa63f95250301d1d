// Plays show cues: puts the song at the master position, and the step that it has reached, onto the song's cue list.
// Every operation changes the show that it is given. Instants are milliseconds since 1970, positions seconds.

import type { CueList, FrameRate, ShowCue, ShowCuePlayback, ShowCueSong, TimecodeSource } from '../records/cues';
import { anchoredClockTime } from './clock';
import { placeCueList } from './seek';
import { findSongAtPosition, showCuePosition, timecodeStepAtTime } from './show-cue-timeline';
import { goCueList, releaseCueListRuntime } from './transport';

/** The part of the show that show cues change. */
export interface ShowCueStage {
  showCues: ShowCue[];
  cueLists: CueList[];
}

function findCueList(show: ShowCueStage, cueListId: string): CueList | undefined {
  return show.cueLists.find(({ id }) => id === cueListId);
}

function findPlayableSong(show: ShowCueStage, showCue: ShowCue, songId: string): ShowCueSong | undefined {
  return showCue.songs.find((song) => song.id === songId && song.enabled && findCueList(show, song.cueListId));
}

/** Puts the show cue at a master position. */
export function applyShowCuePosition(show: ShowCueStage, showCue: ShowCue, position: number, now: number): void {
  const song = findSongAtPosition(showCue, show.cueLists, position);
  releaseShowCueSongLists(show, showCue.id, now, song?.id);
  showCue.activeSongId = song?.id;
  const cueList = song && findCueList(show, song.cueListId);
  if (cueList) placeSong(showCue, song, cueList, Math.max(0, position - song.masterStartTime), now);
}

function placeSong(showCue: ShowCue, song: ShowCueSong, cueList: CueList, time: number, now: number): void {
  const clock: ShowCuePlayback = {
    showCueId: showCue.id,
    songId: song.id,
    localTime: time,
    anchoredAt: now,
    running: showCue.running && !showCue.armedSongId,
    source: showCue.timecodeSource,
  };
  cueList.showCuePlayback = clock;
  placeCueList(cueList, timecodeStepAtTime(cueList, time), time, clock.running, now);
  cueList.showCueDirectOutput = true;
}

/** Releases the cue lists that the show cue plays, except that of the song to keep. */
function releaseShowCueSongLists(show: ShowCueStage, showCueId: string, now: number, keptSongId?: string): void {
  const showCue = show.showCues.find(({ id }) => id === showCueId);
  const activeSong = showCue?.songs.find(({ id }) => id === showCue.activeSongId);
  for (const cueList of show.cueLists) {
    const songId = playedSongId(cueList, showCueId, activeSong);
    if (songId === undefined || songId === keptSongId) continue;
    releaseCueListRuntime(cueList, now);
    cueList.showCuePlayback = undefined;
  }
}

/** A song started by hand has no song clock; its list is told by its direct output. */
function playedSongId(cueList: CueList, showCueId: string, activeSong: ShowCueSong | undefined): string | undefined {
  const clock = cueList.showCuePlayback;
  if (clock) return clock.showCueId === showCueId ? clock.songId : undefined;
  return cueList.showCueDirectOutput && activeSong?.cueListId === cueList.id ? activeSong.id : undefined;
}

/** True when the song or the step has changed since the show cue was last placed. */
export function showCueNeedsSync(show: ShowCueStage, showCue: ShowCue, now: number): boolean {
  const position = showCuePosition(showCue, now);
  const song = findSongAtPosition(showCue, show.cueLists, position);
  if (song?.id !== showCue.activeSongId) return true;
  const cueList = song && findCueList(show, song.cueListId);
  if (!cueList) return false;
  const clock = cueList.showCuePlayback;
  if (clock?.showCueId !== showCue.id || clock.songId !== song.id) return true;
  const reached = timecodeStepAtTime(cueList, position - song.masterStartTime);
  if (reached < 0) return cueList.active;
  return reached !== cueList.currentStepIndex || (!cueList.active && !cueList.steps[reached]?.release);
}

function stopOtherShowCues(show: ShowCueStage, showCue: ShowCue, now: number): void {
  for (const other of show.showCues) {
    if (other.id !== showCue.id && (other.running || other.activeSongId)) stopShowCue(show, other, now);
  }
}

/** Runs on the master timeline from the present position, or listens to timecode from outside. */
export function startShowCue(show: ShowCueStage, showCue: ShowCue, now: number): void {
  stopOtherShowCues(show, showCue, now);
  showCue.playbackMode = 'timecode';
  const song = findSongAtPosition(showCue, show.cueLists, showCue.position);
  const songLists = new Set(showCue.songs.filter(({ enabled }) => enabled).map(({ cueListId }) => cueListId));
  for (const cueList of show.cueLists) {
    if (!songLists.has(cueList.id) || cueList.id === song?.cueListId) continue;
    if (cueList.active || cueList.timecodeRunning) releaseCueListRuntime(cueList, now);
  }
  showCue.running = true;
  showCue.startedAt = now;
  showCue.lastReceivedAt = undefined;
  if (showCue.timecodeSource !== 'internal') return;
  showCue.armedSongId = undefined;
  applyShowCuePosition(show, showCue, showCue.position, now);
}

export function pauseShowCue(show: ShowCueStage, showCue: ShowCue, now: number): void {
  showCue.position = showCuePosition(showCue, now);
  showCue.running = false;
  showCue.startedAt = undefined;
  showCue.armedSongId = undefined;
  if (showCue.playbackMode === 'timecode') applyShowCuePosition(show, showCue, showCue.position, now);
}

export function stopShowCue(show: ShowCueStage, showCue: ShowCue, now: number): void {
  releaseShowCueSongLists(show, showCue.id, now);
  showCue.running = false;
  showCue.position = 0;
  showCue.startedAt = undefined;
  showCue.activeSongId = undefined;
  showCue.armedSongId = undefined;
}

/** Stands at the start of a song. With timecode from outside, the song then waits for its own. */
export function armShowCueSong(show: ShowCueStage, showCue: ShowCue, songId: string, now: number): void {
  const song = findPlayableSong(show, showCue, songId);
  if (!song) return;
  stopOtherShowCues(show, showCue, now);
  const external = showCue.timecodeSource !== 'internal';
  showCue.position = song.masterStartTime;
  showCue.playbackMode = 'timecode';
  showCue.running = external;
  showCue.armedSongId = external ? song.id : undefined;
  showCue.startedAt = undefined;
  showCue.lastReceivedAt = undefined;
  applyShowCuePosition(show, showCue, showCue.position, now);
}

/** Starts a song by hand; its cue list then runs by its own GOs. */
export function goShowCueSong(show: ShowCueStage, showCue: ShowCue, songId: string, now: number): void {
  const song = findPlayableSong(show, showCue, songId);
  const cueList = song && findCueList(show, song.cueListId);
  if (!cueList) return;
  stopOtherShowCues(show, showCue, now);
  stopShowCue(show, showCue, now);
  showCue.playbackMode = 'manual';
  showCue.activeSongId = song.id;
  showCue.position = song.masterStartTime;
  cueList.showCuePlayback = undefined;
  releaseCueListRuntime(cueList, now);
  goCueList(cueList, now);
  cueList.showCueDirectOutput = cueList.active;
}

/** The operator takes a cue list over: its show cue stops, and the list keeps its step and its time. */
export function detachCueListFromShowCue(show: ShowCueStage, cueList: CueList, now: number): void {
  const clock = cueList.showCuePlayback;
  if (!clock) return;
  const showCue = show.showCues.find(({ id }) => id === clock.showCueId);
  if (showCue) {
    showCue.position = showCuePosition(showCue, now);
    showCue.running = false;
    showCue.playbackMode = 'manual';
    showCue.armedSongId = undefined;
    showCue.startedAt = undefined;
  }
  cueList.timecodePausedAt = anchoredClockTime(clock, now);
  cueList.timecodeRunning = false;
  cueList.timecodeStartedAt = undefined;
  cueList.showCuePlayback = undefined;
}

/** Takes a frame of timecode from outside. An armed song lets those of other songs pass. */
export function applyExternalTimecode(
  show: ShowCueStage,
  source: TimecodeSource,
  seconds: number,
  frameRate: FrameRate,
  now: number,
): void {
  const position = Math.max(0, seconds);
  for (const showCue of show.showCues) {
    if (!showCue.running || showCue.playbackMode !== 'timecode' || showCue.timecodeSource !== source) continue;
    if (showCue.armedSongId) {
      if (findSongAtPosition(showCue, show.cueLists, position)?.id !== showCue.armedSongId) continue;
      showCue.armedSongId = undefined;
    }
    showCue.position = position;
    showCue.frameRate = frameRate;
    showCue.lastReceivedAt = now;
    applyShowCuePosition(show, showCue, position, now);
  }
}

/** True when a show cue on its master timeline has a song on the list, so that other timecode leaves it alone. */
export function isCueListDrivenByShowCue(show: ShowCueStage, cueListId: string): boolean {
  return show.showCues.some(
    (showCue) =>
      showCue.playbackMode === 'timecode' &&
      (showCue.running || showCue.activeSongId) &&
      showCue.songs.some((song) => song.enabled && song.cueListId === cueListId),
  );
}
