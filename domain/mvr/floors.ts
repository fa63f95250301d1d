import type { SceneObject } from '../records/scene';
import { sceneObjectTriangles } from '../rig-drawings/model-triangles';
import { sceneObjectWorldBounds } from '../stage/bounds';

// Names are endless. The floors from which heights count are known by their shape too.

/** Metres. No riser, table or carpet is as large both ways, and few orchestra pits. */
const shortestSide = 5;

/** Metres from the floor of a hall up to its stage. */
const [lowestStage, highestStage] = [0.3, 2.5];

/** Metres. */
const levelEnough = 0.05;

/**
 * Says which scenery of a plan is its stage and the floor of its hall: the stage is at zero, the hall larger and lower.
 * Where a plan has only one floor, or its stage is elsewhere, all stays as it is.
 */
export function findFloors(objects: readonly SceneObject[]): void {
  const largestFirst = objects.map(measure).sort((one, other) => other.area - one.area);
  const isAtZero = ({ top }: Measured) => Math.abs(top) <= levelEnough;
  const isLower = ({ top }: Measured) => -top >= lowestStage && -top <= highestStage;
  const isFloor = (measured: Measured) => measured.object.kind === 'scenery' && isPlate(measured);

  const stages = largestFirst.filter(({ object }) => object.kind === 'stage');
  const isElsewhere = stages.some(({ side }) => side >= shortestSide);
  const stage =
    stages.find(isAtZero) ?? (isElsewhere ? undefined : largestFirst.find((one) => isAtZero(one) && isFloor(one)));
  if (!stage) return;
  const hall = largestFirst.find(
    (one) => isLower(one) && (one.object.kind === 'floor' || (one.area > stage.area && isFloor(one))),
  );
  if (!hall) return;
  stage.object.kind = 'stage';
  hall.object.kind = 'floor';
}

interface Measured {
  object: SceneObject;
  /** The shorter one, as seen from above. */
  side: number;
  area: number;
  top: number;
}

function measure(object: SceneObject): Measured {
  const { minX, maxX, maxY, minZ, maxZ } = sceneObjectWorldBounds(object);
  const [width, depth] = [maxX - minX, maxZ - minZ];
  return { object, side: Math.min(width, depth), area: width * depth, top: maxY };
}

/** Whether most of a large thing is level at its top. Rows of seats are as large and as low as a stage. */
function isPlate({ object, side, area, top }: Measured): boolean {
  if (side < shortestSide) return false;
  if (!object.assetDataUrl) return true;
  // The underside of a thin one is as high, and turned the other way.
  const covered = { up: 0, down: 0 };
  for (const [a, b, c] of sceneObjectTriangles(object)) {
    if (Math.min(a.y, b.y, c.y) < top - levelEnough) continue;
    const size = ((b.z - a.z) * (c.x - a.x) - (b.x - a.x) * (c.z - a.z)) / 2;
    covered[size > 0 ? 'up' : 'down'] += Math.abs(size);
  }
  return Math.max(covered.up, covered.down) > 0.7 * area;
}
