/*
 * Checks that cues recorded by hand go into a song without disturbing its light. One part runs a
 * desk through the song frame by frame, with and without the added cues, and compares the lamps.
 * Another looks only at the order, numbers and times of the steps that addBuskCues leaves.
 */
import { expect, it } from 'vitest';
import { seekCueListToTime } from '../cues/seek';
import type { CueList, CueListStep } from '../records/cues';
import { Desk } from '../testing/desk';
import { cue, cueList, cueValues, fixture, playback, step } from '../testing/records';
import { types } from '../testing/rig';
import { addBuskCues } from './busk';

/** A song whose second cue comes at 4 s, and a fader for the third lamp, played along to it at these times. */
function createDesk(second: CueListStep, played: readonly number[]) {
  const first = cue(cueValues({ f1: { dimmer: 100, pan: 50 }, f2: { dimmer: 90 } }), { fadeOut: 2 });
  const desk = new Desk({
    personalities: types,
    fixtures: ['f1', 'f2', 'f3'].map((id, index) => fixture(id, 'spot', 1 + 10 * index)),
    cues: [cue(cueValues({ f3: { dimmer: 80 } }), { id: 'look' })],
    cueLists: [cueList('song', [step('first', first, { timecodeStart: 0 }), second], { mode: 'timecode' })],
    playbacks: [playback('pb', { assignedType: 'cue', assignedId: 'look' })],
  });
  // With the fader down, the third lamp gets light only through the playback references of the
  // added cues.
  desk.fader('pb', 0);
  // addBuskCues changes the show it gets, so it works on a copy that the desk then takes over.
  const show = structuredClone(desk.show);
  const state = (level: number) => ({ playbackReferences: [{ playbackId: 'pb', level }] });
  // The first event stands at 50 and the second at 100, which makes 40 and 80 of the look's dimmer
  // of 80.
  addBuskCues(
    show,
    'song',
    played.map((time, index) => ({ time, state: state(50 + 50 * index) })),
  );
  desk.change(show);
  return desk;
}

/** The light five times a second. */
function listen(desk: Desk, from: number, to: number) {
  const light: number[][] = [];
  // 40 frames a second, of which each eighth is kept. The list is set to its place on the timeline
  // before the desk moves on by one frame, so clock and fades advance together.
  for (let frame = 0; frame < (to - from) * 40; frame++) {
    const list = { ...structuredClone(desk.show.cueLists[0] as CueList), timecodeRunning: true };
    seekCueListToTime(list, from + frame / 40, desk.now);
    desk.change({ cueLists: [list] });
    const picture = desk.after(1 / 40);
    const values = [picture.value('f1', 'dimmer'), picture.value('f1', 'pan'), picture.value('f2', 'dimmer')];
    if (frame % 8 === 7) light.push([...values, picture.value('f3', 'dimmer')].map((value) => Math.round(value ?? 0)));
  }
  return light;
}

const values = cueValues({ f1: { dimmer: 40, pan: 100 } });
const slow = cue(values, { fadeIn: 2, fadeOut: 1.5, delayOut: 0.5, fixtureTimings: { f2: { fadeTime: 3 } } });

it.each<[string, CueListStep]>([
  ['comes in', step('second', slow, { timecodeStart: 4, fadeTime: 2 })],
  ['lets go of a lamp', step('second', slow, { timecodeStart: 4, fadeTime: 2, trackingMode: 'block' })],
  ['releases the list', step('second', cue({}), { timecodeStart: 4, release: true })],
])('a cue of the song that %s fades on under the faders that were played along, which move at once', (_, second) => {
  const alone = listen(createDesk(second, []), 3.6, 7.2);
  const along = listen(createDesk(second, [4, 4.5]), 3.6, 7.2);
  expect(along.map((lamps) => lamps.slice(0, 3))).toEqual(alone.map((lamps) => lamps.slice(0, 3)));
  // 3.6 s give 18 samples: two before the event at 4 s, two at half level, and 14 from 4.5 s on.
  // No value lies between, as the fader doesn't fade.
  expect(along.map((lamps) => lamps[3])).toEqual([0, 0, 40, 40, ...Array(14).fill(80)]);
});

// Cues as number@seconds. Those without a time are the list's own.
it.each([
  ['with cues of its own besides', '1 2@0 3 5@4 6@8 7', [1, 5, 6, 9], '1 2@0 2.1@1 3 5@4 5.1@5 5.2@6 6@8 6.1@9 7'],
  ['that begins later', '1 2@4 3', [0, 4], '1 1.1@0 2@4 2.1@4 3'],
  ['that has no cues yet', '2 1', [0, 3], '2 1 3@0 4@3'],
  ['with free numbers', '1@0 2@3 5@9', [4, 5, 10], '1@0 2@3 3@4 4@5 5@9 6@10'],
  ['with numbers out of order', '3@0 2@5', [1], '3@0 1@1 2@5'],
])('what is played along goes among the cues of a song %s', (_, before, played, after) => {
  const steps = before.split(' ').map((text) => {
    const [number, seconds] = text.split('@');
    // The text "0" is truthy, so a cue at 0 s keeps its time; only a cue without @ gets none.
    return step(text, cue({}, { number: Number(number) }), { timecodeStart: seconds ? Number(seconds) : undefined });
  });
  const show = structuredClone(new Desk({ cueLists: [cueList('song', steps)] }).show);
  const events = played.map((time) => ({ time, state: { playbackReferences: [] } }));
  addBuskCues(show, 'song', events);
  // A missing time becomes an empty list, which flat() drops, so such a cue reads as its number
  // alone.
  const found = show.cueLists[0]?.steps.map((each) => [each.cue.number, each.timecodeStart ?? []].flat().join('@'));
  expect(found?.join(' ')).toBe(after);
});

it('a jump to long after such a fade doesn’t wait for it', () => {
  const endless = step('second', cue(values, { fadeIn: 60, fadeOut: 60 }), { timecodeStart: 4, fadeTime: 60 });
  const desk = createDesk(endless, [5]);
  // Plays up to the cue, then jumps to 90 s, 86 s after its start and past its fade of 60 s. The
  // second lamp keeps 90 from the first cue.
  listen(desk, 3, 4);
  expect(listen(desk, 90, 91.2).at(-1)).toEqual([40, 100, 90, 40]);
});
