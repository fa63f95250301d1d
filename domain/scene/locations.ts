import { groupBy, ownValue } from '../core/maps';
import { isFiniteNumber } from '../core/numbers';
import type { PatchLocation } from '../patch/records';
import type { Show } from '../show/records';
import { layoutPositionFrom3D, normaliseDegrees, stagePositionFrom2D } from '../visualiser/placement';
import type { VisualiserLayoutPosition } from '../visualiser/records';
import { defaultTrimHeight, hangingDepthOffset, hangingOffsetPercent, isTrussLayoutType } from '../visualiser/trusses';
import { rigidFrame, rotationAngles, transformPoint } from './matrix';
import type { SceneObject } from './records';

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
    elevation: Math.max(0, origin.y),
    rotation: normaliseDegrees(-rotationAngles(frame).y),
  };
}

/** Places a linked location where its object stands; a link to an object that is gone ends. Changes the location. */
export function placeLocationFromSceneObject(show: Pick<Show, 'sceneObjects'>, location: PatchLocation): boolean {
  if (!location.sceneObjectId) return false;
  const object = show.sceneObjects.find(({ id }) => id === location.sceneObjectId);
  if (object) placeLocation(location, sceneObjectPlacement(object));
  else location.sceneObjectId = undefined;
  return object !== undefined;
}

function placeLocation(location: PatchLocation, { x, y, rotation }: SceneObjectPlacement): void {
  location.visualiserX = x;
  location.visualiserY = y;
  location.visualiserRotation = rotation;
}

/** Where a fixture hangs at a fraction (0..1) of the object's width: level and unturned, however the object stands. */
export function positionAlongSceneObject(
  location: PatchLocation,
  object: SceneObject,
  fraction: number,
  trussChord?: string,
): VisualiserLayoutPosition {
  const width = object.dimensions?.width;
  const length = isFiniteNumber(width) && width > 0 ? width : Math.max(0.01, location.lengthMeters || 1);
  const along = Math.min(1, Math.max(0, fraction)) - 0.5;
  const depth = isTrussLayoutType(location.layoutType) ? hangingDepthOffset(trussChord) : 0;
  const point = transformPoint(rigidFrame(object.matrix), { x: along * length, y: 0, z: depth });
  const elevation = Math.max(0, point.y);
  return {
    ...layoutPositionFrom3D(point),
    rotation: 0,
    elevation,
    rotationX: 0,
    rotationZ: 0,
    position3D: { x: point.x, y: elevation, z: point.z },
    rotation3D: { x: 0, y: 0, z: 0 },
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
    const placement = sceneObjectPlacement(object);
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

/** The show's single placement map, which older readers use, repeats that of the active layout. */
export function mirrorActiveLayout(show: Show): void {
  const active = show.visualiserLayouts.find((layout) => layout.id === show.activeVisualiserLayoutId);
  const layout = active ?? show.visualiserLayouts[0];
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

function isStuck(value: number, centre: number, low: number, high: number): boolean {
  return (centre < low && value <= low + 1e-6) || (centre > high && value >= high - 1e-6);
}
