import { memoised } from '../core/identity';
import { ownValue } from '../core/maps';
import { isFiniteNumber, medianOrDefault } from '../core/numbers';
import type { Fixture, PatchLocation } from '../records/patch';
import type { SceneObject, Vector3 } from '../records/scene';
import type { Show } from '../records/show';
import type { VisualiserLayoutPosition } from '../records/visualiser';
import { byId } from '../show/show-index';
import { heightOfTopAt, sceneObjectCorners, sceneObjectWorldBounds, sidesFromAbove } from './bounds';
import { fixturePosition3D, stageXFromPercent, stageZFromPercent } from './placement';
import { defaultTrimHeight, isTrussLayoutType } from './trusses';

// What lamps hang on, as it hangs itself: at its own height, and level or not.

/** Steel, and the hoists from which it hangs. Nothing stands on either. */
export const isRigging = ({ kind }: Pick<SceneObject, 'kind'>) => kind === 'truss' || kind === 'pipe';

/** Chain hoists of a plan have the kind of the truss that they carry. */
export const isHoist = ({ kind, mvrTag }: Pick<SceneObject, 'kind' | 'mvrTag'>) =>
  kind === 'truss' && mvrTag === 'Support';

export const isSteel = (object: Pick<SceneObject, 'kind' | 'mvrTag'>) => isRigging(object) && !isHoist(object);

/** The middles of its lower and of its upper edge. */
interface SteelEnd {
  low: Vector3;
  high: Vector3;
}

const middle = (one: Vector3, other: Vector3): Vector3 => ({
  x: (one.x + other.x) / 2,
  y: (one.y + other.y) / 2,
  z: (one.z + other.z) / 2,
});

const distance = (one: Vector3, other: Vector3) => Math.hypot(one.x - other.x, one.y - other.y, one.z - other.z);

/** The two ends of the longest way through an object. */
const steelEnds = memoised((object: SceneObject): [SteelEnd, SteelEnd] => {
  const corners = sceneObjectCorners(object);
  const [first] = corners as [Vector3];
  // Corners are counted in twos: across, up and deep.
  const lengthOf = (step: number) => distance(first, corners[step] ?? first);
  const along = [4, 2, 1].reduce((longest, step) => (lengthOf(step) > lengthOf(longest) ? step : longest));
  const endOf = (side: number): SteelEnd => {
    const face = corners.filter((_, index) => (index & along) === side).sort((a, b) => a.y - b.y);
    const [a, b, c, d] = face as [Vector3, Vector3, Vector3, Vector3];
    return { low: middle(a, b), high: middle(c, d) };
  };
  return [endOf(0), endOf(along)];
});

export function lengthOfSteel(object: SceneObject): number {
  const [start, end] = steelEnds(object);
  return distance(start.low, end.low);
}

/**
 * Metres: pieces lie so close to the line of their position, or are the tubes of the widest truss, hang so close over its
 * lamps, and stand so close to its foot.
 */
const tolerance = { aside: 0.2, tube: 0.5, above: 1.5, foot: 0.4 };

/**
 * What a position is made of: its own truss or, where a plan has drawn it in pieces, those that lie in its line. A boom
 * consists of those that the plan gives to it, or else of the pipes that stand at its foot.
 * Trusses may hang above each other: those of this one are the row that the plan gives to it, or else near its lamps.
 */
