import { groupBy } from '../core/maps';
import { snapshot } from '../core/snapshot';
import type { Fixture, PatchLocation } from '../records/patch';
import type { Show } from '../records/show';
import { byId } from '../show/show-index';
import { inOrder } from './positioning';

// Lamps that nobody has placed hang evenly along their location. When some leave it the others stay where they are, as
// somebody may have hung them by then.

/** Who hangs where along the location. Newcomers fill the gaps; without room for all of them, all hang evenly anew. */
function slotsAlong({ slots = [] }: PatchLocation, fixtures: readonly Fixture[]): (Fixture | undefined)[] {
  const lamps = inOrder(fixtures, 'fixture-number');
  if (slots.length < lamps.length) return lamps;
  const newcomers = lamps.filter(({ id }) => !slots.includes(id));
  return slots.map((id) => byId(lamps).get(id) ?? newcomers.shift());
}

/** For after a change of the show: keeps the places free of those `former` fixtures that have left their location. */
export function leaveGaps(show: Show, former: readonly Fixture[]): void {
  const now = new Map(snapshot(show.fixtures).map(({ id, locationId }) => [id, locationId]));
  const lampsOf = groupBy(former, ({ locationId }) => locationId);
  for (const [index, location] of snapshot(show.patchLocations).entries()) {
    const lamps = lampsOf.get(location.id) ?? [];
    const stays = (lamp?: Fixture) => lamp !== undefined && now.get(lamp.id) === location.id;
    if (lamps.every(stays)) continue;
    const slots = slotsAlong(location, lamps).map((lamp) => (lamp && stays(lamp) ? lamp.id : ''));
    const changed = show.patchLocations[index];
    if (changed) changed.slots = slots.some(Boolean) ? slots : undefined;
  }
}

/** The fixtures in the order in which they hang, with one that is nobody's in each gap. */
export function withGaps({ fixtures, patchLocations }: Pick<Show, 'fixtures' | 'patchLocations'>): readonly Fixture[] {
  const locations = byId(patchLocations.filter(({ slots }) => slots));
  if (locations.size === 0) return fixtures;
  return [...groupBy(fixtures, ({ locationId = '' }) => locationId)].flatMap(([id, lamps]) => {
    const [location, [any]] = [locations.get(id), lamps];
    if (!location || !any) return lamps;
    const gap = { ...any, id: `gap ${id}` };
    return slotsAlong(location, lamps).map((lamp = gap, fixtureNumber) => ({ ...lamp, fixtureNumber }));
  });
}
