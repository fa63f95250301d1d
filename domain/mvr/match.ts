import { groupBy } from '../core/maps';
import type { Fixture } from '../records/patch';
import type { MvrFixture } from './records';
import { deterministicMvrUuid } from './uuid';

// Which lamp of a plan is which of the show. Most plans know them by uuid; those drawn by hand have numbers or names.

interface FixtureIndex {
  byUuid: ReadonlyMap<string, readonly Fixture[]>;
  byNumber: ReadonlyMap<number, readonly Fixture[]>;
  byName: ReadonlyMap<string, readonly Fixture[]>;
}

const comparable = (text: string) => text.trim().toLowerCase();

export const indexFixtures = (fixtures: readonly Fixture[]): FixtureIndex => ({
  byUuid: groupBy(fixtures, ({ mvrUuid, id }) => deterministicMvrUuid(mvrUuid ?? id)),
  byNumber: groupBy(fixtures, ({ fixtureNumber }) => fixtureNumber),
  byName: groupBy(fixtures, ({ name }) => comparable(name)),
});

/** The fixture that a lamp of the file stands for: the first that no other lamp has taken. */
export function matchMvrFixture(
  { uuid, fixtureNumber, fixtureId, name }: MvrFixture,
  { byUuid, byNumber, byName }: FixtureIndex,
  used: ReadonlySet<string>,
): Fixture | undefined {
  const free = (fixtures: readonly Fixture[] = []) => fixtures.find(({ id }) => !used.has(id));
  const id = comparable(fixtureId ?? '');
  const idNumber = String(Number(id)) === id ? Number(id) : Number.NaN;
  return (
    (uuid ? free(byUuid.get(deterministicMvrUuid(uuid))) : undefined) ??
    (fixtureNumber === undefined ? undefined : free(byNumber.get(fixtureNumber))) ??
    (id ? (free(byNumber.get(idNumber)) ?? free(byName.get(id))) : undefined) ??
    (comparable(name) ? free(byName.get(comparable(name))) : undefined)
  );
}
