import { afterEach, expect, it, vi } from 'vitest';
import { normaliseAudioTimeline } from '../../../domain/audio/timeline';
import { makeList } from '../../../domain/cues/test-lists';
import type { CueList, ShowCue } from '../../../domain/records/cues';
import { updateShowRuntime } from '../../app/show-changes';
import { createTestApp, editShow, fakeBridge, settle, type TestApp } from '../../app/testing';
import { releaseAudioElement } from '../../shared/page/audio-elements';
import { startLiveBuskRecording, stopLiveBuskRecording } from '../audio/busk';
import { handleTimecodeFrame } from '../audio/timecode';
import { seekCueListTimecode } from '../audio/timeline';
import { onGoCueList, pauseCueList, releaseCueList, resumeCueList, setCueListTimecode } from '../playback/cue-lists';
import { runShowCueCommand } from '../playback/show-cues';
import { handleMavrinCommand } from '../remote/commands';
import { startWatchers } from './watchers';

/** Plays by the clock of the test. */
class FakeAudio {
  static played: FakeAudio[] = [];
  static clock: TestApp['clock'];
  src = '';
  paused = true;
  ended = false;
  muted = false;
  private position = 0;
  private since = 0;
  constructor() {
    FakeAudio.played.push(this);
  }
  get currentTime() {
    return this.position + (this.paused ? 0 : (FakeAudio.clock.monotonic() - this.since) / 1000);
  }
  set currentTime(seconds) {
    this.position = seconds;
    this.since = FakeAudio.clock.monotonic();
  }
  async play() {
    this.since = FakeAudio.clock.monotonic();
    this.paused = false;
  }
  pause() {
    this.position = this.currentTime;
    this.paused = true;
  }
  load() {}
  removeAttribute() {
    this.src = '';
  }
}

afterEach(() => {
  releaseAudioElement('song');
  vi.unstubAllGlobals();
  FakeAudio.played = [];
});

/** The browser plays a copy, whose address begins like this. */
const COPY = expect.stringMatching(/^blob:/);

const steps = [0, 10, 20].map((timecodeStart) => ({ timecodeStart, followMode: 'timecode' as const }));

/** A cue list with a song that goes along with its clock. */
function createDesk(
  asset: object = { dataUrl: 'data:audio/wav;base64,AAAA' },
  offerAudioAsset = async () => ({ ok: false as const, error: '' }),
) {
  vi.stubGlobal('Audio', FakeAudio);
  const context = { windowId: 'window-1', isPrimary: true, displayId: 1, displays: [], windowCount: 1, windows: [] };
  const app = createTestApp({ bridge: fakeBridge({ offerAudioAsset }) });
  app.window.setState({ context });
  FakeAudio.clock = app.clock;
  editShow(app, (show) => {
    const audioTimeline = normaliseAudioTimeline({ asset, settings: { runWithTimecode: true } });
    show.cueLists = [makeList(steps, { id: 'song', mode: 'timecode', audioTimeline } as Partial<CueList>)];
  });
  startWatchers(app);
  const list = () => app.show.getState().show.cueLists[0] as CueList;
  const music = () =>
    FakeAudio.played.map(({ src, paused, currentTime }) => [src, paused, Number(currentTime.toFixed(2))]);
  const pass = async (milliseconds: number) => {
    await settle();
    app.clock.advance(milliseconds);
    await settle();
  };
  return { app, list, music, pass };
}

