import { mergeFixtureLibraries } from '../fixtures/library-merge';
import { libraryPersonalityStore } from '../fixtures/media';
import type { Personality } from '../fixtures/records';
import { resolveUsedPersonalities } from '../fixtures/references';
import type { Show } from './records';

/** A step to come back to. Records never change in place, so it costs no more than what changes afterwards. */
export function snapshotShowWithoutTypes(show: Show): Show {
  libraryPersonalityStore.remember(show.personalities);
  return { ...show, personalities: [] };
}

/** Fixture types are edited in the library, not in the show: going back does not undo them. */
export function restoreShowTypes(snapshot: Show, current: Show, library: readonly Personality[] = []): Show {
  libraryPersonalityStore.remember(current.personalities);
  const known = mergeFixtureLibraries(libraryPersonalityStore.values(), library, current.personalities);
  const personalities = resolveUsedPersonalities(snapshot, known);
  libraryPersonalityStore.remember(personalities);
  return { ...snapshot, personalities };
}
