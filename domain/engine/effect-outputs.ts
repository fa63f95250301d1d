import { effectOutputAttributes } from '../effects/targets';
import { fixtureUnits } from '../fixtures/fixture-units';
import type { Attribute } from '../fixtures/records';
import type { Show } from '../show/records';
import { showIndex, type Target } from '../show/show-index';

/** An attribute that an effect moves, and whose it is. */
export interface DrivenAttribute {
  target: Target;
  attribute: Attribute;
}

/** What an output key of an effect moves on a target. Where a cell lacks the attribute, its fixture's is meant. */
export function drivenAttributes(show: Show, from: Target, key: string): DrivenAttribute[] {
  const [whole] = fixtureUnits(from.personality);
  const usesFixture = !from.unit.definitions.has(key) && whole?.own.has(key);
  const target = usesFixture ? showIndex(show).target(from.fixture.id) : from;
  if (!target) return [];
  return effectOutputAttributes(show, target.id, key)
    .filter((attribute) => target.unit.definitions.has(attribute.key))
    .map((attribute) => ({ target, attribute }));
}
