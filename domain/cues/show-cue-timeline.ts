// The songs of a show cue on their master timeline. Positions are seconds, instants milliseconds since 1970.

import { isRecord } from '../core/maps';
import { isFiniteNumber } from '../core/numbers';
import { asList, hasText, notNegativeOr, optionalText, textOr } from '../core/read';
import { twoDigits } from '../core/text';
import { normaliseFrameRate } from '../core/timecode';
import type { CueList, ShowCue, ShowCueSong } from '../records/cues';
import { normaliseTimecodeSource } from './clock';

export function normaliseShowCues(stored: unknown): ShowCue[] {
  return asList(stored).filter(isRecord).map(normaliseShowCue);
}

export function normaliseShowCue(stored: Record<string, unknown>, index: number): ShowCue {
  const showCue: ShowCue = {
    id: textOr(stored.id, `show-cue-${index + 1}`),
    name: optionalText(stored.name) ?? `Show Cue ${index + 1}`,
    songs: asList(stored.songs)
      .filter(isRecord)
      .map((song, place) => normaliseSong(song, index, place)),
    timecodeSource: normaliseTimecodeSource(stored.timecodeSource),
    frameRate: normaliseFrameRate(stored.frameRate),
    playbackMode: stored.playbackMode === 'manual' ? 'manual' : 'timecode',
    position: notNegativeOr(stored.position, 0),
    running: Boolean(stored.running),
  };
  if (isFiniteNumber(stored.startedAt)) showCue.startedAt = stored.startedAt;
  if (isFiniteNumber(stored.lastReceivedAt)) showCue.lastReceivedAt = stored.lastReceivedAt;
  if (hasText(stored.activeSongId)) showCue.activeSongId = stored.activeSongId;
  if (hasText(stored.armedSongId)) showCue.armedSongId = stored.armedSongId;
  return showCue;
}

function normaliseSong(stored: Record<string, unknown>, showCueIndex: number, index: number): ShowCueSong {
  const song: ShowCueSong = {
    id: textOr(stored.id, `song-${showCueIndex + 1}-${index + 1}`),
    name: optionalText(stored.name) ?? `Song ${index + 1}`,
    cueListId: textOr(stored.cueListId, ''),
    masterStartTime: notNegativeOr(stored.masterStartTime, 0),
    enabled: stored.enabled !== false,
    notes: textOr(stored.notes, ''),
  };
  if (isFiniteNumber(stored.duration) && stored.duration > 0) song.duration = stored.duration;
  return song;
}

/** The song's own length, else that of its music; nothing when neither is known. */
export function songDuration(song: ShowCueSong, cueLists: readonly CueList[]): number | undefined {
  if (song.duration && song.duration > 0) return song.duration;
  const music = cueLists.find(({ id }) => id === song.cueListId)?.audioTimeline?.asset?.duration;
  return music && music > 0 ? music : undefined;
}

/** The songs that can play, by their start. */
export function orderedShowCueSongs(showCue: ShowCue, cueLists: readonly CueList[]): ShowCueSong[] {
  return showCue.songs
    .filter((song) => song.enabled && cueLists.some(({ id }) => id === song.cueListId))
    .sort((a, b) => a.masterStartTime - b.masterStartTime);
}

/** A song without a known length lasts until the next one. */
export function findSongAtPosition(
  showCue: ShowCue,
  cueLists: readonly CueList[],
  position: number,
): ShowCueSong | undefined {
  const song = orderedShowCueSongs(showCue, cueLists).findLast(({ masterStartTime }) => masterStartTime <= position);
  const duration = song ? songDuration(song, cueLists) : undefined;
  return song && duration !== undefined && position >= song.masterStartTime + duration ? undefined : song;
}

/** The step that began last at a time of the song; -1 before the first. Steps without a start of their own never begin. */
export function timecodeStepAtTime(cueList: CueList, time: number): number {
  let found = -1;
  let latest = Number.NEGATIVE_INFINITY;
  for (const [index, { timecodeStart }] of cueList.steps.entries()) {
    if (!isFiniteNumber(timecodeStart) || timecodeStart > time || timecodeStart < latest) continue;
    found = index;
    latest = timecodeStart;
  }
  return found;
}

/** Where the show cue stands on its master timeline. */
export function showCuePosition(showCue: ShowCue, now: number): number {
  const runs = showCue.running && showCue.playbackMode === 'timecode' && showCue.timecodeSource === 'internal';
  return runs ? showCue.position + Math.max(0, now - (showCue.startedAt ?? now)) / 1000 : showCue.position;
}

/** Places the enabled songs one after the other, from the start. */
export function recalculateSongStarts(showCue: ShowCue, cueLists: readonly CueList[]): void {
  let start = 0;
  showCue.songs = showCue.songs.map((song) => {
    if (!song.enabled) return song;
    const placed = { ...song, masterStartTime: start };
    start += songDuration(song, cueLists) ?? 0;
    return placed;
  });
}

/** A song that was given another cue list takes that list's name. */
export function syncSongNamesWithCueLists(
  previous: readonly ShowCueSong[],
  edited: readonly ShowCueSong[],
  cueLists: readonly CueList[],
): ShowCueSong[] {
  return edited.map((song) => {
    const before = previous.find(({ id }) => id === song.id);
    if (!before || before.cueListId === song.cueListId) return song;
    const cueList = cueLists.find(({ id }) => id === song.cueListId);
    return cueList ? { ...song, name: cueList.name } : song;
  });
}

/** "HH:MM:SS:FF", the frames cut down, so that they never reach the frame rate. */
export function formatSecondsAsTimecode(seconds: number, frameRate = 25): string {
  const time = Number.isFinite(seconds) ? Math.max(0, seconds) : 0;
  const whole = Math.floor(time);
  const frames = Math.min(Math.ceil(frameRate) - 1, Math.floor((time - whole) * frameRate + 0.00001));
  return [Math.floor(whole / 3600), Math.floor(whole / 60) % 60, whole % 60, frames].map(twoDigits).join(':');
}

/** Seconds from "12.5" or "01:00:00:12"; nothing for anything else. */
export function parseTimecodeText(text: string, frameRate = 25): number | undefined {
  const trimmed = text.trim();
  if (/^\d+(\.\d+)?$/.test(trimmed)) return Number(trimmed);
  const parts = /^(\d+):(\d\d):(\d\d):(\d\d)$/.exec(trimmed)?.slice(1).map(Number);
  if (!parts) return undefined;
  const [hours = 0, minutes = 0, seconds = 0, frames = 0] = parts;
  if (minutes >= 60 || seconds >= 60 || frames >= Math.ceil(frameRate)) return undefined;
  return hours * 3600 + minutes * 60 + seconds + frames / frameRate;
}
