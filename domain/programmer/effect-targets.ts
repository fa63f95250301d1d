import type { EffectInstance } from '../records/effects';

/** The effects without these fixtures and cells, and without those that had no others. The same list when none had any. */
export function withoutEffectTargets(effects: EffectInstance[], goes: (targetId: string) => boolean): EffectInstance[] {
  if (!effects.some((effect) => effect.fixtureIds.some(goes))) return effects;
  return effects
    .map((effect) => ({ ...effect, fixtureIds: effect.fixtureIds.filter((id) => !goes(id)) }))
    .filter((effect) => effect.fixtureIds.length > 0);
}
