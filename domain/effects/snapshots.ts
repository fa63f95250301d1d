// Effects as cues and palettes store them: ready to start, without the state of the run they were taken from.

import type { EffectInstance } from '../records/effects';
import { isEffectOn } from './run';

export function snapshotEffect(effect: EffectInstance): EffectInstance {
  const {
    pausedAt: _pausedAt,
    paletteId: _paletteId,
    fadeInStartedAt: _fadeInStartedAt,
    fadeInDuration: _fadeInDuration,
    fadeOutStartedAt: _fadeOutStartedAt,
    fadeOutDuration: _fadeOutDuration,
    fadeOutFromLevel: _fadeOutFromLevel,
    releaseOnComplete: _releaseOnComplete,
    timecodeStart: _timecodeStart,
    ...stored
  } = effect;
  return { ...stored, enabled: true, startedAt: 0 };
}

/** The running and paused effects, limited to the given targets. Those that keep none, or are fading out, are left out. */
export function snapshotRunningEffects(
  effects: readonly EffectInstance[],
  targetIds?: ReadonlySet<string>,
): EffectInstance[] {
  return effects
    .filter((effect) => isEffectOn(effect) && effect.fadeOutStartedAt === undefined)
    .map((effect) => ({
      ...snapshotEffect(effect),
      fixtureIds: targetIds ? effect.fixtureIds.filter((id) => targetIds.has(id)) : effect.fixtureIds,
    }))
    .filter((effect) => effect.fixtureIds.length > 0);
}

/** One effect for each id: an added one takes the place of the stored one. */
export function mergeEffects(stored: readonly EffectInstance[], added: readonly EffectInstance[]): EffectInstance[] {
  return [...new Map([...stored, ...added].map((effect) => [effect.id, effect])).values()];
}
