/*
 * Builds the changes that an operator makes to patched fixtures: editing fields, snapping to a
 * free address and closing a gap. Each works out its results on the show as it is and returns an
 * edit whose apply step writes them to a draft; an edit without that step carries at most a
 * message. When several fixtures are edited, numbers and channels are settled one fixture at a
 * time, so that later ones see what earlier ones took. Adding a type is different: it changes the
 * given show directly.
 */
import { withFields } from '../core/identity';
import { clampInteger } from '../core/numbers';
import { snapshot } from '../core/snapshot';
import { firstBreakFootprint, fixtureBreakAddress } from '../fixtures/break-address';
import { findPersonality } from '../fixtures/built-in-types';
import { highestUniverse } from '../output/universes';
import type { Personality } from '../records/fixture-types';
import type { Fixture } from '../records/patch';
import type { Show } from '../records/show';
import type { ShowEdit } from '../show/show-edit';
import { byId } from '../show/show-index';
import { leaveGaps } from '../stage/gaps';
import { describeOnOtherTruss, hangOnOtherTruss, placesOnOtherTruss } from '../stage/other-truss';
import { activePlacements, shownLayout } from '../stage/shown-layout';
import { nearestPiece, placesOf, steelOfLocation } from '../stage/steel';
import {
  ChannelMap,
  describeMovedOn,
  findNearestFreeStartAddress,
  findPlaceProblem,
  gapClosingAddresses,
  summariseMovedOn,
  universeSize,
} from './addresses';
import { fixtureDisplayLabel } from './fixture-types';
import { matchUniverses, nextFreeFixtureNumber } from './patch-fixtures';

/** A new list: one that is added to in the middle of a change would be copied, pictures and all, by everybody who reads it. */
export function addFixtureType(show: Show, personality: Personality): void {
  const personalities = snapshot(show.personalities);
  // A type whose id is already there is left as it is, even if its fields differ.
  if (personalities.some(({ id }) => id === personality.id)) return;
  show.personalities = [...personalities, personality];
}

/** Fields of a fixture as an edit field gives them. */
export type FixtureChange = Omit<Partial<Fixture>, 'id' | 'fixtureNumber' | 'universe' | 'address'> & {
  fixtureNumber?: unknown;
  universe?: unknown;
  address?: unknown;
};

/**
 * Makes the same change to each fixture, one after the other. Numbers and addresses that are taken move on to the next
 * free ones; a fixture for which the change is impossible stays as it was.
 */
