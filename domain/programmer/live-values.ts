import { clampPercent, meanOf } from '../core/numbers';
import { isColourMixKey, isSubtractiveKey, needsVirtualDimmer } from '../fixtures/attributes';
import { allPersonalityAttributes } from '../fixtures/fixture-units';
import type { EngineResult } from '../records/light';
import type { Fixture } from '../records/patch';
import type { Show } from '../records/show';
import { fixturePersonality, showIndex } from '../show/show-index';
import { attributeFamily, resolveAttributeDefinition } from './attribute-banks';

/** The output as it can be written back into the programmer: before what the options of a fixture do to it. */
export type LiveValues = Pick<EngineResult, 'storableValue' | 'positionBase'>;

/** Where a fade of this attribute starts. For a whole fixture that has its values in its cells, they are summed up. */
export function readLiveAttributeValue(
  show: Show,
  fixture: Fixture,
  targetId: string,
  key: string,
  live: LiveValues,
): number {
  const position = key === 'pan' || key === 'tilt' ? live.positionBase(targetId)?.[key] : undefined;
  const own = position ?? live.storableValue(targetId, key);
  if (own !== undefined) return own;
  if (targetId !== fixture.id) {
    const whole = live.storableValue(fixture.id, key);
    if (whole !== undefined) return whole;
  }
  const personality = fixturePersonality(show, fixture);
  const definition = resolveAttributeDefinition(personality, key);
  if (targetId === fixture.id) {
    const cells = (personality.segments ?? []).flatMap(
      ({ id }) => live.storableValue(`${fixture.id}.${id}`, key) ?? [],
    );
    if (cells.length > 0) {
      const isIntensity = definition && attributeFamily(definition) === 'intensity';
      return isIntensity ? Math.max(...cells) : meanOf(cells);
    }
  }
  const virtual = key === 'dimmer' ? deriveVirtualDimmerLevel(show, fixture, targetId, live) : undefined;
  return virtual ?? definition?.homeValue ?? 0;
}

/** How bright a fixture without a dimmer is: as its brightest colour. Nothing when no colour is driven. */
function deriveVirtualDimmerLevel(
  show: Show,
  fixture: Fixture,
  targetId: string,
  live: LiveValues,
): number | undefined {
  const personality = fixturePersonality(show, fixture);
  if (!needsVirtualDimmer(allPersonalityAttributes(personality))) return undefined;
  const cells = targetId === fixture.id ? (personality.segments ?? []).map(({ id }) => `${fixture.id}.${id}`) : [];
  const levels = [targetId, ...cells].flatMap((id) => {
    const own = showIndex(show).target(id)?.unit.own;
    return [...(own?.keys() ?? [])].filter(isColourMixKey).flatMap((key) => {
      const value = live.storableValue(id, key);
      if (value === undefined) return [];
      return [isSubtractiveKey(key) ? 100 - value : value];
    });
  });
  return levels.length > 0 ? clampPercent(Math.max(...levels)) : undefined;
}
