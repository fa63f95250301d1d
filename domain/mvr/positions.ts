import { withFields } from '../core/identity';
import { groupBy } from '../core/maps';
import { meanOf, roundToThousandth } from '../core/numbers';
import { snapshot } from '../core/snapshot';
import { normaliseIdentityText } from '../core/text';
import { renameLocationGroups } from '../palettes/location-groups';
import type { PatchLocation } from '../records/patch';
import type { MvrScene, SceneObject, Vector3 } from '../records/scene';
import type { Show } from '../records/show';
import { byId } from '../show/show-index';
import { turnOfSheets } from '../stage/audience';
import { heightOfTopAt, sceneObjectCorners } from '../stage/bounds';
import { linkedFrame, sceneObjectPlacement } from '../stage/location-objects';
import { defaultLocationLength } from '../stage/locations';
import {
  layoutPositionFrom3D,
  leastMove,
  normaliseDegrees,
  stageXFromPercent,
  stageZFromPercent,
} from '../stage/placement';
import { heightOverFloor, highestStand } from '../stage/stands';
import { isRigging, isSteel, lengthOfSteel, placesOfSteel } from '../stage/steel';
import { isFloorLayoutType, isTrussLayoutType, locationLinkKey } from '../stage/trusses';
import { hoistsOf, ringOf, steelOf } from './position-steel';
import type { MvrFixture, MvrImportResult } from './records';
import { deterministicMvrUuid, identityOf } from './uuid';

type Lamp = Pick<MvrFixture, 'positionId' | 'matrix'>;
type Plan = Pick<MvrImportResult, 'scene' | 'showObjects'> & { fixtures: readonly Lamp[] };

/**
 * The positions of a plan that the show doesn't know become locations of it. One that it knows as a truss, and that is a
 * floor or a tower, becomes that. Where the plan replaces a former one, locations go by their new names, unless the crew has
 * renamed them since: then their groups do, too. Changes the show.
 */
export function addPositions(show: Show, plan: Plan, former?: { plan: MvrScene | undefined }): void {
  const { scene, fixtures } = plan;
  const locations = snapshot(show.patchLocations);
  const known = new Map(locations.map((location, index) => [identityOf(location), index]));
  const lamps = groupBy(fixtures, ({ positionId = '' }) => positionId && deterministicMvrUuid(positionId));
  const formerNames = new Map(former?.plan?.positions.map((position) => [identityOf(position), position.name]));
  const renewed = findRenewed(locations, scene.positions, former && formerNames);
  for (const location of locations) {
    const name = formerNames.get(identityOf(location));
    if (name && name !== location.name) renameLocationGroups(show, { id: location.id, name }, location.name);
  }
  const findSteel = steelOf(plan);
  const turn = turnOfSheets({ sceneObjects: plan.showObjects });
  let order = locations.reduce((highest, location) => Math.max(highest, location.order), 0);
  for (const { id, name } of scene.positions) {
    const uuid = deterministicMvrUuid(id);
    const hung = lamps.get(uuid) ?? [];
    const steel = findSteel(uuid, name);
    const found = steel.length > 0 ? shapeOfSteel(steel, areStacked(hung)) : shapeOf(uuid, name, hung, plan);
    const shape = facingAudience(found, turn);
    const own = steel.find((object) => steel.length === 1 && isItsTruss(shape, object));
    // What is linked lies as its object does.
    if (own) shape.visualiserRotation = sceneObjectPlacement(linkedFrame(own)).rotation;
    // From above a truss that slopes looks shorter than the tape says.
    if (own && shape.layoutType === 'straight-truss') shape.lengthMeters = roundToThousandth(lengthOfSteel(own));
    const links = { plannedLayoutType: shape.layoutType, sceneObjectId: own?.id };
    const index = known.get(uuid);
    if (index !== undefined) {
      const location = show.patchLocations[index];
      if (location && location.name !== name && location.name === formerNames.get(uuid)) {
        renameLocationGroups(show, location, name);
        location.name = name;
      }
      const { layoutType } = shape;
      const isOther =
        steel.length === 0
          ? isFloorLayoutType(layoutType)
          : isBoomOrRing(layoutType) || placesOfSteel(steel).length > 1;
      if (isOther && isTrussOfPlan(locations[index], steel)) {
        Object.assign(location ?? {}, { visualiserRotation: undefined }, shape, links);
      } else if (location && (location.layoutType === layoutType || isOtherEndOfFloor(location, layoutType))) {
        const isLinked = steel.some((piece) => piece.id === location.sceneObjectId);
        const isOnlyLamps = steel.length === 0 && hung.length > 0 && !location.sceneObjectId;
        if (isLinked && own) location.lengthMeters = shape.lengthMeters;
        else if (isLinked) layAnew(show, location, { ...shape, ...links });
        else if (former && isOnlyLamps && !liesAlong(shape, location)) {
          const lengthMeters = Math.max(shape.lengthMeters, location.lengthMeters);
          layAnew(show, location, { ...shape, ...links, lengthMeters });
        }
      }
      continue;
    }
    const location = show.patchLocations[renewed.get(uuid) ?? -1];
    if (location) {
      location.mvrUuid = id;
      // Somebody may have made something else of it.
      const isAsPlanned = location.layoutType === (location.plannedLayoutType ?? 'straight-truss');
      if (isAsPlanned) layAnew(show, location, { visualiserRotation: undefined, ...shape, ...links });
      continue;
    }
    known.set(uuid, show.patchLocations.length);
    order += 1;
    show.patchLocations.push({ id, name, ...shape, ...links, order });
  }
}

