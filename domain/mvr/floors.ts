import type { SceneObject } from '../records/scene';
import { sceneObjectTriangles } from '../rig-drawings/model-triangles';
import { heightOfTopAt, sceneObjectWorldBounds, sidesFromAbove } from '../stage/bounds';
import type { MvrFixture } from './records';

// Names are endless. The floors from which heights count are known by their shape too.

/** Metres. No riser, table or carpet is as large both ways, and few orchestra pits. */
const shortestSide = 5;

/** Metres from the floor of a hall up to its stage. */
const [lowestStage, highestStage] = [0.3, 2.5];

/** Metres. */
const levelEnough = 0.05;

type Lamp = Pick<MvrFixture, 'matrix'>;

/**
 * Says which scenery of a plan is its stage and the floor of its hall: the stage is at zero, the hall larger and lower. Where
 * heights count from the hall or there is only one floor, the lamps tell which one is the stage. Else all stays as it is.
 */
export function findFloors(objects: readonly SceneObject[], lamps: readonly Lamp[] = []): void {
  const largestFirst = objects.map(measure).sort((one, other) => other.area - one.area);
  const isAtZero = ({ top }: Measured) => Math.abs(top) <= levelEnough;
  const isFloor = (measured: Measured) => measured.object.kind === 'scenery' && isPlate(measured);
  const hallsOf = (stage: Measured) =>
    largestFirst.filter((one) => {
      const way = stage.top - one.top;
      const isLower = way >= lowestStage && way <= highestStage;
      return isLower && (one.object.kind === 'floor' || (one.area > stage.area && isFloor(one)));
    });

  const stages = largestFirst.filter(({ object }) => object.kind === 'stage');
  const isElsewhere = stages.some(({ side }) => side >= shortestSide);
  const stage =
    stages.find(isAtZero) ?? (isElsewhere ? undefined : largestFirst.find((one) => isAtZero(one) && isFloor(one)));
  const [hall] = stage ? hallsOf(stage) : [];
  if (stage && hall) {
    stage.object.kind = 'stage';
    hall.object.kind = 'floor';
    return;
  }
  const raised = isElsewhere ? stages[0] : stageUnderLamps(largestFirst.filter(isFloor), lamps, hallsOf);
  if (!raised) return;
  raised.object.kind = 'stage';
  const [below, ...others] = hallsOf(raised);
  if (below && others.length === 0) below.object.kind = 'floor';
}

/** Metres. So high over a deck lamps hang, and so far beside it they hang over something else. */
const [lowestLamp, leastWay] = [2, 2];

/**
 * The one deck over which many lamps hang, and over no other nearly as many. One that is alone in its plan may as well be the
 * floor of a hall, unless lamps hang far beside it.
 */
function stageUnderLamps(
  plates: readonly Measured[],
  lamps: readonly Lamp[],
  hallsOf: (stage: Measured) => readonly Measured[],
): Measured | undefined {
  const points = lamps.map(({ matrix }) => {
    const [x = 0, y = 0, z = 0] = matrix.slice(12);
    return { x, y, z };
  });
  const hungOver = ({ top }: Measured) => points.filter(({ y }) => y >= top + lowestLamp);
  const isUnder = ({ object }: Measured, point: (typeof points)[0]) => heightOfTopAt(object, point) !== undefined;
  const lit = plates.map((plate) => ({
    plate,
    count: hungOver(plate).filter((point) => isUnder(plate, point)).length,
  }));
  return plates.find((plate, index) => {
    const { object, top, bottom } = plate;
    const isRaised = Math.max(top - bottom, bottom) >= lowestStage && top > -levelEnough && top <= highestStage;
    if (!isRaised) return false;
    const [hung, halls, count] = [hungOver(plate), hallsOf(plate), lit[index]?.count ?? 0];
    const others = lit.filter((other) => other.plate !== plate && !halls.includes(other.plate));
    if (count < 4 || count <= hung.length / 3 || others.some((other) => 2 * other.count > count)) return false;
    const { minX, maxX, minZ, maxZ } = sceneObjectWorldBounds(object);
    const middle = { x: (minX + maxX) / 2, z: (minZ + maxZ) / 2 };
    const isBeside = ({ x, y, z }: (typeof points)[0]) => {
      const way = leastWay / Math.hypot(middle.x - x, middle.z - z);
      return way < 1 && !isUnder(plate, { x: x + way * (middle.x - x), y, z: z + way * (middle.z - z) });
    };
    return halls.length > 0 || hung.filter(isBeside).length > 1;
  });
}

interface Measured {
  object: SceneObject;
  /** The shorter one, as seen from above. */
  side: number;
  area: number;
  top: number;
  bottom: number;
}

function measure(object: SceneObject): Measured {
  const { minY, maxY } = sceneObjectWorldBounds(object);
  // A theatre may lie askew on its site.
  const [width = 0, depth = 0] = sidesFromAbove(object) ?? [];
  return { object, side: Math.min(width, depth), area: width * depth, top: maxY, bottom: minY };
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
