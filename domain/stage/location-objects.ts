import { groupBy, ownValue } from '../core/maps';
import {
  identityMatrix,
  invertMatrix,
  isMatrix,
  isSameMatrix,
  multiplyMatrices,
  rigidFrame,
  rotationAngles,
  rotationMatrix,
  transformPoint,
  turnedMatrix,
} from '../core/matrix';
import { positive } from '../core/numbers';
import { snapshot } from '../core/snapshot';
import type { Fixture, PatchLocation } from '../records/patch';
import type { SceneObject, Vector3 } from '../records/scene';
import type { Show } from '../records/show';
import type { VisualiserLayoutPosition } from '../records/visualiser';
import { sceneObjectLocalBounds } from './bounds';
import {
  fixturePosition3D,
  fixtureRotation3D,
  layoutPositionFrom3D,
  normaliseDegrees,
  stagePositionFrom2D,
} from './placement';
import { shownLayout } from './shown-layout';
import { isSteel, narrowestTruss } from './steel';
import {
  defaultTrimHeight,
  hangingDepthOffset,
  hangingOffsetPercent,
  isDrawnInPlan,
  isTrussLayoutType,
  syncLocationFromTruss,
} from './trusses';

// A patch location that is linked to a scene object stands where the object stands, and its fixtures with it.

/** Percent of the plan, metres and degrees. */
export interface SceneObjectPlacement {
  x: number;
  y: number;
  elevation: number;
  rotation: number;
}

export function sceneObjectPlacement(object: Pick<SceneObject, 'matrix'>): SceneObjectPlacement {
  const frame = rigidFrame(object.matrix);
  const origin = transformPoint(frame, { x: 0, y: 0, z: 0 });
  return {
    ...layoutPositionFrom3D(origin),
    elevation: origin.y,
    rotation: normaliseDegrees(-rotationAngles(frame).y),
  };
}

/**
 * The frame of a location that is linked to an object: its truss runs along X, to both sides of the origin. Plans may draw
 * steel from one end, or along another axis.
 */
export function linkedFrame(object: SceneObject): Pick<SceneObject, 'matrix'> {
  const frame = rigidFrame(object.matrix);
  if (!isSteel(object) || !isDrawnInPlan(object)) return { matrix: frame };
  const { min, max } = sceneObjectLocalBounds(object);
  const [width, height, depth] = [max.x - min.x, max.y - min.y, max.z - min.z];
  // What was drawn upright stands on its origin.
  if (height > Math.max(width, depth)) return { matrix: frame };
  const { x, y, z } = transformPoint(object.matrix, { x: (min.x + max.x) / 2, y: 0, z: (min.z + max.z) / 2 });
  const turned = depth > 2 * width ? multiplyMatrices(frame, turnedMatrix({ x: 0, y: 0, z: 0 }, -90)) : frame;
  return { matrix: [...turned.slice(0, 12), x, y, z, 1] };
}

/** A point of the scene as it lies in the object's own frame, whatever the object's scale. */
export function sceneObjectLocalPoint(object: Pick<SceneObject, 'matrix'>, point: Vector3): Vector3 {
  return transformPoint(invertMatrix(rigidFrame(object.matrix)) ?? identityMatrix(), point);
}

export function sceneObjectWorldPoint(object: Pick<SceneObject, 'matrix'>, point: Vector3): Vector3 {
  return transformPoint(rigidFrame(object.matrix), point);
}

/** Places a linked location where its object stands; a link to an object that is gone ends. Changes the location. */
export function placeLocationFromSceneObject(show: Pick<Show, 'sceneObjects'>, location: PatchLocation): boolean {
  if (!location.sceneObjectId) return false;
  const object = show.sceneObjects.find(({ id }) => id === location.sceneObjectId);
  if (object) placeLocation(location, sceneObjectPlacement(linkedFrame(object)));
  else location.sceneObjectId = undefined;
  return object !== undefined;
}

export function placeLocation(location: PatchLocation, { x, y, rotation }: SceneObjectPlacement): void {
  location.visualiserX = x;
  location.visualiserY = y;
  location.visualiserRotation = rotation;
}

/**
 * Where a fixture hangs at a fraction (0..1) of the object's width: level, turned with it as clamps turn it, and
 * under a truss whose model has its origin in the middle of its height.
 */
