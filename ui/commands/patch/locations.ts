import * as locations from '../../../domain/stage/edit-locations';
import type { App } from '../../app/app';
import { updateShow } from '../../app/show-changes';
import { carryOut } from '../carry-out';
import { patchForm } from './patch-form';

// Where fixtures hang and stand.

/** New fixtures go there next. */
export function addPatchLocation(app: App): void {
  const edit = locations.addPatchLocation(app.show.getState().show);
  carryOut(app, edit);
  patchForm(app).setState({ locationId: edit.location.id });
}

export function updatePatchLocation(app: App, locationId: string, change: locations.PatchLocationChange): void {
  carryOut(app, locations.updatePatchLocation(app.show.getState().show, locationId, change));
}

/** Places the fixtures of one location, or of all, evenly along it. */
export function autoPositionLocations(
  app: App,
  locationIds?: readonly string[],
  mode?: 'fixture-number' | 'by-type',
): void {
  carryOut(app, locations.autoPositionLocations(app.show.getState().show, locationIds, mode));
}

/** New fixtures go there unless told otherwise. */
export function setDefaultPatchLocation(app: App, locationId: string): void {
  updateShow(app, (show) => Object.assign(show, { defaultPatchLocationId: locationId }), 'Set default patch location');
  patchForm(app).setState({ locationId });
}