/** Lamps on the floor may go up or down the stage. */
const isOtherEndOfFloor = ({ layoutType, plannedLayoutType }: PatchLocation, planned: string) =>
  isFloorLayoutType(planned) && isFloorLayoutType(layoutType) && layoutType === plannedLayoutType;

/** Whether lamps that no steel carries still hang where their location is, as long as that may be. */
function liesAlong(lamps: Shape, location: Shape): boolean {
  const wayOf = ({ visualiserRotation = 0 }: Shape) => {
    const angle = (visualiserRotation * Math.PI) / 180;
    return { x: Math.cos(angle), z: Math.sin(angle) };
  };
  const placeIn = ({ visualiserX = 50, visualiserY = 50 }: Shape) => ({
    x: stageXFromPercent(visualiserX),
    z: stageZFromPercent(visualiserY),
  });
  const [way, line, from, to] = [wayOf(lamps), wayOf(location), placeIn(location), placeIn(lamps)];
  return [-0.5, 0.5].every((end) => {
    const x = to.x + end * lamps.lengthMeters * way.x - from.x;
    const z = to.z + end * lamps.lengthMeters * way.z - from.z;
    const [along, aside] = [x * line.x + z * line.z, z * line.x - x * line.z];
    return Math.abs(aside) < leastMove && Math.abs(along) < location.lengthMeters / 2 + leastMove;
  });
}

/**
 * Some programs write new uuids at every export. A position that the show doesn't know is the location that had its uuid
 * before the last plan, or that the former plan or the crew calls so, where there is only one of the name. Returns the
 * locations' places in their list.
 */
function findRenewed(
  locations: readonly PatchLocation[],
  positions: MvrScene['positions'],
  formerNames: ReadonlyMap<string, string> | undefined,
): ReadonlyMap<string, number> {
  const nameOf = ({ name }: { name: string }) => normaliseIdentityText(name);
  const formerNameOf = (location: PatchLocation) => normaliseIdentityText(formerNames?.get(identityOf(location)));
  const rounds: [(location: PatchLocation) => string, (position: MvrScene['positions'][0]) => string][] = [
    [({ id }) => deterministicMvrUuid(id), identityOf],
  ];
  if (formerNames) rounds.push([formerNameOf, nameOf], [nameOf, nameOf]);
  const [known, planned] = [new Set(locations.map(identityOf)), new Set(positions.map(identityOf))];
  const found = new Map<string, number>();
  for (const [keyOfLocation, keyOfPosition] of rounds) {
    const taken = new Set([...found.values()].map((index) => locations[index]));
    const here = groupBy(
      locations.filter((one) => !taken.has(one) && !planned.has(identityOf(one))),
      keyOfLocation,
    );
    const there = groupBy(
      positions.filter((one) => !found.has(identityOf(one)) && !known.has(identityOf(one))),
      keyOfPosition,
    );
    for (const [key, [position, ...others]] of there) {
      const [location, ...namesakes] = here.get(key) ?? [];
      const isOnlyOne = others.length + namesakes.length === 0;
      if (key && position && location && isOnlyOne) found.set(identityOf(position), locations.indexOf(location));
    }
  }
  return found;
}

