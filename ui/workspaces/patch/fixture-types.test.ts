/*
 * Checks two pure helpers of the patch workspace with tables of cases: which modes the picker
 * lists for a set of filters, and in what order, and how an attribute is put into words.
 */
import { expect, it } from 'vitest';
import { testAttribute, testPersonality } from '../../../domain/patch/test-records';
import type { Attribute } from '../../../domain/records/fixture-types';
import { describeDmxChannels } from './dmx-details';
import { pickerModes } from './picker-modes';

/**
 * Deliberately out of order: the expected results are sorted by manufacturer and then model, so
 * Aura (3) comes before Viper (1) and Esprite (2).
 */
const library = [
  testPersonality('2', '', { manufacturer: 'Robe', model: 'Esprite', mode: 'Mode 1', longName: 'Robin Esprite' }),
  testPersonality('1', '', { manufacturer: 'Martin', model: 'MAC Viper', mode: '16-bit' }),
  testPersonality('3', '', { manufacturer: 'Martin', model: 'MAC Aura', mode: 'Basic', sourceRevisionId: 'r16' }),
];

// Search words are split at spaces and must all match, each in any searched field: "16" is in the
// mode of 1 and the revision id of 3. The fixture name filter reaches the long name but not the
// manufacturer, so "martin" finds nothing there.
it.each([
  [{}, ['3', '1', '2']],
  [{ search: ' 16  mac' }, ['3', '1']],
  [{ search: 'mac', fixtureName: 'vip' }, ['1']],
  [{ manufacturer: 'rob' }, ['2']],
  [{ fixtureName: 'robin' }, ['2']],
  [{ fixtureName: 'martin' }, []],
])('finds the modes for %o', (filters, ids) => {
  const all = { search: '', manufacturer: '', fixtureName: '', ...filters };
  expect(pickerModes(library, all).map(({ id }) => id)).toEqual(ids);
});

const range = (label: string, dmxFrom: number, dmxTo: number) => ({ label, dmxFrom, dmxTo, value: 0 });

// In the first case 40% of 65535 is 26214, though the text keeps the stored 50%. In the second the
// blank set is dropped.
it.each<[Partial<Attribute>, object]>([
  [
    { channel: 3, fineChannel: 4, defaultValue: 50, max: 40 },
    { channels: '3 / 4', resolution: '16 bit', defaultValue: '26214 (50%)', functions: [{ range: '0-65535' }] },
  ],
  [
    { gdtf: { channelSets: [range(' ', 0, 9), range('Open', 10, 255)] } },
    { resolution: '8 bit', functions: [{ label: 'Open', range: '10-255' }] },
  ],
  [
    {
      gdtf: {
        channelFunctions: [
          range('Strobe', 0, 99),
          { ...range('Pulse', 100, 255), channelSets: [range('Slow', 100, 140)] },
        ],
      },
    },
    {
      functions: [
        { label: 'Strobe', parts: '' },
        { label: 'Pulse', range: '100-255', parts: 'Slow 100-140' },
      ],
    },
  ],
])('describes the channels of %o', (parts, description) => {
  // Only the listed fields are compared, but arrays must have the same length, so an extra
  // function line would fail.
  expect(describeDmxChannels([testAttribute('shutter', 1, parts)])).toMatchObject([description]);
});
