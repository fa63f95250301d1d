/*
 * Runs the audio, timecode and tap tempo commands on a test app whose clock and audio inputs are
 * moved by hand. Most tests build a show with `createDesk`, which also starts the watchers, then
 * feed in messages or frames and read the cue list and the clock status back from the stores. Time
 * between frames matters: a frame that runs on from the last leaves a list alone that the operator
 * has taken in hand, while one that comes after a silence takes it back.
 */
import { expect, it } from 'vitest';
import type { AudioInputMessage } from '../../../domain/audio/input-messages';
import { normaliseAudioTimeline } from '../../../domain/audio/timeline';
import { cueListTimecodePosition } from '../../../domain/cues/clock';
import { activeCueListState } from '../../../domain/cues/cue-timing';
import { makeList, makeStep } from '../../../domain/cues/test-lists';
import { normaliseEffectInstance } from '../../../domain/effects/instance';
import { accumulateEffectPhases } from '../../../domain/playback/phase-offsets';
import type { CueList } from '../../../domain/records/cues';
import type { EffectInstance } from '../../../domain/records/effects';
import type { Show } from '../../../domain/records/show';
import type { AudioInputs, AudioListener } from '../../app/audio-inputs';
import { undoShow } from '../../app/history';
import {
  createTestApp,
  createTestClock,
  createTestHost,
  createTestPage,
  editShow,
  settle,
  type TestApp,
} from '../../app/testing';
import { applyTapTempo } from '../effects/tempo';
import { onBackCueList, onGoCueList, pauseCueList, resumeCueList, toggleCueListTimecode } from '../playback/cue-lists';
import { setMasterLevel } from '../playback/masters';
import { startWatchers } from '../watchers/watchers';
import {
  addTimecodeClock,
  changeTimecodeClock,
  chooseTimecodeClock,
  deleteTimecodeClock,
  startTimecodeClock,
} from './clocks';
import { followAudioInputs } from './inputs';
import { hearMidiTimecode } from './midi-timecode';
import { audioState, readings } from './state';
import { handleTimecodeFrame } from './timecode';
import { seekCueListTimecode } from './timeline';

/** A computer with one audio input that can be pulled out. */
function createInputs() {
  // Closed inputs stay in here too, so a test can count the openings and see which of them ended.
  const open: { inputId: string; channel: unknown; listener: AudioListener; isClosed: boolean }[] = [];
  const state = { problem: '', changed: () => {} };
  const audioInputs: AudioInputs = {
    list: async () => [],
    async open(inputId, { channel }, listener) {
      // Thrown ahead of the push, so a failed attempt does not count as an opening.
      if (state.problem) throw new Error(state.problem);
      const input = { inputId, channel, listener, isClosed: false };
      open.push(input);
      const close = () => {
        input.isClosed = true;
      };
      return { channelCount: 2, close };
    },
    // Only one handler is kept: a later subscriber replaces an earlier one, and unsubscribing
    // changes nothing.
    onChange(changed) {
      state.changed = changed;
      return () => {};
    },
  };
  // Speaks for the input that was opened last; before there is one, the message goes nowhere.
  const say = (message: AudioInputMessage) => open.at(-1)?.listener.hear(message);
  return { open, state, audioInputs, say };
}

/**
 * Cues at 0 and 10 seconds. The 11 seconds of `frame` lie past the second, so hearing it leads to
 * index 1.
 */
const steps = [0, 10].map((timecodeStart) => ({ timecodeStart, followMode: 'timecode' as const }));
const frame = { hours: 0, minutes: 0, seconds: 11, frames: 0, frameRate: 25, dropFrame: false } as const;

