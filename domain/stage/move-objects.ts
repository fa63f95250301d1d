import { groupBy, ownValue } from '../core/maps';
import { isSameMatrix, multiplyMatrices, rotationAngles, transformPoint, turnedMatrix } from '../core/matrix';
import { roundToThousandth } from '../core/numbers';
import { snapshot } from '../core/snapshot';
import type { PatchLocation } from '../records/patch';
import type { SceneObject, Vector3 } from '../records/scene';
import type { Show } from '../records/show';
import { byId } from '../show/show-index';
import { sceneObjectWorldBounds } from './bounds';
import {
  followSceneObjectMoves,
  mirrorActiveLayout,
  movedPlacement,
  placeLocation,
  rigidMove,
  sceneObjectMatrices,
  sceneObjectPlacement,
} from './location-objects';
import { locationLengths } from './locations';
import { fixturePosition3D, stageXFromPercent, stageZFromPercent } from './placement';
import { activePlacements } from './shown-layout';
import {
  isHoist,
  isSteel,
  middleOfSteel,
  nearestPiece,
  placesOf,
  placesOfSteel,
  steelOverLamps,
  trussesOfSteel,
} from './steel';
import { defaultTrimHeight, followSceneObjectNames, isFloorLayoutType, syncLayoutShowObjects } from './trusses';

/** What went along with objects that somebody has moved. */
export interface Followers {
  /** Of the same trusses and booms. */
  pieces: number;
  /** Listed under them. */
  objects: number;
  hoists: number;
  lamps: number;
  /** Their names. */
  positions: string[];
}

/** Makes the change of a show, which places the chosen objects, and brings along what hangs on them. */
export function followingObjects(show: Show, chosen: ReadonlySet<string>, change: (show: Show) => void): Followers {
  const matrices = sceneObjectMatrices(show);
  const former = hungRig(show);
  const placements = snapshot(activePlacements(show));
  change(show);
  const objects = followParents(show, former, chosen);
  const brought = followPieces(show, former);
  const hoists = followHoists(show, former);
  followSceneObjectMoves(show, matrices);
  followSceneObjectNames(show, former.sceneObjects);
  syncLayoutShowObjects(show);
  const placed = Object.entries(snapshot(activePlacements(show)));
  const lamps = new Set(placed.flatMap(([id, placement]) => (ownValue(placements, id) === placement ? [] : [id])));
  const hung = new Set(snapshot(show.fixtures).flatMap(({ id, locationId }) => (lamps.has(id) ? [locationId] : [])));
  const positions = snapshot(show.patchLocations).filter(
    ({ id }) => hung.has(id) || brought.locationIds.has(id) || hoists.has(id),
  );
  return {
    pieces: brought.pieces,
    objects,
    hoists: [...hoists.values()].flat().length,
    lamps: lamps.size,
    positions: positions.map(({ name }) => name),
  };
}

const isBoom = ({ layoutType }: PatchLocation) => layoutType === 'vertical-boom';

/** On the floor under its middle. */
const footOf = ({ visualiserX = 50, visualiserY = 50 }: PatchLocation): Vector3 => ({
  ...{ x: stageXFromPercent(visualiserX), y: 0 },
  z: stageZFromPercent(visualiserY),
});

export type HungRig = Pick<Show, 'sceneObjects' | 'patchLocations'>;

/** Taken before a change, for `followPieces` after it. */
export const hungRig = ({ sceneObjects, patchLocations }: HungRig): HungRig => ({
  sceneObjects: snapshot(sceneObjects),
  patchLocations: snapshot(patchLocations),
});

/** How each of these objects has moved since, by its id. */
function movesOf(objects: readonly SceneObject[], show: Show): Map<string, readonly number[]> {
  const matrices = new Map(snapshot(show.sceneObjects).map(({ id, matrix }) => [id, matrix]));
  const moves = new Map<string, readonly number[]>();
  for (const { id, matrix: before } of objects) {
    const matrix = matrices.get(id);
    if (matrix && !isSameMatrix(before, matrix)) moves.set(id, rigidMove(before, matrix));
  }
  return moves;
}

/**
 * What is listed under a truss hangs on it, such as a second pipe, and goes along with all that is under it in turn, but for
 * what is locked. Hoists of a position go by their hooks. Returns how many went along.
 */
