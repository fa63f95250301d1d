/*
 * Drives show cues through start, position changes, pause, stop, arming and GO, and checks what
 * that does to the cue lists behind their songs. The calls change show cue and lists in place, so
 * a test reads as a sequence in which one call starts from what the last one left. The current
 * instant is passed in, which lets start times be checked to the millisecond without timers. Song
 * lookup, placing, naming, timecode text and the reading of stored data are tested separately as
 * plain functions.
 */
import { describe, expect, test } from 'vitest';
import type { CueList, ShowCue, ShowCueSong } from '../records/cues';
import { anchoredClockTime } from './clock';
import {
  findSongAtPosition,
  formatSecondsAsTimecode,
  normaliseShowCues,
  parseTimecodeText,
  recalculateSongStarts,
  showCuePosition,
  syncSongNamesWithCueLists,
  timecodeStepAtTime,
} from './show-cue-timeline';
import {
  applyExternalTimecode,
  applyShowCuePosition,
  armShowCueSong,
  detachCueListFromShowCue,
  goShowCueSong,
  isCueListDrivenByShowCue,
  pauseShowCue,
  type ShowCueStage,
  showCueNeedsSync,
  startShowCue,
  stopShowCue,
} from './show-cues';
import { makeList } from './test-lists';

/**
 * In milliseconds, while positions and step starts are in seconds: 5 s further into a song is `now
 * + 5000`.
 */
const now = 100_000;

/** Song A from 0 to 60 s, song B from 90 s. The steps of both lists start at 4 s and 20 s; list B then releases. */
function makeStage(fields: Partial<ShowCue> = {}): { show: ShowCueStage; showCue: ShowCue; a: CueList; b: CueList } {
  // Both lists are returned as the same objects that the show holds, so tests can look at `a` and
  // `b` directly after a call.
  const a = makeList([{ timecodeStart: 4 }, { timecodeStart: 20 }], { id: 'list-a' });
  const b = makeList([{ timecodeStart: 4 }, { timecodeStart: 20, release: true, fadeTime: 3 }], { id: 'list-b' });
  // Going through the normaliser fills in what is left out: song A starts at 0, and the show cue
  // runs on internal timecode unless `fields` says otherwise.
  const [showCue] = normaliseShowCues([
    {
      songs: [
        { id: 'a', cueListId: 'list-a', duration: 60 },
        { id: 'b', cueListId: 'list-b', masterStartTime: 90 },
        { id: 'off', cueListId: 'list-a', masterStartTime: 95, enabled: false },
      ],
      ...fields,
    },
  ]) as [ShowCue];
  return { show: { showCues: [showCue], cueLists: [a, b] }, showCue, a, b };
}

test('songs last for their length, or until the next', () => {
  const { show, showCue } = makeStage();
  const songAt = (position: number) => findSongAtPosition(showCue, show.cueLists, position)?.id;
  // The end of a song is exclusive, so 60 is already outside A, and nothing plays until 90. B has
  // no known length and no later song, so it still plays at 5000.
  expect([0, 59.9, 60, 75, 90, 5000].map(songAt)).toEqual(['a', 'a', undefined, undefined, 'b', 'b']);
  // The copy also starts at 90. Sorting keeps it behind B and the search takes the last match, so
  // it wins; the disabled song at 95 is never considered.
  showCue.songs.push({ ...(showCue.songs[1] as ShowCueSong), id: 'later' });
  expect(songAt(100)).toBe('later');
});

test('the step of a song is the one that began last, wherever it stands in the list', () => {
  const list = makeList([{ timecodeStart: 10 }, { timecodeStart: 0 }, { timecodeStart: 10 }, {}]);
  // Steps 0 and 2 both start at 10, and on a tie the later one in the list wins. At -1 nothing has
  // begun, and the step without a start is skipped.
  expect([-1, 0, 99].map((time) => timecodeStepAtTime(list, time))).toEqual([-1, 1, 2]);
});

