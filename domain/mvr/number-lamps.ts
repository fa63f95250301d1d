import { nextFreeNumber } from '../patch/patch-fixtures';
import type { Fixture } from '../records/patch';
import type { MvrFixture } from './records';

/**
 * Lamps have the numbers of the plan, unless the crew has given them others since the former one. Those that have left the
 * plan make room. Whatever finds its number taken gets one that no lamp has or had: on paper it would be that one.
 */
export function numberLamps(
  fixtures: readonly Fixture[],
  matches: ReadonlyMap<MvrFixture, Fixture>,
  added: readonly MvrFixture[],
  formerLamp: (fixture: Fixture) => MvrFixture | undefined,
): (lamp: Fixture | MvrFixture) => number {
  const numbers = new Map<Fixture | MvrFixture, number>();
  const taken = new Set<number>();
  const give = (lamp: Fixture | MvrFixture, number: number) => {
    numbers.set(lamp, number);
    taken.add(number);
  };
  const claim = (lamp: Fixture | MvrFixture, number: number | undefined) => {
    if (number !== undefined && !numbers.has(lamp) && !taken.has(number)) give(lamp, number);
  };

  const planned = new Map([...matches].map(([lamp, fixture]) => [fixture, lamp]));
  for (const fixture of fixtures) {
    const own = fixture.fixtureNumber;
    const lamp = planned.get(fixture);
    const isKept = lamp
      ? (lamp.fixtureNumber ?? own) === own || formerLamp(fixture)?.fixtureNumber !== own
      : fixture.mvrUuid === undefined;
    if (isKept) give(fixture, own);
  }
  for (const [lamp, fixture] of matches) claim(fixture, lamp.fixtureNumber);
  for (const lamp of added) claim(lamp, lamp.fixtureNumber);
  for (const fixture of fixtures) claim(fixture, fixture.fixtureNumber);

  const known = new Set([...taken, ...fixtures.map(({ fixtureNumber }) => fixtureNumber)]);
  let last = 0;
  for (const lamp of [...fixtures, ...added]) {
    if (numbers.has(lamp)) continue;
    last = nextFreeNumber(known, Math.max(last + 1, lamp.fixtureNumber ?? 1));
    known.add(last);
    numbers.set(lamp, last);
  }
  return (lamp) => numbers.get(lamp) as number;
}
