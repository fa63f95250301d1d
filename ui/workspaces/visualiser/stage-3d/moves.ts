import { Euler, Matrix4, Quaternion, Vector3 } from 'three/webgpu';
import type { HandleMove } from './handles';
import type { StageFixture, StageTransform } from './state';

/** Where a fixture stands after a drag about a middle. */
export function movedTransform(
  { position, rotation }: StageTransform,
  move: HandleMove,
  middle: Vector3,
): StageTransform {
  const place = movedPlace(new Vector3(position.x, position.y, position.z), move, middle);
  const turn = move.turn.clone().multiply(new Quaternion().setFromEuler(new Euler(rotation.x, rotation.y, rotation.z)));
  const { x, y, z } = new Euler().setFromQuaternion(turn);
  return { position: { x: place.x, y: place.y, z: place.z }, rotation: { x, y, z } };
}

/** The same for a thing of the set. */
export function movedMatrix(matrix: readonly number[], { way, turn }: HandleMove, middle: Vector3): number[] {
  return new Matrix4()
    .makeTranslation(middle.clone().add(way))
    .multiply(new Matrix4().makeRotationFromQuaternion(turn))
    .multiply(new Matrix4().makeTranslation(middle.clone().negate()))
    .multiply(new Matrix4().fromArray(matrix))
    .toArray();
}

/** The fixture while it is dragged. It may leave its floor for a deeper one. */
export function heldFixture(fixture: StageFixture, move: HandleMove, middle: Vector3): StageFixture {
  const transform = movedTransform(fixture.transform, move, middle);
  return { ...fixture, transform, floor: Math.min(fixture.floor ?? 0, transform.position.y) };
}

const movedPlace = (place: Vector3, { way, turn }: HandleMove, middle: Vector3): Vector3 =>
  place.sub(middle).applyQuaternion(turn).add(middle).add(way);
