import { isRecord } from '../../../domain/core/maps';
import type { Steps } from '../../../domain/core/steps';
import { builtInPersonalities } from '../../../domain/fixtures/built-in-types';
import {
  clearDeletedPersonalityMarkers,
  type DeletedPersonalityMarker,
  filterDeletedPersonalities,
  mergeDeletedPersonalityMarkers,
} from '../../../domain/fixtures/library';
import { mergeFixtureLibraries, reduceForCache } from '../../../domain/fixtures/library-merge';
import { parseStoredJson } from '../../../domain/layout/grids';
import type { Personality } from '../../../domain/records/fixture-types';
import { type PageStorage, readText, writeText } from './page-storage';

// The fixture library lies in the host's file. The page keeps a copy without pictures, so that a window can start before
// the host has read it, and the marks of types that the operator removed.

const CACHE_KEY = 'kestrane.fixtureLibrary';
const TOMBSTONES_KEY = 'kestrane.fixtureLibraryTombstones';

export function readFixtureLibraryCache(storage: PageStorage): Personality[] {
  return withoutDeletedTypes(storage, mergeFixtureLibraries(builtInPersonalities, readCache(storage)));
}

function readCache(storage: PageStorage): Personality[] {
  const stored = readText(storage, CACHE_KEY);
  if (!stored) return [];
  try {
    const cache: unknown = JSON.parse(stored);
    const list = isRecord(cache) ? cache.personalities : cache;
    return Array.isArray(list) ? (list.filter(isRecord) as unknown as Personality[]) : [];
  } catch (error) {
    console.warn('Could not load app fixture library cache:', error);
    writeText(storage, CACHE_KEY, null);
    return [];
  }
}

/** No page's storage takes more characters. */
const mostCharacters = 5_000_000;

/** Answers why there is no copy, when the storage has no room for it. */
export function* writeFixtureLibraryCache(storage: PageStorage, library: readonly Personality[]): Steps<unknown> {
  const entries: string[] = [];
  let length = 0;
  for (const personality of library) {
    const entry = JSON.stringify(reduceForCache(personality));
    length += entry.length;
    if (length > mostCharacters) break;
    entries.push(entry);
    yield;
  }
  const error =
    length > mostCharacters
      ? new Error('The fixture library is too large for the page storage')
      : writeText(storage, CACHE_KEY, `{"version":2,"personalities":[${entries}]}`);
  // An old copy would be taken for the present one.
  if (error !== undefined) writeText(storage, CACHE_KEY, null);
  return error;
}

export function withoutDeletedTypes(storage: PageStorage, library: readonly Personality[]): Personality[] {
  return filterDeletedPersonalities(library, readLibraryTombstones(storage));
}

export function readLibraryTombstones(storage: PageStorage): DeletedPersonalityMarker[] {
  const stored = parseStoredJson(readText(storage, TOMBSTONES_KEY));
  if (!Array.isArray(stored)) return [];
  return stored.filter((marker) => isRecord(marker) && marker.id && marker.mode);
}

function writeLibraryTombstones(storage: PageStorage, markers: DeletedPersonalityMarker[]): void {
  const error = writeText(storage, TOMBSTONES_KEY, JSON.stringify(markers));
  if (error !== undefined) console.warn('Could not save deleted fixture personality markers:', error);
}

export function markLibraryPersonalitiesDeleted(
  storage: PageStorage,
  personalities: readonly Personality[],
  library: readonly Personality[],
): void {
  const markers = readLibraryTombstones(storage);
  writeLibraryTombstones(storage, mergeDeletedPersonalityMarkers(markers, personalities, library));
}

/** They were added to the library again. */
export function unmarkLibraryPersonalitiesDeleted(storage: PageStorage, personalities: readonly Personality[]): void {
  writeLibraryTombstones(storage, clearDeletedPersonalityMarkers(readLibraryTombstones(storage), personalities));
}
