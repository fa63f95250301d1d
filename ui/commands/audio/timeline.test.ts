/*
 * Checks how a cue list and its song move together: seeking, GO and Back, edits and undo, snapping
 * to beats, and recording playback moves as cues. Each test builds its own desk, changes it
 * through the same commands as the panels, and reads the list or the last status message
 * afterwards. Time stands still until a test moves the clock, which is why start times can be
 * compared exactly.
 */
import { expect, it } from 'vitest';
import { normaliseAudioTimeline } from '../../../domain/audio/timeline';
import { activeCueListState } from '../../../domain/cues/cue-timing';
import { makeStep } from '../../../domain/cues/test-lists';
import { sharedOutputSnapshotStore } from '../../../domain/engine/snapshot-store';
import type { CueList, CueListStep } from '../../../domain/records/cues';
import { undoShow } from '../../app/history';
import { editShow, type TestApp } from '../../app/testing';
import {
  jumpCueList,
  onBackCueList,
  onGoCueList,
  releaseCueList,
  toggleCueListTimecode,
  updateCueList,
  updateCueListStep,
} from '../playback/cue-lists';
import { setPlaybackRuntimeLevel } from '../playback/levels';
import { createDesk, holdOn, listOf, ONE, saidBy, showOf, THREE, TWO } from '../playback/test-desk';
import { startLiveBuskRecording, stopLiveBuskRecording } from './busk';
import { rewindSong, seekCueListTimecode, setCueListAudioTimeline, setTimelineView, snapAllCues } from './timeline';

/**
 * Given fields replace whole entries: a song with another `asset` has no duration of 60 any more.
 */
const song = (fields: object = {}) => normaliseAudioTimeline({ asset: { name: 'Song', duration: 60 }, ...fields });
const list = (app: TestApp) => listOf(app) as CueList;

/**
 * One step for each time, numbered from 1. A step without a time waits for GO, so one list can mix
 * both kinds.
 */
const placed = (times: (number | undefined)[]) =>
  times.map((timecodeStart, index) =>
    makeStep(index + 1, { timecodeStart, followMode: timecodeStart === undefined ? 'wait-for-go' : 'timecode' }),
  );

it('the first song puts a list on its own clock; another one leaves it where it is', () => {
  const app = createDesk();
  setCueListAudioTimeline(app, 'list', song());
  expect(list(app)).toMatchObject({ mode: 'timecode', timecodeSource: 'internal' });
  // Sets the mode back by hand, so that the second song could be caught changing it.
  editShow(app, (show) => Object.assign(show.cueLists[0] as CueList, { mode: 'manual' }));
  setCueListAudioTimeline(app, 'list', song({ asset: { name: 'Other' } }));
  expect(list(app)).toMatchObject({ mode: 'manual', audioTimeline: { asset: { name: 'Other' } } });
  // How the timeline is looked at stays through an undo.
  app.clock.advance(1000);
  // Gives undo an edit to take back. If the view that is set next were part of the history, undo
  // would fold the timeline up again.
  editShow(app, (show) => Object.assign(show, { name: 'Later' }));
  setTimelineView(app, 'list', { expanded: true });
  undoShow(app);
  expect(list(app).audioTimeline?.settings.expanded).toBe(true);
});

it('a seek takes the list to the cue of that time; a reset takes it off the stage', () => {
  const app = createDesk((show) => {
    Object.assign(show.cueLists[0] as CueList, { steps: placed([0, 10, 20]), audioTimeline: song() });
  });
  // The cues start at 0, 10 and 20, so second 12 falls into the one with index 1.
  seekCueListTimecode(app, 'list', 12, true);
  const now = app.clock.now();
  expect(list(app)).toMatchObject({ active: true, currentStepIndex: 1, timecodeRunning: true, paused: false });
  // That cue began at 10, and so it counts as started 2 seconds ago.
  expect(list(app).stepStartedAt).toBe(now - 2000);
  seekCueListTimecode(app, 'list', 25, false);
  expect(list(app)).toMatchObject({ active: true, currentStepIndex: 2, timecodeRunning: false, timecodePausedAt: 25 });
  // The last argument asks for a reset. It wins over the time 25 and the wish to play: the list
  // ends at 0, stopped.
  seekCueListTimecode(app, 'list', 25, true, true);
  expect(list(app)).toMatchObject({ active: false, paused: false, timecodeRunning: false, timecodePausedAt: 0 });
  expect([list(app).timecodeStartedAt, list(app).stepStartedAt]).toEqual([undefined, undefined]);
  // The release remembers index 2, the cue that was on stage, and begins at once.
  expect(list(app).releaseState).toMatchObject({ stepIndex: 2, startedAt: now });
});

