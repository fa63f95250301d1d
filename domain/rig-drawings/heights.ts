import { memoised } from '../core/identity';
import { groupBy } from '../core/maps';
import type { SceneObject } from '../records/scene';
import type { Show } from '../records/show';
import { sceneObjectWorldBounds, type WorldBox } from '../stage/bounds';
import { floorsOf, isOfPlan, stagesOf } from '../stage/decks';

// How high things hang, as a rigger measures it.

type Scene = Pick<Show, 'sceneObjects'>;

export const metresText = (metres: number) => `${metres.toFixed(2)} m`;

/** Metres. What differs by less is as high. */
const levelEnough = 0.05;

const areaOf = ({ minX, maxX, minZ, maxZ }: WorldBox) => (maxX - minX) * (maxZ - minZ);

/** The floor of the hall is the largest of a plan. */
function hallOf(show: Scene): WorldBox | undefined {
  const floors = floorsOf(show).map(sceneObjectWorldBounds);
  return floors.sort((one, other) => areaOf(other) - areaOf(one))[0];
}

/** Metres from top to bottom: a model of a whole house may also be called a stage. */
const thickestStage = 2.5;

/** Square metres. The risers of a band have the type of a stage too, and nobody measures from those. */
const smallestStage = 20;

/** How high most of a stage is, which may be one of many decks, with risers on it. */
function topOfStage(show: Scene): number | undefined {
  const decks = stagesIn(show).filter(({ minY, maxY }) => maxY - minY <= thickestStage || isLevel(maxY, 0));
  const levels = [...groupBy(decks, ({ maxY }) => maxY.toFixed(2)).values()].map((alike) => ({
    top: alike[0]?.maxY ?? 0,
    area: alike.reduce((sum, deck) => sum + areaOf(deck), 0),
  }));
  const stages = levels.filter(({ top, area }) => area >= smallestStage || isLevel(top, 0));
  return stages.sort((one, other) => other.area - one.area)[0]?.top;
}

const isLevel = (one: number, other: number) => Math.abs(one - other) <= levelEnough;

interface Ground {
  name: 'stage' | 'floor';
  /** Metres above the zero of the scene. */
  height: number;
  /** The same for the floor of the hall. */
  hall: number;
}

/**
 * Where the crew stands, and from where all heights on sheets count: the stage of a plan, or else its floor, wherever the plan
 * has its zero. What is built here stands at zero, unless its floor lies elsewhere.
 */
const groundOf = memoised((sceneObjects: SceneObject[]): Ground => {
  const show = { sceneObjects };
  const floor = hallOf(show)?.maxY;
  if (isLevel(floor ?? 0, 0) && !sceneObjects.some(isOfPlan)) return { name: 'floor', height: 0, hall: 0 };
  const stage = topOfStage(show);
  const top = stage ?? floor ?? 0;
  const height = isLevel(top, 0) ? 0 : top;
  const hall = floor === undefined || isLevel(floor, height) ? height : floor;
  return { name: stage === undefined ? 'floor' : 'stage', height, hall };
});

/** Metres from the zero of the scene up to where heights begin. */
export const heightOfGround = ({ sceneObjects }: Scene) => groundOf(sceneObjects).height;

/** The same to where a drawing of the whole rig begins. */
export const lowestGround = ({ sceneObjects }: Scene) => {
  const { height, hall } = groundOf(sceneObjects);
  return Math.min(0, height, hall);
};

const stagesIn = (show: Scene) => stagesOf(show).map(sceneObjectWorldBounds);

/** Whether somebody under it stands in the hall, and not on a stage. */
export function isOverHall(show: Scene, { x, z }: { x: number; z: number }): boolean {
  const isOver = ({ minX, maxX, minZ, maxZ }: WorldBox) => x >= minX && x <= maxX && z >= minZ && z <= maxZ;
  const hall = hallOf(show);
  return hall !== undefined && isOver(hall) && !stagesIn(show).some(isOver);
}

/** Whether something is deeper than where heights begin. */
export const isBelowGround = (show: Scene, aboveZero: number) => heightToMeasure(show, aboveZero) < -levelEnough;

/** What a tape says from where heights begin. */
export const heightToMeasure = (show: Scene, aboveZero: number) => aboveZero - heightOfGround(show);

/** Above the finished floor, unless heights begin at the stage. */
export function heightText(show: Scene, aboveZero: number): string {
  const { name } = groundOf(show.sceneObjects);
  const metres = heightToMeasure(show, aboveZero);
  if (isBelowGround(show, aboveZero)) return `${metresText(-metres)} below ${name}`;
  return `${metresText(metres)} ${name === 'stage' ? 'above stage' : 'AFF'}`;
}

/** The same where there is little room, and the note says the rest. */
export const shortHeightText = (show: Scene, aboveZero: number) =>
  noteOnHeights(show).length > 0 ? metresText(heightToMeasure(show, aboveZero)) : heightText(show, aboveZero);

/** For sheets with heights, where the floor of the hall lies elsewhere than the stage. */
export function noteOnHeights({ sceneObjects }: Scene): string[] {
  const { name, height, hall } = groundOf(sceneObjects);
  const way = height - hall;
  if (way === 0) return [];
  return [
    `Heights are above ${name}: from the hall floor, ${way > 0 ? 'add' : 'take off'} ${metresText(Math.abs(way))}`,
  ];
}
