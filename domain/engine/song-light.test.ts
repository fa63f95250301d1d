/*
 * Plays songs, which are cue lists in timecode mode, on a simulated desk and compares the light
 * with numbers worked out from the fade times. The ways to move a song share one signature, so
 * that the same expectations hold for each of them. They change a copy of the show, which the desk
 * then gets back, and only running the desk afterwards yields light. The first two tests are about
 * jumps, the last about starting a song while its release still fades.
 */
import { expect, it } from 'vitest';
import { driveCueListsFromTimecode } from '../cues/external-timecode';
import { runCueListOnTimecode, seekCueListToTime } from '../cues/seek';
import { normaliseShowCue } from '../cues/show-cue-timeline';
import { applyShowCuePosition } from '../cues/show-cues';
import { goCueList, releaseCueListRuntime } from '../cues/transport';
import { createDefaultPixelLayers } from '../pixel-mapper/layers';
import type { Cue, CueList } from '../records/cues';
import type { EngineResult } from '../records/light';
import type { Show } from '../records/show';
import { bytes, Desk } from '../testing/desk';
import { cue, cueList, cueValues, effect, fixture, playback, step } from '../testing/records';
import { types } from '../testing/rig';

/**
 * Changes the show that it is given, so callers pass a copy. The time is the song's position in
 * seconds, and now is the moment on the desk's clock.
 */
type Play = (show: Show, time: number, now: number) => void;

const seek: Play = ({ cueLists: [list] }, time, now) => {
  Object.assign(list as CueList, { timecodeRunning: true });
  seekCueListToTime(list as CueList, time, now);
};

/** After a GO by hand somebody has set the clock to this time. */
const run: Play = ({ cueLists: [list] }, time, now) => {
  Object.assign(list as CueList, { manualTimecodeStep: true, timecodeRunning: false, timecodePausedAt: time });
  runCueListOnTimecode(list as CueList, now);
};

/**
 * All calls get the same map, so what is noted in it about one frame is still there for the next.
 */
const jumps = new Map();
const hear: Play = (show, totalSeconds, now) =>
  driveCueListsFromTimecode(show, { source: 'ltc', totalSeconds, frameRate: 25 }, [], jumps, now);

/**
 * The show cue itself must carry the new position and start before it is applied. Without a show
 * cue nothing happens.
 */
const place: Play = (show, time, now) => {
  const [tour] = show.showCues;
  if (tour) applyShowCuePosition(show, Object.assign(tour, { startedAt: now, position: time }), time, now);
};

const song = { id: 'song', cueListId: 'list' };

it.each<[string, Play, Partial<Show>, Partial<CueList>]>([
  ['a jump', seek, {}, {}],
  ['a clock that has been set', run, {}, {}],
  ['timecode from outside', hear, {}, { timecodeSource: 'ltc' }],
  ['a show cue', place, { showCues: [normaliseShowCue({ songs: [song], running: true }, 0)] }, {}],
])('%s to before the first cue of a song takes its light out like a release', (_, play, fields, clock) => {
  // The fade in of 0 shows a cue in full at once, so any gradual change below is the fade out of 2
  // seconds.
  const look = (dimmer: number) => cue(cueValues({ f1: { dimmer } }), { fadeIn: 0, fadeOut: 2 });
  // The song begins in the dark.
  const steps = [
    step('dark', look(0), { timecodeStart: 3, release: true }),
    step('lit', look(100), { timecodeStart: 5 }),
  ];
  const desk = new Desk({
    personalities: types,
    fixtures: [fixture('f1', 'spot', 1)],
    cueLists: [cueList('list', steps, { mode: 'timecode', ...clock })],
    playbacks: [playback('pb', { assignedType: 'cue-list', assignedId: 'list' })],
    ...fields,
  });
  /** Timecode says where it is 25 times a second. */
  const listen = (from: number, seconds: number) => {
    // Holds one level for each frame, of which the last of each full second is returned. A rest
    // shorter than a second is played but gives no number.
    const light: number[] = [];
    for (let frame = 0; frame < seconds * 25; frame++) {
      const show = structuredClone(desk.show);
      // A list that was sought or started runs on by its own clock, so once is enough. Outside
      // timecode and the show cue have to give the position again for each frame.
      if (frame === 0 || play === hear || play === place) play(show, from + frame / 25, desk.now);
      desk.change({ cueLists: show.cueLists });
      light.push(Math.round(desk.after(1 / 25).value('f1', 'dimmer') ?? 0));
    }
    return light.filter((_, frame) => frame % 25 === 24);
  };
  listen(3, 1);
  expect(listen(10, 2)).toEqual([100, 100]);
  // Position 0.3 lies before the first cue at 3, so the light goes out over 2 seconds: 50 after
  // one, 0 after two. The remaining 0.6 seconds bring the song to 2.9, where the next call goes
  // on.
  expect(listen(0.3, 2.6)).toEqual([50, 0]);
  // From 2.9 to 4.9 the song passes the dark cue at 3 but not the lit one at 5, so nothing may
  // flash up.
  expect(listen(2.9, 2)).toEqual([0, 0]);
  expect(listen(6, 1)).toEqual([100]);
});