export function steelOfLocation(
  { sceneObjects, patchLocations }: Pick<Show, 'sceneObjects' | 'patchLocations'>,
  location: PatchLocation,
  lampHeight?: number,
): SceneObject[] {
  const { layoutType, lengthMeters, sceneObjectId = '', visualiserX, visualiserY, visualiserRotation = 0 } = location;
  const own = byId(sceneObjects).get(sceneObjectId);
  if (own) return isSteel(own) ? [own] : [];
  const isBoom = layoutType === 'vertical-boom';
  if (!isBoom && layoutType !== 'straight-truss')
    return sceneObjects.filter((object) => isSteel(object) && object.locationId === location.id);
  if (!isFiniteNumber(visualiserX) || !isFiniteNumber(visualiserY)) return [];
  const [centreX, centreZ] = [stageXFromPercent(visualiserX), stageZFromPercent(visualiserY)];
  const turn = (visualiserRotation / 180) * Math.PI;
  const isInLine = (piece: SceneObject) => {
    const most = piece.locationId === location.id ? tolerance.tube : tolerance.aside;
    return steelEnds(piece).every(({ low: { x, z } }) => {
      const [dx, dz] = [x - centreX, z - centreZ];
      const along = Math.abs(dx * Math.cos(turn) + dz * Math.sin(turn));
      const aside = Math.abs(dz * Math.cos(turn) - dx * Math.sin(turn));
      return along < lengthMeters / 2 + tolerance.aside && aside < most;
    });
  };
  const isNear = ({ low: { y } }: SteelEnd) => lampHeight === undefined || Math.abs(y - lampHeight) < tolerance.above;
  const taken = new Set(patchLocations.map((other) => other.sceneObjectId));
  const others = new Set(patchLocations.flatMap(({ id }) => (id === location.id ? [] : [id])));
  const free = sceneObjects.filter(
    (object) => isSteel(object) && !taken.has(object.id) && !others.has(object.locationId ?? ''),
  );
  if (isBoom) {
    const own = free.filter((piece) => piece.locationId === location.id);
    return own.length > 0 ? own : free.filter((piece) => standsAt(piece, { x: centreX, z: centreZ }));
  }
  const pieces = free.filter(isInLine);
  const near = pieces.filter((piece) => steelEnds(piece).every(isNear));
  const given = pieces.filter((piece) => piece.locationId === location.id);
  if (given.length === 0) return near;
  // Lamps that somebody has only just given to the position may still be elsewhere.
  const nearGiven = given.filter((piece) => near.includes(piece));
  const row = nearGiven.length > 0 ? nearGiven : given;
  return pieces.filter((piece) => row.includes(piece) || row.some((other) => isSameRow(other, piece)));
}

function standsAt(piece: SceneObject, foot: Pick<Vector3, 'x' | 'z'>): boolean {
  const { minX, maxX, minY, maxY, minZ, maxZ } = sceneObjectWorldBounds(piece);
  const isUpright = maxY - minY > Math.max(maxX - minX, maxZ - minZ);
  return isUpright && Math.hypot((minX + maxX) / 2 - foot.x, (minZ + maxZ) / 2 - foot.z) < tolerance.foot;
}

/**
 * Metres from the middle of a ring to its outer edge. Nothing for other trusses, also where somebody calls a straight one a
 * circle.
 */
export function radiusOfRing(sceneObjects: readonly SceneObject[], location: PatchLocation): number | undefined {
  const { id, layoutType, plannedLayoutType, lengthMeters, sceneObjectId } = location;
  if (layoutType !== 'circle-truss') return undefined;
  const [piece, ...others] = sceneObjects.filter(
    (object) => isSteel(object) && (object.id === sceneObjectId || object.locationId === id),
  );
  // A plan says of its pieces what they are together.
  if (!piece || others.length > 0) return plannedLayoutType === layoutType ? lengthMeters / 2 : undefined;
  const [one = 0, other = 0] = sidesFromAbove(piece) ?? [];
  return Math.min(one, other) > 0.8 * Math.max(one, other) ? Math.max(one, other) / 2 : undefined;
}

export interface BoomEnds {
  /** Metres above the floor. */
  low: number;
  high: number;
  /** It stands neither on the floor nor on anything else. */
  hangs: boolean;
}

