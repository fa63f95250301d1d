import { findNextFreePatchPosition } from '../../../domain/patch/addresses';
import { nextFreeFixtureNumber, type PatchRequest } from '../../../domain/patch/patch-fixtures';
import type { Personality } from '../../../domain/records/fixture-types';
import type { Show } from '../../../domain/records/show';
import type { App } from '../../app/app';
import { perApp } from '../../app/per-app';
import { createStore } from '../../app/store';

/** What the next fixtures are to be. An empty `personalityId` is a type that is still to be chosen. */
type PatchForm = Required<
  Pick<
    PatchRequest,
    'personalityId' | 'count' | 'universe' | 'address' | 'startNumber' | 'trussChord' | 'namePrefix' | 'autoAddress'
  > & { createDefaults: boolean }
> & {
  /** Empty for none; absent while nobody has chosen one. */
  locationId?: string;
  /** Somebody typed the address; else the desk found it. */
  hasOwnAddress: boolean;
};

/** It stays filled in while other workspaces are open. */
export const patchForm = perApp(() =>
  createStore<PatchForm>(() => ({
    personalityId: '',
    count: 1,
    universe: 1,
    address: 1,
    startNumber: 1,
    trussChord: 'middle',
    namePrefix: '',
    autoAddress: true,
    createDefaults: true,
    hasOwnAddress: false,
  })),
);

/** Where the fixtures go: a location that is gone, or was never chosen, gives way to the show's usual one. */
export function chosenLocationId(show: Show, { locationId }: PatchForm): string {
  const exists = (id: string | undefined) => show.patchLocations.some((location) => location.id === id);
  if (locationId === '' || (locationId !== undefined && exists(locationId))) return locationId;
  if (exists(show.defaultPatchLocationId)) return show.defaultPatchLocationId;
  return show.patchLocations[0]?.id ?? '';
}

/** For new fixtures, of which nothing is known yet. */
export function beginPatchForm(app: App): void {
  const startNumber = nextFreeFixtureNumber(app.show.getState().show.fixtures);
  patchForm(app).setState({ personalityId: '', count: 1, startNumber, namePrefix: '', hasOwnAddress: false });
}

/** For one new fixture of this type, which was chosen in the library. */
export function beginPatchFormWith(app: App, personality: Personality): void {
  beginPatchForm(app);
  pickFixtureType(app, personality);
}

/** Chooses the type of the new fixtures. The chosen one again, or none, leaves the choice open. */
export function pickFixtureType(app: App, personality?: Personality): void {
  const form = patchForm(app);
  if (!personality || personality.id === form.getState().personalityId) {
    form.setState({ personalityId: '', namePrefix: '' });
    return;
  }
  form.setState({ personalityId: personality.id, namePrefix: '' });
  if (form.getState().autoAddress) findAddress(app, personality);
}

export function setAutoAddress(app: App, autoAddress: boolean): void {
  const form = patchForm(app);
  form.setState({ autoAddress });
  const { personalityId } = form.getState();
  const personality = app.show.getState().fixtureLibrary.find(({ id }) => id === personalityId);
  if (autoAddress && personality) findAddress(app, personality);
}

/** An address that the desk found in the universe before means nothing in this one. */
export function setPatchUniverse(app: App, personality: Personality, universe: number): void {
  const form = patchForm(app);
  form.setState({ universe });
  const { autoAddress, hasOwnAddress } = form.getState();
  if (!autoAddress || hasOwnAddress) return;
  const free = findNextFreePatchPosition(app.show.getState().show, personality, { universe, address: 1 });
  if (free?.universe === universe) form.setState(free);
}

function findAddress(app: App, personality: Personality): void {
  const free = findNextFreePatchPosition(app.show.getState().show, personality);
  if (free) patchForm(app).setState({ ...free, hasOwnAddress: false });
}
