import { expect, test } from 'vitest';
import { formatAge, formatByteSize, formatDecimal, formatIndexList, formatTenths } from './format';
import { matchesLibrarySearch, normaliseAudioDeviceLabel } from './search';

test.each([
  [formatDecimal, 1.23456, '1.235'],
  [formatDecimal, 2, '2'],
  [formatDecimal, 0.1 + 0.2, '0.3'],
  [formatTenths, 83.4117, '83.4'],
  [formatTenths, 99.96, '100'],
  [formatByteSize, 0, '-'],
  [formatByteSize, 1023, '1023 B'],
  [formatByteSize, 1024, '1.0 KB'],
  [formatByteSize, 3 * 1024 ** 2, '3.0 MB'],
  [formatAge, 1999, '1 second ago'],
  [formatAge, 119_000, '119 seconds ago'],
  [formatAge, 120_000, '2 minutes ago'],
  [formatAge, 49 * 3_600_000, '2 days ago'],
])('%o of %s', (format, value, text) => {
  expect(format(value)).toBe(text);
});

test('places in a list', () => {
  const lists = [[0, 1, 2], [0, 1, 2, 3], [0, 2, 4, 6], []];
  expect(lists.map(formatIndexList)).toEqual(['1,2,3', '1-4', '1+3', '']);
});

test('names are found whatever stands between their words', () => {
  expect(normaliseAudioDeviceLabel('Default - Stage  Input (USB Audio)')).toBe('stage input');
  const entry = { fixture: 'Spot 800', manufacturer: 'Lumen', rid: 42, modes: [{ name: 'Basic', dmxfootprint: 16 }] };
  expect(['', 'lumen SPOT', 'basic 16', 'lumen wash'].map((query) => matchesLibrarySearch(entry, query))).toEqual([
    true,
    true,
    true,
    false,
  ]);
});
