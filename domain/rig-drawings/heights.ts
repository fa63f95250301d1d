import type { Show } from '../records/show';
import { sceneObjectWorldBounds, type WorldBox } from '../stage/bounds';

// How high things hang, as a rigger measures it.

type Scene = Pick<Show, 'sceneObjects'>;

export const metresText = (metres: number) => `${metres.toFixed(2)} m`;

/** Metres. A floor that lies no deeper is where heights begin. */
const levelEnough = 0.05;

/** What positions themselves are measured from. */
export const stagesOf = ({ sceneObjects }: Scene) => sceneObjects.filter(({ kind }) => kind === 'stage');

export const floorsOf = ({ sceneObjects }: Scene) => sceneObjects.filter(({ kind }) => kind === 'floor');

const areaOf = ({ minX, maxX, minZ, maxZ }: WorldBox) => (maxX - minX) * (maxZ - minZ);

/** The floor of the hall is the largest of a plan. */
function hallOf(show: Scene): WorldBox | undefined {
  const floors = floorsOf(show).map(sceneObjectWorldBounds);
  return floors.sort((one, other) => areaOf(other) - areaOf(one))[0];
}

/** How far the floor of the hall lies below the zero from which the heights of its plan count. */
export function floorBelowZero(show: Scene): number {
  const hall = hallOf(show);
  return hall && isBelowZero(hall.maxY) ? -hall.maxY : 0;
}

/**
 * How far it lies above that zero, as where a plan begins at the street. Only what is larger than a stage that stands on it is
 * a hall beyond doubt: a raised floor may also be one of the stage.
 */
function floorAboveZero(show: Scene): number {
  const hall = hallOf(show);
  if (!hall || hall.maxY <= levelEnough) return 0;
  const stages = stagesIn(show);
  const isUnder = stages.some(({ maxY }) => maxY > hall.maxY + levelEnough);
  return isUnder && areaOf(hall) > stages.reduce((sum, stage) => sum + areaOf(stage), 0) ? hall.maxY : 0;
}

const stagesIn = (show: Scene) => stagesOf(show).map(sceneObjectWorldBounds);

/** Whether somebody under it stands in the hall, and not on a stage. */
export function isOverHall(show: Scene, { x, z }: { x: number; z: number }): boolean {
  const isOver = ({ minX, maxX, minZ, maxZ }: WorldBox) => x >= minX && x <= maxX && z >= minZ && z <= maxZ;
  const hall = hallOf(show);
  return hall !== undefined && isOver(hall) && !stagesIn(show).some(isOver);
}

/** Whether something is deeper than where heights begin. */
export const isBelowZero = (metres: number) => metres < -levelEnough;

/** What is at zero. */
function zeroOf(show: Scene): string {
  const isAtZero = ({ maxY }: WorldBox) => Math.abs(maxY) <= levelEnough;
  if (stagesIn(show).some(isAtZero)) return 'stage';
  return floorBelowZero(show) > 0 ? 'plan zero' : 'floor';
}

/** What a tape says from the floor, or from the plan's zero where that is higher. */
export const heightToMeasure = (show: Scene, aboveZero: number) => aboveZero - floorAboveZero(show);

/** Above the finished floor, unless that is not where the heights of the plan begin. */
export function heightText(show: Scene, aboveZero: number): string {
  const metres = heightToMeasure(show, aboveZero);
  if (isBelowZero(metres)) return `${metresText(-metres)} below ${zeroOf(show)}`;
  return `${metresText(metres)} ${floorBelowZero(show) > 0 ? `above ${zeroOf(show)}` : 'AFF'}`;
}

/** The same where there is little room, and the note says the rest. */
export const shortHeightText = (show: Scene, aboveZero: number) =>
  floorBelowZero(show) > 0 ? metresText(aboveZero) : heightText(show, aboveZero);

/** For sheets with heights, where they are not above the floor. */
export function noteOnHeights(show: Scene): string[] {
  const way = floorBelowZero(show);
  return way > 0 ? [`Heights are above ${zeroOf(show)}: from the hall floor, add ${metresText(way)}`] : [];
}