/** Steel and its hoists know the location that the show has for their position. */
export function steelOnLocations(
  plan: Pick<Plan, 'scene' | 'showObjects'>,
  patchLocations: readonly PatchLocation[],
): SceneObject[] {
  const findSteel = steelOf(plan);
  const locations = new Map(patchLocations.map((location) => [identityOf(location), location.id]));
  const owners = new Map<SceneObject, string>();
  for (const { id, name } of plan.scene.positions) {
    const uuid = deterministicMvrUuid(id);
    const locationId = locations.get(uuid);
    if (locationId) for (const piece of findSteel(uuid, name)) owners.set(piece, locationId);
  }
  const hoists = hoistsOf(plan, owners, locations);
  return plan.showObjects.map((object) => {
    const locationId = owners.get(object) ?? hoists.get(object);
    return locationId ? withFields(object, { locationId }) : object;
  });
}

/**
 * A truss that is linked to its location has its own front. Where the audience turns out to sit behind it, it lies as one in
 * pieces does: all count their places from the same end. To be followed by `layPositionsAnew`. Changes the show.
 */
export function freeTurnedTrusses(show: Show, former: Pick<Show, 'sceneObjects'>): void {
  const sceneObjects = snapshot(show.sceneObjects);
  const [before, turn] = [turnOfSheets(former), turnOfSheets({ sceneObjects })];
  if (before === turn) return;
  const objects = byId(sceneObjects);
  for (const [index, location] of snapshot(show.patchLocations).entries()) {
    const { id, layoutType, sceneObjectId = '', visualiserRotation = 0 } = location;
    const isPlanned = layoutType === 'straight-truss' && objects.get(sceneObjectId)?.locationId === id;
    const isTurned = isFromBehind(visualiserRotation, turn) && !isFromBehind(visualiserRotation, before);
    if (isPlanned && isTurned) (show.patchLocations[index] as PatchLocation).sceneObjectId = undefined;
  }
}

/** Trusses of a plan turn their fronts to the audience where that sits elsewhere than before. Changes the show. */
export function faceAudience(show: Show, former: Pick<Show, 'sceneObjects'>): void {
  const sceneObjects = snapshot(show.sceneObjects);
  if (turnOfSheets(former) === turnOfSheets({ sceneObjects })) return;
  freeTurnedTrusses(show, former);
  layPositionsAnew(show, sceneObjects);
}

/** Trusses in pieces that the show knows already lie and reach as the plan has them now. Changes the show. */
export function layPositionsAnew(show: Show, planned: readonly SceneObject[]): void {
  const ids = new Set(planned.map(({ locationId }) => locationId));
  const sceneObjects = snapshot(show.sceneObjects);
  const pieces = groupBy(sceneObjects.filter(isSteel), ({ locationId }) => locationId);
  const turn = turnOfSheets({ sceneObjects });
  for (const [index, { id, layoutType, sceneObjectId }] of snapshot(show.patchLocations).entries()) {
    const steel = ids.has(id) && !sceneObjectId ? pieces.get(id) : undefined;
    const shape = steel && shapeOfSteel(steel, layoutType === 'vertical-boom');
    // Somebody may have made something else of it.
    if (shape?.layoutType === layoutType)
      layAnew(show, show.patchLocations[index] as PatchLocation, facingAudience(shape, turn));
  }
}

/** Lamps stay where they hang: on a truss that gets its front on its other side, front and rear change places. */
function layAnew(show: Show, location: PatchLocation, place: Partial<PatchLocation>): void {
  const { id, visualiserRotation: former = 0 } = location;
  Object.assign(location, place);
  if (Math.abs(normaliseDegrees((location.visualiserRotation ?? 0) - former)) <= 90) return;
  for (const [index, { locationId, trussChord }] of snapshot(show.fixtures).entries()) {
    const lamp = locationId === id && trussChord && trussChord !== 'middle' ? show.fixtures[index] : undefined;
    if (lamp) lamp.trussChord = trussChord === 'front' ? 'rear' : 'front';
  }
}

/**
 * Shows that were saved before steel knew its location, and may have it where an earlier plan had it. Their scene is as
 * the file has it. Changes the show.
 */
export function repairPositions(show: Show): void {
  const { mvrScene, sceneObjects, patchLocations } = show;
  if (!mvrScene || sceneObjects.some(({ locationId }) => locationId)) return;
  const positions = mvrScene.positions.filter(({ id }) => typeof id === 'string');
  const nodes = mvrScene.nodes.filter(({ positionId = '' }) => typeof positionId === 'string');
  show.sceneObjects = steelOnLocations(
    { scene: { ...mvrScene, positions, nodes }, showObjects: sceneObjects },
    patchLocations,
  );
  layPositionsAnew(show, show.sceneObjects);
}

