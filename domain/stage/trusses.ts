import { positive } from '../core/numbers';
import { snapshot } from '../core/snapshot';
import type { PatchLayoutType, PatchLocation, TrussChord } from '../records/patch';
import type { Dimensions, SceneObject } from '../records/scene';
import type { Show } from '../records/show';
import { byId } from '../show/show-index';
import { stageDepth } from './placement';

const trussLayoutTypes: ReadonlySet<string> = new Set<PatchLayoutType>([
  'straight-truss',
  'curve-up',
  'curve-down',
  'circle-truss',
]);

/** Names, in a truss, the patch location that it was made for. */
export const locationLinkKey = 'kestranePatchLocationId';

const trussThickness = 0.3;
const defaultTrussLength = 10;

export function isTrussLayoutType(layoutType: string | undefined): boolean {
  return layoutType !== undefined && trussLayoutTypes.has(layoutType);
}

export const isFloorLayoutType = (layoutType: string | undefined) =>
  layoutType === 'upstage-floor' || layoutType === 'downstage-floor';

/** Metres above the stage at which fixtures of a location hang or stand. */
export function defaultTrimHeight(layoutType?: string): number {
  if (isFloorLayoutType(layoutType)) return 0.28;
  return layoutType === 'vertical-boom' ? 2.4 : 4;
}

export const hangingPositionOptions: readonly { value: TrussChord; label: string }[] = [
  { value: 'front', label: 'Front' },
  { value: 'middle', label: 'Middle' },
  { value: 'rear', label: 'Rear' },
];

export function normaliseHangingPosition(value: unknown): TrussChord {
  return value === 'front' || value === 'rear' ? value : 'middle';
}

/** The chord of the n-th of several fixtures that are patched together. */
export function resolveTrussChord(chord: string | undefined, index: number): TrussChord {
  if (chord === 'alternate') return index % 2 === 0 ? 'front' : 'rear';
  return normaliseHangingPosition(chord);
}

/** Metres towards the audience. */
export function hangingDepthOffset(chord: string | undefined): number {
  if (chord === 'front') return trussThickness / 2;
  return chord === 'rear' ? -trussThickness / 2 : 0;
}

/** The same offset in percent of the plan's depth. */
export function hangingOffsetPercent(chord: string | undefined): number {
  return (hangingDepthOffset(chord) / stageDepth) * 100;
}

/** Whether the object was made for a location, or for this one. */
export function isLocationTrussObject({ properties }: SceneObject, locationId?: string): boolean {
  const link = properties?.[locationLinkKey];
  return locationId === undefined ? Boolean(link) : link === locationId;
}

/** Takes the truss away that was made for the location; one of the operator's own stays. Changes the show. */
export function removeLocationTruss(show: Show, location: PatchLocation): boolean {
  const object = linkedSceneObject(show, location);
  if (!object || !isLocationTrussObject(object, location.id)) return false;
  show.sceneObjects = show.sceneObjects.filter(({ id }) => id !== object.id);
  location.sceneObjectId = undefined;
  syncLayoutShowObjects(show);
  return true;
}

/** The truss gets the length of its location, and its name if it was made for it. Changes the show. */
export function syncTrussFromLocation(show: Show, location: PatchLocation): boolean {
  const object = linkedSceneObject(show, location);
  if (object?.kind !== 'truss') return false;
  fitTrussToLocation(object, location);
  if (isLocationTrussObject(object, location.id)) object.name = location.name;
  syncLayoutShowObjects(show);
  return true;
}

/** The object that a location is linked to, or steel that a plan gives to it. */
const isOfLocation = ({ id, locationId }: SceneObject, location: PatchLocation) =>
  id === location.sceneObjectId || locationId === location.id;

/** What the location hangs on is called so too, if both had one name before. Changes the show. */
export function renameLocation(show: Show, location: PatchLocation, name: string): void {
  for (const [index, object] of snapshot(show.sceneObjects).entries()) {
    if (object.name !== location.name || !isOfLocation(object, location)) continue;
    (show.sceneObjects[index] as SceneObject).name = name;
  }
  location.name = name;
}

/** The same after an edit of the scene, for locations whose objects somebody has renamed. Changes the show. */
export function followSceneObjectNames(show: Show, former: readonly SceneObject[]): void {
  const before = byId(former);
  for (const object of snapshot(show.sceneObjects)) {
    const { name = object.name } = before.get(object.id) ?? {};
    if (name === object.name) continue;
    for (const location of show.patchLocations) {
      if (location.name === name && isOfLocation(object, location)) renameLocation(show, location, object.name);
    }
  }
}

/** The location gets the length of its truss. Changes the location; says whether it did. */
export function syncLocationFromTruss(show: Pick<Show, 'sceneObjects'>, location: PatchLocation): boolean {
  const object = linkedSceneObject(show, location);
  const width = object?.kind === 'truss' ? object.dimensions?.width : undefined;
  if (!width || !(width > 0) || Math.abs(width - location.lengthMeters) < 1e-7) return false;
  location.lengthMeters = width;
  return true;
}

/** Every layout shows the one scene of the show. */
export function syncLayoutShowObjects(show: Show): void {
  for (const layout of show.visualiserLayouts) layout.showObjects = show.sceneObjects;
}

/** Locations whose truss or other scene object is hidden. */
export function hiddenTrussLocationIds(show: Pick<Show, 'patchLocations' | 'sceneObjects'>): Set<string> {
  const hidden = new Set(show.sceneObjects.filter((object) => object.visible === false).map((object) => object.id));
  const locations = show.patchLocations.filter(({ sceneObjectId }) => sceneObjectId && hidden.has(sceneObjectId));
  return new Set(locations.map((location) => location.id));
}

export function linkedSceneObject(show: Pick<Show, 'sceneObjects'>, location: PatchLocation): SceneObject | undefined {
  if (!location.sceneObjectId) return undefined;
  return show.sceneObjects.find((object) => object.id === location.sceneObjectId);
}

/** A plan's model of steel is as long as it was drawn. */
export const isDrawnInPlan = ({ source, assetBounds }: SceneObject) => source === 'mvr' && assetBounds !== undefined;

export function fitTrussToLocation(truss: SceneObject, location: PatchLocation): void {
  if (isDrawnInPlan(truss)) return;
  const old = truss.dimensions;
  const next = trussDimensions(location, old);
  if (old?.width !== next.width || old.height !== next.height || old.depth !== next.depth) truss.dimensions = next;
}

export function trussDimensions(location: PatchLocation, current?: Dimensions): Dimensions {
  return {
    width: positive(location.lengthMeters) ?? defaultTrussLength,
    height: positive(current?.height) ?? trussThickness,
    depth: positive(current?.depth) ?? trussThickness,
  };
}