function followParents(show: Show, { sceneObjects, patchLocations }: HungRig, chosen: ReadonlySet<string>): number {
  const moves = movesOf(sceneObjects.filter(isSteel), show);
  if (moves.size === 0) return 0;
  const isFree = ({ id, locked }: SceneObject) => !locked && !chosen.has(id);
  const hung = sceneObjects.filter((object) => isFree(object) && !(isHoist(object) && object.locationId));
  const children = groupBy(hung, ({ parentId }) => parentId);
  const locations = byId(patchLocations);
  const steel = groupBy(sceneObjects.filter(isPlannedSteel), ({ locationId }) => locationId);
  const trussOf = (piece: SceneObject) => {
    const location = locations.get(piece.locationId ?? '');
    const trusses = location && !location.sceneObjectId ? trussesOf(location, steel.get(location.id) ?? []) : [];
    return trusses.find((truss) => truss.includes(piece)) ?? [piece];
  };
  const carried = new Map<string, SceneObject[]>();
  for (const parent of sceneObjects) {
    // What has several models is an object for each, with a number behind the id that its children know.
    const own = children.get(parent.id) ?? children.get(parent.id.replace(/-\d+$/, ''));
    if (!own || parent.locked) continue;
    const truss = trussOf(parent);
    const others = own.filter((child) => !truss.includes(child));
    for (const { id } of truss) carried.set(id, [...(carried.get(id) ?? []), ...others]);
  }
  const brought = new Map<string, readonly number[]>();
  // A map also visits what joins it on the way.
  for (const [id, move] of moves) {
    for (const child of carried.get(id) ?? []) {
      if (moves.has(child.id)) continue;
      moves.set(child.id, move);
      brought.set(child.id, multiplyMatrices(move, child.matrix));
    }
  }
  placeObjects(show, brought);
  return brought.size;
}

function placeObjects(show: Show, matrices: ReadonlyMap<string, readonly number[]>): void {
  for (const [index, { id }] of snapshot(show.sceneObjects).entries()) {
    const matrix = matrices.get(id);
    const object = matrix && show.sceneObjects[index];
    if (object) object.matrix = [...matrix];
  }
}

/**
 * A truss or boom that a plan has drawn in pieces is one thing: nobody raises half of it. Its other pieces go along, but for
 * locked ones and where a plan has placed them all, and each lamp goes with the piece on which it hangs. Steel that the
 * operator adds is for itself. Returns how many went along, and of which positions.
 */
export function followPieces(
  show: Show,
  former: HungRig,
  isPlan = false,
): { pieces: number; locationIds: ReadonlySet<string> } {
  const locationIds = new Set<string>();
  const { patchLocations } = former;
  const sceneObjects = former.sceneObjects.filter(isPlannedSteel);
  const matrices = new Map(snapshot(show.sceneObjects).map(({ id, matrix }) => [id, matrix]));
  const moves = movesOf(sceneObjects, show);
  if (moves.size === 0) return { pieces: 0, locationIds };
  const places = new Map(snapshot(show.patchLocations).map(({ id }, index) => [id, index]));
  const fixtures = groupBy(snapshot(show.fixtures), ({ locationId }) => locationId);
  const placements = snapshot(activePlacements(show));
  const brought = new Map<string, number[]>();
  for (const location of patchLocations) {
    if (location.sceneObjectId) continue;
    const trimHeight = defaultTrimHeight(location.layoutType);
    const lamps = fixtures.get(location.id) ?? [];
    const points = placesOf(lamps, placements, location);
    const pieces = steelOverLamps({ sceneObjects, patchLocations }, location, points);
    const moved = pieces.filter(({ id }) => moves.has(id));
    if (moved.length === 0) continue;
    const isMoved = ({ id }: SceneObject) => moves.has(id);
    const leaders = new Map(
      trussesOf(location, pieces).flatMap((truss) => truss.map((piece) => [piece, truss.find(isMoved)] as const)),
    );
    const moveOf = (piece: SceneObject | undefined) => {
      if (!piece || isPlan || isMoved(piece) || piece.locked) return moves.get(piece?.id ?? '');
      return moves.get(leaders.get(piece)?.id ?? '');
    };
    for (const piece of pieces) {
      const move = moves.has(piece.id) ? undefined : moveOf(piece);
      if (!move) continue;
      brought.set(piece.id, multiplyMatrices(move, piece.matrix));
      locationIds.add(location.id);
    }
    const lampMove = points.map((point) => moveOf(nearestPiece(pieces, point))).find(Boolean);
    const positionMove = points.length > 0 ? lampMove : moves.get(moved[0]?.id ?? '');
    if (!positionMove) continue;
    const [piece, ...others] = pieces;
    // The floor under a truss that gets a slope would swing out to its side.
    const height = piece && !isBoom(location) ? middleOfSteel([piece, ...others]).y : 0;
    const changed = show.patchLocations[places.get(location.id) ?? -1];
    // A plan may have turned its front round already.
    const place = turnedMatrix({ ...footOf(location), y: height }, -(changed?.visualiserRotation ?? 0));
    const matrix = multiplyMatrices(positionMove, place);
    if (changed) placeLocation(changed, sceneObjectPlacement({ matrix }));
    if (changed && isBoom(location)) {
      // As high as its top, also when it stands on something now.
      const tops = pieces.map((piece) => {
        const now = brought.get(piece.id) ?? matrices.get(piece.id) ?? piece.matrix;
        return sceneObjectWorldBounds({ ...piece, matrix: now }).maxY;
      });
      changed.lengthMeters = Math.max(locationLengths.min, roundToThousandth(Math.max(...tops)));
    }
    for (const layout of show.visualiserLayouts) {
      const placed = snapshot(layout.fixtures);
      for (const { id } of lamps) {
        const place = ownValue(placed, id);
        const move = place && moveOf(nearestPiece(pieces, fixturePosition3D(place, trimHeight)));
        if (move) layout.fixtures[id] = movedPlacement(place, move, trimHeight);
      }
    }
  }
  placeObjects(show, brought);
  mirrorActiveLayout(show);
  return { pieces: brought.size, locationIds };
}