export function positionAlongSceneObject(
  location: PatchLocation,
  object: SceneObject,
  fraction: number,
  trussChord?: string,
): VisualiserLayoutPosition {
  const length = positive(object.dimensions?.width) ?? Math.max(0.01, location.lengthMeters || 1);
  const along = Math.min(1, Math.max(0, fraction)) - 0.5;
  const scale = Math.hypot(...object.matrix.slice(4, 7));
  const { min, max } = sceneObjectLocalBounds(object);
  const underside = isSteel(object) ? min.y * scale : 0;
  const isTube = Math.min(max.x - min.x, max.z - min.z) * scale < narrowestTruss;
  const depth = isTrussLayoutType(location.layoutType) && !isTube ? hangingDepthOffset(trussChord) : 0;
  const frame = linkedFrame(object);
  const point = transformPoint(frame.matrix, { x: along * length, y: underside, z: depth });
  const { rotation: turn } = sceneObjectPlacement(frame);
  const toStage = normaliseDegrees(turn - (location.stageTurn ?? 0));
  // Only trusses of a plan have their fronts to the audience for sure.
  const isFromFront = object.locationId === location.id || Math.abs(toStage) <= 90;
  const rotation = isFromFront ? turn : normaliseDegrees(turn + 180);
  return {
    ...layoutPositionFrom3D(point),
    rotation,
    elevation: point.y,
    rotationX: 0,
    rotationZ: 0,
    position3D: point,
    rotation3D: { x: 0, y: rotation, z: 0 },
  };
}

/**
 * Places every linked location where its object stands, and puts fixtures back on its line that were held at the edge
 * of the plan. Changes the show; returns how many placements changed.
 */
export function syncLocationsWithSceneObjects(show: Show): number {
  const objects = new Map(show.sceneObjects.map((object) => [object.id, object]));
  const fixturesByLocation = groupBy(show.fixtures, (fixture) => fixture.locationId);
  let moved = 0;
  for (const location of show.patchLocations) {
    const object = location.sceneObjectId === undefined ? undefined : objects.get(location.sceneObjectId);
    if (!object) continue;
    const placement = sceneObjectPlacement(linkedFrame(object));
    placeLocation(location, placement);
    const fixtures = fixturesByLocation.get(location.id) ?? [];
    for (const layout of show.visualiserLayouts) {
      for (const fixture of fixtures) {
        const current = ownValue(layout.fixtures, fixture.id);
        if (!current) continue;
        const next = unclampFixtureOnLocation(current, location, placement, fixture.trussChord);
        if (next === current) continue;
        layout.fixtures[fixture.id] = next;
        moved++;
      }
    }
  }
  mirrorActiveLayout(show);
  return moved;
}

/** Where every object stands. Taken before an edit, for `followSceneObjectMoves` after it. */
export function sceneObjectMatrices(show: Pick<Show, 'sceneObjects'>): Map<string, readonly number[]> {
  return new Map(
    snapshot(show.sceneObjects).map(({ id, matrix }) => [id, isMatrix(matrix) ? [...matrix] : identityMatrix()]),
  );
}

/**
 * Takes the locations, and the fixtures that hang there, along with their objects. A location whose object is gone stays
 * where it last was. Changes the show; returns how many placements changed.
 */
export function followSceneObjectMoves(show: Show, previousMatrices: ReadonlyMap<string, readonly number[]>): number {
  const objects = new Map(snapshot(show.sceneObjects).map((object) => [object.id, object]));
  const linked = snapshot(show.patchLocations).flatMap((location, index) => (location.sceneObjectId ? [index] : []));
  if (linked.length === 0) return 0;
  let fixturesByLocation: Map<string | undefined, Fixture[]> | undefined;
  let moved = 0;
  for (const index of linked) {
    const location = show.patchLocations[index] as PatchLocation;
    const id = location.sceneObjectId ?? '';
    const [object, previous] = [objects.get(id), previousMatrices.get(id)];
    if (!object) {
      if (previous && location.visualiserX === undefined) {
        placeLocation(location, sceneObjectPlacement({ matrix: [...previous] }));
      }
      location.sceneObjectId = undefined;
      continue;
    }
    placeLocation(location, sceneObjectPlacement(linkedFrame(object)));
    syncLocationFromTruss({ sceneObjects: [object] }, location);
    if (!previous || isSameMatrix(previous, object.matrix)) continue;
    fixturesByLocation ??= groupBy(snapshot(show.fixtures), (fixture) => fixture.locationId);
    const move = sceneObjectMove(previous, object, snapshot(location));
    for (const layout of show.visualiserLayouts) {
      const placements = snapshot(layout.fixtures);
      for (const fixture of fixturesByLocation.get(location.id) ?? []) {
        const current = ownValue(placements, fixture.id);
        if (!current) continue;
        layout.fixtures[fixture.id] = move(current, fixture.trussChord);
        moved++;
      }
    }
  }
  mirrorActiveLayout(show);
  return moved;
}