it('the music starts with the clock of its list, leads it, pauses with it, and is rewound by a release', async () => {
  const { app, list, music, pass } = createDesk();
  onGoCueList(app, 'song');
  await pass(9000);
  expect([music(), list().currentStepIndex]).toEqual([[[COPY, false, 9]], 0]);
  // The sound card is a little faster than the computer.
  if (FakeAudio.played[0]) FakeAudio.played[0].currentTime = 10.1;
  await pass(40);
  expect([list().currentStepIndex, list().timecodePausedAt]).toEqual([1, expect.closeTo(10.12, 1)]);
  pauseCueList(app, 'song');
  await pass(5000);
  expect(music()).toEqual([[COPY, true, expect.closeTo(10.14, 2)]]);
  resumeCueList(app, 'song');
  setCueListTimecode(app, 'song', 20);
  await pass(100);
  expect([music()[0]?.[1], list().currentStepIndex]).toEqual([false, 2]);
  releaseCueList(app, 'song');
  await pass(100);
  expect(music()).toEqual([[COPY, true, 0]]);
});

it('the music of a song goes where the show cue is, but a small difference is left alone', async () => {
  const { app, music, pass } = createDesk();
  const song = { id: 'first', name: 'First', cueListId: 'song', masterStartTime: 5, enabled: true, notes: '' };
  const state = {
    playbackMode: 'timecode',
    timecodeSource: 'internal',
    running: false,
    position: 12,
    frameRate: 25,
  } as const;
  updateShowRuntime(app, (show) => {
    show.showCues = [{ id: 'tour', name: 'Tour', songs: [song], ...state } as ShowCue];
  });
  runShowCueCommand(app, 'tour', 'run');
  await pass(1000);
  expect(music()).toEqual([[COPY, false, 8]]);
  const [audio] = FakeAudio.played;
  for (const [off, expected] of [
    [0.2, 8.2],
    [0.3, 8],
  ] as const) {
    if (audio) audio.currentTime = 8 + off;
    updateShowRuntime(app, ({ cueLists }) => Object.assign(cueLists[0] as CueList, { notes: `${off}` }));
    await settle();
    expect(audio?.currentTime).toBeCloseTo(expected, 2);
  }
  runShowCueCommand(app, 'tour', 'pause');
  await pass(1000);
  expect(music()).toEqual([[COPY, true, 8]]);
  // A list without timecode of its own plays its song too, until somebody presses its GO.
  updateShowRuntime(app, ({ cueLists }) => Object.assign(cueLists[0] as CueList, { mode: 'manual' }));
  runShowCueCommand(app, 'tour', 'run');
  await pass(1000);
  expect(music()).toEqual([[COPY, false, 9]]);
  onGoCueList(app, 'song');
  await pass(1000);
  expect(music()).toEqual([[COPY, true, 9]]);
});

it.each([
  ['plays on', undefined, [[COPY, false, 12]]],
  ['would play on if its file were there', { path: '/gone/Opening.wav', storageMode: 'referenced' }, []],
])('a release cue takes the light away until the next cue, and the song %s', async (_, asset, expected) => {
  const { app, list, music, pass } = createDesk(asset);
  editShow(app, ({ cueLists }) => Object.assign(cueLists[0]?.steps[1] ?? {}, { release: true }));
  onGoCueList(app, 'song');
  await pass(10_100);
  await pass(1900);
  expect([list().active, music()]).toEqual([false, expected]);
  await pass(8100);
  expect(list()).toMatchObject({ active: true, currentStepIndex: 2 });
});

it('a jump to before the first cue takes only the light away: the song is where it was put', async () => {
  const { app, list, music, pass } = createDesk();
  editShow(app, ({ cueLists }) => Object.assign(cueLists[0]?.steps[0] ?? {}, { timecodeStart: 5 }));
  seekCueListTimecode(app, 'song', 12, true);
  await pass(100);
  seekCueListTimecode(app, 'song', 2, true);
  await pass(1000);
  expect([list().active, list().releaseState?.stepIndex, music()]).toEqual([false, 1, [[COPY, false, 3]]]);
  seekCueListTimecode(app, 'song', 1, false);
  await pass(1000);
  expect(music()).toEqual([[COPY, true, 1]]);
});

