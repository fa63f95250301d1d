/*
 * Writes fixture modes to GDTF archives and checks the result from two sides: by importing it
 * again and comparing the records, and by listing elements of the written XML. The first group
 * starts from records that carry no archive, the second from small hand-made descriptions that are
 * imported, changed and written back, and the last cases expect errors. The templates logical,
 * cells and bar build on one another, and the names inside them matter because mode masters,
 * relations and macros refer to channels by name.
 */
import { describe, expect, it } from 'vitest';
import { bytesToDataUrl, dataUrlToBytes } from '../core/bytes';
import { childElements, descendantElements, parseXml } from '../core/xml';
import { readZipDirectory, readZipEntryText, writeZipArchive, type ZipEntry, type ZipItem } from '../core/zip';
import { createAttributeDefinition } from '../fixtures/attributes';
import { builtInPersonalities } from '../fixtures/built-in-types';
import type { Attribute, Personality } from '../records/fixture-types';
import { readGdtfArchive } from './archive';
import { writeGdtfArchive } from './archive-writer';
import { percentToDmx } from './channels';
import { createPersonalitiesFromGdtf } from './fixture-types';

/**
 * Imports with the names of all modes the file lists, so the result has the modes unfiltered. The
 * archive goes along as a data URL because the writer patches the file it finds in a record's
 * metadata, and without one it would start from a blank description.
 */
const read = async (archive: Uint8Array): Promise<Personality[]> => {
  const fixture = await readGdtfArchive(archive, 'x.gdtf');
  const archiveDataUrl = bytesToDataUrl(archive, 'application/zip');
  return createPersonalitiesFromGdtf(
    { ...fixture, archiveDataUrl },
    fixture.modes.map(({ name }) => name),
  );
};

/**
 * The description is the first entry, and further files keep the order in which they are given.
 */
const archiveOf = (description: string, ...files: ZipItem[]) =>
  writeZipArchive([{ name: 'description.xml', data: description }, ...files]);

/**
 * Gives the first mode and drops the others, so it suits descriptions with a single mode or tests
 * that don't care which one they get. The error keeps a failed import from showing up later as a
 * puzzling comparison.
 */
const importType = async (description: string, ...files: ZipItem[]) => {
  const [type] = await read(archiveOf(description, ...files));
  if (!type) throw new Error('no type');
  return type;
};

/**
 * Looks at the written XML without the importer, which could hide a mistake that reader and writer
 * share. It takes the first entry for the description, so it depends on the writer putting that
 * one first.
 */
const describeArchive = async (archive: Uint8Array) => {
  const entries = readZipDirectory(archive);
  const text = await readZipEntryText(archive, entries[0] as ZipEntry);
  // A missing root makes the list below empty. Otherwise it has one row per element, in document
  // order, with null for an attribute the element lacks.
  const root = parseXml(text).documentElement;
  /** The attributes of all elements with that tag. */
  const list = (tag: string, ...names: string[]) =>
    root ? [...descendantElements(root, tag)].map((element) => names.map((name) => element.getAttribute(name))) : [];
  return { names: entries.map(({ name }) => name), text, root, list };
};

/**
 * The footprint is the highest coarse channel, so attributes on 1 and 2 give 2. Fine channels
 * don't count, and an empty list would give minus infinity, so such a type has to pass its own
 * footprint in the second argument, which overrides the rest.
 */
const type = (attributes: Attribute[], more: Partial<Personality> = {}): Personality => ({
  ...{ id: 'own', manufacturer: 'Acme', model: 'Spot', mode: 'Basic', icon: 'par', colour: '#fff' },
  ...{ footprint: Math.max(...attributes.map(({ channel }) => channel)), attributes },
  ...more,
});

/**
 * The key doubles as the name. Without the third argument gdtf is undefined, as for an attribute
 * that was not imported.
 */
const attribute = (key: string, channel: number, gdtf?: Attribute['gdtf']): Attribute => ({
  ...createAttributeDefinition(key, key, 'beam', channel),
  gdtf,
});

