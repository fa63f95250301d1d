/*
 * Patches fixtures and, unless told otherwise, gives them groups and palettes in the same step.
 * The inner function does the work on the show, and the outer one wraps it for the form: it finds
 * the type, adds it to the show, patches, and turns the result into a status text, an undo label
 * and the form's next state. Both change the show they are given.
 */
import { snapshot } from '../core/snapshot';
import { findPersonality } from '../fixtures/built-in-types';
import { describeMovedStart, findNextFreePatchPosition } from '../patch/addresses';
import { addFixtureType } from '../patch/edit-patch';
import { type PatchRequest, type PatchResult, patchFixtures } from '../patch/patch-fixtures';
import type { Personality } from '../records/fixture-types';
import type { Show } from '../records/show';
import { createDefaultGroupsAndPalettes, type DefaultsCount, noDefaults } from './automatic';
import { followLocations } from './location-groups';

export interface PatchWithDefaultsResult extends PatchResult {
  defaults: DefaultsCount;
}

/** `patchFixtures`, then groups and palettes for what was patched unless the request does without new ones. */
export function patchWithDefaults(
  show: Show,
  personality: Personality,
  request: PatchRequest,
): PatchWithDefaultsResult {
  // Has to be taken before patching, which changes the show: `followLocations` gets the fixtures
  // as they were beside the show as it is now.
  const former = snapshot(show.fixtures);
  const result = patchFixtures(show, personality, request);
  followLocations(show, former);
  // Only an explicit `false` does without defaults; a request that leaves the field out gets them.
  const defaults =
    request.createDefaults === false ? noDefaults : createDefaultGroupsAndPalettes(show, personality, result.fixtures);
  return { ...result, defaults };
}

/**
 * Patches what the patch form asks for, and moves the form on to where the next fixtures can go. Changes the show; throws
 * what the operator should read.
 */
export function patchFromForm<T extends PatchRequest>(
  show: Show,
  library: readonly Personality[],
  form: T,
): { status: string; undoLabel: string; form: T } {
  const personality = findPersonality(form.personalityId, library);
  addFixtureType(show, personality);
  const result = patchWithDefaults(show, personality, form);
  const { nextUniverse, nextAddress, nextFixtureNumber, patchedUniverses, fixtures } = result;
  // Where no free position is found, the form goes on from the addresses that follow the fixtures
  // just patched.
  const next = findNextFreePatchPosition(show, personality) ?? { universe: nextUniverse, address: nextAddress };
  const places = `${patchedUniverses.length > 1 ? 'across universes' : 'in universe'} ${patchedUniverses.join(', ')}`;
  const defaults = form.createDefaults === false ? '' : '; default groups and palettes created or updated';
  const { universe = 1, address = 1 } = form;
  const moved = describeMovedStart({ universe, address }, fixtures[0]);
  // `moved` has to be an empty string when there is nothing to tell, since an undefined one would
  // be printed as a word. In the form, `next` is spread after the old fields so that its universe
  // and address replace them; everything else the operator entered stays.
  return {
    status: `${moved && `${moved}. `}Patched ${fixtures.length} ${personality.model} fixture(s) ${places}${defaults}`,
    undoLabel: `Patch ${fixtures.length} ${personality.model} fixture(s)`,
    form: { ...form, ...next, startNumber: nextFixtureNumber },
  };
}
