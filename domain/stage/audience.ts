import { memoised } from '../core/identity';
import { groupBy } from '../core/maps';
import { rotationMatrix, transformPoint } from '../core/matrix';
import { meanOf } from '../core/numbers';
import type { SceneObject } from '../records/scene';
import type { Show } from '../records/show';
import { sceneObjectCorners, sceneObjectWorldBounds, sidesFromAbove } from './bounds';
import { floorsOf, frontOf, isOfPlan, stagesOf } from './decks';
import { isRigging, isSteel, trussesOfSteel } from './steel';
import { rotationOf, turnFromSquare, turnObject } from './turned-object';

// Where the audience sits, and by how much sheets turn a plan so that it sits before the stage.

type Scene = Pick<Show, 'sceneObjects'>;

/** That of most of its decks; of most of its steel in a plan without a stage. */
function turnOfStage(show: Scene): number {
  const decks = stagesOf(show)
    .filter(({ properties }) => properties?.shape !== 'circular')
    .map((deck) => {
      const [width = 0, depth = 0] = sidesFromAbove(deck) ?? [];
      return { turn: turnFromSquare(deck), area: width * depth };
    });
  if (decks.length === 0) return turnOfSteel(show);
  const alike = [...groupBy(decks, ({ turn }) => Math.round(turn)).values()];
  const areaOf = (some: typeof decks) => some.reduce((sum, { area }) => sum + area, 0);
  const [most] = alike.sort((one, other) => areaOf(other) - areaOf(one));
  return most?.[0]?.turn ?? 0;
}

/** Who turns a theatre turns all of it. A few trusses may also hang askew. */
const nearlyAll = 0.75;

function turnOfSteel(show: Scene): number {
  const steel = show.sceneObjects.filter((object) => isSteel(object) && isOfPlan(object));
  const alike = [...groupBy(steel, (piece) => Math.round(turnFromSquare(piece))).values()];
  const [most = []] = alike.sort((one, other) => other.length - one.length);
  const turn = most[0] ? turnFromSquare(most[0]) : 0;
  return turn !== 0 && most.length >= nearlyAll * steel.length && trussesOfSteel(most).length > 2 ? turn : 0;
}

interface Direction {
  /** By which sheets turn a plan. */
  degrees: number;
  /** Whether only the habit of offices, which draw a stage from its audience, tells where that sits. */
  isAssumed: boolean;
}

export const directionOfSheets = memoised((sceneObjects: SceneObject[]): Direction => {
  const show = { sceneObjects };
  const square = turnOfStage(show);
  const { quarters, isAssumed } = findAudience(show, square);
  return { degrees: square + 90 * quarters, isAssumed };
});

/** Quarters of a turn that then bring the audience to the front. */
function findAudience(show: Scene, degrees: number): { quarters: number; isAssumed: boolean } {
  const assumed = { quarters: 0, isAssumed: show.sceneObjects.some(isOfPlan) };
  const toSeats = sideOfSeats(show, degrees);
  if (toSeats !== undefined) return { quarters: toSeats, isAssumed: false };
  if (stagesOf(show).length === 0) {
    // Plans of nothing but trusses are drawn as the desk shows them, unless those lie another way.
    const steel = show.sceneObjects.filter(isSteel);
    const isUsual = 2 * steel.filter((object) => quartersOf(object) === 0).length >= steel.length;
    const isLevel = degrees === 0 && isUsual && show.sceneObjects.every(isRigging);
    return isLevel ? { quarters: 0, isAssumed: false } : assumed;
  }
  const floors = floorsOf(show);
  const toHall = floors.length > 0 ? sideOfHall(show, floors, degrees) : undefined;
  if (toHall !== undefined) return { quarters: toHall, isAssumed: false };
  // Where a plan has no such floor, the truss farthest from the stage mostly hangs over the audience, for the light from the
  // front.
  const steel = floors.length > 0 ? [] : show.sceneObjects.filter(isSteel);
  const { quarters: farthest, metres } = farthestSide(show, steel, degrees);
  const toFrontLight = metres >= 2.5 ? farthest : undefined;
  if (degrees !== 0) return toFrontLight === undefined ? assumed : { quarters: toFrontLight, isAssumed: false };
  // A stage that lies square was drawn from its audience, unless everything was turned with it.
  const turned = quartersOfAll(show);
  if (toFrontLight !== undefined && toFrontLight === turned) return { quarters: turned, isAssumed: false };
  // Behind many a stage hang a few trusses, too.
  const isInFront = metres >= 5 || toFrontLight === 0 ? farthest === 0 : turned === 0;
  return isInFront ? { quarters: 0, isAssumed: false } : assumed;
}