/** Where a boom begins and ends. One without steel stands on the floor. */
export function endsOfBoom(
  { sceneObjects }: Pick<Show, 'sceneObjects'>,
  steel: readonly SceneObject[],
  { lengthMeters }: Pick<PatchLocation, 'lengthMeters'>,
): BoomEnds {
  if (steel.length === 0) return { low: 0, high: lengthMeters, hangs: false };
  const boxes = steel.map(sceneObjectWorldBounds);
  const low = Math.min(...boxes.map(({ minY }) => minY));
  const points = boxes.map(({ minX, maxX, minZ, maxZ }) => ({ x: (minX + maxX) / 2, z: (minZ + maxZ) / 2 }));
  const carries = (object: SceneObject) =>
    !isRigging(object) &&
    points.some(
      (point) => Math.abs((heightOfTopAt(object, point) ?? Number.POSITIVE_INFINITY) - low) < tolerance.aside,
    );
  // A plan may have its zero over its stage.
  const decks = sceneObjects.filter(({ kind }) => kind === 'stage').map((deck) => sceneObjectWorldBounds(deck).maxY);
  const ground = decks.length > 0 ? Math.min(0, Math.max(...decks)) : 0;
  const hangs = low > ground + tolerance.aside && !sceneObjects.some(carries);
  return { low, high: Math.max(...boxes.map(({ maxY }) => maxY)), hangs };
}

/** The row that a plan gives to a position: nobody needs lamps to find it. */
export function plannedSteel(show: Pick<Show, 'sceneObjects' | 'patchLocations'>, location: PatchLocation) {
  const steel = steelOfLocation(show, location);
  return steel.some(({ locationId }) => locationId === location.id) ? steel : [];
}

/** Whether there is anything of a location: a truss without steel and lamps is only a name in the patch. */
export function isThere(
  show: Pick<Show, 'sceneObjects' | 'patchLocations'>,
  location: PatchLocation,
  hasFixtures: boolean,
): boolean {
  const { layoutType, sceneObjectId = '' } = location;
  if (hasFixtures || !isTrussLayoutType(layoutType) || byId(show.sceneObjects).has(sceneObjectId)) return true;
  return plannedSteel(show, location).length > 0;
}

/** Where these fixtures stand that somebody has placed. */
export function placesOf(
  fixtures: readonly Pick<Fixture, 'id'>[],
  placements: Readonly<Record<string, VisualiserLayoutPosition>>,
  { layoutType }: PatchLocation,
): Vector3[] {
  return fixtures.flatMap(({ id }) => {
    const placement = ownValue(placements, id);
    return placement ? [fixturePosition3D(placement, defaultTrimHeight(layoutType))] : [];
  });
}

/** Metres from a truss, boom or floor to lamps that may still hang or stand on it. */
export const lampReach = 1;

/**
 * Those of a location's lamps that somebody has placed on a thing. Some may hang on drop pipes, but where most are at
 * another height it is only above or below them.
 */
export function lampsOnObject(
  object: SceneObject,
  location: PatchLocation,
  lamps: readonly Fixture[],
  placements: Readonly<Record<string, VisualiserLayoutPosition>>,
): readonly Fixture[] {
  const reach = lampReach + Math.min(...(sidesFromAbove(object) ?? [0])) / 2;
  const near = lamps.filter((lamp) =>
    placesOf([lamp], placements, location).some((at) => wayOnPlan(object, at) < reach),
  );
  const { minY, maxY } = sceneObjectWorldBounds(object);
  const heights = placesOf(near, placements, location).map(({ y }) => y);
  const height = medianOrDefault(heights, minY);
  return height > minY - tolerance.above && height < maxY + tolerance.above ? near : [];
}

/** The steel that is near most of these lamps: one that was only given to the position may still stand elsewhere. */
export function steelOverLamps(
  show: Pick<Show, 'sceneObjects' | 'patchLocations'>,
  location: PatchLocation,
  lamps: readonly Vector3[],
): SceneObject[] {
  const heights = lamps.map(({ y }) => y);
  return steelOfLocation(show, location, heights.length > 0 ? medianOrDefault(heights, 0) : undefined);
}

