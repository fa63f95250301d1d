/*
 * Holds the engine to worked numbers, from stored record to rendered values. Effects are made by
 * the same normalising step that stored ones pass through, then rendered on simple targets at
 * chosen times, so many expectations also rest on the default parameters in the library. Around
 * this stand checks of run length, tempo, random choices, lookup by name and the mending of
 * damaged records.
 */
import { expect, test } from 'vitest';
import type { EffectInstance, EffectTarget } from '../records/effects';
import { normaliseEffectInstance } from './instance';
import { effectDefinitionById, effectDrivenAttributes, effectLibrary, findEffectDefinition } from './library';
import { renderEffectInstance } from './render';
import { effectCycleDuration, effectRunDuration, isEffectRunComplete } from './run';
import { hashUnit, pulseShape, rotatingAttributes } from './shaping';
import { effectBpm, effectCycles } from './tempo';

/**
 * Parameters are normalised, but the extra fields are laid over the finished effect and reach the
 * renderer as given. As the start is 0, a time in these tests is also the elapsed time, unless a
 * test sets another start.
 */
function makeEffect(definitionId: string, parameters: object = {}, fields: Partial<EffectInstance> = {}) {
  const effect = normaliseEffectInstance({ id: 'fx', definitionId, parameters, startedAt: 0 });
  if (!effect) throw new Error(`${definitionId} is missing`);
  return { ...effect, ...fields };
}

/**
 * The targets have no attributes of their own, so base values come from the effect. Each is a
 * fixture with a place of its own.
 */
function makeTargets(count: number): EffectTarget[] {
  return Array.from({ length: count }, (_, index) => ({
    id: `f${index}`,
    index,
    profile: 'spot',
    attributes: {},
    fixtureIndex: index,
    fixtureCount: count,
    emitterIndex: index,
    emitterCount: count,
  }));
}

/**
 * A target that the renderer leaves out shows as undefined, which is different from a level of 0.
 */
function valuesOf(effect: EffectInstance, key: string, count: number, time: number, phaseOffset = 0) {
  const output = renderEffectInstance(effect, makeTargets(count), time, { phaseOffset });
  return makeTargets(count).map(({ id }) => output.get(id)?.[key]);
}

test('the random choices are the same everywhere', () => {
  // Pinned to one exact number, because page and worker must draw the same choices. Another hash
  // would change the look of every effect that draws from it.
  expect(hashUnit('abc')).toBe(33957123 / 4294967295);
});

// With a duty cycle of 0.5 and a fade of 0.15 the ramps take 0.5 * 0.15 / 2 = 0.0375 at either end
// of the lit half. The last row shows that a negative position wraps: -0.75 counts as 0.25.
test.each([
  [0, 0],
  [0.0375, 1],
  [0.25, 1],
  [0.4625, 1],
  [0.5, 0],
  [-0.75, 1],
])('a soft pulse at %d of its cycle', (x, value) => {
  expect(pulseShape(x, 0.5, 0.15)).toBeCloseTo(value, 10);
});

// The first entry, the custom effect, is left out, as its attributes come from its tracks. The
// offset of 0.3 pushes values towards the end of their range, where they must still stop, and the
// keys must come in the order of the definition.
test('every definition drives its own attributes within their range, at any time', () => {
  expect(effectLibrary).toHaveLength(32);
  for (const { id, attributes } of effectLibrary.slice(1)) {
    for (const time of [0, 0.37, 1.9, 12345.678]) {
      const output = renderEffectInstance(makeEffect(id, { offset: 0.3 }), makeTargets(5), time);
      expect([...output.keys()].sort(), id).toEqual(['f0', 'f1', 'f2', 'f3', 'f4']);
      for (const values of output.values()) {
        expect(Object.keys(values), id).toEqual(attributes);
        for (const [key, value] of Object.entries(values)) {
          expect(value, `${id} ${key}`).toBeGreaterThanOrEqual(rotatingAttributes.has(key) ? -1 : 0);
          expect(value, `${id} ${key}`).toBeLessThanOrEqual(1);
        }
      }
    }
  }
});

/**
 * An eighth of a turn: the sine of 45 degrees times a size of 0.1, added to the base tilt of 0.5
 * below.
 */
const sine45 = Math.SQRT1_2 * 0.1;