/** Metres from the middle of a stage to that of its seats. Where they stand all around it, it is less. */
const leastWay = 2;

/** Where what has the type Audience lies, seen from the stage or else from the trusses. */
function sideOfSeats(show: Scene, degrees: number): number | undefined {
  const seats = show.sceneObjects.filter(({ kind }) => kind === 'audience');
  if (seats.length === 0) return undefined;
  const stages = stagesOf(show);
  const [from, to] = [stages.length > 0 ? stages : show.sceneObjects.filter(isSteel), seats].map((things) => {
    const boxes = things.map(sceneObjectWorldBounds);
    const middle = (low: 'minX' | 'minZ', high: 'maxX' | 'maxZ') =>
      meanOf(boxes.map((box) => (box[low] + box[high]) / 2));
    return { x: middle('minX', 'maxX'), z: middle('minZ', 'maxZ') };
  });
  if (!from || !to || Math.hypot(to.x - from.x, to.z - from.z) < leastWay) return undefined;
  const ways = [0, 1, 2, 3].map((quarters) => {
    const turn = rotationMatrix({ x: 0, y: degrees + 90 * quarters, z: 0 });
    return transformPoint(turn, { x: to.x - from.x, y: 0, z: to.z - from.z }).z;
  });
  return ways.indexOf(Math.max(...ways));
}

/**
 * No plan says where the audience sits, but the floor of its hall mostly reaches much farther there than behind the stage.
 * Nothing where it doesn't, or where a wide hall lies to both sides.
 */
function sideOfHall(show: Scene, floors: readonly SceneObject[], degrees: number): number | undefined {
  const reaches = reachBeyondStage(show, floors, degrees);
  const most = Math.max(...reaches);
  const quarters = reaches.indexOf(most);
  const others = [0, (quarters + 2) % 4].filter((other) => other !== quarters);
  const isClear = others.every((other) => {
    const reach = reaches[other] ?? 0;
    return most >= reach + 3 && most >= 2 * reach;
  });
  return isClear ? quarters : undefined;
}

/** The side to which these things reach twice as far beyond the stage as to any other, and how far; 0 metres for none. */
function farthestSide(show: Scene, things: readonly SceneObject[], degrees: number) {
  const reaches = things.length > 0 ? reachBeyondStage(show, things, degrees) : [];
  const [most = 0, next = 0] = reaches.toSorted((a, b) => b - a);
  return { quarters: reaches.indexOf(most), metres: most >= 2 * next ? most : 0 };
}

const quartersOf = (object: SceneObject) => (Math.round(rotationOf(object) / 90) + 4) % 4;

/** Quarters by which the stage was turned together with nearly all steel along it, from where drawing programs begin. */
function quartersOfAll(show: Scene): number {
  const [stage = 0, ...others] = new Set(stagesOf(show).map(quartersOf));
  const steel = show.sceneObjects.filter(isSteel).map(quartersOf);
  const along = steel.filter((quarters) => quarters === stage).length;
  const fromBehind = steel.filter((quarters) => quarters === (stage + 2) % 4).length;
  return others.length === 0 && along > 0 && along >= nearlyAll * (along + fromBehind) ? stage : 0;
}

// Whoever drags one thing of thousands changes only that.
const cornersOf = memoised(sceneObjectCorners);

/** Metres from the front edge of the stage to where these things end, for each quarter of a turn. */
function reachBeyondStage(show: Scene, things: readonly SceneObject[], degrees: number): number[] {
  const points = things.flatMap(cornersOf);
  return [0, 1, 2, 3].map((quarters) => {
    const turn = rotationMatrix({ x: 0, y: degrees + 90 * quarters, z: 0 });
    const front = frontOf(stagesOf(show).map((one) => turnObject(one, turn, { x: 0, z: 0 })));
    const end = points.reduce((most, point) => Math.max(most, transformPoint(turn, point).z), Number.NEGATIVE_INFINITY);
    return front === undefined ? 0 : Math.max(0, end - front);
  });
}

/** Degrees by which sheets turn a plan. */
export const turnOfSheets = ({ sceneObjects }: Scene): number => directionOfSheets(sceneObjects).degrees;

/** What to do about it, where nothing in a plan tells sheets where the audience sits. */
export const describeAssumedAudience = ({ sceneObjects }: Scene): string =>
  directionOfSheets(sceneObjects).isAssumed
    ? 'The plan does not tell where the audience sits: give something there the type Audience in Rig Drawings > Scene'
    : '';

/** Where the audience sits on the plan: radians around the stage, 0 where Z grows. */
export const audienceAngle = memoised(
  (sceneObjects: SceneObject[]): number => (-turnOfSheets({ sceneObjects }) / 180) * Math.PI,
);
