import { expect, test } from 'vitest';
import { createAttributeDefinition } from '../fixtures/attributes';
import { findPersonality } from '../fixtures/built-in-types';
import type { Attribute, AttributeGroup, GdtfAttributeDetails, Personality } from '../records/fixture-types';
import { gdtfAttributeDisplayName, gdtfSlug, spacedGdtfName } from './attribute-names';
import { normaliseGdtfAttributeData } from './function-ranges';
import { dedupeAttributeKeys, migrateLegacyGdtfImport } from './upkeep';

const attribute = (key: string, gdtf?: GdtfAttributeDetails, group: AttributeGroup = 'beam'): Attribute => ({
  ...createAttributeDefinition(key, key, group, 1),
  gdtf,
});

test('names of attributes', () => {
  expect(spacedGdtfName('Gobo1PosRotate')).toBe('Gobo 1 Pos Rotate');
  expect(spacedGdtfName('ColorAdd_R')).toBe('Color Add R');
  expect([gdtfSlug('--!--'), gdtfSlug('Gobo_1 (Wheel)'), gdtfSlug('a'.repeat(100)).length]).toEqual([
    'attribute',
    'gobo-1-wheel',
    72,
  ]);
  const name = (shown: string, details: GdtfAttributeDetails) =>
    gdtfAttributeDisplayName({ ...attribute('x', { attributeName: 'Gobo1', ...details }), name: shown });
  expect(name('Gobo 1', { functionName: 'GoboWheel' })).toBe('Gobo Wheel');
  expect(name('My gobos', { functionName: 'GoboWheel' })).toBe('My gobos');
  expect(name('Gobo 1', {})).toBe('Gobo 1');
  const light = (key: string, shown: string, displayName = shown, attributeName = 'ColorAdd_R') =>
    gdtfAttributeDisplayName({ ...attribute(key, { attributeName, displayName }), name: shown });
  expect(['Color Add R', 'Color Add R 1', 'Red'].map((shown) => light('cyan', shown))).toEqual(Array(3).fill('Cyan'));
  expect(light('cyan', 'Color Add R', 'Red')).toBe('Cyan');
  expect(light('cyan', 'My filter', 'Color Add R')).toBe('My filter');
  expect(light('red', 'Color Add R')).toBe('Color Add R');
  expect(light('cyan', 'Color Sub C', 'Color Sub C', 'ColorSub_C')).toBe('Color Sub C');
});

test('a function without an end reaches as far as its sets', () => {
  const set = (dmxFrom: number, dmxTo = 0) => ({ label: `${dmxFrom}`, value: 0, dmxFrom, dmxTo });
  const broken = { label: 'Strobe', dmxFrom: 0, dmxTo: 0, channelSets: [set(0), set(128), set(200)] };
  const repaired = normaliseGdtfAttributeData(attribute('shutter', { ...broken, channelFunctions: [broken] }));
  const ends = [0, 199, 200];
  for (const range of [repaired.gdtf, repaired.gdtf?.channelFunctions?.[0]]) {
    expect(range?.dmxTo).toBe(200);
    expect(range?.channelSets?.map((entry) => entry.dmxTo)).toEqual(ends);
  }
  expect(normaliseGdtfAttributeData(repaired)).toBe(repaired);
  const sound = attribute('zoom', { dmxFrom: 5, dmxTo: 5, channelSets: [set(5, 5)] });
  expect(normaliseGdtfAttributeData(sound)).toBe(sound);
});

const imported = (importerVersion: string | undefined, geometryOfCells: string): Personality => {
  const beam = (name: string) => ({ name, type: 'Beam', matrix: [], children: [] });
  return {
    ...findPersonality('generic-dimmer-1ch'),
    sourceType: 'gdtf',
    attributes: [attribute('zoom', { geometry: 'Head' })],
    segments: [1, 2].map((number) => ({
      id: `emitter-${number}`,
      name: `Emitter ${number}`,
      attributes: [
        attribute('red', { geometry: `Beam${number}` }, 'colour'),
        attribute('zoom', { geometry: geometryOfCells, attributeName: 'Zoom' }),
      ],
    })),
    metadata: {
      gdtfGeometries: [{ name: 'Body', type: 'Geometry', matrix: [], children: [beam('Beam1'), beam('Beam2')] }],
    },
    importReport: { importerVersion },
  };
};

test('early imports get keys of their own', () => {
  const migrated = migrateLegacyGdtfImport(imported(undefined, 'Body.Beam1'));
  const keys = migrated.segments?.map((segment) => segment.attributes.map(({ key }) => key));
  expect(keys).toEqual([
    ['red', 'gdtf-body-beam1-zoom'],
    ['red', 'gdtf-body-beam1-zoom-2'],
  ]);
  expect(migrateLegacyGdtfImport(migrated)).toEqual(migrated);
});

test('parts that are no cells go back to the whole fixture', () => {
  const flat = migrateLegacyGdtfImport(imported('15', 'Yoke'));
  expect(flat.attributes).toHaveLength(5);
  expect(flat.segments).toBeUndefined();
  expect(flat.importReport?.importerVersion).toBe('17');
  const current = imported('16', 'Yoke');
  expect(migrateLegacyGdtfImport(current)).toBe(current);
});

test('a key is given once in the whole fixture, and once in each cell', () => {
  const red = attribute('red', { attributeName: 'ColorAdd_R' });
  const keys = (...scopes: string[]) => dedupeAttributeKeys([red, red, red], scopes).map(({ key }) => key);
  expect(keys()).toEqual(['red', 'gdtf-coloradd-r', 'gdtf-coloradd-r-2']);
  expect(keys('root', 'segment:1', 'segment:2')).toEqual(['red', 'red', 'red']);
});
