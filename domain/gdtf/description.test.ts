import { describe, expect, it } from 'vitest';
import { createAssetIndex } from './assets';
import { parseGdtfMatrix } from './body';
import { gdtfColourFromCie } from './colour';
import { parseGdtfDescription } from './description';

const fixture = (inside: string, images = createAssetIndex()) =>
  parseGdtfDescription(`<GDTF><FixtureType Name="Spot">${inside}</FixtureType></GDTF>`, 'x.gdtf', images);

interface Channel {
  offset: string;
  geometry?: string;
  dmxBreak?: string;
  attributes?: string;
}

const channel = (logical: string, { offset, geometry = 'Head', dmxBreak = '1', attributes = '' }: Channel) =>
  `<DMXChannel DMXBreak="${dmxBreak}" Offset="${offset}" Geometry="${geometry}" ${attributes}>${logical}</DMXChannel>`;

const logical = (attribute: string, functions = '<ChannelFunction/>') =>
  `<LogicalChannel Attribute="${attribute}">${functions}</LogicalChannel>`;

const mode = (channels: string, before = '') => {
  const modes = `<DMXModes><DMXMode Name="Basic" Geometry="Base"><DMXChannels>${channels}</DMXChannels></DMXMode></DMXModes>`;
  const [parsed] = fixture(before + modes).modes;
  if (!parsed) throw new Error('no mode');
  return parsed;
};