function createDesk(clocks: Show['timecodeClocks'], list: Partial<CueList>) {
  const inputs = createInputs();
  const app = createTestApp({ page: createTestPage({ audioInputs: inputs.audioInputs }) });
  // The clocks and the list are in the show before the watchers start.
  editShow(app, (show) => {
    show.timecodeClocks = clocks ?? [];
    show.cueLists = [makeList(steps, { id: 'list', mode: 'timecode', ...list })];
  });
  const stop = startWatchers(app);
  // Reads the store at each call, so an expectation sees the list as it is after the latest
  // change.
  const cueList = () => app.show.getState().show.cueLists[0] as CueList;
  const status = (id = 'clock') => audioState(app).getState().clocks[id]?.status;
  return { ...inputs, app, cueList, status, stop };
}

it('an input that is plugged in has the channels that the host knows of, though the page writes its name in another way', async () => {
  const clock = createTestClock();
  // This uid equals none of the ids that the page gives, so only the name can join the two.
  const devices = [{ uid: 'usb-1', name: 'Stage Box', inputChannels: 32 }];
  const bridge = createTestHost(clock).connect('window-1', {
    inspectAudioInputChannels: async () => ({ ok: true, devices }),
  });
  // `list` reads this array whenever it is called, so a name added later is an input that has been
  // plugged in.
  const plugged = ['Microphone'];
  const list = async () => plugged.map((name) => ({ id: name, name }));
  const { state, audioInputs } = createInputs();
  const app = createTestApp({ clock, bridge, page: createTestPage({ audioInputs: { ...audioInputs, list } }) });
  followAudioInputs(app);
  await settle();
  expect(audioState(app).getState().inputs).toMatchObject([{ channelCount: 0 }]);

  plugged.unshift('Stage  box (1235:8214)');
  state.changed();
  await settle();
  // Normalising makes both spellings of the stage box equal, which gives it the 32 channels. The
  // microphone, now second, is unknown to the host and stays at 0.
  expect(audioState(app).getState().inputs).toMatchObject([{ channelCount: 32 }, { channelCount: 0 }]);
});

const clock = { id: 'clock', name: 'Desk', source: 'ltc', inputChannel: 2 } as const;

it('an LTC clock hears its input, drives its lists, survives undo, and comes back after the cable was out', async () => {
  const { app, open, say, state, status, cueList } = createDesk([clock], {
    timecodeSource: 'ltc',
    timecodeClockId: 'clock',
  });
  app.clock.advance(1000);
  // Gives the undo further down a step to take back that has nothing to do with the clock.
  editShow(app, (show) => Object.assign(show, { name: 'Later' }));
  startTimecodeClock(app, 'clock');
  await settle();
  expect([open[0]?.channel, status()]).toEqual([2, 'Listening for LTC']);
  say({ level: 0.5, frames: [{ ...frame, endsAt: 0 }] });
  expect(cueList()).toMatchObject({ active: true, currentStepIndex: 1 });
  expect([readings(app).getState().clock, status()]).toEqual([
    { level: 0.5, text: '00:00:11:00' },
    'Receiving timecode',
  ]);

  // What the operator takes in hand stays there until the next cue.
  onBackCueList(app, 'list');
  // One frame at 25 frames per second lasts 40 ms, so the next frame runs on from the last and the
  // step taken by hand holds.
  app.clock.advance(40);
  say({ frames: [{ ...frame, frames: 1, endsAt: 0 }] });
  app.clock.advance(200);
  expect(cueList().currentStepIndex).toBe(0);

  undoShow(app);
  await settle();
  // Listening is set as a runtime change, so undo takes back the rename and leaves the input open,
  // without a second opening.
  expect([open.length, open[0]?.isClosed]).toEqual([1, false]);

  // Together with the 200 ms above, 1300 ms have gone by without a frame: the clock waits again
  // and its list no longer runs.
  app.clock.advance(1100);
  expect([status(), cueList().timecodeRunning]).toEqual(['Listening for LTC', false]);

  state.problem = 'Audio input not found';
  // The loss closes the input at once and plans a new try in 3000 ms. That one meets the problem
  // set just before, and its message replaces the status.
  open[0]?.listener.lost();
  expect([status(), open[0]?.isClosed]).toEqual(['Audio input disconnected', true]);
  app.clock.advance(3000);
  await settle();
  expect(status()).toBe('Audio input not found');
  state.problem = '';
  app.clock.advance(3000);
  await settle();
  // The failed try planned this one. It is the second entry, as the try between them threw before
  // it was noted.
  expect([open.length, status()]).toEqual([2, 'Listening for LTC']);

  changeTimecodeClock(app, 'clock', { source: 'mtc' });
  // Another source ends the listening, which closes the second input, and brings the channel from
  // 2 back to 1.
  expect([open[1]?.isClosed, app.show.getState().show.timecodeClocks]).toMatchObject([true, [{ inputChannel: 1 }]]);
  expect(app.show.getState().show.timecodeClocks?.[0]?.listening).toBeUndefined();
  deleteTimecodeClock(app, 'clock');
  expect(cueList()).toMatchObject({ timecodeSource: 'internal', timecodeRunning: false });
  expect(cueList().timecodeClockId).toBeUndefined();
});

