import { expect, it } from 'vitest';
import type { Show } from '../records/show';
import { createPatchLocation } from '../stage/locations';
import { patchCsv, patchCsvName, patchSheetRows } from './patch-sheet';
import { testFixture, testPersonality, testShow } from './test-records';

it.each([
  ['Main Stage / Act 2', '', 'main-stage-act-2-patch.csv'],
  [' ', '/shows/Tour.kestrane.json', 'tour-kestrane-patch.csv'],
  ['', 'C:\\shows\\Tour', 'tour-patch.csv'],
  ['', '', 'untitled-show-patch.csv'],
  ['***', '', 'kestrane-show-patch.csv'],
])('a show named "%s" in "%s" is exported as %s', (name, path, file) => {
  expect(patchCsvName({ name }, path)).toBe(file);
});

it('lists fixtures by number, with where they hang and the groups that hold them or their cells', () => {
  const show = testShow({
    personalities: [testPersonality('spot', 'dimmer pan', { footprint: 16 })],
    patchLocations: [
      { ...createPatchLocation(), id: 'truss' },
      { ...createPatchLocation(), id: 'floor', name: 'Floor', layoutType: 'upstage-floor' },
    ],
    fixtures: [
      testFixture('c', { fixtureNumber: 3, locationId: 'gone' }),
      testFixture('b', { fixtureNumber: 2, locationId: 'floor', trussChord: 'front' }),
      testFixture('a', { locationId: 'truss', trussChord: 'alternate' as 'front', address: 11 }),
    ],
    groups: [
      { id: 'g1', number: 1, name: 'All Wash', fixtureIds: ['a', 'b'] },
      { id: 'g3', number: 3, name: 'Odd Wash', fixtureIds: ['a.1', 'a.2'] },
    ] as Show['groups'],
  });
  const rows = patchSheetRows(show);
  expect(rows.map(({ number, location, trussChord }) => [number, location, trussChord])).toEqual([
    [1, 'Truss 1', 'Middle'],
    [2, 'Floor', '—'],
    [3, 'Unassigned', '—'],
  ]);
  expect(rows[0]).toMatchObject({ dmxRange: '1.11 - 1.26', groups: '1 All Wash, 3 Odd Wash' });
  const lines = patchCsv({ ...show, name: 'Tour' }, '').split('\n');
  expect(lines.slice(0, 3)).toEqual(['Showfile,Tour', 'Saved,Not saved', '']);
  expect(lines[4]).toBe('1,a,Truss 1,Middle,Acme,spot,Basic,1,11,26,16,1.11 - 1.26,"1 All Wash, 3 Odd Wash"');
  expect(lines).toHaveLength(7);
});
