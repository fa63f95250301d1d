import { memoised } from '../core/identity';
import { multiplyMatrices, transformPoint } from '../core/matrix';
import type { SceneObject } from '../records/scene';
import { sceneObjectPlacement } from './location-objects';

/** Degrees. Whoever drags one thing of thousands changes only that. */
export const rotationOf = memoised((object: Pick<SceneObject, 'matrix'>) => sceneObjectPlacement(object).rotation);

/** Degrees between the edges of a thing and those of the plan, up to 45 either way; 0 where nobody sees a difference. */
export function turnFromSquare(object: Pick<SceneObject, 'matrix'>): number {
  const rotation = rotationOf(object);
  const turn = rotation - 90 * Math.round(rotation / 90);
  return Math.abs(turn) < 0.5 ? 0 : turn;
}

/** About a point of the plan. */
export function turnObject(
  object: SceneObject,
  turn: readonly number[],
  { x: centreX, z: centreZ }: { x: number; z: number },
): SceneObject {
  const turned = multiplyMatrices(turn, object.matrix);
  const [x = 0, y = 0, z = 0] = object.matrix.slice(12);
  const origin = transformPoint(turn, { x: x - centreX, y, z: z - centreZ });
  return { ...object, matrix: [...turned.slice(0, 12), origin.x + centreX, origin.y, origin.z + centreZ, 1] };
}