export function updateFixtures(show: Show, fixtureIds: readonly string[], change: FixtureChange): ShowEdit {
  const problem = findProblem(show, change);
  const wanted = new Set(fixtureIds);
  // A new type counts as a move, because it can need a different number of channels at the same
  // address. The channel map is built only for moves.
  const moves = ['universe', 'address', 'personalityId'].some((field) => field in change);
  const channels = moves ? new ChannelMap(show.fixtures, show.personalities) : undefined;
  const updated = new Map<string, Fixture>();
  const movedOn: string[] = [];
  let status = problem;
  for (const fixture of show.fixtures) {
    if (problem || !wanted.has(fixture.id)) continue;
    // The order matters: the change is spread over the fixture first, then its raw number,
    // universe and address are overwritten. The old number stands until the next step finds a free
    // one.
    const next: Fixture = {
      ...fixture,
      ...change,
      fixtureNumber: fixture.fixtureNumber,
      universe: clampInteger(change.universe, fixture.universe, 1, highestUniverse),
      address: clampInteger(change.address, fixture.address, 1, universeSize),
    };
    if ('fixtureNumber' in change) {
      // Numbers given earlier in this run count as taken. If two fixtures are both to be 10, the
      // second already sees the first at 10.
      const others = show.fixtures.map((entry) => updated.get(entry.id) ?? entry);
      next.fixtureNumber = nextFreeFixtureNumber(others, change.fixtureNumber, fixture.id);
      const number = Number(change.fixtureNumber);
      if (next.fixtureNumber > number)
        movedOn.push(`Fixture ${number} is taken: ${next.name} is ${next.fixtureNumber}`);
    }
    if (channels) {
      // Further DMX breaks stay where they are, unless those of another type take their places.
      const isRetyped = next.personalityId !== fixture.personalityId;
      const moved = isRetyped ? undefined : 1;
      // Its own channels have to be free before the search. A fixture with ten channels at 1 could
      // not move to 5 otherwise, since it would be in its own way.
      channels.remove(fixture, moved);
      const type = findPersonality(next.personalityId, show.personalities);
      const address = channels.nextFreeInUniverse(next, firstBreakFootprint(type));
      const placed = address && isRetyped ? channels.place({ ...next, address }, highestUniverse) : undefined;
      if (address === undefined || (isRetyped && !placed)) {
        // The old channels go back, or a later fixture could be put on them while this one stays.
        channels.add(fixture, moved);
        status = `No available DMX gap in universe ${next.universe}`;
        continue;
      }
      // Kept before next is overwritten, to tell the wanted place from the one it got.
      const wantedPlace = { universe: next.universe, address: next.address };
      if (placed) Object.assign(next, placed.position);
      else {
        next.address = address;
        channels.add(next, moved);
      }
      movedOn.push(...describeMovedOn(wantedPlace, next, fixture));
    }
    // The nearest free place can be its own: that is nothing to undo.
    if (withFields(fixture, next) !== fixture) updated.set(fixture.id, next);
  }
  // The first message wins: from here on each step speaks only if nothing was said yet, so a
  // universe without a gap is reported before anything else.
  status ??= summariseMovedOn(movedOn);
  if (updated.size === 0) return { status };
  const rehung = 'locationId' in change ? show.fixtures.filter(({ id }) => updated.has(id)) : [];
  const places = placesOnOtherTruss(show, rehung, change.locationId);
  const moved = new Set(places.get(shownLayout(show)?.id ?? '')?.keys());
  status ??= describeLeftBehind(show, [...updated.values()], change, moved);
  status ??= describeOnOtherTruss(show, places, change.locationId);
  if (updated.size > 1) status ??= `Changed ${updated.size} fixtures`;
  const [only] = updated.values();
  return {
    undoLabel: `Edit ${updated.size === 1 && only ? fixtureDisplayLabel(only) : `${updated.size} fixtures`}`,
    status,
    apply(draft) {
      for (const fixture of draft.fixtures) {
        const next = updated.get(fixture.id);
        if (next) Object.assign(fixture, next);
      }
      if (moves) matchUniverses(draft);
      // The draft has the new fields by now, while show.fixtures still says how things were
      // before.
      if ('locationId' in change) leaveGaps(draft, show.fixtures);
      hangOnOtherTruss(draft, places);
    },
  };
}

/** Not every lamp of another location moves by itself, and paper goes to the crew. One within a metre of its steel hangs there. */
function describeLeftBehind(
  show: Show,
  fixtures: readonly Fixture[],
  { locationId }: FixtureChange,
  moved: ReadonlySet<string>,
): string | undefined {
  const location = byId(show.patchLocations).get(locationId ?? '');
  if (!location) return undefined;
  const [former, placements] = [byId(show.fixtures), activePlacements(show)];
  const steel = steelOfLocation(show, location);
  // A fixture can have several places, and a single one too far from the new steel is enough. One
  // without a place is not reported.
  const isElsewhere = (fixture: Fixture) =>
    placesOf([fixture], placements, location).some((place) => !nearestPiece(steel, place, 1));
  // Counts only fixtures whose location really changed and that this edit does not hang on the
  // other truss itself.
  const left = fixtures.filter(
    (fixture) => former.get(fixture.id)?.locationId !== locationId && !moved.has(fixture.id) && isElsewhere(fixture),
  );
  const [first] = left;
  if (!first) return undefined;
  const [who, them] =
    left.length === 1
      ? [`Fixture ${first.fixtureNumber} still stands at its old place`, 'it']
      : [`${left.length} fixtures still stand at their old places`, 'them'];
  return `${who} in the plan: move ${them} to ${location.name} in the Visualiser`;
}