describe('a type without a file', () => {
  // Runs once per built-in personality, with the model as the title of the case.
  it.each(builtInPersonalities.map((own) => [own.model, own] as const))('becomes one: %s', async (_, own) => {
    const [back] = await read(await writeGdtfArchive([own]));
    // Reduces a type to what a file can carry. Levels are compared as DMX values since percentages
    // are rounded on the way: 50 percent becomes 128 of 255. Presets without a label are left out
    // because the writer adds nameless sets to fill gaps, and sorting makes their order
    // irrelevant.
    const look = ({ attributes, footprint, manufacturer, model, mode }: Personality) => [
      ...[manufacturer, model, mode, footprint],
      ...attributes.map(
        ({ channel, fineChannel, fineChannels, defaultValue, highlightValue, locateValue, presets }) => {
          // With a fine channel the comparison uses 16 bits, which would reveal a loss of the
          // lower byte that 8 bits would hide.
          const highest = fineChannel ? 65535 : 255;
          return {
            channels: [channel, ...(fineChannels?.length ? fineChannels : fineChannel ? [fineChannel] : [])],
            values: [defaultValue, highlightValue ?? locateValue].map((value) => percentToDmx(value, highest)),
            presets: (presets ?? [])
              .filter(({ label }) => label)
              .map(({ label, value }) => `${label} ${percentToDmx(value, highest)}`)
              .sort(),
          };
        },
      ),
    ];
    // If nothing came back, undefined is compared and the case fails with a readable difference
    // instead of a type error.
    expect(back && look(back)).toEqual(look(own));
  });

  it('fills the gaps between its functions and sets', async () => {
    // These ranges leave 0 to 9 and 101 to 119 uncovered, which is where the two unused functions
    // of the first channel are expected.
    const functions = [
      { label: 'Slow', dmxFrom: 10, dmxTo: 100 },
      { label: 'Fast', dmxFrom: 120, dmxTo: 255 },
    ];
    // The presets lie at 0 and 50 percent, thus at DMX 0 and 128. Nameless sets then have to start
    // at 1 and 129, or the named ones would stretch over the values that follow them.
    const shutter = { ...attribute('shutter', 2), presets: [0, 50].map((value) => ({ label: `${value}`, value })) };
    // Footprint 6 is larger than the last used channel, 2. One channel at offset 6 that does
    // nothing is enough to keep it, so 3 to 5 get none.
    const own = type([attribute('fan-speed', 1, { channelFunctions: functions }), shutter], { footprint: 6 });
    const { list } = await describeArchive(await writeGdtfArchive([own]));
    // The rows run through three channels: four functions for the fan, one for the shutter, and
    // the last row for the filler at offset 6.
    expect(list('ChannelFunction', 'Name', 'DMXFrom', 'Default')).toEqual([
      ['Unused 0', '0/1', '0/1'],
      ['Slow', '10/1', '0/1'],
      ['Unused 101', '101/1', '101/1'],
      ['Fast', '120/1', '120/1'],
      ['shutter', '0/1', '0/1'],
      ['Unused 0', '0/1', '0/1'],
    ]);
    expect(list('ChannelSet', 'Name', 'DMXFrom')).toEqual([
      ['0', '0/1'],
      ['', '1/1'],
      ['50', '128/1'],
      ['', '129/1'],
    ]);
    // A key without a GDTF attribute of its own gets the prefix Custom_, and its hyphen becomes an
    // underscore.
    expect(list('LogicalChannel', 'Attribute').flat()).toEqual(['Custom_fan_speed', 'Shutter1', 'NoFeature']);
    expect(list('DMXChannel', 'Offset').flat()).toEqual(['1', '2', '6']);
  });

  it('keeps the channels of its DMX breaks apart', async () => {
    // Both cells use channel 1 and differ in the break alone, so a writer that told channels apart
    // by offset would merge them.
    const red = (id: string, dmxBreak: number) => ({ id, name: id, attributes: [attribute('red', 1, { dmxBreak })] });
    const own = type([attribute('dimmer', 2)], { segments: [red('a-1', 1), red('a-2', 2)] });
    const { list } = await describeArchive(await writeGdtfArchive([own]));
    // The dimmer names no break and lands on the first. The cell ids a-1 and a-2 return as
    // geometry names with underscores.
    expect(list('DMXChannel', 'DMXBreak', 'Offset', 'Geometry')).toEqual([
      ['1', '1', 'Cell_a_1'],
      ['2', '1', 'Cell_a_2'],
      ['1', '2', 'Beam'],
    ]);
  });

  it('keeps the last channels of each DMX break, which do nothing', async () => {
    // The highest used channels are 2 on the first break and 1 on the second, so both footprints
    // can survive only through channels written for their ends, 4 and 3.
    const breaks = { 1: 4, 2: 3 };
    const attributes = [attribute('dimmer', 2), attribute('red', 1, { dmxBreak: 2 })];
    const own = type(attributes, { footprint: 4, metadata: { gdtfBreakFootprints: breaks } });
    const [back] = await read(await writeGdtfArchive([own]));
    // Spreading turns a missing result into an empty object, which still differs from the expected
    // one.
    expect({ ...back?.metadata?.gdtfBreakFootprints }).toEqual(breaks);
  });
});

