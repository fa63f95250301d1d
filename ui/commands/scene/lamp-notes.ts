import { ownValue } from '../../../domain/core/maps';
import type { ReadMvr } from '../../../domain/mvr/messages';
import { readPatch } from '../../../domain/mvr/place-fixtures';
import type { Fixture } from '../../../domain/records/patch';
import type { Show } from '../../../domain/records/show';
import { byId } from '../../../domain/show/show-index';
import { trimHeightOf } from '../../../domain/stage/layouts';
import { fixturePosition3D } from '../../../domain/stage/placement';
import { activePlacements } from '../../../domain/stage/shown-layout';

/** Metres. Nobody rehangs a lamp for less. */
const leastMove = 0.05;

/** Lamps hang and have their addresses set already: whoever gets a later plan has to know what to do about them. */
export function lampNotes({ fixtures }: Pick<ReadMvr, 'fixtures'>, former: Show, show: Show): string[] {
  const before = byId(former.fixtures);
  const changed = (isOther: (then: Fixture, now: Fixture) => boolean) =>
    show.fixtures.filter((now) => {
      const then = before.get(now.id);
      return then !== undefined && isOther(then, now);
    });
  const [stoodAt, standsAt] = [placesIn(former), placesIn(show)];
  const isMoved = (then: Fixture, now: Fixture) => {
    const [from, to] = [stoodAt(then), standsAt(now)];
    return from && to ? Math.hypot(to.x - from.x, to.y - from.y, to.z - from.z) > leastMove : false;
  };
  const planned = new Set(fixtures.map(({ uuid }) => uuid));
  const unaddressed = new Set(fixtures.filter((lamp) => !readPatch(lamp)).map(({ uuid }) => uuid));
  // All lamps of a first plan are new.
  const isLater = show.fixtures.some(({ id, mvrUuid }) => before.has(id) && planned.has(mvrUuid));
  const notes: [string, Fixture[]][] = [
    ['New', isLater ? show.fixtures.filter(({ id }) => !before.has(id)) : []],
    [
      'Other addresses than before',
      changed((then, now) => then.universe !== now.universe || then.address !== now.address),
    ],
    ['Another type or mode than before', changed((then, now) => then.personalityId !== now.personalityId)],
    ['Elsewhere than before', changed(isMoved)],
    [
      'Not in this plan, still patched',
      planned.has(undefined) ? [] : show.fixtures.filter(({ mvrUuid }) => !planned.has(mvrUuid)),
    ],
    [
      'No address in this plan, now on free ones',
      show.fixtures.filter(({ id, mvrUuid }) => !before.has(id) && unaddressed.has(mvrUuid)),
    ],
  ];
  return notes.flatMap(([note, lamps]) => (lamps.length > 0 ? [`${note}: ${numbersOf(lamps)}`] : []));
}

/** Nothing for a lamp that nobody has placed. */
function placesIn(show: Show) {
  const placements = activePlacements(show);
  return (fixture: Fixture) => {
    const placement = ownValue(placements, fixture.id);
    return placement && fixturePosition3D(placement, trimHeightOf(show, fixture));
  };
}

/** The line has an end. */
const mostRuns = 8;

/** "101, 103, 201-209". */
function numbersOf(lamps: readonly Fixture[]): string {
  const runs: { from: number; to: number; count: number }[] = [];
  for (const number of lamps.map(({ fixtureNumber }) => fixtureNumber).sort((a, b) => a - b)) {
    const last = runs.at(-1);
    if (last && number <= last.to + 1) Object.assign(last, { to: number, count: last.count + 1 });
    else runs.push({ from: number, to: number, count: 1 });
  }
  const shown = runs.slice(0, mostRuns).map(({ from, to }) => (from === to ? from : `${from}-${to}`));
  const rest = runs.slice(mostRuns).reduce((sum, { count }) => sum + count, 0);
  return shown.join(', ') + (rest > 0 ? ` and ${rest} more` : '');
}
