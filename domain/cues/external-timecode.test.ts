/*
 * Checks how frames of outside timecode move a cue list through its steps, and how long a GO, a
 * release or playing by hand holds out against them. `createStage` sets up a list with steps at 0,
 * 10 and 20 seconds and a `hear` that feeds it one frame. What was heard is kept from frame to
 * frame, so the order of the calls and their instants are part of each case. The last three tests
 * send no frames and look at `seekCueListToTime` alone.
 */
import { expect, it } from 'vitest';
import type { CueList, ShowCue } from '../records/cues';
import { hasInternalClock, playByHand } from './clock';
import { activeCueListState } from './cue-timing';
import { driveCueListsFromTimecode, type ExternalTimecode, type HeardTimecode } from './external-timecode';
import { seekCueListToTime } from './seek';
import { normaliseShowCue } from './show-cue-timeline';
import { makeList } from './test-lists';
import { goCueList, releaseCueListRuntime } from './transport';

const steps = [0, 10, 20].map((timecodeStart) => ({ timecodeStart, followMode: 'timecode' as const }));

function createStage(fields: Partial<CueList> = {}, showCues: ShowCue[] = []) {
  const list = makeList(steps, {
    id: 'list',
    mode: 'timecode',
    timecodeSource: 'ltc',
    timecodeClockId: 'clock',
    ...fields,
  });
  const heard: HeardTimecode = new Map();
  // `totalSeconds` is the position that the frame carries, `now` the instant in milliseconds at
  // which it arrives. The result is whether the list is active and on which step it stands
  // afterwards.
  const hear = (
    totalSeconds: number,
    now: number,
    clockIds = ['clock'],
    source: ExternalTimecode['source'] = 'ltc',
  ) => {
    const frame = { source, totalSeconds, frameRate: 25 } as const;
    driveCueListsFromTimecode({ showCues, cueLists: [list] }, frame, clockIds, heard, now);
    return [list.active, list.currentStepIndex];
  };
  return { list, hear };
}

it('takes a list on its clock to the step that the frame has reached, and no other list', () => {
  const { list, hear } = createStage({ paused: true });
  // The clock and the source must both match: here the clock is another one, in the next call the
  // source is.
  expect(hear(12, 1000, ['other'])).toEqual([false, 0]);
  expect(hear(12, 1000, ['clock'], 'mtc')).toEqual([false, 0]);
  expect(hear(12, 1000)).toEqual([true, 1]);
  expect(list).toMatchObject({
    timecodePausedAt: 12,
    timecodeRunning: true,
    paused: false,
    timecodeLastReceivedAt: 1000,
  });
  expect(hear(3, 1040)).toEqual([true, 0]);
  // The offset is taken off the frame: 14.96 - 5 = 9.96 falls just short of the step at 10.
  // Without it the list would be on step 1.
  list.audioTimeline = { timecodeOffset: 5 } as CueList['audioTimeline'];
  expect(hear(14.96, 1080)).toEqual([true, 0]);
});

it('leaves a list where the operator has taken it until the next step, or until timecode has been silent', () => {
  const { list, hear } = createStage();
  hear(1, 1000);
  // The first GO leads from step 0 to 1, the second to 2, although the clock has reached only the
  // step at 0.
  goCueList(list, 1010);
  goCueList(list, 1020);
  expect(hear(1.04, 1040)).toEqual([true, 2]);
  // It shines before its time.
  expect(activeCueListState(list, 1.04)?.stepIndex).toBe(2);
  // A release holds as well: 1.08 still belongs to the step at 0 and lights nothing, while 10
  // reaches a new step and does.
  releaseCueListRuntime(list, 1050);
  expect(hear(1.08, 1080)).toEqual([false, 0]);
  expect(hear(10, 1120)).toEqual([true, 1]);
  releaseCueListRuntime(list, 1130);
  expect(hear(10.04, 1160)).toEqual([false, 0]);
  // The last frame came at 1160, so 840 ms of silence let timecode light the same step that the
  // release had put out.
  expect(hear(11, 2000)).toEqual([true, 1]);
  const { stepStartedAt } = list;
  // Nothing starts again that still runs.
  hear(12, 3000);
  expect(list.stepStartedAt).toBe(stepStartedAt);
});

it('what a GO has lit before its song shines until the first cue, however often the song is played', () => {
  const { list, hear } = createStage();
  Object.assign(list.steps[0] ?? {}, { timecodeStart: 2 });
  // Some players send timecode also while they stand still.
  for (const start of [10_000, 20_000, 26_040]) {
    // The second round follows almost four seconds of silence. The third begins 20 ms after the
    // last frame, so there only the jump from 6 back to 0 shows that the song starts again. At 0
    // and 1 the clock is still before the step's start at 2, and the step shines all the same.
    goCueList(list, start);
    for (const time of [0, 1, 2, 6]) {
      hear(time, start + time * 1000);
      expect(activeCueListState(list, 0)?.stepIndex).toBe(0);
    }
    releaseCueListRuntime(list, start + 6010);
    hear(6, start + 6020);
  }
});

