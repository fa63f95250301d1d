import { createId } from '../../../domain/core/ids';
import { clampNumber } from '../../../domain/core/numbers';
import { snapshot } from '../../../domain/core/snapshot';
import { counted } from '../../../domain/core/text';
import type { PatchLocation } from '../../../domain/records/patch';
import type { Show } from '../../../domain/records/show';
import { removePositionSheets } from '../../../domain/rig-drawings/drawings';
import { defaultLocationLength, locationLengths } from '../../../domain/stage/locations';
import { ensureTrussSceneObject } from '../../../domain/stage/own-trusses';
import { hangsByPlan, lengthToTake } from '../../../domain/stage/planned-steel';
import {
  isTrussLayoutType,
  removeLocationTruss,
  renameLocation,
  syncTrussFromLocation,
} from '../../../domain/stage/trusses';
import type { App } from '../../app/app';
import { askUnlessSwitchedOff } from '../../app/ask';
import { updateShow } from '../../app/show-changes';

// Positions as the drawings have them. They are the patch locations, and a truss takes its truss of the scene along.

export function addRigPosition(app: App): void {
  updateShow(
    app,
    (show) => {
      const number = show.patchLocations.length + 1;
      const position: PatchLocation = {
        ...{ id: createId('patch-location'), name: `Position ${number}`, order: number },
        ...{ layoutType: 'straight-truss', lengthMeters: defaultLocationLength },
      };
      show.patchLocations.push(position);
      ensureTrussSceneObject(show, position);
    },
    'Add rig position',
  );
}

function editPosition(app: App, id: string, label: string, edit: (show: Show, position: PatchLocation) => void): void {
  updateShow(
    app,
    (show) => {
      const position = show.patchLocations.find((location) => location.id === id);
      if (position) edit(show, position);
    },
    label,
  );
}

export function renameRigPosition(app: App, id: string, name: string): void {
  editPosition(app, id, 'Rename rig position', (show, position) => {
    renameLocation(show, position, name);
    syncTrussFromLocation(show, position);
  });
}

export function changeRigPositionType(app: App, id: string, layoutType: PatchLocation['layoutType']): void {
  editPosition(app, id, 'Edit rig position', (show, position) => {
    const isPlanned = hangsByPlan(snapshot(show), snapshot(position));
    position.layoutType = layoutType;
    if (!isTrussLayoutType(layoutType)) removeLocationTruss(show, position);
    else if (!isPlanned) ensureTrussSceneObject(show, position);
  });
}

export function resizeRigPosition(app: App, id: string, metres: number): void {
  const { show } = app.show.getState();
  const former = show.patchLocations.find((location) => location.id === id);
  if (!former) return;
  const { length, status } = lengthToTake(show, former, clampNumber(metres, locationLengths.min, locationLengths.max));
  const resize = (draft: Show, position: PatchLocation) => {
    position.lengthMeters = length;
    syncTrussFromLocation(draft, position);
  };
  if (length !== former.lengthMeters) editPosition(app, id, 'Resize rig position', resize);
  if (status) app.status.say(status);
}

/** Its fixtures stay patched, without a position. The last position can't go. */
export async function deleteRigPosition(app: App, id: string): Promise<void> {
  const isLast = () => app.show.getState().show.patchLocations.length < 2;
  if (isLast()) return;
  const { patchLocations, fixtures } = app.show.getState().show;
  const name = patchLocations.find((location) => location.id === id)?.name;
  const count = fixtures.filter(({ locationId }) => locationId === id).length;
  const text = `${counted(count, 'fixture')} will stay patched without a position.`;
  const question = { title: `Delete ${name}?`, text, action: 'Delete', isDangerous: true };
  if (count > 0 && !(await askUnlessSwitchedOff(app, question))) return;
  // Another window may have deleted one meanwhile.
  if (isLast()) return;
  editPosition(app, id, 'Delete rig position', (show, position) => {
    removeLocationTruss(show, position);
    show.patchLocations = show.patchLocations.filter((location) => location.id !== id);
    if (show.defaultPatchLocationId === id) show.defaultPatchLocationId = show.patchLocations[0]?.id ?? '';
    removePositionSheets(show, new Set([id]));
    for (const fixture of show.fixtures) if (fixture.locationId === id) fixture.locationId = undefined;
  });
  app.status.say(`Deleted ${name}`);
}
