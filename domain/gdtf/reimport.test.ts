import { expect, it } from 'vitest';
import { decodeFile, readGdtfFile } from './archive';
import { parseGdtfDescription } from './description';
import { createPersonalitiesFromGdtf } from './fixture-types';
import { reimportFromEmbeddedArchive, reimportGdtfMode } from './reimport';

const cell = (dmxBreak: number) =>
  `<DMXChannel DMXBreak="${dmxBreak}" Geometry="Cell${dmxBreak}" Offset="1"><LogicalChannel Attribute="ColorAdd_R"><ChannelFunction Emitter="E${dmxBreak}" Wheel="Prisms">
  <ChannelSet Name="Prism" WheelSlotIndex="1"/><ChannelSet Name="Renamed later" DMXFrom="9/1" WheelSlotIndex="1"/></ChannelFunction></LogicalChannel></DMXChannel>`;
const file = parseGdtfDescription(
  `<FixtureType Name="Bar"><Wheels><Wheel Name="Prisms"><Slot Name="P"><Facet/></Slot></Wheel></Wheels><DMXMode Name="Basic">${cell(1)}${cell(2)}</DMXMode></FixtureType>`,
  'bar.gdtf',
);

it('adds what older imports lack and keeps what an operator changed', () => {
  const [fresh] = createPersonalitiesFromGdtf(file, ['Basic']);
  if (!fresh?.segments) throw new Error('no cells');
  const old = {
    ...fresh,
    importReport: { ...fresh.importReport, importerVersion: '12' },
    segments: fresh.segments.map((segment) => ({
      ...segment,
      attributes: segment.attributes.map((attribute) => ({
        ...attribute,
        name: 'Ruby',
        gdtf: {
          dmxBreak: attribute.gdtf?.dmxBreak,
          channelSets: ['Prism', 'My name'].map((label, index) => ({ label, dmxFrom: 9 * index, dmxTo: 9, value: 7 })),
        },
      })),
    })),
  };
  const { segments, importReport } = reimportGdtfMode(old, file);
  expect(importReport?.importerVersion).toBe('17');
  const attributes = segments?.flatMap((segment) => segment.attributes);
  // Both cells have their red on channel 1, each of its own DMX break.
  expect(attributes?.map(({ name, gdtf }) => [name, gdtf?.emitter])).toEqual([
    ['Ruby', 'E1'],
    ['Ruby', 'E2'],
  ]);
  expect(attributes?.[0]?.gdtf?.channelSets?.map(({ value, prismFacets }) => [value, prismFacets])).toEqual([
    [7, 1],
    [7, undefined],
  ]);
});

it('says what is missing', async () => {
  const [type] = createPersonalitiesFromGdtf(file, ['Basic']);
  if (!type) throw new Error('no type');
  expect(() => reimportGdtfMode({ ...type, mode: 'Other' }, file)).toThrow(
    'The GDTF archive does not contain mode Other.',
  );
  for (const url of ['data:application/zip', 'data:,text', 'data:;base64,§']) {
    const read = reimportFromEmbeddedArchive(type, url, (encoded) => readGdtfFile(decodeFile(encoded)));
    await expect(read).rejects.toThrow('The embedded GDTF archive is invalid.');
  }
});
