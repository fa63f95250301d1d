/*
 * Checks what becomes of a show's clocks when it opens again: starts that lie in the future are
 * brought back to now, and running songs wait at a known position. Cue lists are started by the
 * transport functions, passed through withPastStarts or withPausedSongs, and their fields
 * compared. One case plays a fade through a Desk instead and reads the colour before and after a
 * reload.
 */
import { expect, it } from 'vitest';
import { hasInternalClock } from '../cues/clock';
import { driveCueListsFromTimecode } from '../cues/external-timecode';
import { makeList } from '../cues/test-lists';
import { goCueList, jumpToCueListStep } from '../cues/transport';
import { Desk } from '../testing/desk';
import { cue, cueList, cueValues, fixture, playback, step } from '../testing/records';
import { types } from '../testing/rig';
import { createNewShow } from './new-show';
import { withPastStarts, withPausedSongs } from './start-times';

/**
 * In milliseconds, while lastLight counts in seconds: this moment is 1000 there.
 */
const now = 1_000_000;
const hour = 3_600_000;

it('starts now what a fast clock has started in the future', () => {
  const running = makeList([{}, {}]);
  goCueList(running, now + hour);
  const show = { ...createNewShow(), cueLists: [running] };
  show.playbacks = show.playbacks.map((playback) => ({ ...playback, activatedAt: now + hour }));
  const opened = withPastStarts(show, now);
  expect(opened.cueLists[0]).toMatchObject({ stepStartedAt: now, stepStarts: { 'step-1': now } });
  expect(opened.playbacks[0]?.activatedAt).toBe(now);
  // Nothing lies above the limit any more, so the very same object must come back, not an equal
  // copy.
  expect(withPastStarts(opened, now + 1)).toBe(opened);
});

it('lets a step wait for its timecode as long as before', () => {
  const list = (startedAt: number) => {
    const waiting = makeList([{ timecodeStart: 5 }, { timecodeStart: 9 }], { mode: 'timecode' });
    goCueList(waiting, startedAt);
    return waiting;
  };
  // The first list's step is due at now + 4000; that is a wait for timecode and must not be cut to
  // now. The second list's clock is an hour ahead, so its step moves back by that hour, from now +
  // hour + 5000 to now + 5000.
  const show = { ...createNewShow(), cueLists: [list(now - 1000), list(now + hour)] };
  const { cueLists } = withPastStarts(show, now);
  expect(cueLists[0]).toBe(show.cueLists[0]);
  expect(cueLists[1]).toMatchObject({ timecodeStartedAt: now, stepStartedAt: now + 5000 });
});

it.each<[string, { step?: number; endedAfter?: number }, number]>([
  ['where it was when the light ended', { endedAfter: 17 }, 17],
  ['before its first cue', { step: 0, endedAfter: 2 }, 2],
  ['at the beginning of the cue that stood, when later ones were played and not saved', { endedAfter: 25 }, 10],
  ['at the beginning of that cue when nothing else is known', {}, 10],
])('leaves a song of a closed show paused %s', (_, { step = 1, endedAfter }, position) => {
  const steps = [{ timecodeStart: 5 }, { timecodeStart: 10 }, { timecodeStart: 20 }];
  const song = makeList(steps, { mode: 'timecode' });
  goCueList(song, now);
  if (step > 0) jumpToCueListStep(song, step, now + 10_000);
  const show = { ...createNewShow(), cueLists: [song] };
  // At 17 the song has reached the second step, which is the current one, so 17 stands. At 25 it
  // has reached the third, so the position falls back to 10, where the current step starts. At 2
  // it has reached none, which is accepted only under the first step.
  const lastLight = endedAfter ? { showId: show.id, time: now / 1000 + endedAfter } : undefined;
  const [opened] = withPausedSongs(show, lastLight).cueLists;
  expect(opened).toMatchObject({ active: true, paused: true, timecodeRunning: false, currentStepIndex: step });
  expect(opened?.timecodePausedAt).toBe(position);
});

it('lets the light of a closed song go on from where it stood, to the look of its cue', () => {
  const look = (colour: number) => cue(cueValues({ f1: { dimmer: 100, red: colour } }), { fadeIn: 6, fadeOut: 6 });
  const steps = [step('a', look(0), { timecodeStart: 0 }), step('b', look(100), { timecodeStart: 10 })];
  const desk = new Desk({
    personalities: types,
    fixtures: [fixture('f1', 'rgb-spot', 1)],
    cueLists: [cueList('list', steps, { mode: 'timecode', timecodeRunning: true, timecodeStartedAt: 1_000_000 })],
    playbacks: [playback('pb', { assignedType: 'cue-list', assignedId: 'list' })],
  });
  desk.goTo('list', 0);
  desk.after(0);
  desk.after(10);
  desk.goTo('list', 1);
  expect(desk.run(3).value('f1', 'red')).toBeCloseTo(50);
  // Three of six seconds have run here. After the reload 1.5 more make 4.5 of 6, so red is at 75;
  // a fade begun afresh from 50 would only be at 62.5.
  desk.change(withPausedSongs(desk.show, { showId: desk.show.id, time: desk.time }));
  desk.reload();
  expect(desk.after(0).value('f1', 'red')).toBeCloseTo(50);
  expect(desk.run(1.5).value('f1', 'red')).toBeCloseTo(75);
  expect(desk.run(2).value('f1', 'red')).toBe(100);
});

it('timecode from outside has no music until it comes, and then lets the cue go on that stands', () => {
  const led = makeList([{ timecodeStart: 5 }], { mode: 'timecode', timecodeSource: 'ltc', timecodeRunning: true });
  Object.assign(led, { active: true, stepStartedAt: 900, timecodePausedAt: 7, timecodeLastReceivedAt: 1000 });
  const { cueLists } = withPausedSongs({ ...createNewShow(), cueLists: [led] });
  expect(cueLists).toEqual([{ ...led, timecodeRunning: false, timecodeLastReceivedAt: undefined }]);
  const byHand = withPausedSongs({ ...createNewShow(), cueLists: [{ ...led, playedByHand: true }] });
  expect(byHand.cueLists.map(hasInternalClock)).toEqual([false]);
  // The clock of the desk has stood still with the lamps.
  const frame = { source: 'ltc', totalSeconds: 9, frameRate: 25 } as const;
  // This is 40 ms after the last frame received, just one frame at 25 per second. The step must
  // keep its start at 900, or the cue on stage would begin again.
  driveCueListsFromTimecode({ showCues: [], cueLists }, frame, [], new Map(), 1040);
  expect(cueLists).toMatchObject([{ timecodeRunning: true, timecodePausedAt: 9, stepStartedAt: 900 }]);
});
