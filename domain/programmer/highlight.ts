import { copyRecord, createRecord } from '../core/maps';
import { isLampDimmer } from '../effects/targets';
import { openColourWheels } from '../fixtures/colour-wheels';
import { allPersonalityAttributes } from '../fixtures/fixture-units';
import { cellTargetIds } from '../patch/attribute-targets';
import type { Fixture } from '../records/patch';
import type { Programmer } from '../records/programmer';
import type { Show } from '../records/show';
import { fixturePersonality, targetAttributes } from '../show/show-index';
import { resolveAttributeDefinition } from './attribute-banks';
import { highlightValues } from './highlight-values';
import { selectedFixturesInOrder, selectedTargetsOf } from './selection';

/**
 * What goes to the stage while Highlight is on: the highlighted fixture in yellow, the rest of the selection in blue, all
 * at full and also while the programmer is blind. The programmer itself stays as it is.
 */
export function applyHighlight(show: Show, programmer: Programmer, highlightedFixtureId: string | null): Programmer {
  const selected = selectedFixturesInOrder(show);
  if (highlightedFixtureId === null || selected.length === 0) return programmer;
  const values = programmer.blind ? createRecord<Programmer['values'][string]>() : copyRecord(programmer.values);
  const set = (targetId: string, key: string, value: number) => {
    const target = copyRecord(values[targetId]);
    // Later than any other value, so that it wins over all of them.
    target[key] = { value, source: 'manual', updatedAt: Number.MAX_SAFE_INTEGER };
    values[targetId] = target;
  };
  for (const fixture of selected) {
    const personality = fixturePersonality(show, fixture);
    for (const [targetId, key] of dimmersOf(show, fixture)) set(targetId, key, 100);
    const has = (key: string) => resolveAttributeDefinition(personality, key) !== undefined;
    const wheels = openColourWheels(allPersonalityAttributes(personality));
    for (const [key, value] of highlightValues(has, wheels, fixture.id === highlightedFixtureId)) {
      for (const targetId of cellTargetIds(fixture, personality, key)) set(targetId, key, value);
    }
  }
  return { ...programmer, values, released: programmer.blind ? undefined : programmer.released, blind: false };
}

/** All that its light goes through: cells may have dimmers with names of their own, behind one that they share. */
function dimmersOf(show: Show, fixture: Fixture): (readonly [targetId: string, key: string])[] {
  const personality = fixturePersonality(show, fixture);
  const cells = selectedTargetsOf(show, fixture).filter((targetId) => targetId !== fixture.id);
  const own = cells.length > 0 ? personality.attributes : allPersonalityAttributes(personality);
  const units = [[fixture.id, own] as const, ...cells.map((id) => [id, targetAttributes(show, id)] as const)];
  return units.flatMap(([id, attributes]) =>
    attributes.filter((own) => isLampDimmer(personality, own)).map(({ key }) => [id, key] as const),
  );
}
