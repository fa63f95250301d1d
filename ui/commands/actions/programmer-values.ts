import { memoised } from '../../../domain/core/identity';
import { isRecord } from '../../../domain/core/maps';
import { clampNumber, isFiniteNumber, toNumber } from '../../../domain/core/numbers';
import { asList, asText, type Fields, hasText } from '../../../domain/core/read';
import type { ActionInput } from '../../../domain/macros/catalogue';
import { resolveMacroValue } from '../../../domain/macros/values';
import { attributeTargets, presentValue } from '../../../domain/programmer/attribute-values';
import { selectedFixturesInOrder } from '../../../domain/programmer/selection';
import type { ValueChange } from '../../../domain/programmer/values';
import type { Fixture } from '../../../domain/records/patch';
import type { Show } from '../../../domain/records/show';
import { baseFixtureId, byId, targetAttribute, targetFixture } from '../../../domain/show/show-index';
import { presentOf } from '../programmer/present';
import { setProgrammerValues } from '../programmer/values';
import type { ActionHandler } from './handler';

type Input = ActionInput<'programmer.values.set'>;

/** Each value may depend on what its fixture shows, and on the fixture's place among the others. */
export const setValues: ActionHandler<'programmer.values.set'> = (app, input, { origin, environment }) => {
  const present = presentOf(app);
  const { show } = present;
  const listed = asList(input.updates).filter(isRecord);
  const updates = listed.length > 0 ? listed : sameForAll(show, input);
  const source = origin === 'macro' || origin === 'api' ? 'ai' : 'manual';
  const changes = updates.flatMap(({ fixtureId, attribute, value }, index): ValueChange[] => {
    const targetId = hasText(fixtureId) ? fixtureId : '';
    const key = hasText(attribute) ? attribute : '';
    const fixture = targetFixture(show, targetId);
    const definition = targetAttribute(show, targetId, key);
    if (!fixture || !definition) return [];
    const { id, fixtureNumber: number, name } = fixture;
    const scope = { ...environment, fixture: { id, number, name, index, count: updates.length } };
    const level = resolveMacroValue(value, presentValue(present, { fixture, attribute: definition }, targetId), scope);
    if (!isFiniteNumber(level)) throw new Error(`Calculated ${key} value is not finite`);
    const { min, max } = definition;
    return [{ fixtureId: targetId, attribute: key, value: clampNumber(level, min, max), source }];
  });
  const { attribute } = input;
  setProgrammerValues(app, changes, { label: attribute ? `Set ${asText(attribute)}` : 'Set programmer values' });
  return { updated: changes.length };
};

function sameForAll(show: Show, input: Input): Fields[] {
  const { attribute, value } = input;
  // Only the cells that are chosen by hand stand for their fixture.
  const fixtures = namedOrSelected(show, input).map((fixture) =>
    fixture.selected ? fixture : { ...fixture, selectedSegmentIds: [] },
  );
  const targets = attributeTargets(show, fixtures, asText(attribute));
  return targets.flatMap(({ targetIds }) => targetIds.map((fixtureId) => ({ fixtureId, attribute, value })));
}

function namedOrSelected(show: Show, input: Input): Fixture[] {
  const groupIds = new Set(asList(input.groupIds));
  const groupNumbers = new Set(asList(input.groupNumbers).map(toNumber));
  const groups = show.groups.filter(({ id, number }) => groupIds.has(id) || groupNumbers.has(number));
  const held = groups.flatMap((group) => group.fixtureIds.map(baseFixtureId));
  const named = new Set([
    ...namedFixtures(show, input.fixtureIds, input.fixtureNumbers),
    ...namedFixtures(show, held, []),
  ]);
  const withSelected = named.size === 0 || input.targets === 'selected';
  return [...new Set([...named, ...(withSelected ? selectedFixturesInOrder(show) : [])])];
}

const byNumber = memoised(
  (fixtures: Fixture[]) => new Map(fixtures.map((fixture) => [fixture.fixtureNumber, fixture])),
);

/** Those of the ids, then those of the numbers, each once. What does not exist is left out. */
export function namedFixtures({ fixtures }: Show, ids: unknown, numbers: unknown): Fixture[] {
  const known = byId(fixtures);
  const numbered = byNumber(fixtures);
  const named = [
    ...asList(ids).map((id) => known.get(asText(id))),
    ...asList(numbers).map((number) => numbered.get(toNumber(number))),
  ];
  return [...new Set(named.filter((fixture) => fixture !== undefined))];
}
