import { expandEffectTargets } from '../effects/targets';
import type { Cue } from '../records/cues';
import type { EffectInstance } from '../records/effects';
import type { Fixture } from '../records/patch';
import type { Show } from '../records/show';
import { showIndex, targetFixture } from '../show/show-index';
import { isLightOrColour } from './attributes';
import { cueColumns, cueValue } from './cue-columns';

export function effectLamps(show: Show, effect: EffectInstance): Fixture[] {
  return [...new Set(expandEffectTargets(show, effect).flatMap((id) => targetFixture(show, id) ?? []))];
}

/** The lamps that a cue gives light or colours to, or an effect. */
export function cueLamps(show: Show, { values, effects }: Cue): Fixture[] {
  const { targets, keys } = cueColumns(values);
  const lamps = targets.flatMap((id) => {
    const target = showIndex(show).target(id);
    const isHeld = keys.some((key) => {
      const attribute = target?.unit.definitions.get(key);
      return attribute && isLightOrColour(attribute) && cueValue(values, id, key);
    });
    return target && isHeld ? target.fixture : [];
  });
  return [...lamps, ...effects.flatMap((effect) => effectLamps(show, effect))];
}
