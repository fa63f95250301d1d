/*
 * Checks the search, the rows and the labels of the library list. Its three modes form two
 * fixtures, grouped once and shared by the tests, which only read them.
 */
import { expect, it } from 'vitest';
import type { Personality } from '../../../../domain/records/fixture-types';
import { footprintRange, libraryRows, listedFixtures, searchableFixtures, sourceOf } from './library-rows';

const mode = (model: string, name: string, footprint: number, fields: Partial<Personality> = {}) =>
  ({ id: `${model} ${name}`, manufacturer: 'Acme', model, mode: name, footprint, attributes: [], ...fields }) as never;

/**
 * The Spot's larger mode is given first, so the order expected below, 14 before 18, can't come
 * from the input.
 */
const fixtures = searchableFixtures([
  mode('Spot', 'Full', 18),
  mode('Spot', 'Basic', 14),
  mode('Wash', 'Basic', 16, { sourceType: 'gdtf', sourceRevisionId: '417' }),
]);

// The words may come from different modes of one fixture and stand in any order. "full 417" finds
// nothing, because "full" is in the Spot and "417" in the Wash.
it.each([
  ['', '', ['Spot', 'Wash']],
  ['FULL acme', '', ['Spot']],
  ['417', 'Acme', ['Wash']],
  ['full 417', '', []],
  ['', 'Other', []],
])('"%s" of the manufacturer "%s" finds %j', (search, manufacturer, models) => {
  expect(listedFixtures(fixtures, { search, manufacturer }).map(({ model }) => model)).toEqual(models);
});

it('an open fixture shows all its modes, whichever of them was found', () => {
  const found = listedFixtures(fixtures, { search: 'full', manufacturer: '' });
  const rows = libraryRows(found, new Set(found.map(({ id }) => id)));
  // The undefined comes from the fixture's own row, which has no mode.
  expect(rows.map((row) => row.mode?.mode)).toEqual([undefined, 'Basic', 'Full']);
});

it('says how large the modes are, and where they come from', () => {
  expect(fixtures.map(({ personalities }) => footprintRange(personalities))).toEqual(['14–18ch', '16ch']);
  const sources = [
    { sourceType: 'gdtf', sourceRevisionId: '417' },
    { sourceType: 'gdtf' },
    { sourceType: 'custom' },
    {},
  ];
  expect(sources.map((source) => sourceOf(source as never))).toEqual(['GDTF 417', 'GDTF', 'PDF manual', 'Kestrane']);
});