/**
 * The default function is named after the attribute plus 1. Links depend on this: in
 * Pixel_ColorAdd_R.ColorAdd_R.ColorAdd_R 1 the parts are the channel, the logical channel and the
 * function.
 */
const logical = (name: string, functions = `<ChannelFunction Attribute="${name}" Name="${name} 1" Default="0/1"/>`) =>
  `<LogicalChannel Attribute="${name}">${functions}</LogicalChannel>`;

/**
 * A cell takes three addresses on the first break, from 3 and from 6, and one on the second, 1 or
 * 2. The last number in the first row of the matrix moves the cell along x, so the cells can be
 * told apart by place.
 */
const cells = [1, 2].map(
  (
    number,
  ) => `<GeometryReference Name="Cell ${number}" Geometry="Pixel" Position="{1,0,0,${number}}{0,1,0,0}{0,0,1,0}{0,0,0,1}">
    <Break DMXBreak="1" DMXOffset="${3 * number}"/><Break DMXBreak="2" DMXOffset="${number}"/></GeometryReference>`,
);

/** Two cells, each with a lens that has its own dimmer on the second break. */
const bar = `<GDTF DataVersion="1.1"><FixtureType Name="Bar" Manufacturer="Acme" FixtureTypeID="1">
  <Geometries><Geometry Name="Base">${cells.join('')}</Geometry><Geometry Name="Pixel"><Beam Name="Lens"/></Geometry></Geometries>
  <DMXModes><DMXMode Name="Other"/><DMXMode Name="Full" Geometry="Base"><DMXChannels>
    <DMXChannel Geometry="Base" Offset="1,2">${logical('Pan')}</DMXChannel>
    <DMXChannel Geometry="Base" Offset="">${logical('Dimmer')}</DMXChannel>
    <DMXChannel Geometry="Pixel" Offset="1">${logical('ColorAdd_R')}</DMXChannel>
    <DMXChannel Geometry="Pixel" Offset="2,3">${logical('ColorAdd_G', '<ChannelFunction Attribute="ColorAdd_G" Name="Green" ModeMaster="Pixel_ColorAdd_R.ColorAdd_R.ColorAdd_R 1" ModeFrom="1/1" ModeTo="9/1"/>')}</DMXChannel>
    <DMXChannel Geometry="Lens" DMXBreak="2" Offset="1">${logical('Dimmer')}</DMXChannel>
    <DMXChannel Geometry="Pixel" Offset="None">${logical('Iris')}</DMXChannel>
    <DMXChannel Geometry="Base" Offset="12">${logical('NoFeature')}</DMXChannel>
  </DMXChannels>
  <Relations><Relation Name="Master" Master="Base_Dimmer" Follower="Pixel_ColorAdd_R.ColorAdd_R.ColorAdd_R 1" Type="Multiply"/></Relations>
  <FTMacros><FTMacro Name="Reset"><MacroDMX><MacroDMXStep><MacroDMXValue DMXChannel="Lens_Dimmer" Value="7/1"/></MacroDMXStep></MacroDMX></FTMacro></FTMacros>
  </DMXMode></DMXModes></FixtureType></GDTF>`;