describe('on the master timeline', () => {
  test('a list waits for its first step and then stands where the song is', () => {
    const { show, showCue, a } = makeStage();
    startShowCue(show, showCue, now);
    expect(a).toMatchObject({ active: false, currentStepIndex: 0, showCueDirectOutput: true, timecodeRunning: true });
    // The first step stands at 4 s. One millisecond before that the waiting list is still right;
    // at 5 s it has fallen behind and must be placed.
    expect(showCueNeedsSync(show, showCue, now + 3999)).toBe(false);
    expect(showCueNeedsSync(show, showCue, now + 5000)).toBe(true);
    applyShowCuePosition(show, showCue, showCuePosition(showCue, now + 5000), now + 5000);
    // The step began when the song passed 4 s, not when the late call came at 5 s, so its fade is
    // already one second in.
    expect(a).toMatchObject({ active: true, currentStepIndex: 0, stepStartedAt: now + 4000 });
    expect(showCueNeedsSync(show, showCue, now + 5030)).toBe(false);
    expect(isCueListDrivenByShowCue(show, 'list-a')).toBe(true);
  });

  test('the next song releases the list of the one before', () => {
    const { show, showCue, a, b } = makeStage({ position: 50 });
    startShowCue(show, showCue, now);
    applyShowCuePosition(show, showCue, 100, now);
    // At 50 s list A stood on its second step, so that is the step released. Master position 100
    // is 10 s into B, which starts at 90.
    expect(a).toMatchObject({ active: false, releaseState: { stepIndex: 1, startedAt: now } });
    expect(a.showCuePlayback).toBeUndefined();
    expect(b).toMatchObject({ active: true, showCuePlayback: { songId: 'b', localTime: 10 } });
    expect(showCue.activeSongId).toBe('b');
  });

  test('a release step releases from the instant at which the song passed it', () => {
    const { show, showCue, b } = makeStage({ position: 112 });
    startShowCue(show, showCue, now);
    // Position 112 is 22 s into B, two seconds past the release step at 20. The step being
    // released is the one before it, index 0, and the duration is the release step's own fade of
    // 3.
    expect(b).toMatchObject({
      active: false,
      currentStepIndex: 1,
      timecodeRunning: true,
      timecodePausedAt: 22,
      releaseState: { stepIndex: 0, startedAt: now - 2000, duration: 3 },
    });
    // The list is inactive here, yet it is where it belongs. Asking for a sync would start the
    // release over again and again.
    expect(showCueNeedsSync(show, showCue, now)).toBe(false);
  });

  test('a pause keeps the song on its step; a stop lets go of it', () => {
    const { show, showCue, a } = makeStage({ position: 10 });
    startShowCue(show, showCue, now);
    pauseShowCue(show, showCue, now + 2000);
    // Two seconds have run since the start at 10. Song A begins at 0, so its list stops at the
    // same 12.
    expect(showCue).toMatchObject({ running: false, position: 12 });
    expect(a).toMatchObject({ active: true, paused: true, timecodeRunning: false, timecodePausedAt: 12 });
    stopShowCue(show, showCue, now + 3000);
    expect(showCue).toMatchObject({ running: false, position: 0, activeSongId: undefined });
    expect(a).toMatchObject({ active: false, showCuePlayback: undefined });
  });
});

test('only one show cue plays at a time', () => {
  const first = makeStage();
  // The empty entry in front gives the second show cue the id "show-cue-2"; alone it would get
  // "show-cue-1", the id of the first stage's show cue.
  const second = normaliseShowCues([{}, { songs: [{ cueListId: 'list-b' }] }])[1] as ShowCue;
  first.show.showCues.push(second);
  startShowCue(first.show, first.showCue, now);
  startShowCue(first.show, second, now);
  expect(first.showCue.running).toBe(false);
  expect(first.a.showCuePlayback).toBeUndefined();
});

test('an armed song lets the timecode of others pass', () => {
  const { show, showCue, b } = makeStage({ timecodeSource: 'ltc' });
  // A disabled song can't be armed, so nothing starts.
  armShowCueSong(show, showCue, 'off', now);
  expect(showCue.running).toBe(false);
  // Arming moves the position to the start of the song and holds its clock at 0 until timecode
  // from within that song arrives.
  armShowCueSong(show, showCue, 'b', now);
  expect(showCue).toMatchObject({ running: true, armedSongId: 'b', position: 90 });
  expect(b.showCuePlayback).toMatchObject({ running: false, localTime: 0 });
  // 10 s belongs to song A, so the armed B ignores it. The frame at 95 falls into B, lifts the
  // arming and brings its frame rate of 30 along.
  applyExternalTimecode(show, 'ltc', 10, 30, now);
  expect(showCue).toMatchObject({ armedSongId: 'b', position: 90 });
  applyExternalTimecode(show, 'ltc', 95, 30, now);
  expect(showCue).toMatchObject({ armedSongId: undefined, position: 95, frameRate: 30, lastReceivedAt: now });
  expect(b).toMatchObject({ active: true, paused: false });
  // Only the next frame moves a song on timecode from outside.
  expect(b.showCuePlayback && anchoredClockTime(b.showCuePlayback, now + 9000)).toBe(5);
});