const isBoomOrRing = (layoutType: string) => layoutType === 'vertical-boom' || layoutType === 'circle-truss';

/**
 * Lamps of linked locations are measured from its origin, and along it. Models of others may begin there, or run another way:
 * of two trusses side by side one would count its places from stage left.
 */
function isItsTruss({ layoutType, ...shape }: Shape, object: SceneObject): boolean {
  const { x, y, rotation } = sceneObjectPlacement(object);
  const { visualiserX = 0, visualiserY = 0, visualiserRotation = 0 } = shape;
  const between = normaliseDegrees(rotation - visualiserRotation);
  if (layoutType === 'straight-truss' && Math.abs(between) > 90) return false;
  const turn = Math.abs(Math.sin((between / 180) * Math.PI));
  // A truss on end would make its location as long as it is wide.
  const isLinkable = layoutType === 'vertical-boom' ? !object.dimensions : isTrussLayoutType(layoutType);
  return isLinkable && Math.hypot(x - visualiserX, y - visualiserY) < 0.5 && turn < 0.02;
}

/** Whether a plan has said that it is a truss. Whoever chooses that by hand gets one of the desk's own in the scene. */
const isTrussOfPlan = (location: PatchLocation | undefined, steel: readonly SceneObject[]) =>
  location?.layoutType === 'straight-truss' &&
  (!location.sceneObjectId || steel.some(({ id }) => id === location.sceneObjectId)) &&
  (location.plannedLayoutType ?? 'straight-truss') === 'straight-truss';

/** A position without steel of the plan, as its lamps tell it. */
function shapeOf(
  uuid: string,
  name: string,
  lamps: readonly Lamp[],
  { showObjects }: Pick<Plan, 'showObjects'>,
): Shape {
  const isOwnTruss = ({ properties }: SceneObject) => {
    const link = properties?.[locationLinkKey];
    return typeof link === 'string' && deterministicMvrUuid(link) === uuid;
  };
  const placed = lamps.map(({ matrix }) => {
    const [x = 0, y = 0, z = 0] = matrix.slice(12);
    return { x, y, z, pointsUp: (matrix[5] ?? 1) < 0 };
  });
  const decks = showObjects.filter((object) => !isRigging(object));
  const stands = ({ x, y, z }: Vector3) =>
    decks.some((deck) => {
      const above = y - (heightOfTopAt(deck, { x, z }) ?? Number.POSITIVE_INFINITY);
      return above > -0.1 && above < thickness;
    });
  const isCalledFloor = /\b(floor|stands?)\b/i.test(name);
  const isOnFloor = placed.length > 0 && placed.every((lamp) => (isCalledFloor && lamp.pointsUp) || stands(lamp));
  const shape = shapeAround(placed, overhang, isOnFloor);
  if (placed.length === 0 || shape.layoutType !== 'straight-truss' || showObjects.some(isOwnTruss)) return shape;
  const highest = Math.max(...placed.map((lamp) => heightOverFloor(showObjects, lamp)));
  const areOnStands = highest < (isCalledFloor || areScattered(placed) ? highestStand : lowestTruss);
  return areOnStands ? shapeAround(placed, overhang, true) : shape;
}

/** Metres above the floor: under anything lower nobody could walk. */
const lowestTruss = 2;

/** Whether lamps lie further apart across their line than those on both sides of a truss. */
function areScattered(lamps: readonly Vector3[]): boolean {
  const { x, z, angle } = lineThrough(lamps);
  const aside = lamps.map((lamp) => (lamp.z - z) * Math.cos(angle) - (lamp.x - x) * Math.sin(angle));
  return Math.max(...aside) - Math.min(...aside) > 2 * thickness;
}

/** Whether lamps hang above rather than beside one another. */
function areStacked(lamps: readonly Lamp[]): boolean {
  const reach = (axis: number) => {
    const places = lamps.map(({ matrix }) => matrix[axis] ?? 0);
    return Math.max(...places) - Math.min(...places);
  };
  return lamps.length === 0 || reach(13) >= Math.hypot(reach(12), reach(14));
}

/**
 * A ring is known by its steel, and what stands on a base plate, or on feet, and carries lamps above one another: a tower.
 * Lamps on several towers or trusses have their places on the stage, as on a floor.
 */
