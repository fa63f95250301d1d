import { produce } from 'immer';
import { layPositionsAnew } from '../../../domain/mvr/positions';
import type { Show } from '../../../domain/records/show';
import { describeRehung } from '../../../domain/rig-drawings/made-room';
import * as locations from '../../../domain/stage/edit-locations';
import type { App } from '../../app/app';
import { updateShow } from '../../app/show-changes';
import { carryOut } from '../carry-out';
import { rehanging } from '../visualiser/move';
import { patchForm } from './patch-form';

// Where fixtures hang and stand.

/** New fixtures go there next. */
export function addPatchLocation(app: App): void {
  const edit = locations.addPatchLocation(app.show.getState().show);
  carryOut(app, edit);
  patchForm(app).setState({ locationId: edit.location.id });
}

export function updatePatchLocation(app: App, locationId: string, change: locations.PatchLocationChange): void {
  const { show } = app.show.getState();
  const edit = locations.updatePatchLocation(show, locationId, change);
  if (change.sceneObjectId === undefined || !edit.apply) {
    carryOut(app, edit);
    return;
  }
  carryOut(app, { ...edit, apply: linking(show, locationId, edit.apply) });
  const rehung = describeRehung(show, app.show.getState().show);
  if (rehung) app.status.say(rehung);
}

/** Without a link a location lies as its steel in the plan does. Lamps stay on their side of a truss that has its front elsewhere. */
function linking(show: Show, locationId: string, apply: (show: Show) => void): (show: Show) => void {
  const link = (draft: Show) => {
    apply(draft);
    layPositionsAnew(
      draft,
      show.sceneObjects.filter((object) => object.locationId === locationId),
    );
  };
  const onChords = show.fixtures.filter((lamp) => lamp.locationId === locationId && lamp.trussChord);
  const rehang = rehanging(produce(show, link), new Set(onChords.map(({ id }) => id)));
  return (draft) => {
    link(draft);
    rehang(draft);
  };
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
