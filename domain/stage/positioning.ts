import { groupBy } from '../core/maps';
import { interleaveFixturesByType, spreadPosition } from '../core/order';
import { snapshot } from '../core/snapshot';
import type { Fixture, PatchLocation } from '../records/patch';
import type { Show } from '../records/show';
import type { VisualiserLayoutPosition } from '../records/visualiser';
import { fixturePositionOnLocation, patchLocationGeometry } from './location-geometry';
import { mirrorActiveLayout, positionAlongSceneObject } from './location-objects';
import { sortedPatchLocations } from './locations';
import { fixturePosition3D } from './placement';
import { shownLayout } from './shown-layout';
import { floorUnder, highestStand } from './stands';
import { endsOfBoom, endsOfSteel, plannedSteel, steelOfLocation } from './steel';
import { defaultTrimHeight, isFloorLayoutType, isTrussLayoutType } from './trusses';

/**
 * Spreads the fixtures of locations (all, when none are named) evenly along them, in one layout or in every one: anew,
 * wherever somebody has placed them before. Changes the show; returns how many placements it made.
 */
export function autoPositionFixturesOnLocations(
  show: Show,
  locationIds?: readonly string[],
  mode: DistributionMode = 'fixture-number',
  everyLayout = false,
  layoutId?: string,
): number {
  const target = shownLayout(show, layoutId);
  if (!target) return 0;
  const layouts = everyLayout ? show.visualiserLayouts : [target];
  const stage = { patchLocations: snapshot(show.patchLocations), sceneObjects: snapshot(show.sceneObjects) };
  const fixturesByLocation = groupBy(snapshot(show.fixtures), (fixture) => fixture.locationId);
  let placed = 0;
  for (const location of sortedPatchLocations(stage)) {
    if (locationIds && !locationIds.includes(location.id)) continue;
    const fixtures = inOrder(fixturesByLocation.get(location.id) ?? [], mode);
    const place = placesAlong(stage, location);
    for (const [index, { id, trussChord }] of fixtures.entries()) {
      for (const layout of layouts) {
        layout.fixtures[id] = place(index, fixtures.length, trussChord, mode === 'by-type');
        placed++;
      }
    }
  }
  mirrorActiveLayout(show);
  return placed;
}

export type DistributionMode = 'fixture-number' | 'by-type';

export const inOrder = (fixtures: readonly Fixture[], mode: DistributionMode): Fixture[] =>
  mode === 'by-type'
    ? interleaveFixturesByType(fixtures)
    : fixtures.toSorted((a, b) => a.fixtureNumber - b.fixtureNumber);

/** Where the `index`-th of `count` fixtures goes that nobody has placed; `inset` leaves both ends free. */
export type PlaceAlong = (
  index: number,
  count: number,
  trussChord?: string,
  inset?: boolean,
) => VisualiserLayoutPosition;

export function placesAlong(stage: Pick<Show, 'patchLocations' | 'sceneObjects'>, location: PatchLocation): PlaceAlong {
  const object = stage.sceneObjects.find(({ id }) => id === location.sceneObjectId);
  const isTruss = isTrussLayoutType(location.layoutType);
  if (object && isTruss) {
    return (index, count, trussChord, inset) =>
      positionAlongSceneObject(location, object, spreadPosition(index, count, inset), trussChord);
  }
  if (isPlannedBoom(location)) {
    const place = placeUpBoom(stage, location);
    // Both ends stay free: none of them lies on the floor.
    return (index, count) => place(spreadPosition(index, count, true));
  }
  const drawn = drawnPlaces(stage, location);
  if (isFloorLayoutType(location.layoutType)) {
    return (...slot) => {
      const place = drawn(...slot);
      const { x, y, z } = fixturePosition3D(place, defaultTrimHeight(location.layoutType));
      // What is higher than any stand is the roof of a stage.
      const deck = floorUnder(stage.sceneObjects, { x, y: highestStand, z });
      return deck > y ? { ...place, elevation: deck } : place;
    };
  }
  const [piece, ...others] = isTruss ? plannedSteel(stage, location) : [];
  if (!piece) return drawn;
  const [left, right] = endsOfSteel([piece, ...others]).map(({ low }) => low.y) as [number, number];
  return (index, count, trussChord, inset) => {
    const elevation = left + spreadPosition(index, count, inset) * (right - left);
    return { ...drawn(index, count, trussChord, inset), elevation };
  };
}

/** A boom of the desk's own lies on the plan, where its lamps are seen side by side. One from a plan stands. */
export const isPlannedBoom = ({ layoutType, plannedLayoutType }: PatchLocation) =>
  layoutType === 'vertical-boom' && plannedLayoutType === layoutType;

/** From the foot of a boom, at 0, to its top, at 1. */
export function placeUpBoom(
  stage: Pick<Show, 'patchLocations' | 'sceneObjects'>,
  location: PatchLocation,
): (along: number) => VisualiserLayoutPosition {
  const { low, high } = endsOfBoom(stage, steelOfLocation(stage, location), location);
  const drawn = drawnPlaces(stage, location)(0, 1);
  const { visualiserX: x = drawn.x, visualiserY: y = drawn.y } = location;
  return (along) => ({ ...drawn, x, y, elevation: low + along * (high - low) });
}

/** The same along the line that the plan shows for the location. */
export function drawnPlaces(stage: Pick<Show, 'patchLocations' | 'sceneObjects'>, location: PatchLocation): PlaceAlong {
  const locations = sortedPatchLocations(stage);
  const geometry = patchLocationGeometry(location, locations.indexOf(location), locations.length, stage.sceneObjects);
  return (index, count, trussChord, inset) => fixturePositionOnLocation(geometry, index, count, trussChord, inset);
}
