// Keeps the phase of a running effect unbroken while speed masters change its speed.

import type { EffectInstance } from '../records/effects';
import type { EffectPhaseState } from '../records/light';
import { customEffectSeconds } from './custom-effect';
import { effectBpm, effectCycles } from './tempo';

/** What tells this start of an effect from others, and stays the same while it runs. */
export function effectStartKey(effect: Pick<EffectInstance, 'startedAt' | 'timecodeStart'>): number {
  return effect.timecodeStart ?? effect.startedAt;
}

/** Page and worker find the same target of the same start of an effect under the same text. */
export function effectPhaseKey(
  effect: Pick<EffectInstance, 'id' | 'startedAt' | 'timecodeStart'>,
  targetId: string,
): string {
  return `${effect.id}:${effectStartKey(effect)}:${targetId}`;
}

/** Cycles per second with the effect's speed scaled by a factor. */
export function effectCycleRate(effect: EffectInstance, speedScale: number): number {
  const speed = effect.parameters.speed * speedScale;
  if (effect.definitionId === 'custom') return speed / customEffectSeconds(effect);
  return effectCycles(1, speed, effectBpm(effect), effect.syncMode);
}

/**
 * The cycles to add to what the target has run at its present speed, so that its phase goes on from where it stood when
 * the speed changed. Without a state of earlier calculations this is only the offset that was asked for.
 */
export function continuousEffectPhase(
  effect: EffectInstance,
  targetId: string,
  speedScale: number,
  requestedOffset: number,
  time: number,
  state?: EffectPhaseState,
): number {
  if (!state) return requestedOffset;
  const key = effectPhaseKey(effect, targetId);
  const rate = effectCycleRate(effect, speedScale);
  const elapsed = Math.max(0, (effect.pausedAt ?? time) - effect.startedAt);
  const before = state.get(key);
  let offset = before?.offset ?? 0;
  if (before && before.speedScale !== speedScale) {
    offset += elapsed * (before.rate - rate) + before.requestedOffset - requestedOffset;
  }
  const phase = elapsed * rate + requestedOffset + offset;
  state.set(key, { speedScale, phase, rate, offset, requestedOffset, seenAt: time });
  return requestedOffset + offset;
}
