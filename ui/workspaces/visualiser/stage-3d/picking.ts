import {
  Box3,
  type Camera,
  type Group,
  Matrix4,
  Quaternion,
  Ray,
  Raycaster,
  type Vector2,
  Vector3,
} from 'three/webgpu';

/** A fixture as the hand finds it. */
export interface PickBox {
  position: readonly [number, number, number];
  hanging: readonly [number, number, number, number];
  bounds: Box3;
  /** Its head may turn out of the bounds, but not out of this. */
  reach: Box3;
}

interface Hit {
  index: number;
  distance: number;
}

const box = new Box3();
const ray = new Ray();
const back = new Quaternion();
const point = new Vector3();

/** The nearest fixture under a ray. Boxes are enough, and hundreds of them take microseconds. */
export function pickFixture(boxes: readonly PickBox[], from: Ray): Hit | undefined {
  let nearest: Hit | undefined;
  for (const [index, { position, hanging, bounds }] of boxes.entries()) {
    back.fromArray(hanging).invert();
    point.fromArray(position);
    ray.origin.copy(from.origin).sub(point).applyQuaternion(back);
    ray.direction.copy(from.direction).applyQuaternion(back);
    box.copy(bounds).expandByScalar(0.03);
    if (!ray.intersectBox(box, point)) continue;
    const distance = point.distanceTo(ray.origin);
    if (!nearest || distance < nearest.distance) nearest = { index, distance };
  }
  return nearest;
}

export function middleOfBox({ position, hanging, bounds }: PickBox, result = new Vector3()): Vector3 {
  return bounds.getCenter(result).applyQuaternion(back.fromArray(hanging)).add(point.fromArray(position));
}

/** What it may take up in the world. */
export function placedReach({ position, hanging, reach }: PickBox): Box3 {
  const place = new Matrix4().compose(new Vector3(...position), new Quaternion(...hanging), new Vector3(1, 1, 1));
  return reach.clone().applyMatrix4(place);
}

const caster = new Raycaster();

/** The ray through a place of the picture, -1..1 both ways. */
export function rayAt(place: Vector2, camera: Camera): Ray {
  caster.setFromCamera(place, camera);
  return caster.ray;
}

/** The nearest thing of the set under a ray that is seen. */
export function pickObject(objects: readonly (readonly [string, Group])[], from: Ray) {
  caster.ray.copy(from);
  let nearest: { id: string; distance: number } | undefined;
  for (const [id, group] of objects) {
    if (!group.visible) continue;
    const [hit] = caster.intersectObject(group, true);
    if (hit && (!nearest || hit.distance < nearest.distance)) nearest = { id, distance: hit.distance };
  }
  return nearest;
}

/** Whether a point is seen within a rectangle of the picture, -1..1 both ways. */
export function isInside(place: Vector3, camera: Camera, from: Vector2, to: Vector2): boolean {
  const { x, y, z } = point.copy(place).project(camera);
  const within = (value: number, a: number, b: number) => value >= Math.min(a, b) && value <= Math.max(a, b);
  return Math.abs(z) < 1 && within(x, from.x, to.x) && within(y, from.y, to.y);
}
