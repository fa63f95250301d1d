import { copyRecord, createRecord } from '../core/maps';
import { isDimmerAttribute } from '../effects/targets';
import { allPersonalityAttributes, cellTargetIds } from '../patch/attribute-targets';
import type { Fixture } from '../records/patch';
import type { Programmer } from '../records/programmer';
import type { Show } from '../records/show';
import { fixturePersonality, targetAttributes } from '../show/show-index';
import { resolveAttributeDefinition } from './attribute-banks';
import { selectedFixturesInOrder, selectedTargetsOf } from './selection';

const yellow = { red: 100, green: 100, blue: 0, cyan: 0, magenta: 0, yellow: 100 };
const blue = { red: 0, green: 0, blue: 100, cyan: 100, magenta: 100, yellow: 0 };
const mixes = [
  ['red', 'green', 'blue'],
  ['cyan', 'magenta', 'yellow'],
] as const;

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
    for (const [key, value] of highlightValues(show, fixture, fixture.id === highlightedFixtureId)) {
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
  return units.flatMap(([id, attributes]) => attributes.filter(isDimmerAttribute).map(({ key }) => [id, key] as const));
}

function highlightValues(show: Show, fixture: Fixture, isHighlighted: boolean): (readonly [string, number])[] {
  const personality = fixturePersonality(show, fixture);
  const has = (key: string) => resolveAttributeDefinition(personality, key) !== undefined;
  const colour = isHighlighted ? yellow : blue;
  const mix = mixes.find((keys) => keys.every(has)) ?? [];
  return [
    ...(has('dimmer') ? [['dimmer', 100] as const] : []),
    ...mix.map((key) => [key, colour[key]] as const),
    ...['white', 'amber', 'uv'].filter(has).map((key) => [key, 0] as const),
  ];
}
