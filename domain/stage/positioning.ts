import { groupBy } from '../core/maps';
import { medianOrDefault } from '../core/numbers';
import { interleaveFixturesByType, spreadPosition } from '../core/order';
import { snapshot } from '../core/snapshot';
import type { Personality } from '../records/fixture-types';
import type { Fixture, PatchLocation } from '../records/patch';
import type { Vector3 } from '../records/scene';
import type { Show } from '../records/show';
import type { VisualiserLayoutPosition } from '../records/visualiser';
import { byId } from '../show/show-index';
import { isDrawnStanding } from '../visualiser/gdtf-models';
import { fixturePositionOnLocation, patchLocationGeometry } from './location-geometry';
import { mirrorActiveLayout, positionAlongSceneObject } from './location-objects';
import { sortedPatchLocations } from './locations';
import { fixturePosition3D, layoutPositionFrom3D, stagePositionFrom2D, turnedOver } from './placement';
import { shownLayout } from './shown-layout';
import { floorUnder, highestStand } from './stands';
import { endsOfBoom, endsOfSteel, middleOfSteel, placesOf, plannedSteel, radiusOfRing, steelOfLocation } from './steel';
import { defaultTrimHeight, hangingDepthOffset, isFloorLayoutType, isTrussLayoutType } from './trusses';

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
  const [placements, personalities] = [snapshot(target.fixtures), snapshot(show.personalities)];
  const fixturesByLocation = groupBy(snapshot(show.fixtures), (fixture) => fixture.locationId);
  let placed = 0;
  for (const location of sortedPatchLocations(stage)) {
    if (locationIds && !locationIds.includes(location.id)) continue;
    const fixtures = inOrder(fixturesByLocation.get(location.id) ?? [], mode);
    const mount = mounting(personalities, location);
    const place = placesAlong(stage, location, placesOf(fixtures, placements, location));
    for (const [index, { id, personalityId, trussChord }] of fixtures.entries()) {
      for (const layout of layouts) {
        layout.fixtures[id] = mount(place(index, fixtures.length, trussChord, mode === 'by-type'), personalityId);
        placed++;
      }
    }
  }
  mirrorActiveLayout(show);
  return placed;
}

/** Turns lamps of these types as they hang, or stand on the floor, until somebody turns them. */
export function mounting(types: readonly Personality[], { layoutType }: PatchLocation) {
  return (place: VisualiserLayoutPosition, typeId: string): VisualiserLayoutPosition => {
    const type = byId(types).get(typeId);
    const turned = isFloorLayoutType(layoutType) ? { ...place, rotationX: 180 } : place;
    return type && isDrawnStanding(type) ? turnedOver(turned) : turned;
  };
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

/** `hung` are those of its lamps that hang there already. */
export function placesAlong(
  stage: Pick<Show, 'patchLocations' | 'sceneObjects'>,
  location: PatchLocation,
  hung: readonly Vector3[],
): PlaceAlong {
  const object = stage.sceneObjects.find(({ id }) => id === location.sceneObjectId);
  const isTruss = isTrussLayoutType(location.layoutType);
  if (radiusOfRing(stage.sceneObjects, location)) {
    const [piece, ...others] = steelOfLocation(stage, location);
    const around = drawnPlaces(stage, location);
    const elevation = piece && middleOfSteel([piece, ...others]).y;
    return (...slot) => ({ ...around(...slot), elevation });
  }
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
      return deck > y || deck < 0 ? { ...place, elevation: deck } : place;
    };
  }
  const ends = isTruss ? endsOfPlannedTruss(stage, location, hung) : undefined;
  if (!ends) return drawn;
  const [left, right] = ends;
  const { x: across, z: deep } = wayAlong(location);
  return (index, count, trussChord, inset) => {
    const along = spreadPosition(index, count, inset);
    const at = (axis: keyof Vector3) => left[axis] + along * (right[axis] - left[axis]);
    const depth = hangingDepthOffset(trussChord);
    const plan = layoutPositionFrom3D({ x: at('x') - depth * deep, z: at('z') + depth * across });
    return { ...drawn(index, count, trussChord, inset), ...plan, elevation: at('y') };
  };
}

/** Of length 1, on the plan. */
export const wayAlong = ({ visualiserRotation = 0 }: PatchLocation) => {
  const turn = (visualiserRotation / 180) * Math.PI;
  return { x: Math.cos(turn), z: Math.sin(turn) };
};

/**
 * The ends of a truss that hangs where a plan has it, which may be far outside the stage. A plan without its steel still
 * says where it runs, and its lamps how high.
 */
function endsOfPlannedTruss(
  stage: Pick<Show, 'patchLocations' | 'sceneObjects'>,
  location: PatchLocation,
  hung: readonly Vector3[],
): [Vector3, Vector3] | undefined {
  const [piece, ...others] = plannedSteel(stage, location);
  if (piece) return endsOfSteel([piece, ...others]).map(({ low }) => low) as [Vector3, Vector3];
  const { layoutType, plannedLayoutType, lengthMeters, visualiserX, visualiserY } = location;
  if (plannedLayoutType !== layoutType || visualiserX === undefined || hung.length === 0) return undefined;
  const heights = hung.map(({ y }) => y);
  const middle = stagePositionFrom2D({ x: visualiserX, y: visualiserY }, medianOrDefault(heights, 0));
  const way = wayAlong(location);
  const endAt = (metres: number) => ({ ...middle, x: middle.x + metres * way.x, z: middle.z + metres * way.z });
  return [endAt(-lengthMeters / 2), endAt(lengthMeters / 2)];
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
