import { messageOf } from '../../../domain/core/text';
import { firstBreakFootprint, fixtureSpans, patchedUniverses } from '../../../domain/fixtures/break-address';
import { findPersonality } from '../../../domain/fixtures/built-in-types';
import { unsentUniverses } from '../../../domain/output/unsent';
import { followLocations } from '../../../domain/palettes/location-groups';
import { patchFromForm } from '../../../domain/palettes/patch-with-defaults';
import { universeSize } from '../../../domain/patch/addresses';
import { duplicatePatchedFixture } from '../../../domain/patch/duplicate-fixture';
import * as patch from '../../../domain/patch/edit-patch';
import {
  type ExchangeEdit,
  type ExchangeRequest,
  exchangeFixtures as planExchange,
} from '../../../domain/patch/exchange-fixtures';
import { putBackFixtures as planReturn } from '../../../domain/patch/put-back';
import type { DmxBreakPatch, Fixture } from '../../../domain/records/patch';
import type { Show } from '../../../domain/records/show';
import { describeMadeRoom } from '../../../domain/rig-drawings/made-room';
import { byId } from '../../../domain/show/show-index';
import type { App } from '../../app/app';
import { perApp } from '../../app/per-app';
import { produce } from '../../app/produce';
import { updateShow } from '../../app/show-changes';
import { carryOut } from '../carry-out';
import { rehanging } from '../visualiser/move';
import { chosenLocationId, patchForm } from './patch-form';

// What changes the patch. Each command says in the status line what came of it.

/** Patches what the form asks for, and moves it on to where the next fixtures can go. False when there is no room. */
export function addFixtures(app: App): boolean {
  const { show, fixtureLibrary } = app.show.getState();
  const form = patchForm(app);
  const request = { ...form.getState(), locationId: chosenLocationId(show, form.getState()) };
  const result = attempt(app, (draft) => patchFromForm(draft, fixtureLibrary, request));
  if (result) form.setState(result.form);
  return result !== undefined;
}

export interface CloneRequest {
  count: number;
  universe: number;
  address: number;
}

/** One clone, on the channels after those of the fixture. */
export function firstClone(app: App, fixtureId: string): CloneRequest {
  const { fixtures, personalities } = app.show.getState().show;
  const fixture = byId(fixtures).get(fixtureId);
  const type = findPersonality(fixture?.personalityId, personalities);
  const { universe, end } = (fixture && fixtureSpans(fixture, type).at(-1)) ?? { universe: 1, end: 0 };
  const fits = end + firstBreakFootprint(type) <= universeSize;
  return { count: 1, universe: fits ? universe : universe + 1, address: fits ? end + 1 : 1 };
}

/** Patches copies of a fixture, which join everything that it is in. False when it is not possible. */
export function cloneFixture(app: App, fixtureId: string, request: CloneRequest): boolean {
  const result = attempt(app, (draft) => {
    const { source, fixtures } = duplicatePatchedFixture(draft, fixtureId, request);
    const number = source.fixtureNumber;
    const numbers = fixtures.map(({ fixtureNumber }) => fixtureNumber).join(', ');
    return { undoLabel: `Clone fixture ${number}`, status: `Cloned fixture ${number} as ${numbers}` };
  });
  return result !== undefined;
}

/** For a change that finds out on its way whether it is possible. If it isn't, there is nothing to undo. */
function attempt<T extends { undoLabel: string; status: string }>(app: App, recipe: (draft: Show) => T): T | undefined {
  const before = app.show.getState().show;
  let result: T | undefined;
  try {
    const changed = produce(before, (draft) => {
      result = recipe(draft);
    });
    updateShow(app, (draft) => Object.assign(draft, changed), result?.undoLabel ?? 'Patch fixtures');
  } catch (error) {
    app.status.say(messageOf(error));
    return undefined;
  }
  if (result) {
    app.status.say(result.status);
    tellMore(app, before, result.status);
  }
  return result;
}

/** What the last change of the patch had to say. */
const answers = perApp((): { last?: string } => ({}));

