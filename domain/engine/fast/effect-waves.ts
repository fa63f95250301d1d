import { effectFixtureOrder, effectFixturePhase, normaliseEffectDirection } from '../../effects/distribution';
import { rotatingAttributes, type Waveform, waveformValue } from '../../effects/shaping';
import { effectValueToPercent, percentToEffectValue } from '../../effects/targets';
import { effectBpm, effectCycles } from '../../effects/tempo';
import type { EffectInstance, EffectParameters } from '../../records/effects';
import { effectKind } from '../gather/effect-runs';
import type { EffectPlan } from './effect-plan';
import { currentValue, type EffectStage, type PlayedEffect, positionBase, roomForOutputs } from './effect-stage';
import { limit } from './merge-lists';

/** One attribute that swings around its base. */
interface Wave {
  shape: Waveform;
  /** Swings in each cycle. */
  harmonic: number;
}

const sine: Wave = { shape: 'sine', harmonic: 1 };

/**
 * The effects that do nothing but swing attributes around a base. They run on whole rigs all evening, so the engine works
 * them out in columns; all others go through the effect library target by target.
 */
const waveEffects = new Map<string, ReadonlyMap<string, Wave>>([
  ['dimmer-chase', new Map([['dimmer', { shape: 'square', harmonic: 1 }]])],
  ['pulse', new Map([['dimmer', sine]])],
  ['pixel-wave', new Map([['dimmer', sine]])],
  ['pan-sweep', new Map([['pan', sine]])],
  ['tilt-sweep', new Map([['tilt', sine]])],
  [
    'pan-tilt-circle',
    new Map([
      ['pan', sine],
      ['tilt', { shape: 'cosine', harmonic: 1 }],
    ]),
  ],
  [
    'figure-eight',
    new Map([
      ['pan', { shape: 'sine', harmonic: 2 }],
      ['tilt', sine],
    ]),
  ],
  ['zoom-pulse', new Map([['zoom', sine]])],
  ['iris-pulse', new Map([['iris', sine]])],
  ['focus-pulse', new Map([['focus', sine]])],
]);

/** The waves of an effect by attribute; nothing when it takes more than that to draw it. */
export function effectWaves(effect: EffectInstance): ReadonlyMap<string, Wave> | undefined {
  const isOrdered = normaliseEffectDirection(effect.parameters.direction) !== 'random';
  return isOrdered && effect.runMode === 'infinite' ? waveEffects.get(effect.definitionId) : undefined;
}

const knownLags = new WeakMap<EffectParameters, Float64Array>();

/** The cycles by which each target lags behind the first, its phase taken off. */
function targetLags({ parameters }: EffectInstance, count: number): Float64Array {
  let lags = knownLags.get(parameters);
  if (lags?.length !== count) {
    lags = new Float64Array(count);
    const ordered = { ...parameters, direction: 'normal' as const };
    const order = effectFixtureOrder(count, normaliseEffectDirection(parameters.direction), '');
    for (const [place, target] of order.entries()) {
      lags[target] = effectFixturePhase(place, count, ordered) - parameters.phase / 360;
    }
    knownLags.set(parameters, lags);
  }
  return lags;
}

/** Cycles that all targets have run, before their own phase offsets. */
function waveCycles(effect: EffectInstance, speedScale: number, time: number): number {
  const elapsed = Math.max(0, time - effect.startedAt);
  return effectCycles(elapsed, effect.parameters.speed * speedScale, effectBpm(effect), effect.syncMode);
}

/** In effect scale. */
function waveValue({ shape, harmonic }: Wave, position: number, base: number, size: number, offset: number) {
  return base + (2 * waveformValue(shape, harmonic * position) - 1) * size + offset;
}

/** The lowest value that an attribute takes in effect scale, and its middle. */
function effectRange(key: string): { lowest: number; middle: number } {
  return rotatingAttributes.has(key) ? { lowest: -1, middle: 0 } : { lowest: 0, middle: 0.5 };
}

/** Swings attributes around their base, in columns. */
export function drawWaves(
  stage: EffectStage,
  run: PlayedEffect,
  { lanes, targets, fixturePlace }: EffectPlan,
  waves: ReadonlyMap<string, Wave>,
  phaseOffsets: Float64Array,
): Float64Array {
  const { effect } = run;
  const { speedScales, time } = stage;
  const { parameters } = effect;
  const output = roomForOutputs({ lanes, targets });
  const count = targets.length;
  const lags = targetLags(effect, count);
  const at = effect.pausedAt ?? time;
  const phase = parameters.phase / 360;
  const { isPosition, isScaled } = effectKind(effect);
  const sizeScales = isScaled ? stage.sizeScales : undefined;
  let lastSpeed = Number.NaN;
  let cycles = 0;
  for (const [lane, { key, own, fixture }] of lanes.entries()) {
    const wave = waves.get(key) as Wave;
    const { lowest, middle } = effectRange(key);
    const fixedBase = parameters.baseValues[key];
    for (let target = 0; target < count; target++) {
      const place = fixturePlace[target] as number;
      const speed = speedScales ? (speedScales[place] as number) : 1;
      if (speed !== lastSpeed) {
        lastSpeed = speed;
        cycles = waveCycles(effect, speed, at);
      }
      const position = cycles + (phaseOffsets[target] as number) + phase - (lags[target] as number);
      const ownSlot = own[target] as number;
      const fixtureSlot = fixture[target] as number;
      const current = percentToEffectValue(key, currentValue(stage, ownSlot, fixtureSlot));
      let base = isPosition
        ? positionBase(stage, run, targets, target, key, ownSlot, fixtureSlot, current)
        : Number.NaN;
      if (Number.isNaN(base)) base = fixedBase ?? (Number.isNaN(current) ? middle : current);
      const size = sizeScales ? parameters.size * (sizeScales[place] as number) : parameters.size;
      const value = waveValue(wave, position, base, size, parameters.offset);
      output[lane * count + target] = limit(effectValueToPercent(key, Math.min(1, Math.max(lowest, value))));
    }
  }
  return output;
}