it('timecode of another sender moves nothing, unless there is no clock that could tell', () => {
  const song = { id: 'song', name: 'Song', cueListId: 'list', masterStartTime: 0, enabled: true, notes: '' };
  const state = {
    playbackMode: 'timecode',
    timecodeSource: 'artnet',
    running: true,
    position: 0,
    frameRate: 25,
  } as const;
  const artnet = { id: 'clock', name: 'Desk', source: 'artnet', senderAddress: '10.0.0.7' } as const;
  const { app, cueList, status } = createDesk([artnet], {});
  // The list is a song of a running show cue that takes Art-Net timecode, and the song starts at
  // 0, so second 11 is second 11 of the list.
  editShow(app, (show) => {
    show.showCues = [{ id: 'tour', name: 'Tour', songs: [song], ...state }];
  });
  const hear = (senderAddress: string) => handleTimecodeFrame(app, { ...frame, source: 'artnet', senderAddress });
  hear('10.0.0.8');
  // The frame is dropped before it touches anything: the list stays dark and the clock has no
  // status yet.
  expect([cueList().active, status()]).toEqual([false, undefined]);
  hear('10.0.0.7');
  expect([cueList().currentStepIndex, status()]).toEqual([1, 'Receiving timecode']);
  editShow(app, (show) => {
    show.timecodeClocks = [];
    // Back at the first step, so that a move to index 1 can be seen again.
    Object.assign(show.cueLists[0] as CueList, { currentStepIndex: 0 });
  });
  // No clock is left to compare the sender with, so the one that was ignored above is now
  // followed.
  hear('10.0.0.8');
  expect(cueList().currentStepIndex).toBe(1);
});

it.each<[string, string | undefined, (app: TestApp) => void]>([
  ['its song', 'Song', (app) => seekCueListTimecode(app, 'list', 0, true)],
  ['Run TC', undefined, (app) => toggleCueListTimecode(app, 'list')],
])(
  'a list that %s has lit fades out with the first timecode of its new clock from before its first cue',
  (_, name, run) => {
    const { app, cueList, stop } = createDesk([{ id: 'clock', name: 'Desk', source: 'artnet' }], {
      audioTimeline: normaliseAudioTimeline({ asset: name && { name, duration: 60 } }),
      steps: [2, 4].map((timecodeStart, index) => makeStep(index + 1, { timecodeStart, followMode: 'timecode' })),
    });
    // The test clock counts milliseconds, the cue state is asked for in seconds.
    const isLit = () => activeCueListState(cueList(), app.clock.now() / 1000) !== undefined;
    run(app);
    app.clock.advance(5000);
    // Five seconds on, the list has passed its cues at 2 and 4 and stands on the second.
    expect([isLit(), cueList().currentStepIndex]).toEqual([true, 1]);
    chooseTimecodeClock(app, 'list', 'clock');
    // Choosing a clock puts out no light by itself; the first frame decides.
    expect(isLit()).toBe(true);
    const hear = (seconds: number) => handleTimecodeFrame(app, { ...frame, source: 'artnet', seconds });
    hear(0);
    // Second 0 lies before the first cue at 2, so the step with index 1 is released. The list
    // still runs with its timecode and can light again.
    expect(cueList()).toMatchObject({ active: false, releaseState: { stepIndex: 1 }, timecodeRunning: true });
    app.clock.advance(500);
    hear(2);
    expect([isLit(), cueList().currentStepIndex]).toEqual([true, 0]);
    stop();
  },
);

