import { groupLibraryByFixture, type LibraryFixture } from '../../../../domain/fixtures/library';
import type { Personality } from '../../../../domain/records/fixture-types';

/** What the operator has narrowed the library down to, and what is open in it. */
export interface LibraryView {
  search: string;
  /** Empty for all. */
  manufacturer: string;
  /** The ids of the fixtures whose modes are shown. */
  open: ReadonlySet<string>;
}

export const wholeLibrary: LibraryView = { search: '', manufacturer: '', open: new Set() };

interface SearchedFixture extends LibraryFixture {
  /** All that is known of its modes, in small letters. */
  text: string;
}

export function searchableFixtures(library: Personality[]): SearchedFixture[] {
  return groupLibraryByFixture(library).map((fixture) => ({
    ...fixture,
    text: fixture.personalities.map(describeMode).join(' ').toLowerCase(),
  }));
}

const describeMode = (type: Personality) =>
  [type.manufacturer, type.model, type.mode, type.shortName, type.longName, type.sourceRevisionId]
    .map((part) => part ?? '')
    .join(' ');

/** Those in which every word of the search occurs. */
export function listedFixtures(
  fixtures: readonly SearchedFixture[],
  { search, manufacturer: chosen }: Pick<LibraryView, 'search' | 'manufacturer'>,
): SearchedFixture[] {
  const words = search.toLowerCase().split(/\s+/).filter(Boolean);
  return fixtures.filter(
    ({ manufacturer, text }) =>
      (chosen === '' || manufacturer === chosen) && words.every((word) => text.includes(word)),
  );
}

/** A row without a mode is the fixture itself. */
export interface LibraryRow {
  fixture: LibraryFixture;
  mode?: Personality;
}

/** The modes of an open fixture stand below it. */
export function libraryRows(fixtures: readonly LibraryFixture[], open: LibraryView['open']): LibraryRow[] {
  return fixtures.flatMap((fixture) => [
    { fixture },
    ...(open.has(fixture.id) ? fixture.personalities.map((mode) => ({ fixture, mode })) : []),
  ]);
}

/** The modes come from the smallest to the largest. */
export function footprintRange(modes: readonly Personality[]): string {
  const smallest = modes[0]?.footprint;
  const largest = modes.at(-1)?.footprint;
  return smallest === largest ? `${smallest}ch` : `${smallest}–${largest}ch`;
}

export function sourceOf({ sourceType, sourceRevisionId }: Personality): string {
  if (sourceType === 'gdtf') return sourceRevisionId ? `GDTF ${sourceRevisionId}` : 'GDTF';
  return sourceType === 'custom' ? 'PDF manual' : 'Kestrane';
}
