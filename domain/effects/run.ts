// How long cycles and finite runs of an effect last.

import type { EffectInstance } from '../records/effects';
import { cachedCustomEffect, customEffectSeconds, customTrackStagger } from './custom-effect';
import { effectFixturePhase } from './distribution';
import { effectDefinitionById } from './library';
import { effectBpm, isSynced } from './tempo';

/** Running or paused. Another one is only prepared: it gives nothing, and neither recordings nor Clear take it. */
export function isEffectOn({ enabled, pausedAt }: Pick<EffectInstance, 'enabled' | 'pausedAt'>): boolean {
  return enabled || pausedAt !== undefined;
}

/** Cycles that make one pass over all targets. */
export function effectCycleLength(effect: Pick<EffectInstance, 'definitionId'>, targetCount: number): number {
  if (effect.definitionId === 'bounce' || effect.definitionId === 'knight-rider') return 2;
  return effect.definitionId === 'pixel-chase' ? Math.max(1, targetCount) : 1;
}

/** Seconds of one pass; endless for a custom effect that stands still. */
export function effectCycleDuration(effect: EffectInstance, targetCount = effect.fixtureIds.length): number {
  const speed = Math.abs(effect.parameters.speed);
  if (effect.definitionId === 'custom') {
    return speed === 0 ? Number.POSITIVE_INFINITY : customEffectSeconds(effect) / speed;
  }
  const length = effectCycleLength(effect, targetCount);
  return isSynced(effect.syncMode) ? (length * 60) / (effectBpm(effect) * (speed || 1)) : length / (speed || 1);
}

/** Cycles by which each target of a finite run starts after the first. */
export function effectStaggerOffsets(effect: EffectInstance, targetCount: number): number[] {
  const indices = Array.from({ length: targetCount }, (_, index) => index);
  if (!effectDefinitionById(effect.definitionId)?.controls.includes('spread')) return indices.map(() => 0);
  const parameters = { ...effect.parameters, phase: 0, direction: 'normal' as const };
  const phases = indices.map((index) => effectFixturePhase(index, targetCount, parameters));
  const first = least(phases);
  return phases.map((phase) => phase - first);
}

const least = (values: number[]) => values.reduce((a, b) => Math.min(a, b), Number.POSITIVE_INFINITY);
const greatest = (values: number[]) => values.reduce((a, b) => Math.max(a, b), 0);

function maxEffectStagger(effect: EffectInstance, targetCount: number): number {
  if (targetCount <= 1) return 0;
  if (effect.definitionId !== 'custom') return greatest(effectStaggerOffsets(effect, targetCount));
  const tracks = cachedCustomEffect(effect.parameters.customEffect).attributes;
  return greatest(tracks.map((track) => greatest(customTrackStagger(effect, track, targetCount))));
}

/** How often a run repeats; endless runs count as one. */
export function effectRuns(effect: Pick<EffectInstance, 'runMode' | 'runCount'>): number {
  return effect.runMode === 'count' ? Math.max(1, effect.runCount) : 1;
}

/** Seconds from the start to the last target's end. */
export function effectRunDuration(effect: EffectInstance, targetCount = effect.fixtureIds.length): number {
  if (effect.runMode === 'infinite') return Number.POSITIVE_INFINITY;
  return effectCycleDuration(effect, targetCount) * (effectRuns(effect) + maxEffectStagger(effect, targetCount));
}

export function isEffectRunComplete(
  effect: EffectInstance,
  time: number,
  targetCount = effect.fixtureIds.length,
): boolean {
  if (effect.runMode === 'infinite') return false;
  const elapsed = Math.max(0, (effect.pausedAt ?? time) - effect.startedAt);
  return elapsed >= effectRunDuration(effect, targetCount);
}
