/*
 * Checks how stored masters are cleaned up, how playbacks and masters exchange levels, how control
 * targets and tempo taps are read, and how handles trade places. The tests build plain records,
 * most of them with `handle`, and pass them straight in. Some of the functions change those
 * records in place, so the later expectations look at the same objects again and the order of
 * calls within a test matters.
 */
import { expect, test } from 'vitest';
import type { Master, Playback } from '../records/playback';
import { createPlaybackHandle } from '../show-file/defaults';
import { isPlaybackAssigned, swapPlaybackHandles } from './handles';
import {
  masterControlLevel,
  masterLevelToFader,
  parseMasterLevelTarget,
  readLevel,
  setOwnMasterLevel,
  tappedTempo,
} from './master-levels';
import { normaliseMaster } from './masters';

/**
 * `fields` is spread last, so a test can override the defaults, and even the id.
 */
function handle(id: string, fields: Partial<Playback> = {}): Playback {
  return { ...createPlaybackHandle('page', 1), id, ...fields };
}

test('a stored master keeps only what exists, within its range', () => {
  const references = {
    fixtureIds: new Set(['f']),
    groupIds: new Set(['g']),
    pixelLayerIds: new Set<string>(),
    paletteIds: new Set(['p']),
  };
  const colourTransition = { fromPaletteId: 'gone', toPaletteId: 'p', startedAt: 1, duration: 2 };
  // Number 0 is raised to 1, which the default name then shows. 250 comes down to 200, the top of
  // a speed master, and 900 bpm to 300. Fixture `x` is in no reference set, and 3 is no list of
  // groups.
  const stored = {
    type: 'speed',
    number: 0,
    level: 250,
    bpm: 900,
    fixtureIds: ['f', 'x'],
    groupIds: 3,
    colourTransition,
  };
  expect(normaliseMaster(stored, 4, references)).toMatchObject({
    ...{ name: 'Speed Master 1', level: 200, bpm: 300, fixtureIds: ['f'], groupIds: [] },
    colourTransition: { toPaletteId: 'p', startedAt: 1, duration: 2 },
  });
  // Index 4 stands in for the missing number as 5, and the missing type is read as intensity, so
  // 150 stops at 100.
  expect(normaliseMaster({ level: 150 }, 4, references)).toMatchObject({ name: 'Intensity Master 5', level: 100 });
});

test('a playback reads what it gives to its master', () => {
  const masters = [{ id: 'fast', type: 'speed' }] as Master[];
  const read = (fields: Partial<Playback>) => readLevel({ masters }, handle('a', { level: 50, ...fields }), {});
  const held = { assignedType: 'master', assignedId: 'fast' } as const;
  // Half a fader gives 100 on the speed scale up to 200; between 20 and 80 it gives 20 + 0.5 × 60
  // = 50.
  expect([read(held), read({ ...held, masterMin: 20, masterMax: 80 })]).toEqual([100, 50]);
  // With no master to be found the fader level passes through unscaled.
  expect([read({ assignedType: 'cue' }), read({ ...held, assignedId: 'gone' })]).toEqual([50, 50]);
});

test('a controller shows the master as it was touched last', () => {
  const masters: Master[] = [];
  const playbacks = [
    handle('a', { assignedType: 'master', level: 50, masterMin: 50, masterMax: 150, activatedAt: 10 }),
    handle('b', { assignedType: 'master', level: 20, activatedAt: 5 }),
  ];
  const target = { type: 'speed', number: 2 } as const;
  const shown = (levels = {}) => masterControlLevel({ masters, playbacks }, 'master:speed:2:level', levels);
  expect(shown()).toBeUndefined();
  // Time 7 lies before the 10 at which `a` was touched, so `a` still decides: 50 + 0.5 × 100 =
  // 100, and not the level set here.
  const master = setOwnMasterLevel(masters, target, 999, 7);
  for (const playback of playbacks) playback.assignedId = master.id;
  expect(shown()).toBe(100);
  // A running level takes the place of the stored one: a full fader gives 150, the top of the
  // range of `a`.
  expect(shown({ a: { fader: 100, flash: 0 } })).toBe(150);
  // Time 11 is later than both playbacks, so now the master's own level shows. The second call
  // finds the first master again instead of adding another.
  expect(setOwnMasterLevel(masters, target, 75, 11)).toBe(master);
  expect(shown()).toBe(75);
  // The way back from level to fader: (75 − 50) / 100 is 25 percent for `a`, and 75 / 200 is 37.5
  // for `b`.
  expect(playbacks.map((playback) => masterLevelToFader(playback, 'speed', 75))).toEqual([25, 37.5]);
});

test.each([
  ['master:size:2.4:level', { type: 'size', number: 2 }],
  ['master:size:-1:level', { type: 'size', number: 1 }],
  ['master:other:1:level', undefined],
  ['master:size:x:level', undefined],
])('the target %s', (target, found) => {
  expect(parseMasterLevelTarget(target)).toEqual(found);
});

test('two taps make a tempo when they are close enough', () => {
  // The gaps are in milliseconds: 60000 / 500 makes 120 bpm. 150 is too short and 4000 too long to
  // count as a tempo.
  expect([undefined, 150, 500, 210, 4000].map(tappedTempo)).toEqual([
    undefined,
    undefined,
    120,
    285.7142857142857,
    undefined,
  ]);
});

// In both modes the target ends up with the source's old number, 1. Swapping lets it keep its
// content, replacing clears it.
test.each([
  ['swap', { id: 'b', handleNumber: 1, label: 'Blue', assignedType: 'cue' }],
  ['replace', { id: 'b', handleNumber: 1, label: 'Handle 1', assignedType: 'empty', level: 0, active: false }],
] as const)('moving a handle onto another by %s', (mode, expected) => {
  const source = handle('a', { assignedType: 'cue', assignedId: 'c' });
  const target = handle('b', { handleNumber: 5, label: 'Blue', assignedType: 'cue', level: 50, active: true });
  const empty = handle('e');
  const handles = [source, target, empty];
  // Refused moves come first, as the third call needs the handles as they were built.
  expect(swapPlaybackHandles(handles, 'e', 'a', mode)).toBe(false);
  expect(swapPlaybackHandles(handles, 'a', 'a', mode)).toBe(false);
  expect(swapPlaybackHandles(handles, 'a', 'b', mode)).toBe(true);
  expect(source.handleNumber).toBe(5);
  expect(target).toMatchObject(expected);
  expect(isPlaybackAssigned({ ...empty, pixelMapperPaletteId: 'p' })).toBe(true);
});