test('a song started by hand runs by its own GOs', () => {
  const { show, showCue, a, b } = makeStage({ position: 10 });
  startShowCue(show, showCue, now);
  goShowCueSong(show, showCue, 'b', now);
  // A GO puts the show cue into manual mode at the song's start. The list still has direct output
  // but no link to the master timeline, so its own GOs move it.
  expect(showCue).toMatchObject({ playbackMode: 'manual', activeSongId: 'b', position: 90, running: false });
  expect(a.active).toBe(false);
  expect(b).toMatchObject({ active: true, currentStepIndex: 0, showCueDirectOutput: true, showCuePlayback: undefined });
  goShowCueSong(show, showCue, 'a', now);
  expect([a.active, b.active]).toEqual([true, false]);
});

test('an operator who takes a list over finds it as it stands', () => {
  const { show, showCue, a } = makeStage({ position: 10 });
  startShowCue(show, showCue, now);
  detachCueListFromShowCue(show, a, now + 1500);
  // The position is frozen at 10 + 1.5 s, and the list keeps its light and its place in the song.
  expect(showCue).toMatchObject({ running: false, playbackMode: 'manual', position: 11.5 });
  expect(a).toMatchObject({ active: true, timecodePausedAt: 11.5, timecodeRunning: false, showCuePlayback: undefined });
});

test('songs are placed back to back', () => {
  const { showCue } = makeStage();
  const song = showCue.songs[0] as ShowCueSong;
  // The second song has no length and no list to take one from, so it counts as 0 and the last
  // song also starts at 120. The disabled one keeps its 7 and takes up no room.
  showCue.songs = [
    { ...song, duration: 120 },
    { ...song, duration: undefined },
    { ...song, duration: 60, enabled: false, masterStartTime: 7 },
    { ...song, duration: 30 },
  ];
  recalculateSongStarts(showCue, []);
  expect(showCue.songs.map(({ masterStartTime }) => masterStartTime)).toEqual([0, 120, 7, 120]);
});

test('a song takes the name of the cue list that it is given', () => {
  const { show, showCue } = makeStage();
  const [first, second] = showCue.songs as [ShowCueSong, ShowCueSong];
  // The first song changes its list and takes that list's name; the second changes its name alone
  // and must keep it.
  const edited = [
    { ...first, cueListId: 'list-b' },
    { ...second, name: 'Encore' },
  ];
  const names = syncSongNamesWithCueLists(showCue.songs, edited, show.cueLists).map(({ name }) => name);
  expect(names).toEqual(['Cue List 1', 'Encore']);
});

// Frames are cut, not rounded: half a second at 25 is 12.5 and reads 12. At 29.97 the highest
// frame is 29.
test.each([
  [3661.5, 25, '01:01:01:12'],
  [59.999, 30, '00:00:59:29'],
  [0.99, 29.97, '00:00:00:29'],
  [-3, 25, '00:00:00:00'],
])('%d s at %d frames read %s', (seconds, frameRate, text) => {
  expect(formatSecondsAsTimecode(seconds, frameRate)).toBe(text);
});

// Frame 12 at 25 per second is 0.48 s. Frames count from 0, so 25 doesn't exist at that rate, and
// text with two parts is neither plain seconds nor a timecode.
test.each([
  ['01:00:00:12', 3600.48],
  [' 12.5 ', 12.5],
  ['00:60:00:00', undefined],
  ['00:00:00:25', undefined],
  ['1:30', undefined],
])('"%s" is read as %s', (text, seconds) => {
  expect(parseTimecodeText(text, 25)).toBe(seconds);
});

test('damaged show cues take their defaults', () => {
  expect(normaliseShowCues({})).toEqual([]);
  // Entries that aren't records are dropped before numbering, so the remaining show cue and song
  // both get number 1. A negative position becomes 0, while a zero duration and an unreadable
  // start are left out.
  expect(
    normaliseShowCues([null, { position: -4, frameRate: 12, songs: [3, { duration: 0 }], startedAt: 'x' }]),
  ).toEqual([
    {
      id: 'show-cue-1',
      name: 'Show Cue 1',
      songs: [{ id: 'song-1-1', name: 'Song 1', cueListId: '', masterStartTime: 0, enabled: true, notes: '' }],
      timecodeSource: 'internal',
      frameRate: 25,
      playbackMode: 'timecode',
      position: 0,
      running: false,
    },
  ]);
});