it('only the primary window plays what goes along with its clock, whichever window starts it', async () => {
  const { app, list, music, pass } = createDesk();
  app.window.setState(({ context }) => ({ context: context && { ...context, isPrimary: false } }));
  seekCueListTimecode(app, 'song', 5, true);
  await pass(1000);
  expect([list().timecodeRunning, music()]).toEqual([true, [[COPY, true, 5]]]);
  // So it is for who plays along to it.
  startLiveBuskRecording(app, 'song', 6);
  await pass(1000);
  expect([list().timecodeRunning, music()]).toEqual([true, [[COPY, true, 5]]]);
  updateShowRuntime(app, ({ playbacks }) => Object.assign(playbacks[1] ?? {}, { assignedType: 'cue', level: 50 }));
  stopLiveBuskRecording(app);
  expect(list().steps.map(({ timecodeStart }) => timecodeStart)).toEqual([0, 6, 7, 10, 20]);
});

it('who plays along to a song that stood still sees its cues come, as they will again', async () => {
  const { app, list, music, pass } = createDesk();
  seekCueListTimecode(app, 'song', 8, false);
  await pass(1000);
  startLiveBuskRecording(app, 'song', 8);
  await pass(1900);
  expect([list().currentStepIndex, list().paused]).toEqual([0, false]);
  await pass(1100);
  expect([list().currentStepIndex, music()]).toEqual([1, [[COPY, false, 11]]]);
  stopLiveBuskRecording(app);
  await pass(1000);
  expect([list().timecodeRunning, music()]).toEqual([false, [[COPY, true, 11]]]);
});

it('music that somebody plays by hand ends when timecode takes its list over, if that brings its own', async () => {
  const { app, list, music, pass } = createDesk();
  editShow(app, ({ cueLists: [cueList] }) => {
    Object.assign(cueList ?? {}, { timecodeSource: 'ltc' });
    Object.assign(cueList?.audioTimeline?.settings ?? {}, { runWithTimecode: false });
  });
  seekCueListTimecode(app, 'song', 5, true);
  await pass(1000);
  expect(music()).toEqual([[COPY, false, 6]]);
  const frame = { hours: 0, minutes: 0, seconds: 12, frames: 0, frameRate: 25, dropFrame: false } as const;
  handleTimecodeFrame(app, { ...frame, source: 'ltc' });
  await pass(1000);
  expect([list().currentStepIndex, music()]).toEqual([1, [[COPY, true, 6]]]);
});

it('a list that is deleted takes its music along', async () => {
  const { app, music, pass } = createDesk();
  onGoCueList(app, 'song');
  await pass(1000);
  editShow(app, (show) => {
    show.cueLists = [];
  });
  expect(music()).toEqual([['', true, 1]]);
});

it('a phone plays and pauses the music, also of a list that runs without it', async () => {
  const { app, music, pass } = createDesk();
  const send = (type: string) => handleMavrinCommand(app, { type, cueListId: 'song' });
  send('cue.audio.timecode');
  send('cue.audio.play');
  await pass(2000);
  expect(music()).toEqual([[COPY, false, 2]]);
  send('cue.audio.pause');
  await pass(1000);
  expect(music()).toEqual([[COPY, true, 2]]);
});

it('a song whose file is missing is named, and the cues still run', async () => {
  const { app, list, pass } = createDesk({ name: 'Opening.wav', path: '/gone/Opening.wav', storageMode: 'referenced' });
  onGoCueList(app, 'song');
  await pass(0);
  expect(app.status.store.getState().text).toBe('Audio file is missing: Opening.wav');
  expect(list().audioTimeline?.asset?.missing).toBe(true);
  await pass(10_100);
  expect(list().currentStepIndex).toBe(1);
  // Also the first one, when the song begins without it.
  editShow(app, ({ cueLists }) => Object.assign(cueLists[0]?.steps[0] ?? {}, { timecodeStart: 5 }));
  seekCueListTimecode(app, 'song', 4, true);
  await pass(900);
  expect(list().active).toBe(false);
  await pass(200);
  expect(list()).toMatchObject({ active: true, currentStepIndex: 0 });
});