describe('the functions of a channel', () => {
  it('reach up to the next one that applies at the same time', () => {
    const functions = [
      '<ChannelFunction Name="Select" DMXFrom="0/2"/>',
      '<ChannelFunction Name="Index" DMXFrom="0/2" ModeMaster="Head_Gobo1" ModeFrom="1/1" ModeTo="9/1"/>',
      '<ChannelFunction Attribute="NoFeature" DMXFrom="100/2"/>',
      '<ChannelFunction Name="Gobo1 Shake" DMXFrom="128/1"/>',
    ];
    const { channels, footprint } = mode(
      channel(logical('Gobo1', functions.join('')), { offset: '3,4', attributes: 'Highlight="None"' }) +
        channel(logical('NoFeature', '<ChannelFunction Attribute="NoFeature"/>'), { offset: '9' }),
    );
    expect(footprint).toBe(9);
    expect(channels.map((row) => [row.displayName, row.functionDmxFrom, row.functionDmxTo])).toEqual([
      ['Gobo 1 Select', 0, 99],
      ['Gobo 1 Index', 0, 65535],
      ['Gobo 1 Shake', 128, 65535],
    ]);
    expect(channels[1]).toMatchObject({ modeMasterAttribute: 'Gobo1', modeFrom: 1, modeTo: 9, highlightDmx: 0 });
  });

  it('take the looks of their sets from the wheel', () => {
    const wheels = `<Wheels><Wheel Name="Gobos"><Slot Name="Open"/><Slot Name="Dots" MediaFileName="dots" Color="0.3127,0.3290,100"/>
      <Slot Name="Prism"><Facet Rotation="{1,2,3}{4,5,6}{7,8,9}"/><Facet/></Slot></Wheel></Wheels>`;
    const sets =
      '<ChannelSet Name="Open"/><ChannelSet Name="" DMXFrom="10/1" WheelSlotIndex="2"/><ChannelSet Name="Prism" DMXFrom="20/1"/>';
    const modes = `<DMXMode>${channel(logical('Gobo1', `<ChannelFunction Wheel="Gobos">${sets}</ChannelFunction>`), { offset: '1' })}</DMXMode>`;
    const images = createAssetIndex([
      { name: 'wheels/dots.svg', url: 'svg' },
      { name: 'wheels/Dots.png', url: 'png' },
    ]);
    const [parsed] = fixture(wheels + modes, images).modes;
    expect(parsed).toMatchObject({ id: 'mode-1', name: 'Mode 1' });
    expect(parsed?.channels[0]?.channelSets).toMatchObject([
      { label: 'Open', dmxFrom: 0, dmxTo: 9 },
      {
        label: '',
        dmxFrom: 10,
        dmxTo: 19,
        imageUrl: 'png',
        colour: { hex: expect.stringMatching(/^#f[ef]f[ef]f[ef]$/) },
      },
      { label: 'Prism', dmxFrom: 20, dmxTo: 255, prismFacets: 2 },
    ]);
    expect(parsed?.channels[0]?.channelSets[2]?.prismFacetTransforms?.map(({ rotation }) => rotation)).toEqual([
      [1, 2, 3, 4, 5, 6, 7, 8, 9],
      [1, 0, 0, 0, 1, 0, 0, 0, 1],
    ]);
  });
});

it.each([0, 1])('finds the gobos of a file that counts them from %i', (first) => {
  const names = ['Open', 'Gobo1', 'Gobo2'];
  const slots = names.map((name) => `<Slot Name="${name}" MediaFileName="${name}"/>`).join('');
  const sets = ['Open', 'Gobo 1', 'Two'].map(
    (name, index) => `<ChannelSet Name="${name}" WheelSlotIndex="${index + first}"/>`,
  );
  const functions = `<ChannelFunction Wheel="W">${sets.join('')}</ChannelFunction>`;
  const wheels = `<Wheels><Wheel Name="W">${slots}</Wheel></Wheels>`;
  const { channels } = mode(channel(logical('Gobo1', functions), { offset: '1' }), wheels);
  expect(channels[0]?.channelSets.map(({ imageFileName }) => imageFileName)).toEqual(names);
});

it.each([
  [
    'two colours whose places are mixed up',
    ['Open', 'Blue', 'Green'],
    ['Open', 'Green', 'Blue'],
    ['Open', 'Green', 'Blue'],
  ],
  [
    'two shades of one colour',
    ['Pink', 'Pink 1', 'Deep blue'],
    ['Pink 1', 'Pink', 'Deep Blue'],
    ['Pink', 'Pink 1', 'Deep blue'],
  ],
  [
    'gobos that are counted in another way',
    ['Open', 'Gobo 1', 'Gobo 2'],
    ['Open', 'Gobo 2', 'Gobo 3'],
    ['Open', 'Gobo 1', 'Gobo 2'],
  ],
])('finds the slots of %s', (_what, slots, sets, found) => {
  const wheel = slots.map((name) => `<Slot Name="${name}" MediaFileName="${name}"/>`).join('');
  const functions = sets.map((name, index) => `<ChannelSet Name="${name}" WheelSlotIndex="${index + 1}"/>`).join('');
  const { channels } = mode(
    channel(logical('Color1', `<ChannelFunction Wheel="W">${functions}</ChannelFunction>`), { offset: '1' }),
    `<Wheels><Wheel Name="W">${wheel}</Wheel></Wheels>`,
  );
  expect(channels[0]?.channelSets.map(({ imageFileName }) => imageFileName)).toEqual(found);
});

it('warns of what is odd, but not a thousand times', () => {
  const wheels = '<Wheels><Wheel Name="W"><Slot Name="Dots" MediaFileName="dots"/></Wheel></Wheels>';
  const odd = (count: number) =>
    Array.from({ length: count }, (_, index) => `<ChannelFunction DMXFrom="x${index}/1" Default="0/1"/>`).join('');
  const warnings = (count: number) =>
    fixture(`${wheels}<DMXMode Name="Basic">${channel(logical('Pan', odd(count)), { offset: '' })}</DMXMode>`).warnings;
  expect(warnings(1)).toEqual([
    'Basic has no DMX channel offsets.',
    'Basic: "x0/1" is no DMX value.',
    'W: the picture of slot "Dots" is missing.',
  ]);
  const bare = [1, 2, 3].map((slot) => `<Slot Name="${slot}" MediaFileName="${slot}"/>`).join('');
  expect(fixture(`<Wheels><Wheel Name="W">${bare}</Wheel></Wheels>`).warnings).toContain(
    'W: the pictures of 3 slots are missing.',
  );
  expect(warnings(1000).slice(20)).toEqual(['There are 982 more warnings.']);
  expect(fixture('').warnings).toEqual(['No DMX modes were found.']);
});

it('gives the looks of a wheel to nothing else', () => {
  const wheels = '<Wheels><Wheel Name="W"><Slot Name="Open" MediaFileName="open"/></Wheel></Wheels>';
  const functions = '<ChannelFunction><ChannelSet Name="Open" WheelSlotIndex="1"/></ChannelFunction>';
  const channels = ['Gobo1', 'Dimmer'].map((attribute) => channel(logical(attribute, functions), { offset: '1' }));
  const pictures = mode(channels.join(''), wheels).channels.map((row) => row.channelSets[0]?.imageFileName);
  expect(pictures).toEqual(['open', undefined]);
});

describe('referenced geometries', () => {
  const geometries = (inside: string) => `<Geometries><Geometry Name="Base">${inside}</Geometry>
    <Geometry Name="Pixel"><Beam Name="Lens"/></Geometry>
    <Geometry Name="Pair"><GeometryReference Name="A" Geometry="Pixel"><Break DMXOffset="1"/></GeometryReference>
      <GeometryReference Name="B" Geometry="Pixel"><Break DMXOffset="4"/></GeometryReference></Geometry>
    <Geometry Name="Loop"><GeometryReference Name="Again" Geometry="Loop"><Break DMXOffset="2"/></GeometryReference></Geometry></Geometries>`;
  const reference = (name: string, geometry: string, ...breaks: [dmxBreak: number, offset: number][]) =>
    `<GeometryReference Name="${name}" Geometry="${geometry}">${breaks
      .map(([dmxBreak, offset]) => `<Break DMXBreak="${dmxBreak}" DMXOffset="${offset}"/>`)
      .join('')}</GeometryReference>`;
  const places = (references: string, ...channels: string[]) =>
    mode(channels.join(''), geometries(references)).channels.map(
      (row) => `${row.geometry} ${row.dmxBreak}/${row.offsets}`,
    );

  it.each([
    [
      'repeat their channels',
      reference('Cell1', 'Pixel', [1, 1]) + reference('Cell2', 'Pixel', [1, 5]),
      channel(logical('ColorAdd_R'), { offset: '1,2', geometry: 'Pixel' }),
      ['Cell1 1/1,2', 'Cell2 1/5,6'],
    ],
    [
      'move what lies within them',
      reference('Row', 'Pair', [1, 11]),
      channel(logical('Dimmer'), { offset: '1', geometry: 'Lens' }),
      ['Row.A.Lens 1/11', 'Row.B.Lens 1/14'],
    ],
    [
      'end where they lead back',
      reference('Start', 'Loop', [1, 3]),
      channel(logical('Dimmer'), { offset: '1', geometry: 'Loop' }),
      ['Start 1/3'],
    ],
  ])('%s', (_, references, channels, expected) => {
    expect(places(references, channels)).toEqual(expected);
  });

  it('may name a DMX break twice, the last being for channels that overwrite', () => {
    const twice = reference('Cell', 'Pixel', [1, 3], [2, 3], [1, 2]);
    const at = (dmxBreak: string, offset: string) =>
      channel(logical('Dimmer'), { dmxBreak, offset, geometry: 'Pixel' });
    expect(places(twice, at('1', '3'), at('2', '6'), at('Overwrite', '7'))).toEqual([
      'Cell 1/5',
      'Cell 2/8',
      'Cell 1/8',
    ]);
  });

  it('count for what the file hangs on the body of another mode', () => {
    const cells = (name: string, size: number) =>
      reference(`First${name}`, 'Pixel', [1, 1]) + reference(`Second${name}`, 'Pixel', [1, 1 + size]);
    const body = (name: string, size: number) =>
      `<Geometry Name="Base${name}"><Geometry Name="Head${name}">${cells(name, size)}</Geometry></Geometry>`;
    const bodies = `<Geometries>${body('', 3)}${body('RGBW', 4)}<Geometry Name="Pixel"/></Geometries>`;
    const channels = ['BaseRGBW', 'HeadRGBW', 'Pixel'].map((geometry, index) =>
      channel(logical('Dimmer'), { offset: `${index + 1}`, geometry }),
    );
    const rows = mode(channels.join(''), bodies).channels;
    expect(rows.map(({ geometry, offsets }) => `${geometry} ${offsets}`)).toEqual([
      'Base 1',
      'Head 2',
      'First 3',
      'Second 6',
    ]);
  });

  it('are refused when a small file unfolds without end', () => {
    const levels = Array.from(
      { length: 40 },
      (_, level) =>
        `<Geometry Name="L${level}">${reference('A', `L${level + 1}`, [1, 1])}${reference('B', `L${level + 1}`, [1, 1])}</Geometry>`,
    );
    const text = `<Geometries><Geometry Name="Base">${reference('X', 'L0', [1, 1])}</Geometry>${levels.join('')}</Geometries>`;
    expect(() => mode('', text)).toThrow('The GDTF file has too many geometry references.');
  });
});

describe('the body', () => {
  it('has its parts where the matrices say', () => {
    const rows = '{1,0,0,0.5}{0,1,0,0}{0,0,1,0}{0,0,0,1}';
    const columns = '{1,0,0}{0,1,0}{0,0,1}{0.5,0,0}';
    const moved = [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0.5, 0, 0, 1];
    expect([rows, columns].map(parseGdtfMatrix)).toEqual([moved, moved]);
    expect(parseGdtfMatrix('{1,0}')).toEqual([1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1]);
    const nested = `${'<Geometry>'.repeat(5000)}${'</Geometry>'.repeat(5000)}`;
    expect(fixture(`<Geometries>${nested}</Geometries>`).geometries).toHaveLength(1);
  });

  it.each([
    ['0.3127,0.3290,250', { x: 0.3127, y: 0.329, luminance: 100 }],
    ['0.64 0.33 21.26', { hex: '#ff0000' }],
    ['0.7,0.4,50', undefined],
    ['0.3,0.3', undefined],
    ['', undefined],
  ])('shows the colour %s', (text, colour) => {
    if (colour) expect(gdtfColourFromCie(text)).toMatchObject(colour);
    else expect(gdtfColourFromCie(text)).toBeUndefined();
  });

  const wiring = (watts: number, more = '') =>
    `<WiringObject ComponentType="Consumer" ElectricalPayLoad="${watts}" ${more}/>`;
  const beams = '<Beam PowerConsumption="200"/><Beam PowerConsumption="250"/>';

  it.each([
    [
      wiring(300) + wiring(900, 'ConnectorType="nac3-fca" CosPhi="1.2"') + beams,
      900,
      'PowerCON (blue)',
      'wiring-object',
    ],
    [beams, 450, undefined, 'beam'],
    ['<Beam PowerConsumption="1000"/><Beam PowerConsumption="1000"/>', 1000, undefined, 'beam'],
    ['<Beam PowerConsumption="1000" LampType="Halogen"/>'.repeat(4), 4000, undefined, 'beam'],
    [
      `<Beam Name="Cell" PowerConsumption="40"/>
        <Geometry Name="Bar">${'<GeometryReference Geometry="Cell"/>'.repeat(3)}</Geometry>
        <Geometry Name="Whole"><Beam PowerConsumption="100"/><GeometryReference Geometry="Whole"/></Geometry></Geometries>
        <DMXModes><DMXMode Geometry="Bar"/><DMXMode Geometry="Whole"/></DMXModes><Geometries>`,
      120,
      undefined,
      'beam',
    ],
    [
      `${beams}</Geometries><Connectors><Connector Name="Power in" Type="Schuko"/></Connectors><Geometries>`,
      450,
      'Schuko',
      'legacy',
    ],
  ])('needs power: %s', (parts, electricalPayloadWatts, connector, source) => {
    const { power } = fixture(`<Geometries>${parts}</Geometries>`);
    expect(power).toMatchObject({ electricalPayloadWatts, source });
    expect(power?.connector).toBe(connector);
    expect(power?.powerFactor).toBeUndefined();
  });
});

it('reads the macros of the maker in the resolution of each channel', () => {
  const values = ['128/1', '128/1s', '65535/2', 'x'].map(
    (value) => `<MacroDMXValue DMXChannel="Head_Pan" Value="${value}"/>`,
  );
  const step = `<MacroDMXStep Duration="2">${values.join('')}<MacroDMXValue DMXChannel="Gone" Value="1/1"/></MacroDMXStep>`;
  const channels = channel(logical('Pan'), { offset: '1,2' });
  const [{ fixtureMacros } = { fixtureMacros: [] }] = fixture(
    `<DMXMode Name="Basic">${channels}<FTMacros><FTMacro><MacroDMX>${step}</MacroDMX></FTMacro></FTMacros></DMXMode>`,
  ).modes;
  expect(fixtureMacros).toMatchObject([{ id: 'Basic:fixture-macro:0', name: 'Macro 1', steps: [{ duration: 2 }] }]);
  expect(fixtureMacros[0]?.steps[0]?.values.map(({ value, offsets }) => [value, offsets.length])).toEqual([
    [128 * 257, 2],
    [128 * 256, 2],
    [65535, 2],
    [Number.NaN, 2],
    [1, 0],
  ]);
});