/**
 * A hoist is where its hook holds its truss: it goes along, also up and down, but hangs plumb however the truss slopes.
 * Returns those that went along, by their locations.
 */
function followHoists(show: Show, former: HungRig): Map<string, SceneObject[]> {
  const brought = new Map<string, SceneObject[]>();
  const hoists = former.sceneObjects.filter((object) => isHoist(object) && object.locationId && !object.locked);
  if (hoists.length === 0) return brought;
  const linked = new Map(former.patchLocations.map(({ id, sceneObjectId }) => [sceneObjectId, id]));
  const steel = groupBy(former.sceneObjects.filter(isSteel), ({ id, locationId }) => linked.get(id) ?? locationId);
  const places = new Map(snapshot(show.sceneObjects).map(({ id, matrix }, index) => [id, { index, matrix }]));
  for (const hoist of hoists) {
    const { id, locationId = '', matrix } = hoist;
    const [x = 0, , z = 0] = matrix.slice(12);
    const hook = { x, y: sceneObjectWorldBounds(hoist).minY, z };
    const piece = nearestPiece(steel.get(locationId) ?? [], hook);
    const [own, truss] = [places.get(id), places.get(piece?.id ?? '')];
    if (!piece || !own || !truss || isSameMatrix(piece.matrix, truss.matrix)) continue;
    const move = rigidMove(piece.matrix, truss.matrix);
    const turn = turnedMatrix(transformPoint(move, hook), rotationAngles(move).y);
    // Also one that somebody has moved with its truss: it would turn about itself.
    const next = multiplyMatrices(turn, multiplyMatrices(turnedMatrix({ x: -x, y: -hook.y, z: -z }, 0), matrix));
    const changed = show.sceneObjects[own.index];
    if (!changed || isSameMatrix(own.matrix, next)) continue;
    changed.matrix = next;
    brought.set(locationId, [...(brought.get(locationId) ?? []), hoist]);
  }
  return brought;
}

function trussesOf(location: PatchLocation, pieces: SceneObject[]): SceneObject[][] {
  if (isBoom(location)) return [pieces];
  return isFloorLayoutType(location.layoutType) ? placesOfSteel(pieces) : trussesOfSteel(pieces);
}

const isPlannedSteel = (object: SceneObject) => isSteel(object) && Boolean(object.mvrUuid);

/**
 * Where these objects turn that are pieces of a truss or boom: about its middle or its foot, whichever of them somebody
 * has chosen. Others turn about themselves.
 */
export function turningPoints(show: Show, ids: ReadonlySet<string>): Map<string, Vector3> {
  const { patchLocations } = show;
  const sceneObjects = show.sceneObjects.filter(isPlannedSteel);
  const points = new Map<string, Vector3>();
  if (!sceneObjects.some(({ id }) => ids.has(id))) return points;
  const fixtures = groupBy(show.fixtures, ({ locationId }) => locationId);
  const placements = activePlacements(show);
  for (const location of patchLocations) {
    if (location.sceneObjectId) continue;
    const lamps = placesOf(fixtures.get(location.id) ?? [], placements, location);
    const pieces = steelOverLamps({ sceneObjects, patchLocations }, location, lamps);
    for (const [piece, ...others] of trussesOf(location, pieces)) {
      if (!piece || others.length === 0) continue;
      const point = isBoom(location) ? footOf(location) : middleOfSteel([piece, ...others]);
      for (const { id } of [piece, ...others]) if (ids.has(id)) points.set(id, point);
    }
  }
  return points;
}