/** Whether something could be a truss or a pipe. */
export function isLongAndThin(object: SceneObject): boolean {
  const corners = sceneObjectCorners(object);
  const [first] = corners as [Vector3];
  // Corners are counted in twos: across, up and deep.
  const sides = [1, 2, 4].map((step) => distance(first, corners[step] ?? first));
  const [length = 0, width = 0] = sides.sort((one, other) => other - one);
  return width < 1 && length > 3 * width;
}

/** A piece with those that go on in its line without a gap. */
export function runOfSteel(piece: SceneObject, steel: readonly SceneObject[]): SceneObject[] {
  const row = steel.filter((other) => isSameRow(piece, other));
  const meets = (part: SceneObject, other: SceneObject) =>
    steelEnds(other).some(({ low }) => distanceFrom(part, low, 'piece') < tolerance.aside);
  const run = new Set([piece]);
  // A set also visits what joins it on the way.
  for (const part of run) for (const other of row) if (meets(part, other)) run.add(other);
  return [...run];
}

type Line = readonly [Vector3, Vector3];

const lineOnPlan = memoised((piece: SceneObject): Line => {
  const [start, end] = steelEnds(piece);
  return [
    { ...start.low, y: 0 },
    { ...end.low, y: 0 },
  ];
});

/** Metres from a piece to a point, seen from above. */
export const wayOnPlan = (piece: SceneObject, { x, z }: Pick<Vector3, 'x' | 'z'>): number =>
  wayTo(lineOnPlan(piece), { x, y: 0, z });

/** Metres of the plan between things that nobody takes for one: the pipes of a double bar hang closer to each other. */
const leastWay = 1;

/** Steel that stands or hangs in several places, such as two towers, by its places. */
export function placesOfSteel(steel: readonly SceneObject[]): SceneObject[][] {
  const isNear = (piece: SceneObject, other: SceneObject) =>
    lineOnPlan(other).some((end) => wayOnPlan(piece, end) <= leastWay) ||
    lineOnPlan(piece).some((end) => wayOnPlan(other, end) <= leastWay);
  const places: SceneObject[][] = [];
  const rest = new Set([...steel].sort((one, other) => lengthOfSteel(other) - lengthOfSteel(one)));
  for (const longest of rest) {
    const place = [longest];
    rest.delete(longest);
    // It grows on the way.
    for (const piece of place) {
      for (const other of rest) {
        if (!isNear(piece, other)) continue;
        place.push(other);
        rest.delete(other);
      }
    }
    places.push(place);
  }
  return places;
}

/** Metres from a point to the underside of a piece, or to the line in which that lies. */
function distanceFrom(piece: SceneObject, point: Vector3, to: 'piece' | 'line'): number {
  const [start, end] = steelEnds(piece);
  return wayTo([start.low, end.low], point, to);
}

function wayTo([start, end]: Line, point: Vector3, to: 'piece' | 'line' = 'piece'): number {
  const [x, y, z] = [end.x - start.x, end.y - start.y, end.z - start.z];
  const along = (point.x - start.x) * x + (point.y - start.y) * y + (point.z - start.z) * z;
  const part = along / (x * x + y * y + z * z || 1);
  const at = to === 'line' ? part : Math.min(1, Math.max(0, part));
  return distance(point, { x: start.x + at * x, y: start.y + at * y, z: start.z + at * z });
}

/** Whether one piece goes on where the other one ends, and doesn't hang above it. */
const isSameRow = (piece: SceneObject, other: SceneObject) =>
  steelEnds(other).every(({ low }) => distanceFrom(piece, low, 'line') < tolerance.aside);

