import { clampInteger } from '../core/numbers';
import { counted } from '../core/text';
import { createDefaultUniverse, highestUniverse } from '../output/universes';
import type { DmxUniverse } from '../records/output';
import type { Fixture } from '../records/patch';
import type { Show } from '../records/show';
import type { ShowEdit } from '../show/show-edit';
import { highestOf } from './addresses';
import { exchangeOriginalFixtures } from './exchange';

/** The next universe after the highest. */
export function addUniverse(show: Show): ShowEdit & { universe: number } {
  const universe = show.dmxUniverses.length === 0 ? 1 : highestOf(show.dmxUniverses) + 1;
  // A higher one would take the place of the last when the show is opened again.
  if (universe > highestUniverse) {
    return { universe: highestUniverse, status: `Universe ${highestUniverse} is the last one` };
  }
  return {
    universe,
    undoLabel: `Add DMX universe ${universe}`,
    status: `Added internal Universe ${universe}`,
    apply(draft) {
      draft.dmxUniverses.push(createDefaultUniverse(universe));
      draft.dmxUniverses.sort((a, b) => a.universe - b.universe);
      draft.dmxUniverseCount = Math.max(draft.dmxUniverseCount || 1, universe);
    },
  };
}

/** Changes a universe. With a new number, everything that is patched in it goes along. */
export function updateUniverse(show: Show, universe: number, change: Partial<DmxUniverse>): ShowEdit {
  const number = clampInteger(change.universe, universe, 1, highestUniverse);
  if (!show.dmxUniverses.some((entry) => entry.universe === universe)) return {};
  if (number !== universe && show.dmxUniverses.some((entry) => entry.universe === number)) {
    return { status: `Universe ${number} already exists` };
  }
  return {
    undoLabel: `Edit Universe ${universe}`,
    apply(draft) {
      const target = draft.dmxUniverses.find((entry) => entry.universe === universe);
      if (!target) return;
      Object.assign(target, change, { universe: number });
      // The packets say the priority of their route.
      if (change.priority) for (const route of target.outputRoutes) route.priority = change.priority;
      if (number === universe) return;
      const { id, name } = createDefaultUniverse(number);
      if (target.name === createDefaultUniverse(universe).name) target.name = name;
      // Its old number may be given to another, and with it the id.
      target.id = id;
      // Fixtures that are out on exchange come back to the universe under its new number.
      const originals = draft.fixtureExchanges.flatMap((exchange) => [
        ...exchangeOriginalFixtures(exchange),
        ...(exchange.originalFixture ? [exchange.originalFixture] : []),
      ]);
      for (const fixture of [...draft.fixtures, ...originals]) {
        for (const place of [fixture, ...Object.values(fixture.dmxBreaks ?? {})]) {
          if (place.universe === universe) place.universe = number;
        }
      }
      // Universe 1 always exists. Left out, it would be back with its first route when the show is opened again, and
      // darken the lamps that the moved one lights.
      if (universe === 1) draft.dmxUniverses.push({ ...createDefaultUniverse(1), enabled: false, outputRoutes: [] });
      draft.dmxUniverses.sort((a, b) => a.universe - b.universe);
      draft.dmxUniverseCount = highestOf(draft.dmxUniverses);
    },
  };
}

/** Only the highest universe can go, and only while nothing is patched in it. The operator confirms the question. */
export function removeUniverse(show: Show, universe: number): ShowEdit & { question?: string } {
  const highest = highestOf(show.dmxUniverses);
  if (universe <= 1) return { status: 'Universe 1 is required and cannot be removed' };
  if (universe !== highest) return { status: `Remove Universe ${highest} before Universe ${universe}` };
  const patched = countPatchedIn(show, universe);
  if (patched > 0) {
    return { status: `Repatch ${counted(patched, 'fixture')} before removing Universe ${universe}` };
  }
  const routes = show.dmxUniverses.find((entry) => entry.universe === universe)?.outputRoutes.length ?? 0;
  return {
    question: `Remove Universe ${universe} and its ${routes === 1 ? 'output route' : `${routes} output routes`}?`,
    undoLabel: `Remove Universe ${universe}`,
    status: `Removed internal Universe ${universe}`,
    apply(draft) {
      draft.dmxUniverses = draft.dmxUniverses.filter((entry) => entry.universe !== universe);
      draft.dmxUniverseCount = highestOf(draft.dmxUniverses);
    },
  };
}

/** The fixtures with an address there, also of a further DMX break. */
export function countPatchedIn(show: Pick<Show, 'fixtures'>, universe: number): number {
  return show.fixtures.filter((fixture) => isPatchedIn(fixture, universe)).length;
}

function isPatchedIn(fixture: Fixture, universe: number): boolean {
  return [fixture, ...Object.values(fixture.dmxBreaks ?? {})].some((place) => place.universe === universe);
}