describe('an imported type', () => {
  // Picks the mode Full, since the description begins with an empty mode named Other. The same
  // archive is put into the metadata, so the writer changes that file instead of building a new
  // one.
  const writeFull = async (description: string) => {
    const own = (await read(archiveOf(description))).find(({ mode }) => mode === 'Full');
    if (!own) throw new Error('no mode');
    const gdtfArchiveDataUrl = bytesToDataUrl(archiveOf(description), '');
    return { own, archive: await writeGdtfArchive([{ ...own, metadata: { ...own.metadata, gdtfArchiveDataUrl } }]) };
  };

  // The second case sets all break offsets to 3, so both cells answer to the same addresses on
  // both breaks.
  it.each([
    ['cells of their own channels', bar],
    ['cells that share them', bar.replaceAll(/DMXOffset="\d"/g, 'DMXOffset="3"')],
  ])('is the same after it was written and read again: %s', async (_, description) => {
    const { own, archive } = await writeFull(description);
    const [back] = await read(archive);
    // Leaves out what may change when references are replaced by copies, such as the full name of
    // a mode master, and compares the master's attribute instead. Attributes of the whole fixture
    // come first, followed by those of the cells in their order.
    const look = (personality: Personality | undefined) =>
      personality && {
        footprint: personality.footprint,
        // A byte that several cells share may be set for each.
        macros: personality.metadata?.fixtureMacros?.flatMap(({ steps }) =>
          steps.map(({ values }) => [...new Set(values.map((value) => JSON.stringify(value)))]),
        ),
        cells: personality.segments?.map(({ cellLayout }) => cellLayout?.physicalX),
        attributes: [personality, ...(personality.segments ?? [])]
          .flatMap(({ attributes }) => attributes)
          .map(({ gdtf, name, ...rest }) => ({
            ...rest,
            name: name.replace('.', ' '),
            gdtf: [gdtf?.dmxBreak, gdtf?.attributeName, gdtf?.functionName, gdtf?.modeMasterAttribute, gdtf?.modeTo],
          })),
      };
    // Without this check, two results that both lost their cells would count as equal.
    expect(own.segments?.length).toBeGreaterThan(1);
    expect(look(back)).toEqual(look(own));
  });

  it('has parts, channels and links for each of its cells', async () => {
    const { archive } = await writeFull(bar);
    const { list } = await describeArchive(archive);
    // The mode Other was not handed to the writer, so it is gone from the file.
    expect(list('DMXMode', 'Name')).toEqual([['Full']]);
    // A mode master can't point to one cell of a shared part, so the references give way to
    // copies. The lens inside the first becomes Cell 1_Lens, which keeps names unique.
    expect(list('GeometryReference')).toEqual([]);
    // An offset within a cell counts from the cell's break offset: 2,3 in the cell at 6 gives 6 +
    // 2 - 1 = 7 and 8. Channels without an address follow the addressed ones and have no break,
    // whether their offset was empty or None. The unused channel 12 remains and comes last.
    expect(list('DMXChannel', 'Geometry', 'DMXBreak', 'Offset')).toEqual([
      ['Base', '1', '1,2'],
      ['Cell 1', '1', '3'],
      ['Cell 2', '1', '6'],
      ['Cell 1', '1', '4,5'],
      ['Cell 2', '1', '7,8'],
      ['Cell 1_Lens', '2', '1'],
      ['Cell 2_Lens', '2', '2'],
      ['Base', null, ''],
      ['Cell 1', null, 'None'],
      ['Cell 2', null, 'None'],
      ['Base', '1', '12'],
    ]);
    // The green of a cell has to follow the red of that same cell. Functions without a master are
    // filtered out.
    expect(list('ChannelFunction', 'ModeMaster', 'ModeTo').filter(([master]) => master)).toEqual([
      ['Cell 1_ColorAdd_R.ColorAdd_R.ColorAdd_R 1', '9/1'],
      ['Cell 2_ColorAdd_R.ColorAdd_R.ColorAdd_R 1', '9/1'],
    ]);
    // One relation to the shared part becomes one per cell, and the copy gets a number because the
    // name is taken.
    expect(list('Relation', 'Name', 'Master', 'Follower')).toEqual([
      ['Master', 'Base_Dimmer', 'Cell 1_ColorAdd_R.ColorAdd_R.ColorAdd_R 1'],
      ['Master 2', 'Base_Dimmer', 'Cell 2_ColorAdd_R.ColorAdd_R.ColorAdd_R 1'],
    ]);
  });

  // The words in capitals are placeholders that the test replaces. The functions cover 0 to 9, 10
  // to 50 and 51 to 255. CLOSED occurs twice, in the first and the last function, so those two
  // share a default.
  const shutter = `<GDTF><FixtureType Name="Spot"><Geometries><Geometry Name="Head"/></Geometries><DMXModes><DMXMode Name="M" Geometry="Head"><DMXChannels>
    <DMXChannel Geometry="Head" Offset="1" DEFAULT>${logical('Shutter1', '<ChannelFunction Attribute="Shutter1" Name="Closed" CLOSED/><ChannelFunction Attribute="Shutter1" Name="Open" DMXFrom="10/1" OPEN/><ChannelFunction Attribute="Shutter1Strobe" Name="Strobe" DMXFrom="51/1" CLOSED/>')}</DMXChannel>
  </DMXChannels></DMXMode></DMXModes></FixtureType></GDTF>`;

  // A default can come from the channel, 20 here, or from the function that InitialFunction names,
  // 30 here. In the last case the user's 100 percent beats both and gives 255.
  it.each([
    ['of an older file', 'Default="20/1"', '', '', undefined, 20, 'Open'],
    [
      'of the maker',
      'InitialFunction="Head_Shutter1.Shutter1.Open"',
      'Default="0/1"',
      'Default="30/1"',
      undefined,
      30,
      'Open',
    ],
    [
      'changed here',
      'InitialFunction="Head_Shutter1.Shutter1.Open"',
      'Default="0/1"',
      'Default="30/1"',
      100,
      255,
      'Strobe',
    ],
  ])('keeps the default %s', async (_, ofChannel, closed, open, changed, expected, initial) => {
    const own = await importType(
      shutter.replace('DEFAULT', ofChannel).replaceAll('CLOSED', closed).replace('OPEN', open),
    );
    // Without a change the imported percentage is kept as it is, so the first two cases also test
    // that no rounding shifts it.
    const attributes = own.attributes.map((old) => ({ ...old, defaultValue: changed ?? old.defaultValue }));
    const archive = await writeGdtfArchive([{ ...own, attributes }]);
    const [back] = await read(archive);
    // The fallback 0 equals none of the expected values, so a missing attribute fails.
    expect(percentToDmx(back?.attributes[0]?.defaultValue ?? 0, 255)).toBe(expected);
    expect(back?.attributes[0]?.name).toBe('Shutter / Strobe');
    const { list } = await describeArchive(archive);
    // The initial function is the one whose range holds the default: 20 and 30 lie in Open, 255 in
    // Strobe. The older form had no InitialFunction and gets one too.
    expect(list('DMXChannel', 'InitialFunction')).toEqual([[`Head_Shutter1.Shutter1.${initial}`]]);
  });

  it('comes back with the same cells and keys, wherever they lie', async () => {
    // The first cell has the higher address, so sorting cells by address would swap them.
    const cells = [4, 1].map(
      (offset) =>
        `<GeometryReference Name="At${offset}" Geometry="Pixel"><Break DMXOffset="${offset}"/></GeometryReference>`,
    );
    // Two functions with the same original attribute, starting at 0 and 9, check that keys derived
    // from such names stay the same.
    const wheel = ['Open', 'Glow'].map(
      (name, index) => `<ChannelFunction Name="${name}" OriginalAttribute="All Glow" DMXFrom="${index * 9}/1"/>`,
    );
    const channel = (attribute: string, offset: number, functions = '<ChannelFunction/>') =>
      `<DMXChannel Geometry="Pixel" Offset="${offset}"><LogicalChannel Attribute="${attribute}">${functions}</LogicalChannel></DMXChannel>`;
    const channels =
      channel('ColorAdd_R', 1) +
      channel('Color1', 2, wheel.join('')) +
      channel('Cell Mode', 3, '<ChannelFunction Name="Mode"/>');
    const lamp = await importType(
      `<GDTF><FixtureType Name="Bar" Manufacturer="Acme"><Geometries><Geometry Name="Base">${cells.join('')}</Geometry><Beam Name="Pixel"/></Geometries>
        <DMXModes><DMXMode Name="Basic" Geometry="Base"><DMXChannels>${channels}</DMXChannels></DMXMode></DMXModes></FixtureType></GDTF>`,
    );
    // Joins channel, key and group into one text, so a change in any of the three shows.
    const places = ({ segments = [] }: Personality) =>
      segments.map(({ attributes }) => attributes.map(({ key, channel: at, group }) => `${at} ${key} ${group}`));
    const [again] = await read(await writeGdtfArchive([lamp]));
    // Proves that the import itself keeps the order of the document. Otherwise the next comparison
    // could pass with both sides sorted.
    expect(places(lamp).map(([first]) => first)).toEqual(['4 red colour', '1 red colour']);
    expect(again && places(again)).toEqual(places(lamp));
  });

  it('takes what was edited, and carries the rest of its file', async () => {
    // The template has Revisions but neither geometries nor attribute definitions, so the writer
    // has to add sections around what exists.
    const own = await importType(
      '<GDTF><FixtureType Name="Spot"><Revisions/><DMXModes/></FixtureType></GDTF>'.replace(
        '<DMXModes/>',
        `<DMXModes><DMXMode Name="M"><DMXChannels><DMXChannel Geometry="Head" Offset="1">${logical('Dimmer')}</DMXChannel></DMXChannels></DMXMode></DMXModes>`,
      ),
      { name: 'notes/read.me', data: 'kept' },
      { name: 'Description.xml', data: 'a second one' },
      { name: 'front.png', data: 'former' },
    );
    const photo = bytesToDataUrl(new TextEncoder().encode('new'), 'image/png');
    // The model has characters that need escaping and a control character that XML 1.0 forbids.
    // The file name has a folder and a double full stop, and once both are gone it equals the
    // front.png already in the archive.
    const edited: Personality = {
      ...{ ...own, model: 'Spot <2>\u0001', thumbnailUrl: photo, thumbnailFileName: 'C:\\front..png' },
      metadata: { ...own.metadata, physicalWeightKg: 12.5, gdtfPower: { electricalPayloadWatts: 300 } },
    };
    const archive = await writeGdtfArchive([edited]);
    const { names, root, list } = await describeArchive(archive);
    // The second description is dropped despite its different case, the note is carried, and the
    // picture exists once, with the new content.
    expect(names).toEqual(['description.xml', 'notes/read.me', 'front.png']);
    expect(await readZipEntryText(archive, readZipDirectory(archive)[2] as ZipEntry)).toBe('new');
    expect(list('FixtureType', 'Name', 'Thumbnail')).toEqual([['Spot <2>', 'front']]);
    expect([...list('Weight', 'Value'), ...list('WiringObject', 'ElectricalPayLoad')]).toEqual([['12.5'], ['300']]);
    expect((await read(archive))[0]?.metadata?.physicalWeightKg).toBe(12.5);
    const sections = root ? childElements(root).flatMap((fixtureType) => childElements(fixtureType)) : [];
    // The added sections stand before Revisions, in the order of the format, rather than at the
    // end.
    expect(sections.map(({ localName }) => localName)).toEqual([
      ...['AttributeDefinitions', 'PhysicalDescriptions', 'Geometries'],
      ...['Revisions', 'DMXModes'],
    ]);
  });

  it("is the editor's own file until one of its modes is edited elsewhere", async () => {
    const own = await importType(bar);
    // Gives the flag as it is passed, so one imported mode can play both an untouched and an
    // edited one.
    const mode = (gdtfEditorDocument: unknown) => ({ ...own, metadata: { ...own.metadata, gdtfEditorDocument } });
    const original = dataUrlToBytes(own.metadata?.gdtfArchiveDataUrl ?? '');
    // With the flag set on both modes, the bytes have to come back exactly, without being
    // unpacked.
    expect(await writeGdtfArchive([mode({}), mode({})])).toEqual(original);
    // A single cleared flag is enough to have the file rewritten. Reversing puts the renamed mode
    // first, and the first mode decides the name of the fixture.
    const patched = await writeGdtfArchive([mode({}), { ...mode(false), model: 'Renamed' }].reverse());
    expect((await describeArchive(patched)).list('FixtureType', 'Name')).toEqual([['Renamed']]);
  });
});