// Each target of the chase lags a quarter cycle behind the one before. At 0 s the four stand at 0,
// 0.75, 0.5 and 0.25, and those below 0.5 are lit, which gives 1, 0, 0, 1. In reverse the order is
// mirrored, and with speed -1 the prism stands at 0.75 where it would otherwise be at 0.25.
test.each([
  ['dimmer-chase', {}, 'dimmer', 0, [1, 0, 0, 1]],
  ['dimmer-chase', { direction: 'reverse' }, 'dimmer', 0.25, [0, 0, 1, 1]],
  ['dimmer-chase', {}, 'dimmer', 0.25, [1, 1, 0, 0]],
  ['fan', {}, 'pan', 99, [-0.1, -0.1 / 3, 0.1 / 3, 0.1]],
  ['pixel-chase', { groupSize: 2 }, 'dimmer', 3, [1, 0, 0, 1]],
  ['bounce', { fade: 0.25 }, 'dimmer', 1, [0, 0, 0, 1]],
  ['knight-rider', {}, 'dimmer', 0, [1, 0.5, 0, 0]],
  ['pan-tilt-circle', { spread: 0, baseValues: { tilt: 0.5 } }, 'tilt', 1.25, Array(4).fill(0.5 + sine45)],
  ['figure-eight', { spread: 0 }, 'pan', 1.25, Array(4).fill(0.1)],
  ['spiral', { spread: 0 }, 'pan', 2.5, [0.025, 0.05, 0.075, 0.1]],
  ['waterfall', { spread: 0, size: 1 }, 'tilt', 5, Array(4).fill(1)],
  ['two-colour-chase', { fade: 0 }, 'red', 0, [1, 0, 0, 1]],
  ['rainbow-colour-scroll', {}, 'green', 0, [0, 0, 1, 1]],
  ['strobe', {}, 'strobe', 0.125, Array(4).fill(1)],
  ['strobe', {}, 'dimmer', 0.19, Array(4).fill(0)],
  ['gobo-rotate', { direction: 'reverse' }, 'goboRotate', 0.25, Array(4).fill(0.5)],
  ['prism-rotate-snap', { speed: -1 }, 'prismRotate', 0.25, Array(4).fill(0.75)],
  ['zoom-pulse', { spread: 0 }, 'zoom', 0.25, Array(4).fill(1)],
])('%s with %o gives %s at %d s', (definitionId, parameters, key, time, expected) => {
  const values = valuesOf(makeEffect(definitionId, parameters), key, 4, time);
  for (const [index, value] of expected.entries()) expect(values[index]).toBeCloseTo(value, 9);
});

test('the look under an effect goes before its own base', () => {
  // Size 0 takes the movement away, so the result is the base alone. An override on the target
  // wins, then the effect's own base of 0, and only without that the target's attribute of 0.4.
  const effect = makeEffect('pan-sweep', { size: 0 });
  const [target] = makeTargets(1) as [EffectTarget];
  const panOver = (fields: Partial<EffectTarget>, parameters = effect.parameters) =>
    renderEffectInstance({ ...effect, parameters }, [{ ...target, ...fields }], 0).get('f0')?.pan;
  const attributes = { pan: 0.4 };
  expect(panOver({ attributes, baseOverrides: { pan: 0.7 } })).toBe(0.7);
  expect(panOver({ attributes })).toBe(0);
  expect(panOver({ attributes }, { ...effect.parameters, baseValues: {} })).toBe(0.4);
});

test('random effects change with whole cycles only, and slots share their choice', () => {
  const effect = makeEffect('random-colour', { blocks: 2 });
  const at = (time: number) => valuesOf(effect, 'red', 40, time);
  expect(at(3.01)).toEqual(at(3.99));
  expect(at(3)).not.toEqual(at(4));
  // Blocks of 2 join targets 0 and 1, 2 and 3 and so on, so the even places must equal the odd
  // ones.
  expect(at(3).filter((_, index) => index % 2 === 0)).toEqual(at(3).filter((_, index) => index % 2 === 1));
  const lit = valuesOf(makeEffect('sparkle-twinkle', { speed: 1 }), 'dimmer', 400, 7.5).filter(Boolean);
  // One digit allows a difference of less than 0.05: between 100 and 140 of the 400 targets may be
  // lit.
  expect(lit.length / 400).toBeCloseTo(0.3, 1);
});

// One cycle lasts 1 s and the last of four targets starts 0.75 s late, hence 1.75 s. At 0.6 s the
// first is in its dark half, the next two are lit and the last hasn't begun. A target gives no
// value before its start or after its end, so the look beneath can show.
test('a single run starts each target later and then ends', () => {
  const effect = makeEffect('dimmer-chase', {}, { runMode: 'single' });
  expect(effectRunDuration(effect, 4)).toBe(1.75);
  expect(valuesOf(effect, 'dimmer', 4, 0.1)).toEqual([1, undefined, undefined, undefined]);
  expect(valuesOf(effect, 'dimmer', 4, 0.6)).toEqual([0, 1, 1, undefined]);
  expect(valuesOf(effect, 'dimmer', 4, 1.7)).toEqual([undefined, undefined, undefined, 0]);
  expect(valuesOf(effect, 'dimmer', 4, 1.75)).toEqual([undefined, undefined, undefined, undefined]);
  expect(isEffectRunComplete(effect, 1.74, 4)).toBe(false);
  // The pause holds the elapsed time at 1 s, short of 1.75, however late it is asked.
  expect(isEffectRunComplete({ ...effect, pausedAt: 1 }, 9, 4)).toBe(false);
  expect(isEffectRunComplete({ ...effect, runMode: 'infinite' }, 1e9, 4)).toBe(false);
});

