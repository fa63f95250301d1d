import { writeCsv } from '../core/csv';
import { trimmedText } from '../core/text';
import { dmxRangeText, firstBreakFootprint } from '../fixtures/break-address';
import { findPersonality } from '../fixtures/built-in-types';
import type { Show } from '../records/show';
import { baseFixtureId, byId } from '../show/show-index';
import { hangingPositionOptions, isTrussLayoutType, normaliseHangingPosition } from '../stage/trusses';

/** One patched fixture, as it is written on paper. */
export interface PatchSheetRow {
  number: number;
  name: string;
  location: string;
  trussChord: string;
  manufacturer: string;
  model: string;
  mode: string;
  universe: number;
  address: number;
  endAddress: number;
  footprint: number;
  dmxRange: string;
  groups: string;
}

type PatchedShow = Pick<Show, 'fixtures' | 'personalities' | 'patchLocations' | 'groups'>;

/** By fixture number. */
export function patchSheetRows({ fixtures, personalities, patchLocations, groups }: PatchedShow): PatchSheetRow[] {
  const locations = byId(patchLocations);
  const groupsOf = new Map<string, string[]>();
  for (const { number, name, fixtureIds } of groups) {
    for (const id of new Set(fixtureIds.map(baseFixtureId))) {
      const names = groupsOf.get(id);
      if (names) names.push(`${number} ${name}`);
      else groupsOf.set(id, [`${number} ${name}`]);
    }
  }
  return fixtures
    .toSorted((a, b) => a.fixtureNumber - b.fixtureNumber)
    .map((fixture) => {
      const { id, fixtureNumber, name, locationId, trussChord, personalityId, universe, address } = fixture;
      const location = locations.get(locationId ?? '');
      const type = findPersonality(personalityId, personalities);
      const { manufacturer, model, mode, footprint } = type;
      return {
        number: fixtureNumber,
        name,
        location: location?.name ?? 'Unassigned',
        trussChord: isTrussLayoutType(location?.layoutType) ? chordLabel(trussChord) : '—',
        manufacturer,
        model,
        mode,
        universe,
        address,
        endAddress: address + firstBreakFootprint(type) - 1,
        footprint,
        dmxRange: dmxRangeText(fixture, type),
        groups: groupsOf.get(id)?.join(', ') ?? '',
      };
    });
}

export function chordLabel(trussChord: string | undefined): string {
  const chord = normaliseHangingPosition(trussChord);
  return hangingPositionOptions.find(({ value }) => value === chord)?.label ?? '';
}

/** What the show is called, or else its file. */
export function showDisplayName(show: Pick<Show, 'name'>, showPath: string): string {
  const fileName = showPath.split(/[/\\]/).at(-1) ?? '';
  return trimmedText(show.name) || fileName.replace(/(?<=.)\.[^.]*$/, '') || 'Untitled show';
}

export function savedAtText({ updatedAt }: Pick<Show, 'updatedAt'>): string {
  const time = new Date(updatedAt || Number.NaN);
  return Number.isNaN(time.getTime()) ? 'Not saved' : time.toLocaleString();
}

/** The patch for spreadsheets and other programs. */
export function patchCsv(show: Show, showPath: string): string {
  const headings = [
    'Fixture No.',
    'Name',
    'Location',
    'Truss Chord',
    'Manufacturer',
    'Model',
    'Mode',
    'Universe',
    'Address',
    'End Address',
    'Footprint',
    'DMX Range',
    'Groups',
  ];
  const rows = patchSheetRows(show).map((row) => [
    row.number,
    row.name,
    row.location,
    row.trussChord,
    row.manufacturer,
    row.model,
    row.mode,
    row.universe,
    row.address,
    row.endAddress,
    row.footprint,
    row.dmxRange,
    row.groups,
  ]);
  return writeCsv([['Showfile', showDisplayName(show, showPath)], ['Saved', savedAtText(show)], [], headings, ...rows]);
}

export function patchCsvName(show: Pick<Show, 'name'>, showPath: string): string {
  const slug = showDisplayName(show, showPath)
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '');
  return `${slug || 'kestrane-show'}-patch.csv`;
}
