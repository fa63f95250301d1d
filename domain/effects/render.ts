import type { EffectInstance, EffectOutput, EffectRenderContext, EffectTarget } from '../records/effects';
import { renderCustomEffect } from './custom-effect';
import { effectFixtureOrder, normaliseEffectDirection } from './distribution';
import { effectDefinitionById } from './library';
import { effectStartKey } from './phases';
import { effectCycleDuration, effectCycleLength, effectRuns, effectStaggerOffsets, isEffectRunComplete } from './run';
import { effectBpm } from './tempo';

/** The whole cycles that a random order has seen: it changes with each one, and rests while the effect stands still. */
function effectCycleCounter(effect: EffectInstance, elapsed: number, phaseOffset: number, targetCount: number): number {
  const length = effect.definitionId === 'custom' ? 1 : Math.max(1e-9, effectCycleLength(effect, targetCount));
  const passed = effect.parameters.speed === 0 ? 0 : elapsed / effectCycleDuration(effect, targetCount);
  return Math.floor(passed + phaseOffset / length);
}

/** The places of the targets in the order in which the cycle passes them. */
function effectTargetOrder(
  effect: EffectInstance,
  elapsed: number,
  phaseOffset: number,
  targetCount: number,
): number[] {
  const direction = normaliseEffectDirection(effect.parameters.direction);
  const cycle = effectCycleCounter(effect, elapsed, phaseOffset, targetCount);
  return effectFixtureOrder(targetCount, direction, `${effect.id}:${effectStartKey(effect)}:${cycle}`);
}

/** The values of an effect at a time in seconds; nothing for a target or attribute that it does not drive now. */
export function renderEffectInstance(
  effect: EffectInstance,
  targets: readonly EffectTarget[],
  time: number,
  { phaseOffset = 0 }: { phaseOffset?: number } = {},
): EffectOutput {
  const definition = effectDefinitionById(effect.definitionId);
  const count = targets.length;
  if (!effect.enabled || count === 0 || !definition || isEffectRunComplete(effect, time, count)) return new Map();

  const elapsed = Math.max(0, time - effect.startedAt);
  const ordered = effectTargetOrder(effect, elapsed, phaseOffset, count).map((place) => targets[place] as EffectTarget);
  if (effect.definitionId === 'custom') return renderCustomEffect(effect, ordered, elapsed, phaseOffset);

  // The order already carries the direction.
  const parameters = { ...effect.parameters, direction: 'normal' as const };
  const context: EffectRenderContext = {
    time: elapsed,
    phaseOffset,
    bpm: effectBpm(effect),
    syncMode: effect.syncMode,
    direction: normaliseEffectDirection(effect.parameters.direction),
  };
  if (effect.runMode === 'infinite') return definition.render(ordered, parameters, context);

  // In a finite run the spread delays the start of each target, so that all of them run every cycle whole.
  const duration = effectCycleDuration(effect, count);
  const stagger = effectStaggerOffsets(effect, count);
  const renders = new Map<number, EffectOutput>();
  const output: EffectOutput = new Map();
  for (const [place, target] of ordered.entries()) {
    const local = elapsed - (stagger[place] ?? 0) * duration;
    if (local < 0 || local >= duration * effectRuns(effect)) continue;
    let render = renders.get(local);
    if (!render) {
      render = definition.render(ordered, { ...parameters, spread: 0 }, { ...context, time: local });
      renders.set(local, render);
    }
    const values = render.get(target.id);
    if (values) output.set(target.id, values);
  }
  return output;
}
