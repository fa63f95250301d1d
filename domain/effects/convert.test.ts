/*
 * Compares built-in effects with the keyframes made from them, by rendering both on the same
 * targets at the same times. Further tests pin down which samples survive the conversion and where
 * an added keyframe lands.
 */
import { expect, test } from 'vitest';
import type { EffectDefinition, EffectInstance } from '../records/effects';
import { customEffectFromEffect } from './convert';
import { normaliseEffectInstance } from './instance';
import { effectDefinitionById } from './library';
import { describeTargets } from './preview';
import { renderEffectInstance } from './render';
import { addKeyframe } from './timeline';

function makeEffect(definitionId: string, fields: object = {}): EffectInstance {
  // Four targets, so that a lost phase or spread shows up between them.
  const fixtureIds = ['a', 'b', 'c', 'd'];
  return normaliseEffectInstance({ id: 'fx', definitionId, fixtureIds, startedAt: 0, ...fields }) as EffectInstance;
}

const definitionOf = ({ definitionId }: EffectInstance) => effectDefinitionById(definitionId) as EffectDefinition;

const tapped = { syncMode: 'tapTempo', bpm: 90, tapDivision: '2beats' };

test.each([
  ['pan-tilt-circle', { parameters: { size: 0.7, spread: 90 } }, ['pan', 'tilt']],
  ['figure-eight', { ...tapped, parameters: { size: 0.7, phase: 45 } }, ['pan', 'tilt']],
  ['pulse', { parameters: { speed: 2, size: 0.5, spread: 360 } }, ['dimmer']],
  ['rainbow-colour-scroll', { ...tapped }, ['colour']],
])('%s looks and moves the same as keyframes', (definitionId, fields, attributes) => {
  const effect = makeEffect(definitionId, fields);
  const customEffect = customEffectFromEffect(effect, definitionOf(effect));
  expect(customEffect.attributes.map(({ attribute }) => attribute)).toEqual(attributes);
  // The new parameters replace the old ones as a whole, so size, speed, phase and spread can reach
  // this effect only through the converted timeline. The tempo fields are passed on as they are.
  const custom = makeEffect('custom', { ...fields, parameters: { customEffect } });
  const targets = describeTargets(effect.fixtureIds, effect, []);
  for (const time of [0, 0.3, 1.7, 4.1]) {
    const before = renderEffectInstance(effect, targets, time);
    const after = renderEffectInstance(custom, targets, time);
    for (const { id } of targets) {
      for (const [key, value] of Object.entries(before.get(id) ?? {})) {
        // Straight pieces between sixteenths only come near a curve, hence the tolerance. A key
        // that is absent counts as 9, far enough off to fail.
        expect(Math.abs((after.get(id)?.[key] ?? 9) - value), `${key} of ${id} at ${time}`).toBeLessThan(0.07);
      }
    }
  }
});

test('the cycle closes, and what lies on a straight line needs no keyframes', () => {
  const saw = makeEffect('zoom-snap');
  const [track] = customEffectFromEffect(saw, definitionOf(saw)).attributes;
  // The last sample is read at time 0 to close the cycle, so the ramp climbs to 15/16 and falls to
  // 0 in the last sixteenth. The samples at 1/16 to 14/16 lie on the line and are dropped.
  expect(track?.keyframes.map(({ position, value }) => [position, value])).toEqual([
    [0, 0],
    [15 / 16, 15 / 16],
    [1, 0],
  ]);
});

test('new keyframes go into the widest gap', () => {
  const [track] = customEffectFromEffect(makeEffect('zoom-snap'), definitionOf(makeEffect('custom'))).attributes;
  const first = addKeyframe(track?.keyframes ?? []);
  const ramp = [0, 0.5, 1].map((position) => ({
    id: `${position}`,
    position,
    value: position,
    curve: 'linear' as const,
  }));
  expect(first.length).toBeGreaterThan(track?.keyframes.length ?? 0);
  // The first keyframe halves one gap of 0.5, which leaves the other as the widest for the second.
  // Each takes the value the ramp already has there, so the curve keeps its shape.
  expect(addKeyframe(addKeyframe(ramp)).map(({ position, value }) => [position, value])).toEqual(
    [0, 0.25, 0.5, 0.75, 1].map((place) => [place, place]),
  );
});
