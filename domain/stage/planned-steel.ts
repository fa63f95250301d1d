import { roundToThousandth } from '../core/numbers';
import type { PatchLocation } from '../records/patch';
import type { SceneObject } from '../records/scene';
import type { Show } from '../records/show';
import { byId } from '../show/show-index';
import { sceneObjectCorners } from './bounds';
import { wayAlong } from './positioning';
import { isSteel, lengthOfSteel } from './steel';
import { isDrawnInPlan, isFloorLayoutType, isTrussLayoutType } from './trusses';

// Steel that came with a plan hangs as it was drawn, whatever somebody types for its location.

export const piecesFromPlan = ({ sceneObjects }: Pick<Show, 'sceneObjects'>, location: PatchLocation): SceneObject[] =>
  sceneObjects.filter((object) => isSteel(object) && object.locationId === location.id);

/** What is the location's without doubt, also when its length is wrong. */
function steelFromPlan(show: Show, location: PatchLocation): SceneObject[] {
  const linked = byId(show.sceneObjects).get(location.sceneObjectId ?? '');
  if (linked) return isSteel(linked) && isDrawnInPlan(linked) ? [linked] : [];
  return piecesFromPlan(show, location);
}

/** Whether only the lamps of a plan tell how long a truss is, and how high it hangs. */
export const isAssumedTruss = ({ layoutType, plannedLayoutType }: PatchLocation, isDrawn: boolean) =>
  !isDrawn && isTrussLayoutType(layoutType) && plannedLayoutType === layoutType;

/** Such a location needs no truss of the desk's own: it has its steel, or its lamps alone tell where it hangs. */
export const hangsByPlan = (show: Show, location: PatchLocation): boolean =>
  steelFromPlan(show, location).length > 0 || isAssumedTruss(location, false);

/** The length that a location takes when somebody types one, and what to say if that is another. */
export function lengthToTake(show: Show, location: PatchLocation, typed: number): { length: number; status?: string } {
  const steel = steelFromPlan(show, location);
  const { name, layoutType } = location;
  if (steel.length === 0 || isFloorLayoutType(layoutType)) return { length: typed };
  const isBoom = layoutType === 'vertical-boom';
  const length = roundToThousandth(isBoom ? topOf(steel) : lengthAlong(location, steel));
  if (length === typed) return { length };
  return { length, status: `${name} is still ${length} m ${isBoom ? 'high' : 'long'}, like its steel in the plan` };
}

const topOf = (steel: readonly SceneObject[]) => Math.max(...steel.flatMap(sceneObjectCorners).map(({ y }) => y));

function lengthAlong(location: PatchLocation, steel: readonly SceneObject[]): number {
  const [piece] = steel;
  if (piece && piece.id === location.sceneObjectId) return lengthOfSteel(piece);
  const way = wayAlong(location);
  const along = steel.flatMap(sceneObjectCorners).map(({ x, z }) => x * way.x + z * way.z);
  return Math.max(...along) - Math.min(...along);
}