/**
 * Each of the 20 levels refers twice to the next, so a short text would unfold to 2 to the power
 * of 20, over a million, copies of the last part.
 */
const chain = Array.from(
  { length: 20 },
  (_, index) =>
    `<Geometry Name="G${index}">${['a', 'b'].map((name) => `<GeometryReference Name="${name}" Geometry="G${index + 1}"/>`).join('')}</Geometry>`,
).join('');

// Broken XML and a document without a fixture type give the same message. The geometry cases are
// given as fragments and wrapped in a minimal description further down.
it.each([
  [
    'no description',
    writeZipArchive([{ name: 'a.png', data: '' }]),
    'The retained GDTF archive has no description.xml.',
  ],
  ['broken XML', archiveOf('<GDTF>'), 'The retained GDTF description.xml is invalid.'],
  ['another document', archiveOf('<GDTF/>'), 'The retained GDTF description.xml is invalid.'],
  ...[
    ['a missing part', '<GeometryReference Name="A" Geometry="B"/>', 'Cannot export geometry reference B.'],
    ['a part of nothing', '<GeometryReference Name="A"/>', 'Cannot export geometry reference (unnamed).'],
    [
      'a circle',
      '<Geometry Name="A"><GeometryReference Name="B" Geometry="A"/></Geometry>',
      'Cannot export geometry reference A.',
    ],
    ['endless parts', `${chain}<Geometry Name="G20"/>`, 'The GDTF file has too many geometry references.'],
  ].map(([name = '', geometries, message = '']): [string, Uint8Array, string] => [
    name,
    archiveOf(`<GDTF><FixtureType><Geometries>${geometries}</Geometries></FixtureType></GDTF>`),
    message,
  ]),
])('refuses %s', async (_, archive, message) => {
  // The metadata has no editor flag, so the archive is opened and not simply handed back.
  const metadata = { gdtfArchiveDataUrl: bytesToDataUrl(archive, '') };
  await expect(writeGdtfArchive([type([attribute('dimmer', 1)], { metadata })])).rejects.toThrow(message);
});

it('refuses to write nothing', async () => {
  await expect(writeGdtfArchive([])).rejects.toThrow('There are no fixture modes to export.');
});