it('says whether the song of a list plays, whoever starts and stops it', () => {
  const app = createDesk((show) => {
    Object.assign(show.cueLists[0] as CueList, { steps: placed([0, 10]), audioTimeline: song(), name: 'Main' });
  });
  const said = (change: () => void) => {
    change();
    return saidBy(app);
  };
  expect(said(() => seekCueListTimecode(app, 'list', 1, true))).toBe('Playing Main');
  expect(said(() => seekCueListTimecode(app, 'list', 1, false))).toBe('Paused Main');
  // The toggle reports in the same words as the seek, starting from the pause that the line before
  // left.
  expect(said(() => toggleCueListTimecode(app, 'list'))).toBe('Playing Main');
  expect(said(() => toggleCueListTimecode(app, 'list'))).toBe('Paused Main');
  expect(said(() => seekCueListTimecode(app, 'list', 0, false, true))).toBe('Stopped Main');
});

it('a rewound song leaves the cue before it on stage, and GO says that it waits', () => {
  const app = createDesk((show) => {
    const steps = placed([undefined, 0.5, 20, undefined]);
    Object.assign(show.cueLists[0] as CueList, { steps, mode: 'timecode', audioTimeline: song() });
  });
  // With the fader at 0 the messages would also speak of the level, as they do further down.
  setPlaybackRuntimeLevel(app, ONE, 'fader', 100);
  onGoCueList(app, 'list');
  expect(saidBy(app)).toBe('Cue list Go');
  // The first cue has no time and leaves the song out of it. This one starts at 0.5, so the
  // message adds that the song waits.
  onGoCueList(app, 'list');
  expect([saidBy(app), list(app).currentStepIndex]).toEqual(['Cue list Go. Its song waits for Play', 1]);
  rewindSong(app, 'list');
  // Time 0 lies before the start at 0.5. The list goes back to the cue without a time and stays
  // active, where a reset would release it.
  expect(list(app)).toMatchObject({ active: true, currentStepIndex: 0, timecodePausedAt: 0 });
  toggleCueListTimecode(app, 'list');
  expect(list(app)).toMatchObject({ active: true, currentStepIndex: 0, timecodeRunning: true });
  // From here on the song is set playing at 25 before each command, in the cue that starts at 20,
  // so that each one is seen to halt it.
  seekCueListTimecode(app, 'list', 25, true);
  onGoCueList(app, 'list');
  // The last cue has no time, yet GO reaches it from a song that plays.
  expect([saidBy(app), list(app).currentStepIndex]).toEqual(['Cue list Go. Its song waits for Play', 3]);
  onGoCueList(app, 'list');
  expect(saidBy(app)).toContain('Cue list Go. No cue follows 4 Cue 4');
  seekCueListTimecode(app, 'list', 25, true);
  onBackCueList(app, 'list');
  expect(saidBy(app)).toBe('Cue list Back. Its song waits for Play');
  seekCueListTimecode(app, 'list', 25, true);
  jumpCueList(app, 'list', list(app).steps[2]?.id ?? '');
  expect(saidBy(app)).toBe('Jumped cue list. Its song waits for Play');
  seekCueListTimecode(app, 'list', 25, true);
  setPlaybackRuntimeLevel(app, ONE, 'fader', 0);
  onGoCueList(app, 'list');
  // Both remarks come in one message, the level before the song.
  expect(saidBy(app)).toBe('Cue list Go. Playback 1 is at 0%. Its song waits for Play');
  // After a reset the list begins anew, though it stood on a cue of its own.
  seekCueListTimecode(app, 'list', 0, false, true);
  expect(list(app)).toMatchObject({ active: false, currentStepIndex: 0 });
});

it('what shines stays on stage through every edit of its song, until that plays', () => {
  const app = createDesk();
  const edit = (fields: Partial<CueListStep>) => updateCueListStep(app, 'list', 'step-3', fields);
  const change = (fields: Partial<CueList>) => updateCueList(app, 'list', fields, 'Edit');
  const shown = () => activeCueListState(list(app), app.clock.now() / 1000)?.step.cue.number;
  // Three times GO puts cue 3 on stage by hand, before there is any song.
  for (let press = 0; press < 3; press++) onGoCueList(app, 'list');
  const edits = [
    () => setCueListAudioTimeline(app, 'list', song()),
    () => edit({ timecodeStart: 13 }),
    () => edit({ timecodeStart: 30 }),
    () => change({ mode: 'manual' }),
    () => change({ mode: 'timecode' }),
    () => undoShow(app),
  ];
  // The edits build on each other, and cue 3 has to shine after each of them, not just at the end.
  for (const each of edits) {
    app.clock.advance(1000);
    each();
    expect(shown()).toBe(3);
  }
  // A song that stands in a cue lets go of that neither, nor does undo.
  edit({ timecodeStart: 20 });
  seekCueListTimecode(app, 'list', 25, false);
  // Time 25 lies behind the start at 20, so it is the song that holds the cue now, and no longer a
  // press of GO.
  expect(list(app).manualTimecodeStep).toBe(false);
  undoShow(app);
  // Undo moves the start back to 30, which the song at 25 has not reached. Cue 3 shines all the
  // same, because the song stands still.
  expect([shown(), list(app).steps[2]?.timecodeStart]).toEqual([3, 30]);
  // One that plays takes its light along.
  updateCueListStep(app, 'list', 'step-1', { timecodeStart: 0 });
  seekCueListTimecode(app, 'list', 35, true);
  expect(shown()).toBe(3);
  // The song plays at 35. With cue 3 moved to 40 its time has not come yet, and the light falls
  // back to cue 1, which starts at 0.
  edit({ timecodeStart: 40 });
  expect(shown()).toBe(1);
});