// The direction of the speed doesn't count, so -2 gives half a second. At speed 0 a pulse still
// reports 1 s, but a custom effect never ends, so callers must cope with infinity. Custom beats
// follow the bpm even when the effect isn't synced to it.
test.each([
  ['pulse', { speed: -2 }, {}, 0.5],
  ['pulse', { speed: 0 }, {}, 1],
  ['bounce', {}, {}, 2],
  ['pixel-chase', { speed: 2 }, { syncMode: 'bpm', bpm: 60 }, 4],
  ['custom', { speed: 0 }, {}, Number.POSITIVE_INFINITY],
  ['custom', { speed: 2, customEffect: { duration: 4, durationUnit: 'beats' } }, { bpm: 60 }, 2],
] as const)('one pass of %s with %o %o lasts %d s', (definitionId, parameters, fields, seconds) => {
  expect(effectCycleDuration(makeEffect(definitionId, parameters, fields), 8)).toBe(seconds);
});

test('tap tempo counts the division', () => {
  const cyclesPerSecond = (tapDivision: EffectInstance['tapDivision']) =>
    effectCycles(1, 1, effectBpm({ bpm: 120, syncMode: 'tapTempo', tapDivision }), 'tapTempo');
  // 120 bpm are 2 beats a second: one cycle for every two beats gives 1, one for each half beat
  // gives 4.
  expect([cyclesPerSecond('2beats'), cyclesPerSecond('halfBeat')]).toEqual([1, 4]);
});

test('a random order stays while the effect stands still or its start follows timecode', () => {
  const orderAt = (effect: EffectInstance, time: number, phaseOffset = 0) =>
    valuesOf(effect, 'dimmer', 12, time, phaseOffset).join();
  // At speed 0 no cycle is ever completed, so no new order is drawn.
  const still = makeEffect('dimmer-chase', { direction: 'random', speed: 0 });
  expect(orderAt(still, 1)).toBe(orderAt(still, 500));
  const running = makeEffect('dimmer-chase', { direction: 'random' });
  expect(orderAt(running, 1)).not.toBe(orderAt(running, 2));
  // The clock gives the start anew for each frame, a hair apart.
  const follow = (startedAt: number) => ({ ...running, startedAt, timecodeStart: 12 });
  expect(orderAt(follow(100), 100.5)).toBe(orderAt(follow(100.0000001), 100.5000001));
  // Without a timecode start the order hangs on the exact start time, and even a tiny shift draws
  // another one.
  expect(orderAt({ ...running, startedAt: 100 }, 100.5)).not.toBe(
    orderAt({ ...running, startedAt: 100.0000001 }, 100.5000001),
  );
});

// Case doesn't matter and a part of the name can be enough, but a text may also find nothing, so
// the result has to be checked.
test.each([
  ['Pan/Tilt Circle', 'pan-tilt-circle'],
  ['sparkle twinkle', 'sparkle-twinkle'],
  ['fast strobe', undefined],
  ['slow knight', 'knight-rider'],
  ['rainbow', 'rainbow-colour-scroll'],
  ['effect', undefined],
])('"%s" finds %s', (text, id) => {
  expect(findEffectDefinition(text)?.id).toBe(id);
});

// Two tracks on the same attribute count once. Colour stays a single key here; the preview splits
// it into red, green and blue.
test('a custom effect drives the attributes of its tracks', () => {
  const { parameters } = makeEffect('custom', {
    customEffect: { attributes: [{ attribute: 'colour' }, { attribute: 'dimmer' }, { attribute: 'dimmer' }] },
  });
  const [custom] = effectLibrary;
  expect(custom && effectDrivenAttributes(custom, parameters)).toEqual(['colour', 'dimmer']);
});

// Without an id or a known definition nothing can be saved. Otherwise each bad field is mended by
// itself: the fixture id 7 is dropped, the speed falls back to its default, 1000 bpm is cut to
// 400, and the run mode and count are taken from the custom effect.
test('stored effects are mended or dropped', () => {
  expect(normaliseEffectInstance({ id: 'a', definitionId: 'gone' })).toBeUndefined();
  expect(normaliseEffectInstance({ definitionId: 'pulse' })).toBeUndefined();
  expect(
    normaliseEffectInstance({
      id: 'a',
      definitionId: 'pulse',
      fixtureIds: ['f1.2', 7],
      parameters: { speed: 'x', direction: -1, baseValues: { pan: 1 }, customEffect: { runMode: 'once', runCount: 3 } },
      bpm: 1000,
      syncMode: 'x',
      releaseOnComplete: 1,
      pausedAt: 5,
      fadeOutFromLevel: 3,
      startedAt: 4,
    }),
  ).toMatchObject({
    name: 'Pulse',
    fixtureIds: ['f1.2'],
    parameters: { speed: 1, size: 1, spread: 0, direction: 'reverse', baseValues: { pan: 1 } },
    bpm: 400,
    syncMode: 'free',
    tapDivision: 'beat',
    runMode: 'single',
    runCount: 3,
    distributionScope: 'emitter',
    enabled: true,
    startedAt: 4,
    pausedAt: 5,
    fadeOutFromLevel: 1,
  });
  // The definition is shared by its effects, so the pan given above must not have found its way
  // into the defaults.
  expect(effectDefinitionById('pulse')?.defaultParameters.baseValues).toEqual({ dimmer: 0.5 });
});
