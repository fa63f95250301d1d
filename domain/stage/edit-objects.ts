import { rotationMatrix, transformPoint, withSmallerTurns } from '../core/matrix';
import type { SceneObject, Vector3 } from '../records/scene';
import { rigidMove } from './location-objects';

export type Axis = keyof Vector3;

const axisPlaces: Readonly<Record<Axis, number>> = { x: 12, y: 13, z: 14 };

type Placed = Pick<SceneObject, 'matrix'>;

/** Metres. */
export function sceneObjectPosition({ matrix }: Placed): Vector3 {
  const [x = 0, y = 0, z = 0] = matrix.slice(12, 15);
  return { x, y, z };
}

/** Changes the object. Its former matrix stays as it was. */
export function setSceneObjectAxis(object: Placed, axis: Axis, metres: number): void {
  object.matrix = object.matrix.with(axisPlaces[axis], metres);
}

/** Degrees about X, Y and Z, in that order, whatever the object's scale. */
export function sceneObjectRotation({ matrix }: Placed): Vector3 {
  const [across = [], up = [], deep = []] = [0, 4, 8].map((start) => {
    const axis = matrix.slice(start, start + 3);
    const length = Math.hypot(...axis) || 1;
    return axis.map((value) => value / length);
  });
  const degrees = (radians: number) => (radians * 180) / Math.PI + 0;
  return withSmallerTurns({
    x: degrees(Math.atan2(-(deep[1] ?? 0), deep[2] ?? 1)),
    y: degrees(Math.asin(Math.min(1, Math.max(-1, deep[0] ?? 0)))),
    z: degrees(Math.atan2(-(up[0] ?? 0), across[0] ?? 1)),
  });
}

/** The other two angles stay, and so does the point about which it turns: its own place or this one. Changes the object. */
export function setSceneObjectRotationAxis(object: Placed, axis: Axis, angle: number, about?: Vector3): void {
  const former = object.matrix;
  const position = sceneObjectPosition(object);
  // A scale goes.
  object.matrix = rotationMatrix({ ...sceneObjectRotation(object), [axis]: angle }, position);
  if (!about) return;
  const { x, y, z } = transformPoint(rigidMove(former, object.matrix), about);
  const place = [position.x + about.x - x, position.y + about.y - y, position.z + about.z - z];
  object.matrix = [...object.matrix.slice(0, 12), ...place, 1];
}

/** The one of the others whose origin is nearest; of equals the first. */
export function nearestSceneObject(object: SceneObject, others: readonly SceneObject[]): SceneObject | undefined {
  const from = sceneObjectPosition(object);
  let nearest: SceneObject | undefined;
  let shortest = Number.POSITIVE_INFINITY;
  for (const other of others) {
    if (other.id === object.id) continue;
    const to = sceneObjectPosition(other);
    const distance = Math.hypot(to.x - from.x, to.y - from.y, to.z - from.z);
    if (distance >= shortest) continue;
    nearest = other;
    shortest = distance;
  }
  return nearest;
}