/** The trusses of a position, which may hang above each other: each with its pieces, or with its tubes and rungs. */
export function trussesOfSteel(steel: readonly SceneObject[]): SceneObject[][] {
  const trusses: SceneObject[][] = [];
  let rest = [...steel].sort((one, other) => lengthOfSteel(other) - lengthOfSteel(one));
  while (rest[0]) {
    const [longest] = rest;
    const own = new Set(
      rest.filter((piece) =>
        steelEnds(piece).every(({ low }) => distanceFrom(longest, low, 'line') < 1.5 * tolerance.tube),
      ),
    );
    own.add(longest);
    trusses.push([...own]);
    rest = rest.filter((piece) => !own.has(piece));
  }
  return trusses;
}

export function nearestPiece(
  steel: readonly SceneObject[],
  point: Vector3,
  reach = Number.POSITIVE_INFINITY,
): SceneObject | undefined {
  const distances = steel.map((piece) => distanceFrom(piece, point, 'piece'));
  const least = Math.min(...distances);
  return least <= reach ? steel[distances.indexOf(least)] : undefined;
}

/** Metres. Tubes and rungs that end so close to each other are the end of one truss. */
const endDepth = 0.1;

/**
 * Where a row of steel ends, the left end first as the audience sees it. Plans may draw a truss as its tubes: an end is the
 * middle of all that ends there, with the lowest and the highest edge.
 */
export function endsOfSteel(steel: readonly [SceneObject, ...SceneObject[]]): [SteelEnd, SteelEnd] {
  const longest = steel.reduce((one, other) => (lengthOfSteel(other) > lengthOfSteel(one) ? other : one));
  const own = steelEnds(longest);
  const length = lengthOfSteel(longest) || 1;
  const [{ low: from }, { low: to }] = own;
  const way = { x: (to.x - from.x) / length, y: (to.y - from.y) / length, z: (to.z - from.z) / length };
  const alongOf = ({ x, y, z }: Vector3) => x * way.x + y * way.y + z * way.z;
  const all = steel.flatMap(steelEnds).map((end) => ({ end, along: alongOf(end.low) }));
  const places = all.map(({ along }) => along);
  const endAt = (place: number): SteelEnd => {
    const near = all.filter(({ along }) => Math.abs(along - place) < endDepth);
    // As if all ended in the same plane.
    const pointsOf = (edge: keyof SteelEnd) =>
      near.map(({ end, along }) => {
        const { x, y, z } = end[edge];
        const rest = place - along;
        return { x: x + rest * way.x, y: y + rest * way.y, z: z + rest * way.z };
      });
    const [lows, highs] = [pointsOf('low'), pointsOf('high')];
    const spanOf = (values: readonly number[]) => (Math.min(...values) + Math.max(...values)) / 2;
    const across = (points: readonly Vector3[]) => ({
      x: spanOf(points.map(({ x }) => x)),
      z: spanOf(points.map(({ z }) => z)),
    });
    return {
      low: { ...across(lows), y: Math.min(...lows.map(({ y }) => y)) },
      high: { ...across(highs), y: Math.max(...highs.map(({ y }) => y)) },
    };
  };
  const [start, end] = steel.length === 1 ? own : [endAt(Math.min(...places)), endAt(Math.max(...places))];
  return start.low.x <= end.low.x ? [start, end] : [end, start];
}

/** Metres. Nothing that is narrower has a front and a rear chord. */
export const narrowestTruss = 0.15;

/** Seen from above: lamps hang under it, and not on one of its sides. */
export function isSingleTube([piece, ...others]: readonly SceneObject[]): boolean {
  if (!piece) return false;
  const steel = [piece, ...others] as const;
  const [{ low: start }, { low: end }] = endsOfSteel(steel);
  const [across, deep] = [end.x - start.x, end.z - start.z];
  const length = Math.hypot(across, deep) || 1;
  const asides = steel.flatMap(sceneObjectCorners).map(({ x, z }) => (z * across - x * deep) / length);
  return Math.max(...asides) - Math.min(...asides) < narrowestTruss;
}

/** Of its underside. */
export function middleOfSteel(steel: readonly [SceneObject, ...SceneObject[]]): Vector3 {
  const [start, end] = endsOfSteel(steel);
  return middle(start.low, end.low);
}
