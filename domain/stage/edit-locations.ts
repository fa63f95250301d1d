import { clampInteger, clampNumber, toNumber } from '../core/numbers';
import { snapshot } from '../core/snapshot';
import { nextName } from '../core/text';
import type { PatchLocation } from '../records/patch';
import type { Show } from '../records/show';
import type { VisualiserLayoutPosition } from '../records/visualiser';
import type { ShowEdit } from '../show/show-edit';
import { placeLocationFromSceneObject } from './location-objects';
import { createPatchLocation, isPatchLocationLayoutType } from './locations';
import { ensureTrussSceneObject } from './own-trusses';
import { hangsByPlan, lengthToTake, piecesFromPlan } from './planned-steel';
import { autoPositionFixturesOnLocations } from './positioning';
import { lampsOnObject } from './steel';
import {
  isTrussLayoutType,
  removeLocationTruss,
  renameLocation,
  syncLocationFromTruss,
  syncTrussFromLocation,
} from './trusses';

// A truss location always hangs on a truss of the scene: on one that the operator has chosen, on the steel that a plan has
// drawn for it, or on one that is made for it and goes with it.

export function addPatchLocation(show: Show): ShowEdit & { location: PatchLocation } {
  const number = show.patchLocations.reduce((highest, { order }) => Math.max(highest, order), 0) + 1;
  const names = new Set([...show.patchLocations, ...show.sceneObjects].map(({ name }) => name));
  const location = { ...createPatchLocation(number), name: nextName(`Truss ${number - 1}`, names) };
  return {
    location,
    undoLabel: 'Add patch location',
    status: `Added location ${location.name}`,
    apply(draft) {
      const added = { ...location };
      draft.patchLocations.push(added);
      ensureTrussSceneObject(draft, added);
      draft.defaultPatchLocationId ||= location.id;
    },
  };
}

/** Fields of a location as an edit field gives them. */
export interface PatchLocationChange {
  name?: string;
  layoutType?: unknown;
  lengthMeters?: unknown;
  order?: unknown;
  /** Empty for no link. */
  sceneObjectId?: string;
}

/** What can't be taken leaves its field as it was. */
export function updatePatchLocation(show: Show, locationId: string, change: PatchLocationChange): ShowEdit {
  const former = show.patchLocations.find(({ id }) => id === locationId);
  if (!former) return {};
  const { lengthMeters, sceneObjectId = former.sceneObjectId } = change;
  const typed = lengthMeters === undefined ? undefined : clampNumber(toNumber(lengthMeters), 1, 100);
  const { length, status } = typed === undefined ? {} : lengthToTake(show, former, typed);
  if (status && length === former.lengthMeters && Object.keys(change).length === 1) return { status };
  const next = { ...former, sceneObjectId };
  // Linked to it, the location would lie as that one piece does.
  if (change.sceneObjectId && piecesFromPlan(show, former).some(({ id }) => id === sceneObjectId)) {
    return { status: `"Not linked" keeps ${former.name} on its steel in the plan` };
  }
  const isPlanned = hangsByPlan(show, next);
  // Steel of a plan that somebody chooses gives its length.
  const ownLength = change.sceneObjectId ? lengthToTake(show, next, length ?? former.lengthMeters).length : length;
  return {
    undoLabel: 'Update patch location',
    status,
    apply(draft) {
      const location = draft.patchLocations.find(({ id }) => id === locationId);
      if (location) changeLocation(draft, location, { ...change, lengthMeters: ownLength }, isPlanned);
    },
  };
}

function changeLocation(
  show: Show,
  location: PatchLocation,
  change: PatchLocationChange & { lengthMeters: number | undefined },
  isPlanned: boolean,
): void {
  const { name, layoutType, lengthMeters, order, sceneObjectId } = change;
  if (name !== undefined) renameLocation(show, location, name);
  if (isPatchLocationLayoutType(layoutType)) location.layoutType = layoutType;
  if (lengthMeters !== undefined) location.lengthMeters = lengthMeters;
  if (order !== undefined) location.order = clampInteger(order, location.order);

  if (sceneObjectId !== undefined) {
    if (location.sceneObjectId !== sceneObjectId) removeLocationTruss(show, location);
    location.sceneObjectId = sceneObjectId || undefined;
    if (placeLocationFromSceneObject(show, location)) {
      syncLocationFromTruss(show, location);
      hangOnLinkedObject(show, snapshot(location));
    }
  }
  if (layoutType !== undefined && !isTrussLayoutType(location.layoutType)) removeLocationTruss(show, location);
  // The object may also have gone with another location that it was made for.
  const isLinked = show.sceneObjects.some(({ id }) => id === location.sceneObjectId);
  if (!isLinked && !isPlanned) ensureTrussSceneObject(show, location);
  // An object that has just been chosen gives its length, and takes none.
  if (!sceneObjectId) syncTrussFromLocation(show, location);
}

/** Spreads fixtures along it in every layout, but for those that somebody has placed there. */
function hangOnLinkedObject(show: Show, location: PatchLocation): void {
  const object = snapshot(show.sceneObjects.find(({ id }) => id === location.sceneObjectId));
  const lamps = snapshot(show.fixtures).filter(({ locationId }) => locationId === location.id);
  const former = show.visualiserLayouts.map(({ fixtures }) => snapshot(fixtures));
  autoPositionFixturesOnLocations(show, [location.id], 'fixture-number', true);
  for (const [index, layout] of show.visualiserLayouts.entries()) {
    const placements = former[index] ?? {};
    for (const { id } of object ? lampsOnObject(object, location, lamps, placements) : []) {
      layout.fixtures[id] = placements[id] as VisualiserLayoutPosition;
    }
  }
}

/** Spreads the fixtures of locations (all, when none are named) along them in the active layout. */
export function autoPositionLocations(
  show: Show,
  locationIds?: readonly string[],
  mode: 'fixture-number' | 'by-type' = 'fixture-number',
): ShowEdit {
  const wanted = new Set(locationIds ?? show.patchLocations.map(({ id }) => id));
  const count = show.fixtures.filter(({ locationId }) => locationId && wanted.has(locationId)).length;
  if (count === 0 || show.visualiserLayouts.length === 0) {
    return { status: 'No fixtures have assigned locations to auto-position' };
  }
  const isByType = mode === 'by-type';
  return {
    undoLabel: isByType ? 'Distribute fixture locations by type' : 'Auto-position fixture locations',
    status: isByType
      ? `Distributed ${count} fixture(s) evenly by type`
      : `Auto-positioned ${count} fixture(s) in the visualiser`,
    apply: (draft) => void autoPositionFixturesOnLocations(draft, locationIds, mode),
  };
}
