import { parseStoredJson } from '../../../domain/layout/grids';
import type { Personality } from '../../../domain/records/fixture-types';
import type { Show } from '../../../domain/records/show';
import { createNewShow } from '../../../domain/show-file/new-show';
import { normaliseShow } from '../../../domain/show-file/normalise';
import { reduceShowForPageStorage } from '../../../domain/show-file/serialise';
import { validateShow } from '../../../domain/show-file/validation';
import { type PageStorage, readText, writeText } from './page-storage';

/** The autosave of a window without a host. */
const AUTOSAVE_KEY = 'kestrane.autosave';

/** What a page can store is a few megabytes. */
const LONGEST_AUTOSAVE = 3_500_000;

/** The show that the page kept for itself, else a new one. */
export function readStoredAutosave(
  storage: PageStorage,
  library: readonly Personality[],
  hasTouchScreen: boolean,
): Show {
  const stored = parseStoredJson(readText(storage, AUTOSAVE_KEY));
  if (stored !== undefined && validateShow(stored).valid) {
    try {
      return normaliseShow(stored, library);
    } catch (error) {
      console.warn('Could not read the autosave of this page:', error);
    }
  }
  return createNewShow({ hasTouchScreen, library });
}

/** Takes the show as JSON. Large media stay out when the whole show finds no room. */
export function writePageAutosave(storage: PageStorage, json: Uint8Array | string): void {
  const whole = typeof json === 'string' ? json : new TextDecoder().decode(json);
  const errors: unknown[] = [];
  if (whole.length <= LONGEST_AUTOSAVE) {
    const error = writeText(storage, AUTOSAVE_KEY, whole);
    if (error === undefined) return;
    errors.push(error);
  }
  const reduced = JSON.stringify(reduceShowForPageStorage(JSON.parse(whole)));
  const error = writeText(storage, AUTOSAVE_KEY, reduced);
  if (error !== undefined) console.warn('Could not autosave the show to the page storage:', ...errors, error);
}
