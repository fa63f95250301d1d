import { groupBy } from '../core/maps';
import { interleaveFixturesByType, spreadPosition } from '../core/order';
import { snapshot } from '../core/snapshot';
import type { Show } from '../records/show';
import { fixturePositionOnLocation, patchLocationGeometry } from './location-geometry';
import { mirrorActiveLayout, positionAlongSceneObject } from './location-objects';
import { sortedPatchLocations } from './locations';
import { shownLayout } from './shown-layout';
import { endsOfSteel, plannedSteel } from './steel';
import { isTrussLayoutType } from './trusses';

/**
 * Spreads the fixtures of locations (all, when none are named) evenly along them, in one layout or in every one. Changes
 * the show; returns how many placements it made.
 */
export function autoPositionFixturesOnLocations(
  show: Show,
  locationIds?: readonly string[],
  mode: 'fixture-number' | 'by-type' = 'fixture-number',
  everyLayout = false,
  layoutId?: string,
): number {
  const target = shownLayout(show, layoutId);
  if (!target) return 0;
  const layouts = everyLayout ? show.visualiserLayouts : [target];
  const byType = mode === 'by-type';
  const locations = sortedPatchLocations({ patchLocations: snapshot(show.patchLocations) });
  const sceneObjects = snapshot(show.sceneObjects);
  const fixturesByLocation = groupBy(snapshot(show.fixtures), (fixture) => fixture.locationId);
  let placed = 0;
  for (const [place, location] of locations.entries()) {
    if (locationIds && !locationIds.includes(location.id)) continue;
    const hung = fixturesByLocation.get(location.id) ?? [];
    const fixtures = byType ? interleaveFixturesByType(hung) : hung.sort((a, b) => a.fixtureNumber - b.fixtureNumber);
    const object = sceneObjects.find((entry) => entry.id === location.sceneObjectId);
    const truss = object && isTrussLayoutType(location.layoutType) ? object : undefined;
    const geometry = patchLocationGeometry(location, place, locations.length, sceneObjects);
    const isRow = !object && isTrussLayoutType(location.layoutType);
    const [piece, ...others] = isRow ? plannedSteel({ sceneObjects, patchLocations: locations }, location) : [];
    const [left, right] = piece ? endsOfSteel([piece, ...others]).map(({ low }) => low.y) : [];
    for (const [index, { id, trussChord }] of fixtures.entries()) {
      const along = spreadPosition(index, fixtures.length, byType);
      const height = left !== undefined && right !== undefined && { elevation: left + along * (right - left) };
      for (const layout of layouts) {
        layout.fixtures[id] = truss
          ? positionAlongSceneObject(location, truss, along, trussChord)
          : { ...fixturePositionOnLocation(geometry, index, fixtures.length, trussChord, byType), ...height };
        placed++;
      }
    }
  }
  mirrorActiveLayout(show);
  return placed;
}
