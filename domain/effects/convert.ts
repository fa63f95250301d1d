// Turns a built-in effect into keyframes, so that the operator can go on from its curve.

import { effectColourToHex } from '../core/colour';
import { createId } from '../core/ids';
import { isRgbKey, rgbKeys } from '../fixtures/attributes';
import type {
  CustomEffect,
  CustomEffectTrack,
  EffectDefinition,
  EffectInstance,
  EffectKeyframe,
} from '../records/effects';
import { createDefaultCustomEffect, normaliseCustomEffect } from './custom-effect';
import { colourTrack, limitKeyframeValue, simplifyKeyframes } from './keyframes';
import { renderEffectInstance } from './render';
import { effectCycleDuration } from './run';
import { effectBpm } from './tempo';

/** The curve is read at 0, 1/16 ... 1 of its cycle. */
const steps = 16;

/** A timeline that looks like the effect. */
export function customEffectFromEffect(effect: EffectInstance, definition: EffectDefinition): CustomEffect {
  const cycleSeconds = Math.max(0.01, effectCycleDuration(effect, Math.max(1, effect.fixtureIds.length)));
  const { phase, spread } = effect.parameters;
  const trackOf = (attribute: string): CustomEffectTrack => ({
    id: createId('effect-track'),
    attribute,
    keyframes: sampleEffectKeyframes(effect, attribute, cycleSeconds),
    phase: definition.controls.includes('phase') ? phase : 0,
    spread: definition.controls.includes('spread') ? spread : 0,
    direction: 'normal',
  });
  const isFree = effect.syncMode === 'free';
  return normaliseCustomEffect({
    duration: isFree ? cycleSeconds : (cycleSeconds * effectBpm(effect)) / 60,
    durationUnit: isFree ? 'seconds' : 'beats',
    attributes: trackAttributes(definition).map(trackOf),
  });
}

/** Red, green and blue together are one track of colours, and come first. */
function trackAttributes({ attributes }: EffectDefinition): string[] {
  const own = [...new Set(attributes)].filter(Boolean);
  if (own.length === 0) return createDefaultCustomEffect().attributes.map((track) => track.attribute);
  if (!rgbKeys.every((colour) => own.includes(colour))) return own;
  return [colourTrack, ...own.filter((attribute) => !isRgbKey(attribute))];
}

/** What the effect does to one target in one cycle. */
function sampleEffectKeyframes(effect: EffectInstance, attribute: string, cycleSeconds: number): EffectKeyframe[] {
  const { pausedAt: _pausedAt, ...running } = effect;
  const probe: EffectInstance = {
    ...running,
    enabled: true,
    runMode: 'infinite',
    startedAt: 0,
    // One target has no others to lag behind.
    parameters: { ...effect.parameters, phase: 0, spread: 0 },
  };
  const target = {
    id: 'converted-effect-preview',
    index: 0,
    profile: 'converted-effect',
    attributes: {},
    fixtureIndex: 0,
    fixtureCount: 1,
    emitterIndex: 0,
    emitterCount: 1,
  };
  const sampleAt = (time: number): number | string => {
    const values = renderEffectInstance(probe, [target], time).get(target.id) ?? {};
    if (attribute === colourTrack) return effectColourToHex(values);
    return limitKeyframeValue(values[attribute] ?? 0, attribute);
  };
  const keyframes = Array.from({ length: steps + 1 }, (_, step): EffectKeyframe => {
    const position = step / steps;
    return {
      id: createId('effect-keyframe'),
      position,
      // The cycle ends where it began.
      value: sampleAt(step === steps ? 0 : cycleSeconds * position),
      curve: 'linear',
    };
  });
  return simplifyKeyframes(keyframes);
}