/** Carries out a change of the patch. */
export function carryOutPatch(app: App, edit: ExchangeEdit): boolean {
  const before = app.show.getState().show;
  const said = () => app.status.store.getState().text;
  const earlier = said();
  const done = carryOut(app, edit);
  tellMore(app, before, edit.status);
  if (said() !== earlier) answers(app).last = said();
  // "No room at 1.99" was about the number before this one.
  else if (done && !edit.status && earlier === answers(app).last) app.status.say('Ready');
  return done;
}

/** What a change of the patch brought about besides is said first: what stays dark, and drawings that are wrong now. */
function tellMore(app: App, before: Show, status = ''): void {
  const { show } = app.show.getState();
  const [unsent, madeRoom] = [describeUnsent(before, show), describeMadeRoom(before, show)];
  if (unsent || madeRoom) app.status.say([unsent, madeRoom, status].filter(Boolean).join('. '));
}

/** Fixtures that came into a universe that isn't sent. */
function describeUnsent(before: Show, show: Show): string {
  const known = byId(before.fixtures);
  const entered = new Set(
    show.fixtures.flatMap((fixture) => {
      const former = known.get(fixture.id);
      if (former === fixture) return [];
      const left = patchedUniverses(former ? [former] : []);
      return [...patchedUniverses([fixture])].filter((universe) => !left.has(universe));
    }),
  );
  const unsent = unsentUniverses(show).filter((universe) => entered.has(universe));
  if (unsent.length === 0) return '';
  const warning = unsent.length === 1 ? `Universe ${unsent[0]} isn't sent` : `${unsent.length} universes aren't sent`;
  return `${warning}: see Universe Routing`;
}

/**
 * Makes the same change to each of these fixtures, as one step to undo. A chord of a truss is where they hang, so they go
 * there.
 */
export function updateFixtures(app: App, fixtureIds: readonly string[], change: patch.FixtureChange): void {
  const { show } = app.show.getState();
  const edit = patch.updateFixtures(show, fixtureIds, change);
  const { apply } = edit;
  const isRehung = 'trussChord' in change || 'locationId' in change;
  if (!apply || !isRehung) return void carryOutPatch(app, edit);
  const rehang = rehanging(produce(show, apply), new Set(fixtureIds), change.trussChord);
  const applyAll = (draft: Show) => {
    apply(draft);
    rehang(draft);
    followLocations(draft, show.fixtures);
  };
  carryOutPatch(app, { ...edit, apply: applyAll });
}

/** What was begun at a selected fixture is meant for all selected ones. */
export function actionTargetIds(app: App, fixtureId: string): string[] {
  const { fixtures } = app.show.getState().show;
  const selected = fixtures.filter((fixture) => fixture.selected).map(({ id }) => id);
  return selected.includes(fixtureId) ? selected : [fixtureId];
}

export function snapFixture(app: App, fixtureId: string, place: DmxBreakPatch, dmxBreak: number): void {
  const { universe, address } = place;
  carryOutPatch(app, patch.snapFixture(app.show.getState().show, fixtureId, universe, address, dmxBreak));
}

export function deletePatchGap(app: App, gap: { universe: number; start: number; end: number }): void {
  carryOutPatch(app, patch.deletePatchGap(app.show.getState().show, gap));
}

interface ExchangeOptions extends Omit<ExchangeRequest, 'fixtureIds' | 'personality'> {
  /** Of the replacements. */
  personalityId: string;
}

/** Puts fixtures of another type in the places of these. False when it is not possible. */
export function exchangeFixtures(app: App, fixtureIds: readonly string[], options: ExchangeOptions): boolean {
  const { show, fixtureLibrary } = app.show.getState();
  const personality = fixtureLibrary.find(({ id }) => id === options.personalityId);
  if (!personality) return false;
  return carryOutPatch(app, planExchange(show, { ...options, fixtureIds, personality }));
}

/** Makes one fixture another type, for good, with other changes that were made to it at the same time. */
export function replaceFixturePersonality(app: App, id: string, personalityId: string, fixture: Fixture): boolean {
  const overrides = new Map([[id, fixture]]);
  return exchangeFixtures(app, [id], { personalityId, mode: 'permanent', count: 1, overrides });
}

/** Brings back what was exchanged for these fixtures. */
export function putBackFixtures(app: App, fixtureIds: readonly string[]): boolean {
  return carryOutPatch(app, planReturn(app.show.getState().show, fixtureIds));
}