it('a song that is played by hand keeps its clock, and follows that when it starts again', () => {
  const byHand = 'It is played by hand until its timecode starts again';
  const { app, cueList, stop } = createDesk([{ id: 'clock', name: 'Desk', source: 'artnet' }], {
    audioTimeline: normaliseAudioTimeline({ asset: { name: 'Song', duration: 60 } }),
    steps: [0, 10, 20].map((timecodeStart, index) => makeStep(index + 1, { timecodeStart, followMode: 'timecode' })),
  });
  const said = () => app.status.store.getState().text;
  const hear = (seconds: number, frames = 0) =>
    handleTimecodeFrame(app, { ...frame, source: 'artnet', seconds, frames });
  // The step index and the position in seconds, compared as a pair.
  const stand = () => [cueList().currentStepIndex, cueListTimecodePosition(cueList(), app.clock.now())];
  chooseTimecodeClock(app, 'list', 'clock');
  seekCueListTimecode(app, 'list', 9, true);
  expect(said()).toBe(`Playing Cue List 1. ${byHand}`);
  app.clock.advance(2000);
  // From 9 seconds, 2 seconds of playing lead to 11, past the cue at 10.
  expect(stand()).toEqual([1, 11]);
  hear(1);
  // The first frame ends the playing by hand: the list jumps from 11 back to 1 and so to its first
  // cue, with its clock kept throughout.
  expect([stand(), cueList().timecodeClockId]).toEqual([[0, 1], 'clock']);

  // Timecode that runs on leaves it alone.
  for (const [press, text] of [
    [() => seekCueListTimecode(app, 'list', 1, false), `Paused Cue List 1. ${byHand}`],
    [() => pauseCueList(app, 'list'), `Cue list paused. ${byHand}`],
  ] as const) {
    press();
    expect(said()).toBe(text);
    const held = stand();
    app.clock.advance(40);
    // One frame past the held position and 40 ms after the last frame, so this is timecode that
    // runs on and the list stays held.
    hear(cueList().timecodePausedAt, 1);
    expect(stand()).toEqual(held);
    // After a second of silence the next frame counts as a new start and takes the list along.
    app.clock.advance(1000);
    hear(2);
    expect(stand()).toEqual([0, 2]);
  }

  // Whoever held it while the timecode ran on goes on with that.
  for (const goOn of [() => resumeCueList(app, 'list'), () => seekCueListTimecode(app, 'list', 1, true)]) {
    pauseCueList(app, 'list');
    app.clock.advance(40);
    // The timecode is heard while the list is held, so there is something running to go on with.
    hear(2, 1);
    goOn();
    expect(said()).toBe('Cue List 1 goes on with its timecode');
    hear(2, 2);
    // Two seconds and 2 of 25 frames make 2.08. The second way asks for position 1, yet the
    // running timecode decides where the list stands.
    expect([cueList().timecodePausedAt, cueList().paused]).toEqual([2.08, false]);
    // Back to second 2, so that the next round begins with the same numbers.
    hear(2);
  }

  onGoCueList(app, 'list');
  // Go has moved from index 0 to 1, which is Cue 2, and the message names the cue after it.
  expect([said(), cueList().currentStepIndex]).toEqual(['Cue list Go. Cue 3 comes at its time', 1]);
  app.clock.advance(1000);
  onGoCueList(app, 'list');
  expect(said()).toBe('Cue list Go. Cue 3 is on until timecode reaches a cue');

  chooseTimecodeClock(app, 'list', undefined);
  seekCueListTimecode(app, 'list', 1, false);
  hear(12);
  // Without a clock the list has its own time, so the frame at second 12 leaves it paused at 1.
  expect([stand(), cueList().timecodeSource]).toEqual([[0, 1], 'internal']);
  stop();
});

