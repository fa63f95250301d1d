import type { Show } from '../records/show';
import { sceneObjectWorldBounds, type WorldBox } from '../stage/bounds';

// How high things hang, as a rigger measures it.

type Scene = Pick<Show, 'sceneObjects'>;

export const metresText = (metres: number) => `${metres.toFixed(2)} m`;

/** Metres. A floor that lies no deeper is where heights begin. */
const levelEnough = 0.05;

export const floorsOf = ({ sceneObjects }: Scene) => sceneObjects.filter(({ kind }) => kind === 'floor');

/** The floor of the hall is the largest of a plan. */
function hallOf(show: Scene): WorldBox | undefined {
  const areaOf = ({ minX, maxX, minZ, maxZ }: WorldBox) => (maxX - minX) * (maxZ - minZ);
  const floors = floorsOf(show).map(sceneObjectWorldBounds);
  return floors.sort((one, other) => areaOf(other) - areaOf(one))[0];
}

/** How far the floor of the hall lies below the zero from which the heights of its plan count. */
export function floorBelowZero(show: Scene): number {
  const hall = hallOf(show);
  return hall && isBelowZero(hall.maxY) ? -hall.maxY : 0;
}

/** Whether somebody under it stands in the hall, and not on a stage. */
export function isOverHall(show: Scene, { x, z }: { x: number; z: number }): boolean {
  const isOver = ({ minX, maxX, minZ, maxZ }: WorldBox) => x >= minX && x <= maxX && z >= minZ && z <= maxZ;
  const hall = hallOf(show);
  const stages = show.sceneObjects.filter(({ kind }) => kind === 'stage');
  return hall !== undefined && isOver(hall) && !stages.map(sceneObjectWorldBounds).some(isOver);
}

/** Whether something is deeper than where heights begin. */
export const isBelowZero = (metres: number) => metres < -levelEnough;

/** What is at zero. */
function zeroOf(show: Scene): string {
  const isAtZero = ({ maxY }: WorldBox) => Math.abs(maxY) <= levelEnough;
  const stages = show.sceneObjects.filter(({ kind }) => kind === 'stage');
  if (stages.some((stage) => isAtZero(sceneObjectWorldBounds(stage)))) return 'stage';
  return floorBelowZero(show) > 0 ? 'plan zero' : 'floor';
}

/** Above the finished floor, unless that is not where the heights of the plan begin. */
export function heightText(show: Scene, metres: number): string {
  if (isBelowZero(metres)) return `${metresText(-metres)} below ${zeroOf(show)}`;
  return `${metresText(metres)} ${floorBelowZero(show) > 0 ? `above ${zeroOf(show)}` : 'AFF'}`;
}

/** The same where there is little room, and the note says the rest. */
export const shortHeightText = (show: Scene, metres: number) =>
  floorBelowZero(show) > 0 ? metresText(metres) : heightText(show, metres);

/** For sheets with heights, where they are not above the floor. */
export function noteOnHeights(show: Scene): string[] {
  const way = floorBelowZero(show);
  return way > 0 ? [`Heights are above ${zeroOf(show)}: from the hall floor, add ${metresText(way)}`] : [];
}