it.each<[string, Play, Partial<Show>]>([
  ['a cue list', seek, {}],
  ['a show cue', place, { showCues: [normaliseShowCue({ songs: [song], running: true }, 0)] }],
])(
  'a jump in the song of %s takes the light along from where it stands, to arrive with the music',
  (_, play, fields) => {
    const timing = { fadeIn: 4, fadeOut: 4 };
    const steps = [
      step('lit', cue(cueValues({ f1: { dimmer: 100 } }), timing), { timecodeStart: 0 }),
      step('low', cue(cueValues({ f1: { dimmer: 20 } }), { ...timing, effects: [effect('fan', ['f1', 'f2'])] }), {
        timecodeStart: 10,
      }),
    ];
    const desk = new Desk({
      personalities: types,
      fixtures: [fixture('f1', 'spot', 1), fixture('f2', 'spot', 11)],
      cueLists: [cueList('list', steps, { mode: 'timecode' })],
      playbacks: [playback('pb', { assignedType: 'cue-list', assignedId: 'list' })],
      ...fields,
    });
    /** The light after each half of a second. */
    const jump = (to: number, seconds: number, key = 'dimmer') => {
      // The whole show goes back to the desk, so the position written into a show cue is kept as
      // well.
      const show = structuredClone(desk.show);
      play(show, to, desk.now);
      desk.change(show);
      return Array.from({ length: seconds * 2 }, () => Math.round(desk.run(0.5).value('f1', key) ?? 0));
    };
    desk.after(0);
    expect(jump(0, 5).at(-1)).toBe(100);
    // The song has 2 of 4 seconds left for the fade.
    expect(jump(12, 2)).toEqual([80, 60, 40, 20]);
    // It has none left.
    expect(jump(6, 1)).toEqual([60, 100]);
    // The cue at 10 has 3 of its 4 seconds left. From 100 to 20 that is 80 / 3 a second: 86.7
    // after half a second and 73.3 after one.
    expect(jump(11, 1)).toEqual([87, 73]);
    // Within the fade, on and back.
    expect(jump(13, 1)).toEqual([47, 20]);
    // The light has already arrived at 20, so going back into the fade must not raise it again.
    expect(jump(10.5, 1)).toEqual([20, 20]);
    // What the cue brought stays.
    const pan = jump(20, 1, 'pan');
    // Both 20 and 16 lie behind the end of the fade at 14, so the pan from the effect has to be
    // the same after either jump.
    expect(pan).toEqual([45, 45]);
    desk.after(3);
    expect(jump(16, 1, 'pan')).toEqual(pan);
    // Nobody has looked at the still stage for a while.
    desk.time += 5;
    // The fade starts from the 20 that was last shown, and the 5 seconds without a calculation do
    // not count towards it.
    expect(jump(6, 1)).toEqual([60, 100]);
  },
);