function shapeOfSteel(steel: readonly SceneObject[], isStacked: boolean): Shape {
  const ring = ringOf(steel);
  if (ring) {
    const lengthMeters = roundToThousandth(2 * ring.radius);
    return { layoutType: 'circle-truss', lengthMeters, ...placeOf(ring), visualiserRotation: 0 };
  }
  const corners = steel.flatMap(sceneObjectCorners);
  const shape = shapeAround(corners, 0, placesOfSteel(steel).length > 1);
  const heights = corners.map(({ y }) => y);
  const [low, high] = [Math.min(...heights), Math.max(...heights)];
  const isTower = isStacked && shape.layoutType === 'straight-truss' && high - low > 2 * shape.lengthMeters;
  if (!isTower) return shape;
  const upper = corners.filter(({ y }) => y > (low + high) / 2);
  const [x, z] = [meanOf(upper.map((corner) => corner.x)), meanOf(upper.map((corner) => corner.z))];
  return { layoutType: 'vertical-boom', lengthMeters: roundToThousandth(high), ...placeOf({ x, z }) };
}

/** Metres of steel beyond the outermost lamps. */
const overhang = 0.5;
/** Lamps that are closer to each other on the plan hang one above the other. */
const thickness = 0.5;

function placeOf(point: Pick<Vector3, 'x' | 'z'>): Pick<PatchLocation, 'visualiserX' | 'visualiserY'> {
  const { x, y } = layoutPositionFrom3D(point);
  return { visualiserX: x, visualiserY: y };
}

/** The line that passes closest to all of them on the plan, by a point of it and its angle. */
function lineThrough(points: readonly Vector3[]): { x: number; z: number; angle: number } {
  const mean = (read: (point: Vector3) => number) => meanOf(points.map(read));
  const [x, z] = [mean((point) => point.x), mean((point) => point.z)];
  const [across, deep, both] = [
    mean((point) => (point.x - x) ** 2),
    mean((point) => (point.z - z) ** 2),
    mean((point) => (point.x - x) * (point.z - z)),
  ];
  return { x, z, angle: Math.atan2(2 * both, across - deep) / 2 };
}

type Shape = Omit<PatchLocation, 'id' | 'name' | 'order'>;

/**
 * A plan has only the names of positions. Their steel, or else the lamps that hang there, tell how they lie: a drawing that
 * shows another truss than the one that is there is worse than none.
 */
function shapeAround(points: readonly Vector3[], beyond: number, isOnFloor = false): Shape {
  if (points.length === 0) return { layoutType: 'straight-truss', lengthMeters: defaultLocationLength };
  const { x, z, angle: lie } = lineThrough(points);
  const heights = points.map((point) => point.y);
  const [low, high] = [Math.min(...heights), Math.max(...heights)];
  const isFloor = isOnFloor || high < thickness;
  // A floor lies as the stage does, wherever its lamps stand.
  const angle = isFloor ? 0 : lie;
  const along = points.map((point) => (point.x - x) * Math.cos(angle) + (point.z - z) * Math.sin(angle));
  const [start, end] = [Math.min(...along), Math.max(...along)];
  if (!isFloor && end - start < thickness && high - low > thickness)
    return { layoutType: 'vertical-boom', lengthMeters: roundToThousandth(high + beyond), ...placeOf({ x, z }) };
  const middle = (start + end) / 2;
  return {
    layoutType: isFloor ? (z < 0 ? 'upstage-floor' : 'downstage-floor') : 'straight-truss',
    lengthMeters: roundToThousandth(end - start + 2 * beyond),
    ...placeOf({ x: x + middle * Math.cos(angle), z: z + middle * Math.sin(angle) }),
    visualiserRotation: (angle * 180) / Math.PI,
  };
}

/**
 * A line has no front. Sheets, which turn the plan by so many degrees, show all trusses from the audience, and those that run
 * down the stage from stage right.
 */
function facingAudience(shape: Shape, turn: number): Shape {
  const { layoutType, visualiserRotation } = shape;
  if (layoutType !== 'straight-truss' || visualiserRotation === undefined) return shape;
  return isFromBehind(visualiserRotation, turn)
    ? { ...shape, visualiserRotation: normaliseDegrees(visualiserRotation + 180) }
    : shape;
}

function isFromBehind(rotation: number, turn: number): boolean {
  const onSheet = normaliseDegrees(rotation - turn);
  return onSheet > 90.5 || onSheet < -89.5;
}