/** The degrees that a placement keeps, of a fixture that goes along with such a move. */
export function turnedBy(move: readonly number[], turned: Vector3): Vector3 {
  const { x, y, z } = rotationAngles(multiplyMatrices(move, rotationMatrix({ ...turned, y: -turned.y })));
  return { x: normaliseDegrees(x), y: normaliseDegrees(-y), z: normaliseDegrees(z) };
}

/** How a fixture of the location moves when its object has come here from another place. */
function sceneObjectMove(before: readonly number[], object: SceneObject, location: PatchLocation) {
  const move = rigidMove(before, object.matrix);
  const placement = sceneObjectPlacement(linkedFrame({ ...object, matrix: [...before] }));
  const trimHeight = defaultTrimHeight(location.layoutType);
  return (current: VisualiserLayoutPosition, trussChord: string | undefined): VisualiserLayoutPosition =>
    movedPlacement(unclampFixtureOnLocation(current, location, placement, trussChord), move, trimHeight);
}

/** What takes a thing from one matrix to the other, without a change of its scale. */
export const rigidMove = (before: readonly number[], after: readonly number[]): number[] =>
  multiplyMatrices(rigidFrame(after), invertMatrix(rigidFrame(before)) ?? identityMatrix());

export function movedPlacement(
  entry: VisualiserLayoutPosition,
  move: readonly number[],
  trimHeight: number,
): VisualiserLayoutPosition {
  const point = transformPoint(move, fixturePosition3D(entry, trimHeight));
  const rotation3D = turnedBy(move, fixtureRotation3D(entry));
  return {
    ...entry,
    ...layoutPositionFrom3D(point),
    ...{ elevation: point.y, rotation: rotation3D.y, rotationX: rotation3D.x, rotationZ: rotation3D.z },
    position3D: point,
    rotation3D,
  };
}

/** The show's single placement map, which older readers use, repeats that of the active layout. */
export function mirrorActiveLayout(show: Show): void {
  const layout = shownLayout(show);
  if (layout) show.visualiserLayout = layout.fixtures;
}

/**
 * Fixtures on a location without an object are kept within the plan. When the location moves out of it with an object,
 * those held at the edge go back onto the location's line.
 */
function unclampFixtureOnLocation(
  entry: VisualiserLayoutPosition,
  location: PatchLocation,
  placement: SceneObjectPlacement,
  trussChord: string | undefined,
): VisualiserLayoutPosition {
  const stuckX = isStuck(entry.x, placement.x, 2, 98);
  const stuckY = isStuck(entry.y, placement.y, 4, 96);
  if (!stuckX && !stuckY) return entry;
  const offset = isTrussLayoutType(location.layoutType) ? hangingOffsetPercent(trussChord) : 0;
  const angle = (placement.rotation / 180) * Math.PI;
  const across = Math.cos(angle);
  const down = Math.sin(angle);
  let along = 0;
  if (!stuckX && Math.abs(across) > 1e-6) along = (entry.x - placement.x + offset * down) / across;
  else if (!stuckY && Math.abs(down) > 1e-6) along = (entry.y - placement.y - offset * across) / down;
  const x = stuckX ? placement.x + along * across - offset * down : entry.x;
  const y = stuckY ? placement.y + along * down + offset * across : entry.y;
  const height = entry.position3D?.y ?? entry.elevation ?? defaultTrimHeight(location.layoutType);
  return { ...entry, x, y, position3D: stagePositionFrom2D({ x, y }, height) };
}

/** Right at the edge. What is beyond it hangs there. */
function isStuck(value: number, centre: number, low: number, high: number): boolean {
  return (centre < low && Math.abs(value - low) < 1e-6) || (centre > high && Math.abs(value - high) < 1e-6);
}
