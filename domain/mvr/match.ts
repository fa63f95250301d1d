import { groupBy } from '../core/maps';
import type { Steps } from '../core/steps';
import type { Fixture } from '../records/patch';
import type { MvrFixture } from './records';
import { deterministicMvrUuid } from './uuid';

type Compare = (lamp: MvrFixture, fixture: Fixture) => boolean;

const comparable = (text: string) => text.trim().toLowerCase();

/**
 * Which lamp of a plan is which of the show. Most plans know them by uuid; those drawn by hand have numbers or names. What
 * says less has to wait until all lamps have been asked for what says more: a new one would take the place of another.
 */
export function* matchMvrFixtures(
  lamps: readonly MvrFixture[],
  fixtures: readonly Fixture[],
  { isSameType, isSamePlace, isSameAddress }: Record<'isSameType' | 'isSamePlace' | 'isSameAddress', Compare>,
): Steps<Map<MvrFixture, Fixture>> {
  const byUuid = groupBy(fixtures, ({ mvrUuid, id }) => deterministicMvrUuid(mvrUuid ?? id));
  const byNumber = groupBy(fixtures, ({ fixtureNumber }) => fixtureNumber);
  const byName = groupBy(fixtures, ({ name }) => comparable(name));
  const matches = new Map<MvrFixture, Fixture>();
  const used = new Set<Fixture>();
  function* match(
    find: (lamp: MvrFixture) => readonly Fixture[] | undefined,
    suits: Compare = () => true,
  ): Steps<void> {
    for (const lamp of lamps) {
      if (matches.has(lamp)) continue;
      const fixture = find(lamp)?.find((one) => !used.has(one) && suits(lamp, one));
      if (fixture) {
        matches.set(lamp, fixture);
        used.add(fixture);
      }
      yield;
    }
  }

  yield* match(({ uuid }) => (uuid ? byUuid.get(deterministicMvrUuid(uuid)) : undefined));
  // Where the show knows the plan, a lamp that it doesn't know is new, whoever has its name. It may still have been drawn
  // anew in the place of another, or be one that the crew has patched ahead of the plan.
  const isKnownPlan = matches.size > 0;
  const isNew = ({ uuid }: MvrFixture) => isKnownPlan && uuid !== undefined;
  const suitsNumber: Compare = (lamp, fixture) =>
    !isNew(lamp) || fixture.mvrUuid !== undefined || isSameType(lamp, fixture);
  const suitsName: Compare = (lamp, fixture) =>
    !isNew(lamp) || (fixture.mvrUuid === undefined && isSameType(lamp, fixture));

  const withNumber = ({ fixtureNumber }: MvrFixture) =>
    fixtureNumber === undefined ? undefined : byNumber.get(fixtureNumber);
  yield* match(withNumber, isSameType);
  yield* match(withNumber, suitsNumber);
  const idOf = ({ fixtureId = '' }: MvrFixture) => comparable(fixtureId);
  yield* match(
    (lamp) => (String(Number(idOf(lamp))) === idOf(lamp) ? byNumber.get(Number(idOf(lamp))) : undefined),
    suitsNumber,
  );
  yield* match((lamp) => (idOf(lamp) ? byName.get(idOf(lamp)) : undefined), suitsName);

  // Plans call all lamps of a type alike: what a lamp has around it has to say which it is. One with a number of its own has
  // only got another if nothing else has changed.
  const withName = ({ name }: MvrFixture) => (comparable(name) ? byName.get(comparable(name)) : undefined);
  yield* match(withName, (lamp, fixture) => isSamePlace(lamp, fixture) && isSameAddress(lamp, fixture));
  const sameNumber = groupBy(lamps, ({ fixtureNumber }) => fixtureNumber);
  const withNameAlone = (lamp: MvrFixture) =>
    lamp.fixtureNumber === undefined || sameNumber.get(lamp.fixtureNumber)?.length !== 1 ? withName(lamp) : undefined;
  yield* match(withNameAlone, isSamePlace);
  yield* match(withNameAlone, isSameAddress);
  // The crew may have patched the only one of its name ahead of the plan.
  const sameName = groupBy(lamps, ({ name }) => comparable(name));
  const isOnlyOne = ({ name }: { name: string }) =>
    [byName, sameName].every((named) => named.get(comparable(name))?.length === 1);
  yield* match(
    withNameAlone,
    (lamp, fixture) => fixture.mvrUuid === undefined && isOnlyOne(lamp) && suitsName(lamp, fixture),
  );
  return matches;
}
