import { isSameData } from '../core/identity';
import { ownValue } from '../core/maps';
import { counted } from '../core/text';
import type { Show } from '../records/show';
import { byId } from '../show/show-index';
import { layoutPlacements } from '../stage/layouts';
import { shownLayout } from '../stage/shown-layout';
import { isDrawn } from './visibility';

/** Lamps that hang elsewhere since others joined their location. Until there are drawings nobody has hung them yet. */
export function describeMadeRoom(before: Show, show: Show): string {
  const former = byId(before.fixtures);
  const joins = ({ id, locationId }: Show['fixtures'][0]) => former.get(id)?.locationId !== locationId;
  const joined = new Set(show.fixtures.filter(joins).flatMap(({ locationId }) => locationId ?? []));
  const [formerLayout, layout] = [shownLayout(before), shownLayout(show)];
  if (!show.rigDrawings.sheets.some(isDrawn) || joined.size === 0 || !formerLayout || !layout) return '';
  const [was, is] = [layoutPlacements(before, formerLayout), layoutPlacements(show, layout)];
  const moved = show.fixtures.filter((lamp) => {
    const { id, locationId = '' } = lamp;
    return joined.has(locationId) && !joins(lamp) && !ownValue(layout.fixtures, id) && !isSameData(was[id], is[id]);
  });
  const [place, ...others] = new Set(moved.map(({ locationId }) => locationId));
  if (!place) return '';
  const where = others.length > 0 ? `${others.length + 1} locations` : byId(show.patchLocations).get(place)?.name;
  return `${counted(moved.length, 'fixture')} at ${where} moved to make room: print the drawings again`;
}