// Each row sends its frames after one at 12 seconds, heard at 1000. A gap of 700 ms still counts
// as going on, one of 800 ms as a new start. Frames that repeat 12 change nothing by themselves,
// but the first one that moves after them is a new start.
it.each<[string, [time: number, now: number][], boolean]>([
  ['goes on', [[12.04, 1040]], false],
  ['has lost some frames', [[12.7, 1700]], false],
  ['comes back after a silence', [[12.8, 1800]], true],
  ['jumps forward', [[19, 1040]], true],
  ['jumps back', [[10, 1040]], true],
  [
    'is sent while it stands still',
    [
      [12, 1500],
      [12, 2000],
    ],
    false,
  ],
  [
    'has stood still',
    [
      [12, 1500],
      [12, 2000],
      [12.04, 2040],
    ],
    true,
  ],
])('a list that is played by hand follows its timecode only when that starts anew: it %s', (_, frames, isNew) => {
  const { list, hear } = createStage();
  hear(12, 1000);
  playByHand(list);
  // Position 2 puts the list on step 0, while the frames in the table all lie from 10 to below 20.
  // Step 1 at the end therefore means that timecode has taken the list back.
  seekCueListToTime(list, 2, 1010);
  for (const [time, now] of frames) hear(time, now);
  expect([list.currentStepIndex, hasInternalClock(list)]).toEqual(isNew ? [1, false] : [0, true]);
});

it('keeps the clock of a list running through a release cue', () => {
  const { list, hear } = createStage();
  Object.assign(list.steps[1] ?? {}, { release: true });
  hear(9.96, 1000);
  // The release cue turns the list off, yet the index moves on to 1 and the release remembers step
  // 0 as the one it fades from. The clock has to keep running, or the frame at 20 could not light
  // step 2.
  expect(hear(10, 1040)).toEqual([false, 1]);
  expect(list).toMatchObject({ timecodeRunning: true, timecodePausedAt: 10, releaseState: { stepIndex: 0 } });
  expect(hear(20, 1080)).toEqual([true, 2]);
});

it('leaves the songs of a running show cue to it', () => {
  const song = { id: 'song', cueListId: 'list', masterStartTime: 100 };
  const tour = normaliseShowCue({ id: 'tour', songs: [song], timecodeSource: 'ltc', running: true }, 0);
  const { list, hear } = createStage({}, [tour]);
  // No clock is named, so the list can be reached only through the show cue. The song starts at
  // 100 on the master clock, so 112 is 12 seconds into it and past the step at 10.
  expect(hear(112, 1000, [])).toEqual([true, 1]);
  expect(list.showCuePlayback).toMatchObject({ songId: 'song', localTime: 12 });
});

it('a list that is put at a time stands on its step as if it had played until there', () => {
  const { list } = createStage({ timecodeSource: 'internal' });
  // Position 12 is 2 seconds into the step that starts at 10, so the step counts as begun 2000 ms
  // before 50,000.
  seekCueListToTime(list, 12, 50_000);
  expect(list).toMatchObject({
    active: true,
    currentStepIndex: 1,
    stepStartedAt: 48_000,
    paused: true,
    timecodePausedAt: 12,
  });
  list.timecodeRunning = true;
  // A position before the beginning is held at 0. As the clock was running, it goes on from there
  // instead of pausing.
  seekCueListToTime(list, -3, 50_000);
  expect(list).toMatchObject({ currentStepIndex: 0, paused: false, timecodePausedAt: 0, timecodeStartedAt: 50_000 });
});

it('a cue that has just begun goes on when its clock is set back a little, and begins again after a seek', () => {
  const list = makeList([{ timecodeStart: 1 }], { mode: 'timecode', active: true, currentStepIndex: 0 });
  list.stepStartedAt = 5000;
  // Counted from the clock, the step would have begun at 5100. That is 100 ms off, less than
  // `clockJitter`, so the old start stays; at 9000 the gap is 4000 ms and the step begins anew.
  seekCueListToTime(list, 1, 5100);
  expect([list.stepStartedAt, list.timecodePausedAt]).toEqual([5000, 1]);
  seekCueListToTime(list, 1, 9000);
  expect(list.stepStartedAt).toBe(9000);
});

it('the cue before a song shines until the song has reached its first one', () => {
  const onSong = (timecodeStart: number) => ({ followMode: 'timecode' as const, timecodeStart });
  // Two cues without a start come before the song and one after it. The last is never reached by
  // the clock, so position 9 gives the step at 8.
  const list = makeList([{}, {}, onSong(4), onSong(8), {}], { mode: 'timecode', active: true, currentStepIndex: 0 });
  list.stepStartedAt = 1000;
  list.timecodeRunning = true;
  // No step has begun at 0, so the list keeps the cue that is already lit, along with its start.
  seekCueListToTime(list, 0, 5000);
  expect(list).toMatchObject({ active: true, currentStepIndex: 0, stepStartedAt: 1000, timecodeRunning: true });
  seekCueListToTime(list, 9, 14_000);
  expect(list.currentStepIndex).toBe(3);
  // From within the song its beginning looks as the list leads up to it.
  seekCueListToTime(list, 1, 15_000);
  expect(list).toMatchObject({ active: true, currentStepIndex: 1, stepStartedAt: 15_000, timecodePausedAt: 1 });
  // What is off the stage stays so.
  list.active = false;
  seekCueListToTime(list, 0, 16_000);
  expect(list.active).toBe(false);
});