it('MIDI timecode is heard from each input by itself, and is no controller', () => {
  const { app, cueList } = createDesk([], { timecodeSource: 'mtc' });
  // The new clock is an LTC one and the list is not tied to it, so the list still hears MIDI
  // timecode.
  addTimecodeClock(app);
  const whole = [0xf0, 0x7f, 0x7f, 1, 1, 1 << 5, 0, 12, 0, 0xf7];
  expect([hearMidiTimecode(app, 'in-1', whole), hearMidiTimecode(app, 'in-1', [0x90, 60, 100])]).toEqual([true, false]);
  // Position 12 is past the cue at 10, hence index 1. The other message is answered with false and
  // moves nothing.
  expect(cueList()).toMatchObject({ currentStepIndex: 1, timecodePausedAt: 12 });
});

it('a detected tempo moves the effects that wait for one, without a jump and without an undo step', () => {
  const { app } = createDesk([], {});
  const fixtureIds = ['fixture-default-mac-viper'];
  const none = { groupIds: [], pixelLayerIds: [], excludedFixtureIds: [], excludedGroupIds: [] };
  editShow(app, (show) => {
    // The first effect keeps its own tempo, the other two take a detected one; the last also runs
    // for a set count.
    const modes = [
      { syncMode: 'bpm' },
      { syncMode: 'tapTempo' },
      { syncMode: 'tapTempo', runMode: 'count', runCount: 90 },
    ];
    show.effects = modes.map((mode, index) => {
      const run = { definitionId: 'pan-sweep', fixtureIds, startedAt: app.clock.now() / 1000, bpm: 120, ...mode };
      return normaliseEffectInstance({ id: `effect-${index}`, ...run }) as EffectInstance;
    });
    const speed = { id: 'speed', number: 1, name: 'Speed', type: 'speed' as const, level: 100, bpm: 120, updatedAt: 0 };
    show.masters = [{ ...speed, fixtureIds, ...none }];
  });
  const phases = () => {
    const { levels, effectPhaseOffsets } = app.playback.getState();
    const { show } = app.show.getState();
    return [...accumulateEffectPhases({ show, levels }, effectPhaseOffsets, app.clock.now() / 1000).values()];
  };
  app.clock.advance(7300);
  // The speed changes on the way, so the phases are made up of two stretches: 7.3 seconds at level
  // 100 and 1.7 at 40.
  setMasterLevel(app, 'speed', 1, 40);
  app.clock.advance(1700);
  const before = phases();
  const { undo } = app.history.getState();
  applyTapTempo(app, 300);
  const after = phases();
  // All three have had the same tempo so far, so rounding leaves one single value.
  expect([before.length, new Set(before.map((phase) => phase.toFixed(3))).size]).toEqual([3, 1]);
  // No time passes between the two readings, so a difference would be a jump caused by the new
  // tempo.
  for (const [index, phase] of after.entries()) expect(phase).toBeCloseTo(before[index] ?? 0, 3);
  // Called with 300, the tempo ends at 240 for the two that wait for one, and the first effect
  // stays at 120.
  expect(app.show.getState().show.effects.map(({ bpm }) => bpm)).toEqual([120, 240, 240]);
  // Compared with `toEqual` against the undo list from before, so an added step would show.
  expect([app.history.getState().undo, app.timing.getState().effectBpm]).toEqual([undo, 240]);
});