it('all cues that are near a beat go there in one step', () => {
  const app = createDesk((show) => {
    const audioTimeline = song({ settings: { snapMode: 'beats' }, analysis: { bpm: 60 } });
    Object.assign(show.cueLists[0] as CueList, { steps: placed([0.05, 9.97, 20.5, undefined]), audioTimeline });
  });
  snapAllCues(app, 'list');
  // At 60 beats a minute a beat falls on each full second: 0.05 goes to 0 and 9.97 to 10. 20.5 is
  // half a second from either beat and stays, and a cue without a time gets none.
  expect(list(app).steps.map(({ timecodeStart }) => timecodeStart)).toEqual([0, 10, 20.5, undefined]);
  // Only the cues that moved are counted, and they share one entry in the history.
  expect(app.history.getState().undo.at(-1)?.label).toBe('Move 2 audio timeline cues');
});

/** The level moves, and the light follows. */
function play(app: TestApp, playbackId: string, level: number) {
  setPlaybackRuntimeLevel(app, playbackId, 'fader', level);
  sharedOutputSnapshotStore.publish(app.output.getState().displayed);
}

/**
 * A list that is already on stage in cue 2, with cue 5 next. Cues 1 and 2 leave no whole number
 * between them, 2 and 5 do, so both ways of numbering recorded cues are seen.
 */
function createBuskDesk() {
  return createDesk((show) => {
    holdOn(show, THREE, { assignedType: 'master', assignedId: 'master' });
    const steps = placed([0, 3, undefined]).map((step, index) => ({
      ...step,
      cue: { ...step.cue, number: [1, 2, 5][index] ?? 0 },
    }));
    const transport = { currentStepIndex: 1, nextStepIndex: 2, active: true, timecodeSource: 'ltc' as const };
    Object.assign(show.cueLists[0] as CueList, { steps, ...transport });
  });
}

it('what is played along becomes cues, and the list stays on the cues that it plays', () => {
  const app = createBuskDesk();
  const before = list(app).steps;
  // The recording counts from second 1 of the list, so its first cue lands there, before any
  // playback has moved.
  startLiveBuskRecording(app, 'list', 1);
  play(app, ONE, 70);
  play(app, THREE, 70);
  app.clock.advance(1010);
  // Three moves, 60 ms apart, are one gesture: they become a single cue with the last level, 50.
  for (const level of [10, 30, 50]) {
    play(app, TWO, level);
    app.clock.advance(60);
  }
  app.clock.advance(3000);
  // By the clock this comes at 1 + 1.01 + 0.18 + 3 = 5.19 seconds, and the last of the three moves
  // at 2.13. The cues below stand within a hundredth of that.
  play(app, TWO, 0);
  stopLiveBuskRecording(app);

  const { steps, currentStepIndex, nextStepIndex, mode, timecodeSource } = list(app);
  const recorded = steps.map(({ cue, timecodeStart, followMode }) => [
    cue.number,
    timecodeStart && Math.round(timecodeStart * 100) / 100,
    followMode,
    cue.playbackReferences?.map(({ playbackId, level }) => [playbackId, level]),
  ]);
  // Playbacks 1 and 3 went to 70 too but appear in no cue: one carries the list itself, the other
  // the master. An empty list of references means that nothing else was up.
  expect(recorded).toEqual([
    [1, 0, 'timecode', undefined],
    [1.1, 1, 'timecode', []],
    [1.2, 2.12, 'timecode', [[TWO, 50]]],
    [2, 3, 'timecode', undefined],
    [3, 5.2, 'timecode', []],
    [5, undefined, 'wait-for-go', undefined],
  ]);
  // Two cues came in before cue 2, which moves from index 1 to 3, and one more before cue 5, which
  // moves from 2 to 5. The ids show that the list still points at the same steps.
  expect([steps[currentStepIndex]?.id, steps[nextStepIndex ?? -1]?.id]).toEqual([before[1]?.id, before[2]?.id]);
  expect([mode, timecodeSource, saidBy(app)]).toEqual(['timecode', 'ltc', 'Recorded 3 playback-reference cues']);
  // Recorded cues also go into the cues of the show. Those with an empty list of references count
  // as well.
  expect(showOf(app).cues.filter(({ playbackReferences }) => playbackReferences)).toHaveLength(3);
  undoShow(app);
  // The whole recording goes with one undo.
  expect(list(app).steps).toHaveLength(3);
});

it('a second recording keeps the first one; a list that is released keeps nothing', () => {
  const app = createBuskDesk();
  startLiveBuskRecording(app, 'list', 1);
  startLiveBuskRecording(app, 'list', 2);
  // Starting again ends the running recording and keeps its one cue, which makes four of three.
  expect(list(app).steps).toHaveLength(4);
  releaseCueList(app, 'list');
  stopLiveBuskRecording(app);
  // Still four: the release ended the second recording, and stopping it afterwards adds nothing.
  expect(list(app).steps).toHaveLength(4);
});
