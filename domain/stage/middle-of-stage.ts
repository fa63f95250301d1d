import type { SceneObject, Vector3 } from '../records/scene';
import type { Show } from '../records/show';
import { boundsOfPoints, sceneObjectCorners } from './bounds';
import { stageDepth, stageWidth } from './placement';

type FloorPoint = Pick<Vector3, 'x' | 'z'>;

const zero: FloorPoint = { x: 0, z: 0 };

/** Metres. Many plans begin a little before the stage. */
const nearEnough = 2;

/**
 * Where the stage is, in whole metres. At the desk it lies around zero, but the plan of an office may begin at a corner of the
 * building: then it is where others begin, in the middle of the front edge. `audience` is the angle at which that lies. A
 * plan that names no stage has it where its lamps hang.
 */
export function middleOfStage(
  { sceneObjects, mvrScene }: Pick<Show, 'sceneObjects' | 'mvrScene'>,
  lamps: readonly Vector3[],
  audience: number,
): FloorPoint {
  if (!mvrScene) return zero;
  const decks = sceneObjects.filter(isStage);
  const box = boundsOfPoints(decks.length > 0 ? decks.flatMap(sceneObjectCorners) : lamps);
  if (!box) return zero;
  const { min, max } = box;
  const [x, z] = [(min.x + max.x) / 2, (min.z + max.z) / 2];
  const [aside, away] = [Math.abs(x), Math.abs(z)];
  const isOnOurs = aside <= stageWidth / 2 && away <= stageDepth / 2;
  // Zero may be the middle of an edge, of a turned stage too, but hardly a corner.
  const isUnder = (['x', 'z'] as const).every((axis) => min[axis] <= nearEnough && max[axis] >= -nearEnough);
  if (isOnOurs || (isUnder && Math.min(aside, away) <= stageWidth / 4)) return zero;
  const [across, deep] = [Math.sin(audience), Math.cos(audience)];
  const toFront = decks.length > 0 ? (Math.abs(across) * (max.x - min.x) + Math.abs(deep) * (max.z - min.z)) / 2 : 0;
  return { x: Math.round(x + across * toFront), z: Math.round(z + deep * toFront) };
}

const isStage = ({ kind }: SceneObject) => kind === 'stage';
