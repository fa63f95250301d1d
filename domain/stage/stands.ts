import type { SceneObject, SceneObjectKind, Vector3 } from '../records/scene';
import { heightOfTopAt } from './bounds';

// Lamps on stands: many plans have only the lamps.

/** Metres from the floor to the highest lamp on a stand. */
export const highestStand = 3;

const floors: ReadonlySet<SceneObjectKind> = new Set(['stage', 'floor', 'platform', 'dance-floor', 'stairs']);

/** A lamp stands no deeper in its floor than that, in metres. */
const sunk = 0.1;

/** Metres from zero to the floor or the deck that is under a lamp. Without one it stands on the ground, or in a pit. */
export function floorUnder(objects: readonly SceneObject[], { x, y, z }: Vector3): number {
  const tops = objects.flatMap((object) => (floors.has(object.kind) ? (heightOfTopAt(object, { x, z }) ?? []) : []));
  const under = tops.filter((top) => top <= y + sunk);
  return under.length > 0 ? Math.max(...under) : Math.min(0, y);
}

export const heightOverFloor = (objects: readonly SceneObject[], lamp: Vector3): number =>
  lamp.y - floorUnder(objects, lamp);