function findProblem(show: Show, change: FixtureChange): string | undefined {
  // A field that is not in the change passes. Text will do if it reads as a number: "12" passes,
  // "12a" gives NaN and is refused.
  const isNumber = (field: 'fixtureNumber' | 'universe' | 'address') =>
    !(field in change) || Number.isFinite(Number(change[field]));
  if (!isNumber('fixtureNumber')) return 'Fixture ID must be a valid number';
  if (!isNumber('universe')) return 'Universe must be a valid number';
  if (!isNumber('address')) return 'DMX address must be a valid number';
  // The place is checked as a whole only if both parts are given; a single one is limited to its
  // range in updateFixtures.
  if ('universe' in change && 'address' in change) {
    const problem = findPlaceProblem({ universe: Number(change.universe), address: Number(change.address) });
    if (problem) return problem;
  }
  const { personalityId } = change;
  // The new type has to be in the show's own list already, so it must be added before fixtures can
  // change to it.
  const isKnown = !('personalityId' in change) || show.personalities.some((entry) => entry.id === personalityId);
  return isKnown ? undefined : 'Fixture personality was not found';
}

/** Puts a fixture, or one of its further DMX breaks, on the free address nearest to where it was dropped. */
export function snapFixture(
  show: Show,
  fixtureId: string,
  universe: number,
  wantedAddress: number,
  dmxBreak = 1,
): ShowEdit {
  const { fixtures, personalities } = show;
  const fixture = fixtures.find((entry) => entry.id === fixtureId);
  const address = findNearestFreeStartAddress(fixtures, personalities, fixtureId, universe, wantedAddress, dmxBreak);
  if (!fixture || address === undefined) {
    return { status: `No adjacent patch position is available in universe ${universe}` };
  }
  const place = `${universe}.${address}`;
  const present = fixtureBreakAddress(fixture, dmxBreak);
  // Nothing would move, so there is no undo step either.
  if (present?.universe === universe && present.address === address) {
    return { status: `${fixture.name} is already snapped at ${place}` };
  }
  return {
    undoLabel: `Snap ${fixture.name} in patch`,
    status: `Moved ${fixture.name} to ${place}`,
    apply(draft) {
      const target = draft.fixtures.find((entry) => entry.id === fixtureId);
      // Break 1 is the fixture's own universe and address; further breaks are kept under their
      // number in dmxBreaks.
      if (target && dmxBreak === 1) Object.assign(target, { universe, address });
      else if (target?.dmxBreaks) target.dmxBreaks[dmxBreak] = { universe, address };
      matchUniverses(draft);
    },
  };
}

/** Moves all later fixtures of a universe up over an empty range. */
export function deletePatchGap(show: Show, gap: { universe: number; start: number; end: number }): ShowEdit {
  const { universe, start, end } = gap;
  const range = `${universe}.${start}-${end}`;
  const addresses = gapClosingAddresses(show.fixtures, show.personalities, universe, start, end);
  if (!addresses?.size) return { status: `Gap ${range} is no longer available` };
  // Both ends belong to the gap: 11 to 20 is 20 - 11 + 1 = 10 channels.
  return {
    undoLabel: `Delete patch gap ${range}`,
    status: `Deleted ${end - start + 1}-channel gap in universe ${universe} and moved later fixtures up`,
    apply(draft) {
      // For a fixture that does not move the map gives undefined, and Object.assign then changes
      // nothing.
      for (const fixture of draft.fixtures) Object.assign(fixture, addresses.get(fixture.id));
    },
  };
}
