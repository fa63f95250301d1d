import { ownValue } from '../core/maps';
import { counted } from '../core/text';
import type { Fixture } from '../records/patch';
import type { Show } from '../records/show';
import { byId } from '../show/show-index';
import { layoutPlacements, trimHeightOf } from '../stage/layouts';
import { fixturePosition3D, isFar } from '../stage/placement';
import { activePlacements, shownLayout } from '../stage/shown-layout';
import { isDrawn } from './visibility';

/**
 * Lamps that hang elsewhere since others joined their location, or since some there have other numbers, by which they hang.
 * Until there are drawings nobody has hung them yet.
 */
export function describeMadeRoom(before: Show, show: Show): string {
  const former = byId(before.fixtures);
  const joins = ({ id, locationId }: Fixture) => former.get(id)?.locationId !== locationId;
  const isRenumbered = ({ id, fixtureNumber }: Fixture) => former.get(id)?.fixtureNumber !== fixtureNumber;
  const placesOf = (lamps: readonly Fixture[]) => new Set(lamps.flatMap(({ locationId }) => locationId ?? []));
  const joined = placesOf(show.fixtures.filter(joins));
  const changed = placesOf(show.fixtures.filter((lamp) => joins(lamp) || isRenumbered(lamp)));
  if (!isAnyDrawn(show) || changed.size === 0) return '';
  // Those that somebody has placed stay.
  const placed = activePlacements(show);
  const isMoved = (lamp: Fixture) => changed.has(lamp.locationId ?? '') && !joins(lamp) && !ownValue(placed, lamp.id);
  const moved = movedLamps(before, show).filter(isMoved);
  const [place, ...others] = new Set(moved.map(({ locationId }) => locationId));
  if (!place) return '';
  const where = others.length > 0 ? `${others.length + 1} locations` : byId(show.patchLocations).get(place)?.name;
  const why = joined.has(place) ? ' to make room' : '';
  return `${counted(moved.length, 'fixture')} at ${where} moved${why}${printAgain}`;
}

/** Lamps that hang elsewhere since what they hung on is gone, or since their location hangs on something else. */
export function describeRehung(before: Show, show: Show): string {
  const { length } = movedLamps(before, show);
  if (length === 0) return '';
  return `${counted(length, 'fixture')} ${length === 1 ? 'hangs' : 'hang'} elsewhere now${isAnyDrawn(show) ? printAgain : ''}`;
}

const printAgain = ': print the drawings again';

const isAnyDrawn = ({ rigDrawings }: Show) => rigDrawings.sheets.some(isDrawn);

function movedLamps(before: Show, show: Show): Fixture[] {
  const [formerLayout, layout] = [shownLayout(before), shownLayout(show)];
  if (!formerLayout || !layout) return [];
  const [was, is] = [layoutPlacements(before, formerLayout), layoutPlacements(show, layout)];
  return show.fixtures.filter((lamp) => {
    const [from, to] = [was[lamp.id], is[lamp.id]];
    if (!from || !to) return false;
    return isFar(fixturePosition3D(from, trimHeightOf(before, lamp)), fixturePosition3D(to, trimHeightOf(show, lamp)));
  });
}
