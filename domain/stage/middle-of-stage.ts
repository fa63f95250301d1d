import type { SceneObject, Vector3 } from '../records/scene';
import type { Show } from '../records/show';
import { boundsOfPoints, sceneObjectCorners } from './bounds';
import { stageDepth, stageWidth } from './placement';

type FloorPoint = Pick<Vector3, 'x' | 'z'>;

const zero: FloorPoint = { x: 0, z: 0 };

/** Metres. Many plans begin a little before the stage. */
const nearEnough = 2;

/**
 * The middle of a stage that is not where zero is. At the desk it lies around zero, but the plan of an office may begin at a
 * corner of the building. A plan that names no stage has it where its lamps hang.
 */
export function stageAwayFromZero(
  { sceneObjects, mvrScene }: Pick<Show, 'sceneObjects' | 'mvrScene'>,
  lamps: readonly Vector3[],
) {
  if (!mvrScene) return undefined;
  const decks = sceneObjects.filter(isStage);
  const box = boundsOfPoints(decks.length > 0 ? decks.flatMap(sceneObjectCorners) : lamps);
  if (!box) return undefined;
  const { min, max } = box;
  const [x, z] = [(min.x + max.x) / 2, (min.z + max.z) / 2];
  const [aside, away] = [Math.abs(x), Math.abs(z)];
  const isOnOurs = aside <= stageWidth / 2 && away <= stageDepth / 2;
  // Zero may be the middle of an edge, of a turned stage too, but hardly a corner.
  const isUnder = (['x', 'z'] as const).every((axis) => min[axis] <= nearEnough && max[axis] >= -nearEnough);
  if (isOnOurs || (isUnder && Math.min(aside, away) <= stageWidth / 4)) return undefined;
  return { x, z, min, max, hasDecks: decks.length > 0 };
}

/**
 * Where somebody looks who looks at the stage, in whole metres: at zero, or else where other plans begin, in the middle of the
 * front edge. `audience` is the angle at which that lies.
 */
export function middleOfStage(
  show: Pick<Show, 'sceneObjects' | 'mvrScene'>,
  lamps: readonly Vector3[],
  audience: number,
): FloorPoint {
  const stage = stageAwayFromZero(show, lamps);
  if (!stage) return zero;
  const { x, z, min, max, hasDecks } = stage;
  const [across, deep] = [Math.sin(audience), Math.cos(audience)];
  const toFront = hasDecks ? (Math.abs(across) * (max.x - min.x) + Math.abs(deep) * (max.z - min.z)) / 2 : 0;
  return { x: Math.round(x + across * toFront), z: Math.round(z + deep * toFront) };
}

const isStage = ({ kind }: SceneObject) => kind === 'stage';
