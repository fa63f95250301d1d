/*
 * Follows a custom effect from raw input to output: damaged data is made whole, single tracks are
 * sampled and edited, and then a full effect is rendered on several cells. The later tests build
 * on the defaults that the first one fixes, such as a spread of 360 and a duration of 2 seconds.
 * Expected values are exact, so times and positions are mostly fractions that floating point holds
 * without error.
 */
import { expect, test } from 'vitest';
import type { EffectInstance, EffectKeyframe, EffectTarget, KeyframeCurve } from '../records/effects';
import { cachedCustomEffect, normaliseCustomEffect } from './custom-effect';
import { normaliseEffectInstance } from './instance';
import { clampKeyframePosition, sampleEffectTrack, simplifyKeyframes } from './keyframes';
import { renderEffectInstance } from './render';
import { effectRunDuration } from './run';

function keyframe(position: number, value: number | string, curve: KeyframeCurve = 'linear'): EffectKeyframe {
  // The id comes from the position, so a test can name a keyframe, as in "at-0.4". Two at one
  // position would share an id.
  return { id: `at-${position}`, position, value, curve };
}

test('a damaged timeline becomes a whole one', () => {
  expect(normaliseCustomEffect('x')).toEqual({
    duration: 2,
    durationUnit: 'seconds',
    attributes: [
      {
        id: 'custom-track-1',
        attribute: 'dimmer',
        keyframes: [0, 1, 0].map((value, index) => ({
          id: `keyframe-${index + 1}`,
          position: index / 2,
          value,
          curve: 'ease-in-out',
        })),
        phase: 0,
        spread: 360,
        direction: 'normal',
      },
    ],
  });
  const effect = normaliseCustomEffect({
    duration: 0,
    attributes: [
      {
        attribute: 'colour',
        spread: -5,
        keyframes: [
          { position: 2, value: 'orange', curve: 'x' },
          { position: 0.5, value: '#FF8800', curve: 'snap-in' },
        ],
      },
      { attribute: 'pan', keyframes: [{ position: 0, value: 1 }] },
    ],
  });
  // A duration of 0 is raised to this minimum, so a cycle always has a length.
  expect(effect.duration).toBe(0.01);
  expect(effect.attributes[0]).toMatchObject({ id: 'custom-track-1', spread: 0 });
  // Ids are given by place in the input, before sorting: the first keyframe is clamped from 2 to 1
  // and ends up last, still as "keyframe-1". Its unreadable colour and curve fall back to
  // defaults.
  expect(effect.attributes[0]?.keyframes).toEqual([
    { id: 'keyframe-2', position: 0.5, value: '#ff8800', curve: 'snap-in' },
    { id: 'keyframe-1', position: 1, value: '#ff0000', curve: 'ease-in-out' },
  ]);
  // One keyframe doesn't make a track, so the default up and down replaces it, here in the range
  // of pan from -1 to 1.
  expect(effect.attributes[1]?.keyframes.map(({ value }) => value)).toEqual([-1, 1, -1]);
  // Compares identity, not content: the same input object must give back the same result object.
  expect(cachedCustomEffect(effect)).toBe(cachedCustomEffect(effect));
});

// The eased values follow t², 1 - (1 - t)² and 3t² - 2t³; for the last, 0.25 gives 0.1875 -
// 0.03125 = 0.15625. Snap-in jumps right after the start, snap-out not before the end.
test.each<[KeyframeCurve, number, number]>([
  ['linear', 0.5, 0.5],
  ['ease-in', 0.5, 0.25],
  ['ease-out', 0.5, 0.75],
  ['ease-in-out', 0.25, 0.15625],
  ['snap-in', 0, 0],
  ['snap-in', 0.01, 1],
  ['snap-out', 0.99, 0],
  ['snap-out', 1, 1],
])('%s at %d', (curve, position, value) => {
  // The curve of a keyframe shapes the way to the next one, so only the first matters here.
  const track = { attribute: 'dimmer', keyframes: [keyframe(0, 0, curve), keyframe(1, 1)] };
  expect(sampleEffectTrack(track, position)).toBe(value);
});

test('a track holds its ends, and mixes colours', () => {
  // Given out of order on purpose; sampling has to sort them. Halfway, 127.5 rounds up to 80 in
  // hex.
  const track = { attribute: 'colour', keyframes: [keyframe(0.75, '#0000ff'), keyframe(0.25, '#ff0000')] };
  expect([0, 0.5, 1].map((position) => sampleEffectTrack(track, position))).toEqual(['#ff0000', '#800080', '#0000ff']);
});