it.each<[string, typeof goCueList, Partial<CueList>]>([
  ['a GO', goCueList, {}],
  ['a GO on a list that keeps its look', goCueList, { releaseBehaviour: 'preserve' }],
  ['a clock that starts', runCueListOnTimecode, {}],
])('%s leaves a release as it is until the song has reached its first cue', (_, start, fields) => {
  const [layer, ...layers] = createDefaultPixelLayers();
  const painted = { ...layer, generator: 'solid', colourA: '#ff0000', width: 1, enabled: true };
  const pixelMapper = { layoutId: 'layout', bpm: 120, layers: [painted, ...layers] } as Cue['pixelMapper'];
  const cells = [{ id: 'cell', fixtureId: 'f5', segment: 0, x: 1, y: 1 }];
  // Each fixture tries another source of light: f1 a dimmer with colour, f2 a dimmer with its own
  // 3 seconds and an effect, f3 colour alone, f4 an effect alone, and f5 only the pixel mapper's
  // cell.
  const values = cueValues({ f1: { dimmer: 80, red: 100 }, f2: { dimmer: 100 }, f3: { blue: 60 } });
  const timing = { fixtureTimings: { f2: { fadeOutTime: 3 } }, fadeIn: 1, fadeOut: 2 };
  const effects = [effect('fan', ['f2']), effect('pulse', ['f4'])];
  const steps = [
    step('first', cue(cueValues({ f1: { dimmer: 50 } }), timing), { timecodeStart: 1 }),
    step('lit', cue(values, { ...timing, effects, pixelMapper }), { timecodeStart: 9 }),
  ];
  /** The light of each frame after a release, within which somebody starts the song or not. */
  const play = (isStarted: boolean) => {
    // Both runs get the same fader move and reload at the same moments, so the start of the song
    // is their only difference.
    const desk = new Desk({
      personalities: types,
      fixtures: ['rgb-spot', 'spot', 'rgb', 'spot', 'rgb'].map((type, place) =>
        fixture(`f${place + 1}`, type, 1 + 10 * place),
      ),
      pixelMapperLayouts: [{ id: 'layout', name: 'Layout', width: 3, height: 3, cells }],
      cueLists: [cueList('list', steps, { mode: 'timecode', ...fields })],
      playbacks: [playback('pb', { assignedType: 'cue-list', assignedId: 'list', level: 60 })],
    });
    const move = (change: (list: CueList, now: number) => void) => {
      const { cueLists } = structuredClone(desk.show);
      change(cueLists[0] as CueList, desk.now);
      desk.change({ cueLists });
    };
    const frames: number[][] = [];
    // Five fixtures at 10 channels each are covered by 50 bytes.
    const watch = (result: EngineResult) => frames.push(bytes(result, 50));
    move((list, now) => seekCueListToTime(list, 9, now));
    desk.run(2);
    move(releaseCueListRuntime);
    desk.run(0.5, watch);
    // The frames watched from here on last 0.4 + 0.5 = 0.9 seconds, which ends just before the
    // first cue at 1.
    if (isStarted) move(start);
    desk.fader('pb', 100);
    desk.run(0.4, watch);
    desk.reload();
    desk.run(0.5, watch);
    return { desk, frames };
  };
  const { desk, frames } = play(true);
  expect(frames).toEqual(play(false).frames);
  // The cue takes over what is left.
  desk.run(0.125);
  const [left = 0] = frames.at(-1) ?? [];
  // The song is now 1.025 seconds in, so the cue has barely begun its fade of 1 second. A larger
  // step would mean that it started from dark or from full instead of from the rest of the
  // release.
  expect(Math.abs((bytes(desk.after(0), 1)[0] ?? 0) - left)).toBeLessThan(12);
  // The fade is over and the fader stands at 100: half of 255 is 127.5, which is sent as 128.
  expect(bytes(desk.run(1), 1)).toEqual([128]);
});
