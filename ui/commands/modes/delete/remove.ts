import { snapshot } from '../../../../domain/core/snapshot';
import { deleteCueListSteps } from '../../../../domain/cues/transport';
import { renumberPalettes } from '../../../../domain/palettes/renumber';
import { darkenCueListHandles, emptyHandle } from '../../../../domain/playback/handles';
import { powerSourceDescendants } from '../../../../domain/power/sources';
import type { Palette } from '../../../../domain/records/palettes';
import type { Show } from '../../../../domain/records/show';
import { removePositionSheets } from '../../../../domain/rig-drawings/drawings';
import { createPatchLocation } from '../../../../domain/stage/locations';
import { syncLayoutShowObjects } from '../../../../domain/stage/trusses';
import type { App } from '../../../app/app';

// How the items of each kind leave the show, and everything in it that names them. Fixtures have a file of their own.

type Ids = ReadonlySet<string>;

const without = <Item extends { id: string }>(items: Item[], ids: Ids) => items.filter((item) => !ids.has(item.id));
const withoutIds = (list: string[], ids: Ids) =>
  list.some((id) => ids.has(id)) ? list.filter((id) => !ids.has(id)) : list;

export function removePersonalities(show: Show, ids: Ids): void {
  show.personalities = without(show.personalities, ids);
}

export function removeGroups(show: Show, ids: Ids): void {
  show.groups = without(show.groups, ids);
  for (const master of show.masters) {
    master.groupIds = withoutIds(master.groupIds, ids);
    master.excludedGroupIds = withoutIds(master.excludedGroupIds, ids);
  }
}

export function removePlaybacks(show: Show, ids: Ids): void {
  for (const handle of show.playbacks) if (ids.has(handle.id)) emptyHandle(handle);
}

/** Like a playback it keeps its place, and how it plays. */
export function removeExecutors(show: Show, ids: Ids, now: number): void {
  for (const executor of show.executors) {
    if (!ids.has(executor.id)) continue;
    const name = `Executor ${executor.number}`;
    Object.assign(executor, { name, playbackId: '', buttonDrawingId: undefined, updatedAt: now });
  }
}

export function removePlaybackPages(show: Show, ids: Ids): void {
  show.playbackPages = without(show.playbackPages, ids).sort((a, b) => a.number - b.number);
  for (const [index, page] of show.playbackPages.entries()) page.number = index + 1;
  show.playbacks = show.playbacks.filter((handle) => !ids.has(handle.pageId));
}

export function removeCueLists(show: Show, ids: Ids): void {
  show.cueLists = without(show.cueLists, ids);
  for (const handle of show.playbacks) {
    if (handle.assignedType === 'cue-list' && ids.has(handle.assignedId ?? '')) emptyHandle(handle);
  }
}

export function removeCueListSteps(show: Show, ids: Ids, now: number): void {
  for (const cueList of show.cueLists) {
    const steps = cueList.steps.filter((step) => ids.has(`${cueList.id}:${step.id}`)).map((step) => step.id);
    const stopped = steps.length > 0 && deleteCueListSteps(cueList, new Set(steps), now);
    if (stopped) darkenCueListHandles(show.playbacks, cueList.id);
  }
}

/** Saved views belong to the window. */
export function forgetViews(app: App, ids: Ids): void {
  app.show.setState((state) => ({ savedLayouts: without(state.savedLayouts, ids) }));
}

export function removeMidiMappings(show: Show, ids: Ids): void {
  show.midiMappings = without(show.midiMappings, ids);
}

export function removeOutputDevices(show: Show, ids: Ids): void {
  show.outputDevices = without(show.outputDevices, ids);
  for (const universe of show.dmxUniverses) {
    const leads = universe.outputRoutes.filter((route) => !ids.has(route.deviceId ?? ''));
    if (leads.length < universe.outputRoutes.length) universe.outputRoutes = leads;
  }
}

export function removePowerSources(show: Show, ids: Ids): void {
  const sources = snapshot(show.powerSources);
  const fed = new Set([...ids].flatMap((id) => [...powerSourceDescendants(id, sources)]));
  show.powerSources = without(show.powerSources, fed);
  for (const fixture of show.fixtures) {
    if (fixture.powerSourceId && fed.has(fixture.powerSourceId)) fixture.powerSourceId = undefined;
  }
}

export function removePalettes(show: Show, ids: Ids): void {
  const deleted: Pick<Palette, 'type' | 'number'>[] = show.palettes
    .filter((palette) => ids.has(palette.id))
    .map(({ type, number }) => ({ type, number }));
  show.palettes = without(show.palettes, ids);
  renumberPalettes(show, deleted);
  for (const master of show.masters) {
    if (master.colourPaletteId && ids.has(master.colourPaletteId)) master.colourPaletteId = undefined;
  }
  // A look of an older show would become a palette again when the show is opened.
  const played = new Set(show.playbacks.map((handle) => handle.pixelMapperPaletteId));
  show.pixelMapperPalettes = show.pixelMapperPalettes.filter(({ id }) => !ids.has(id) || played.has(id));
}

/** A show always has a location, and one that new fixtures go to. */
export function removePatchLocations(show: Show, ids: Ids): void {
  const objects = new Set(
    show.patchLocations.filter(({ id }) => ids.has(id)).map((location) => location.sceneObjectId),
  );
  show.patchLocations = without(show.patchLocations, ids);
  removePositionSheets(show, ids);
  if (show.patchLocations.length === 0) show.patchLocations.push(createPatchLocation());
  if (!show.patchLocations.some(({ id }) => id === show.defaultPatchLocationId)) {
    show.defaultPatchLocationId = show.patchLocations[0]?.id ?? '';
  }
  show.sceneObjects = show.sceneObjects.filter((object) => !objects.has(object.id));
  syncLayoutShowObjects(show);
  for (const fixture of show.fixtures) {
    if (fixture.locationId && ids.has(fixture.locationId)) fixture.locationId = undefined;
  }
}