test('keyframes on a straight line are dropped', () => {
  const ramp = Array.from({ length: 17 }, (_, index) => keyframe(index / 16, index / 16));
  expect(simplifyKeyframes(ramp)).toEqual([ramp[0], ramp[16]]);
  const peak = ramp.with(6, keyframe(6 / 16, 0.9));
  // The neighbours of the peak stay as well, because the line bends there; without them the peak
  // would spread over the whole ramp.
  expect(simplifyKeyframes(peak).map(({ value }) => value)).toEqual([0, 5 / 16, 0.9, 7 / 16, 1]);
});

test('a dragged keyframe stays between its neighbours', () => {
  const keyframes = [keyframe(0.6, 0), keyframe(0.2, 0), keyframe(0.4, 0)];
  // By position the neighbours are 0.2 and 0.6, whatever the order in the array. At the ends, and
  // for an unknown id, the limits are 0 and 1.
  expect(clampKeyframePosition(keyframes, 'at-0.4', 0.9)).toBe(0.6);
  expect(clampKeyframePosition(keyframes, 'at-0.2', -1)).toBe(0);
  expect(clampKeyframePosition(keyframes, 'new', 2)).toBe(1);
});

/** A dimmer ramp over one second on four cells, two on each of two fixtures. */
function renderRamp(time: number, track: object = {}, fields: Partial<EffectInstance> = {}, speed = 1) {
  const attributes = [{ attribute: 'dimmer', keyframes: [keyframe(0, 0), keyframe(1, 1)], ...track }];
  const parameters = { speed, customEffect: { duration: 1, attributes } };
  const effect = normaliseEffectInstance({ id: 'fx', definitionId: 'custom', startedAt: 0, parameters });
  const targets = Array.from(
    { length: 4 },
    (_, index): EffectTarget => ({
      id: `f${index >> 1}.${index & 1}`,
      index,
      profile: 'bar',
      attributes: {},
      fixtureIndex: index >> 1,
      fixtureCount: 2,
      emitterIndex: index,
      emitterCount: 4,
    }),
  );
  // The extra fields go in after normalising, so they reach the renderer unchecked.
  const output = renderEffectInstance({ ...(effect as EffectInstance), ...fields }, targets, time);
  return targets.map(({ id }) => output.get(id)?.dimmer);
}

const single = { runMode: 'single' } as const;

// At 1.25 the first fixture is 0.25 into its second cycle. A spread of 360 over two fixtures puts
// the second half a cycle behind, at 0.75; over four cells each step is a quarter. In a single run
// that lag delays both start and end, and a target outside its run gets no value at all.
test.each([
  ['cells of a fixture share its place', renderRamp(1.25), [0.25, 0.25, 0.75, 0.75]],
  ['each cell has its own', renderRamp(1.25, { distributionScope: 'emitter' }), [0.25, 0, 0.75, 0.5]],
  [
    'the track turns the spread round',
    renderRamp(1.125, { direction: 'reverse', spread: 90 }),
    [0.125, 0.125, 0.25, 0.25],
  ],
  ['backwards', renderRamp(1.25, { spread: 0, phase: 45 }, {}, -1), [0.875, 0.875, 0.875, 0.875]],
  ['a single run starts late', renderRamp(0.25, {}, single), [0.25, 0.25, undefined, undefined]],
  ['and ends late', renderRamp(1.25, {}, single), [undefined, undefined, 0.75, 0.75]],
])('%s', (_name, values, expected) => {
  expect(values).toEqual(expected);
});

test('a counted run that stands still never ends', () => {
  const effect = normaliseEffectInstance({ id: 'fx', definitionId: 'custom', runMode: 'count', runCount: 3 });
  // Three cycles, and the last of four targets lags by three quarters of one: 3.75 cycles of 2
  // seconds.
  expect(effectRunDuration(effect as EffectInstance, 4)).toBe(2 * 3.75);
  const still = { ...(effect as EffectInstance) };
  // The copy above is shallow, so the parameters get an object of their own instead of being
  // changed in place.
  still.parameters = { ...still.parameters, speed: 0 };
  expect(effectRunDuration(still, 4)).toBe(Number.POSITIVE_INFINITY);
});
