/*
 * Checks how palettes are made from what a lamp type can do, how new lamps join the groups and
 * palettes of a show, and how groups get their names. Small builders at the top make lamp types
 * out of slots, ranges or channel functions, and `presets` reduces the palettes of a type to
 * rounded numbers by palette name. The tests after patching run the real entry point on a show and
 * compare what it leaves there. That entry point changes the show it is given, so tests that need
 * the earlier state as well wrap the call in immer's `produce`. The last two blocks work on plain
 * lists of fixtures and groups.
 */
import { produce } from 'immer';
import { describe, expect, it } from 'vitest';
import { testAttribute, testFixture, testPersonality, testShow } from '../patch/test-records';
import type { Cue } from '../records/cues';
import type { Attribute, ChannelFunction, Personality } from '../records/fixture-types';
import type { GdtfGeometry } from '../records/gdtf';
import type { Group, Palette } from '../records/palettes';
import { createPatchLocation } from '../stage/locations';
import { createDefaultGroupsAndPalettes } from './automatic';
import { countPaletteImport, mergeGeneratedPalette, palettePresetsByFamily } from './generated-palettes';
import { buildGroupFromInput, describeFixtureSelection, shortenAutoGroupNames, suggestGroupName } from './group-names';
import { createGroupsFromLocations } from './location-groups';
import type { PresetFamily } from './presets';

/** What each generated palette sets on a fixture of the type. */
function presets(personality: Personality, family: PresetFamily): Record<string, Record<string, number>> {
  // The lamp is called `f` because the values of a palette are kept by fixture id, and `values.f`
  // below reads that one entry. Values for cells of the lamp would stand under other ids and don't
  // show up here.
  const show = testShow({ personalities: [personality] });
  const palettes = palettePresetsByFamily(show, family, [testFixture('f', { personalityId: personality.id })]);
  return Object.fromEntries(
    palettes.map(({ name, values }) => {
      // Slots that come from DMX values are rarely whole percentages: 32 / 2.55 is 12.55 and is
      // compared as 13. A palette without values for the lamp gives an empty record instead of
      // failing.
      const entries = Object.entries(values.f ?? {}).map(([key, { value }]) => [key, Math.round(value)]);
      return [name, Object.fromEntries(entries)];
    }),
  );
}

/**
 * Makes a type with a single attribute, whose presets are the given slots. `parts` is spread last,
 * so it can add a name or a home value, and would also replace the presets.
 */
function slotted(
  key: string,
  group: string,
  slots: Record<string, number>,
  parts: Partial<Attribute> = {},
): Personality {
  // The order of the record becomes the order of the presets. This holds as long as no label is a
  // bare whole number, because JavaScript moves such keys to the front.
  const labelled = Object.entries(slots).map(([label, value]) => ({ label, value }));
  return testPersonality('type', '', {
    attributes: [testAttribute(`${key}:${group}`, 1, { presets: labelled, ...parts })],
  });
}

/**
 * The value of a range is its first DMX value as a percentage, 255 / 2.55 being 100. A range from
 * 46 to 59 therefore counts as 18.04, wherever in it a lamp would look best.
 */
const range = (label: string, dmxFrom: number, dmxTo: number, parts: Partial<ChannelFunction> = {}) => ({
  ...{ label, dmxFrom, dmxTo, value: dmxFrom / 2.55 },
  ...parts,
});

/** Another channel sets the angle of the gobo or turns it, depending on the place of the wheel. */
function turningGobo(): Personality {
  // The four functions cover 0 to 255 without a gap. The same two gobos come three times: to be
  // placed at an angle, to be turned and to be shaken. The test expects 13 and 18 for them, which
  // are the starts of the rotation ranges (32 and 46), not those of the index ranges (10 and 20,
  // which would give 4 and 8).
  const functions = [
    range('Gobo Index', 0, 31, {
      attributeName: 'Gobo1',
      channelSets: [range('Open', 0, 9), range('Gobo 1 - Index', 10, 19), range('Gobo 2 - Index', 20, 31)],
    }),
    range('Gobo Rotation', 32, 59, {
      attributeName: 'Gobo1',
      channelSets: [range('Gobo 1 - Rotation', 32, 45), range('Gobo 2 - Rotation', 46, 59)],
    }),
    range('Gobo Shake', 60, 199, {
      attributeName: 'Gobo1SelectShake',
      channelSets: [range('Gobo 1 - Shaking', 60, 129), range('Gobo 2 - Shaking', 130, 199)],
    }),
    range('Spare', 200, 255, { attributeName: 'Gobo1', channelSets: [range('Reserved', 200, 255)] }),
  ];
  // The attribute also carries one flat list of all sets, in DMX order. The label of the function
  // goes in front, as in `Gobo Shake Gobo 1 - Shaking`, so that a set still tells which function
  // it belongs to.
  const channelSets = functions.flatMap((own) =>
    (own.channelSets ?? []).map((set) => ({ ...set, label: `${own.label} ${set.label}` })),
  );
  // The value of the wheel decides which function of the other channel applies. The mode ranges
  // below must stay equal to the ranges of `Gobo Index` (0 to 31) and `Gobo Rotation` (32 to 59)
  // above, or turning would be tied to the wrong places of the wheel.
  const mode = { modeMaster: 'Head_Gobo1' };
  // Speed falls to zero towards the middle from both ends, so the slowest turn is neither at 0 nor
  // at 255. The expected 67, 83 and 100 climb from the middle in thirds: 50 + 50 / 3 is about 67,
  // and 50 + 100 / 3 about 83.
  const speeds = [
    range('No rotation', 0, 0),
    range('Forwards from fast to slow', 1, 127, { physicalFrom: -30, physicalTo: 0 }),
    range('No rotation', 128, 129),
    range('Backwards from slow to fast', 130, 255, { physicalFrom: 0, physicalTo: 30 }),
  ];
  // Both functions span the whole channel. Their DMX ranges can't tell them apart, only their mode
  // ranges can.
  const turning = [
    range('Index', 0, 255, { attributeName: 'Gobo1Pos', ...mode, modeFrom: 0, modeTo: 31 }),
    range('Rotate', 0, 255, {
      ...{ attributeName: 'Gobo1PosRotate', ...mode, modeFrom: 32, modeTo: 59 },
      channelSets: speeds,
    }),
  ];
  // The channel that turns the gobo comes before the wheel it depends on, so the link between them
  // has to be found by name and not by order.
  return testPersonality('turning', '', {
    attributes: [
      testAttribute('goboRotate:gobo', 1, { gdtf: { attributeName: 'Gobo1Pos', channelFunctions: turning } }),
      testAttribute('gobo:gobo', 2, { gdtf: { attributeName: 'Gobo1', channelSets, channelFunctions: functions } }),
    ],
  });
}

/**
 * Makes a type whose attribute is known by its channel functions instead of by labelled slots. The
 * first function also gives the attribute its GDTF name and its label.
 */
function described(key: string, ...functions: Partial<ChannelFunction>[]): Personality {
  // What a function states replaces the defaults, which are the whole channel and a physical range
  // from 0 to 1. The frost below needs only `dmxTo: 127` and `dmxFrom: 128` to split its channel
  // into 0 to 127 and 128 to 255.
  const channelFunctions = functions.map((own) => ({
    ...{ label: '', dmxFrom: 0, dmxTo: 255, physicalFrom: 0, physicalTo: 1 },
    ...own,
  }));
  const gdtf = { attributeName: functions[0]?.attributeName, channelFunctions };
  return testPersonality('type', '', { attributes: [testAttribute(key, 1, { name: functions[0]?.label, gdtf })] });
}

/**
 * Three blocks of 80 values: 0 to 79, 80 to 159 and 160 to 239. Their labels hold the words that
 * make strobe palettes elsewhere, yet the table below expects none, because these are effects to
 * choose from and not speeds.
 */
const effects = ['Fire', 'Strobe', 'Random'].map((label, place) => {
  const [dmxFrom, dmxTo] = [place * 80, place * 80 + 79];
  const channelSets = [{ label, dmxFrom, dmxTo, value: dmxFrom / 2.55 }];
  return { attributeName: 'Shutter1StrobeEffect', dmxFrom, dmxTo, channelSets };
});

describe('generated palettes', () => {
  it('mix the colours that a type can mix', () => {
    // `toEqual` allows no further keys, so these lines also show that a colour leaves the dimmer
    // of the lamp alone. White comes from the white emitter by itself, with the other three at 0.
    const rgbw = presets(testPersonality('rgbw', 'dimmer red green blue white'), 'colour');
    expect(Object.keys(rgbw)).toHaveLength(13);
    expect(rgbw.White).toEqual({ red: 0, green: 0, blue: 0, white: 100 });
    expect(rgbw.Orange).toEqual({ red: 100, green: 42, blue: 0, white: 0 });
    // Filters take light away, so red is made by the two that block green and blue, and cyan stays
    // out.
    const cmy = presets(testPersonality('cmy', 'cyan magenta yellow'), 'colour');
    expect(cmy.Red).toEqual({ cyan: 0, magenta: 100, yellow: 100 });
    // Without a colour of its own a lamp is white, and never put out.
    expect(presets(testPersonality('tunable', 'dimmer warmWhite:colour coolWhite:colour'), 'colour')).toEqual({
      White: { warmWhite: 100, coolWhite: 100 },
    });
    // Slot labels are matched loosely: the name of the wheel, hyphens, case and an ending such as
    // `- Positioning` don't matter. A plain name beats a shade or an index position, so Blue is 70
    // and neither 60 nor 75. Deep Red stands in for Red, as there is no plain one. Ocean matches
    // no colour and gets no palette.
    const wheel = slotted('wheel', 'colour', {
      ...{ 'Color 1 Open': 0, 'Color 1 light-green': 12, Ocean: 20, 'Color 1 Deep Red - Positioning': 50 },
      ...{ 'Color 1 Dark Blue': 60, 'Color 1 Blue': 70, 'Color 1 Index Blue': 75, 'UV (Congo Blue)': 80 },
    });
    expect(presets(wheel, 'colour')).toEqual({
      ...{ White: { wheel: 0 }, 'Light Green': { wheel: 12 }, Red: { wheel: 50 } },
      ...{ Blue: { wheel: 70 }, UV: { wheel: 80 } },
    });
    // A tint between neutral and green only corrects the light, so its full green does not count
    // as the colour Green.
    expect(presets(slotted('tint', 'colour', { Neutral: 50, 'Full Green': 100 }), 'colour')).toEqual({});
    // None of the slots of this macro channel is white or open. White still gets a palette, at 0,
    // which lies below the first macro.
    const macro = slotted('macro', 'colour', { Red: 3, Blue: 60 }, { name: 'Color Macro 1' });
    expect(presets(macro, 'colour')).toEqual({ White: { macro: 0 }, Red: { macro: 3 }, Blue: { macro: 60 } });
    const filter = (place: number, label: string) =>
      testAttribute(`wheel${place}:colour`, place, {
        presets: [
          { label: 'Open', value: 0 },
          { label, value: 10 },
        ],
      });
    // With two wheels, a colour on one has to open the other. If Red left the second wheel where
    // it was, a blue filter could still be in the beam.
    const both = testPersonality('both', '', { attributes: [filter(1, 'Red'), filter(2, 'Blue')] });
    expect(presets(both, 'colour')).toEqual({
      ...{ White: { wheel1: 0, wheel2: 0 }, Red: { wheel1: 10, wheel2: 0 }, Blue: { wheel1: 0, wheel2: 10 } },
    });
  });

  it('make white with the colours of pixels that have no emitter for it', () => {
    // The lamp has a white emitter but its cell has none. White then uses red, green and blue at
    // 100 beside the white, where the lamp without cells above keeps these three at 0. Only the
    // values of the lamp itself are compared, not those of the cell.
    const { attributes } = testPersonality('', 'red green blue white');
    const cell = { id: 'c', name: 'c', attributes: testPersonality('', 'red green blue').attributes };
    const type = testPersonality('type', '', { attributes, segments: [cell] });
    expect(presets(type, 'colour').White).toEqual({ red: 100, green: 100, blue: 100, white: 100 });
  });

  it('dim a lamp once, though its parts have dimmers of their own', () => {
    // A part with children is a plain geometry and one without is a beam, so the tree below has
    // one head that holds two beams.
    const part = (name: string, ...children: GdtfGeometry[]): GdtfGeometry => ({
      ...{ name, type: children.length > 0 ? 'Geometry' : 'Beam', reference: '', matrix: [], children },
    });
    const dimmer = (key: string, channel: number, geometry: string) =>
      testAttribute(`${key}:intensity`, channel, { gdtf: { attributeName: 'Dimmer', geometry } });
    // The dimmer of the head lies above those of both beams. If the palette for 50% set all three
    // to 50, the light would pass two dimmers and come out at a quarter. The lower ones therefore
    // stay at 100, even in the palette for 0%.
    const type = testPersonality('type', '', {
      attributes: [dimmer('dimmer', 1, 'Head'), dimmer('left', 2, 'Left'), dimmer('right', 3, 'Right')],
      metadata: { gdtfGeometries: [part('Head', part('Left'), part('Right'))] },
    });
    const { 'Dimmer 0%': off, 'Dimmer 50%': half } = presets(type, 'intensity');
    expect([off, half]).toEqual([
      { dimmer: 0, left: 100, right: 100 },
      { dimmer: 50, left: 100, right: 100 },
    ]);
  });

  it('set hue and saturation together, and go by the colours that the maker names', () => {
    // The six labels sit at 0, 20, 40, 60, 80 and 100. Red is there twice, at 0 and at 100, and
    // the first one counts.
    const hue = testAttribute('hue:colour', 2, {
      presets: ['Red', 'Yellow', 'Green', 'Cyan', 'Blue', 'red'].map((label, place) => ({ label, value: place * 20 })),
    });
    const named = testPersonality('named', '', { attributes: [hue, testAttribute('saturation:colour', 3)] });
    const plain = testPersonality('plain', 'dimmer hue:colour saturation:colour');
    expect(Object.keys(presets(plain, 'colour'))).toHaveLength(13);
    // Without labels the hue follows the colour circle: Pink at 92 is about 330 of 360 degrees. On
    // that scale Blue would be 67, but the type with labels has it at 80, and the label wins.
    expect([plain, named].map((type) => presets(type, 'colour'))).toMatchObject([
      { White: { saturation: 0 }, Red: { hue: 0, saturation: 100 }, Pink: { hue: 92, saturation: 82 } },
      { White: { saturation: 0 }, Red: { hue: 0, saturation: 100 }, Blue: { hue: 80, saturation: 100 } },
    ]);
  });

  it.each(['red green blue', 'cyan magenta yellow', 'hue:colour saturation:colour'])(
    'open the wheels of a lamp that mixes %s, whatever another colour has left there',
    (mix) => {
      // The wheels have a Blue and a Red of their own. They must not be used here, since a filter
      // on top of the mixed colour would take light away.
      const slots = ['No function', 'Blue', 'Red'].map((label, place) => ({ label, value: place * 10 }));
      const { attributes } = testPersonality('', mix);
      // Each of these finds its open place in another way. `macro` goes to the slot without a
      // function at 0, not to its home value of 15. `unnamed` has no slots given, so its home
      // value of 5 has to do. For the two crossfades the open place is the end that lets the mixed
      // colour through, at 100.
      const wheels = [
        testAttribute('color1:colour', 5, { name: 'Color 1', presets: slots }),
        testAttribute('macro:colour', 6, { name: 'Colour Macros', presets: slots, homeValue: 15 }),
        testAttribute('unnamed:colour', 7, { name: 'Colour wheel', homeValue: 5 }),
        ...slotted('whites', 'colour', { '2800K': 0, 'No Feature': 83 }, { name: 'CTC' }).attributes,
        ...slotted('fade', 'colour', { CTC: 0, ColorMix: 100 }, { name: 'Color Xfade 1' }).attributes,
        ...slotted('cross', 'colour', { 'Full White': 0, 'Full Color': 100 }, { name: 'Crossfade' }).attributes,
      ];
      const type = testPersonality('type', '', { attributes: [...attributes, ...wheels] });
      const colours = Object.values(presets(type, 'colour'));
      expect(colours).toHaveLength(13);
      const open = { color1: 0, macro: 0, unnamed: 5, whites: 83, fade: 100, cross: 100 };
      // `toMatchObject` looks at the wheels only and ignores the mixed values, which differ from
      // colour to colour.
      for (const colour of colours) expect(colour).toMatchObject(open);
    },
  );

  // The last number of each row is where the filter is out. A slot that says so comes first: 10
  // and not the home value of 60 in the first row. Where the slots name only colour temperatures,
  // as in the second row, the home value of 43 is used.
  it.each<[string, Partial<Attribute>, Record<string, number>, number]>([
    ['a filter', { name: 'CTO', homeValue: 60 }, { Open: 10, '3000K': 50 }, 10],
    ['a white that the lamp mixes', { name: 'Background CTC', homeValue: 43 }, { '8000K': 0, '5600K': 43 }, 43],
    ['a correction', { gdtf: { attributeName: 'Color Temperature' } }, { 'No Feature': 0, '2800K': 10 }, 0],
  ])('take %s out for White alone', (_, parts, slots, open) => {
    // The tint is there to be left alone: White is compared in full below and has no entry for it.
    const { attributes } = testPersonality('', 'cyan magenta yellow tint:colour');
    const [filter] = slotted('filter', 'colour', slots, parts).attributes;
    const type = testPersonality('type', '', { attributes: [...attributes, ...(filter ? [filter] : [])] });
    // In contrast to the wheels above, the other colours must not mention the filter, so an
    // operator's choice of warmer or colder light survives a change of colour.
    const { White, ...others } = presets(type, 'colour');
    expect(White).toEqual({ cyan: 0, magenta: 0, yellow: 0, filter: open });
    for (const colour of Object.values(others)) expect(colour).not.toHaveProperty('filter');
  });

  // Speeds and sizes are placed inside the range that serves them. The strobe from fast to slow
  // runs from 40 up to the next slot at 80 and is read backwards: Slow is 80 - 0.25 * 40 = 70,
  // Medium 80 - 0.6 * 40 = 56 and Fast 40. The random strobe runs from 80 to 100, so its Slow is
  // 80 + 0.25 * 20 = 85. Heavy Frost ends at 49 because the pulses begin at 128 / 2.55 = 50.2.
  it.each<[string, Personality, PresetFamily, Record<string, number>]>([
    [
      'virtual dimmer',
      testPersonality('rgb', 'red green blue'),
      'intensity',
      { 'Dimmer 0%': 0, 'Dimmer 25%': 25, 'Dimmer 50%': 50, 'Dimmer 75%': 75, 'Dimmer 100%': 100 },
    ],
    [
      'channel for the light that is no dimmer',
      testPersonality('dim', '', {
        attributes: [testAttribute('dim:intensity', 1, { gdtf: { attributeName: 'Dim' } })],
      }),
      'intensity',
      {},
    ],
    [
      'strobe',
      testPersonality('strobe', 'strobe:shutter'),
      'intensity',
      { 'Strobe Off': 0, 'Strobe Slow': 25, 'Strobe Medium': 60, 'Strobe Fast': 100 },
    ],
    [
      'shutter that begins closed, and a strobe that slows down',
      slotted('shutter', 'shutter', { 'Strobe closed': 0, Open: 20, 'Strobe fast to slow': 40, 'Random 1/2': 80 }),
      'intensity',
      {
        ...{ 'Strobe Off': 20, 'Strobe Slow': 70, 'Strobe Medium': 56, 'Strobe Fast': 40 },
        ...{ 'Strobe Random Slow': 85, 'Strobe Random Fast': 100 },
      },
    ],
    ['list of strobe effects', described('effect', ...effects), 'intensity', {}],
    ['zoom', testPersonality('zoom', 'zoom:beam'), 'beam', { 'Zoom Narrow': 0, 'Zoom Medium': 50, 'Zoom Wide': 100 }],
    [
      'zoom that is wide at first',
      described('zoom', { attributeName: 'Zoom', physicalFrom: 50, physicalTo: 10 }),
      'beam',
      { 'Zoom Narrow': 100, 'Zoom Medium': 50, 'Zoom Wide': 0 },
    ],
    [
      'focus that is far at first',
      slotted('focus', 'focus', { Distant: 0, Near: 100 }),
      'beam',
      { 'Focus Near': 100, 'Focus Mid': 50, 'Focus Far': 0 },
    ],
    [
      'frost that also pulses',
      described('frost', { attributeName: 'Frost1', dmxTo: 127 }, { attributeName: 'Frost1PulseOpen', dmxFrom: 128 }),
      'beam',
      { 'No Frost': 0, 'Light Frost': 25, 'Heavy Frost': 49 },
    ],
    ['time that a frost takes', described('time', { attributeName: 'Frost1MSpeed', label: 'Frost time' }), 'beam', {}],
    [
      'iris that closes with higher values',
      testPersonality('iris', 'iris:beam'),
      'beam',
      { 'Iris Narrow': 85, 'Iris Medium': 50, 'Iris Wide': 0 },
    ],
    [
      'colour wheel whose ranges are only counted',
      testPersonality('wheel', '', {
        attributes: [
          testAttribute('wheel:colour', 1, {
            presets: [
              { label: 'Open', value: 0 },
              { label: 'Color 1', slotName: 'Red', value: 10 },
            ],
          }),
        ],
      }),
      'colour',
      { White: 0, Red: 10 },
    ],
    [
      'gobo wheel',
      slotted('gobo', 'gobo', { Dots: 0, Open: 5, Stars: 10, 'Stars shake': 20, 'Slow CW': 30 }),
      'gobo',
      {
        ...{ 'No Gobo': 5, Dots: 0, Stars: 10 },
        'No Rotation': 0,
        'Slow Rotation': 30,
        'Medium Rotation': 20,
        'Fast Rotation': 30,
        'Gobo Shake Off': 0,
        'Gobo Shake On': 20,
      },
    ],
    [
      'gobo rotation',
      slotted('goboRotate', 'gobo', {}, { homeValue: 40 }),
      'gobo',
      { 'No Rotation': 40, 'Slow Rotation': 60, 'Medium Rotation': 80, 'Fast Rotation': 100 },
    ],
    [
      'gobo that turns in some places of its wheel, slowest in the middle of another channel',
      turningGobo(),
      'gobo',
      {
        ...{ 'No Gobo': 0, 'Gobo 1': 13, 'Gobo 2': 18 },
        ...{ 'No Rotation': 0, 'Slow Rotation': 67, 'Medium Rotation': 83, 'Fast Rotation': 100 },
      },
    ],
    [
      'animation wheel',
      slotted('fx', 'gobo', { Out: 5, Disabled: 8 }, { name: 'Animation Wheel' }),
      'gobo',
      { 'Animation Wheel Off': 8, 'Animation Wheel On': 5 },
    ],
    [
      'framing blade',
      testPersonality('blade', 'blade:intensity', {
        attributes: [testAttribute('b1:intensity', 1, { name: 'Blade 1' })],
      }),
      'intensity',
      {},
    ],
  ])('of a %s', (_, personality, family, expected) => {
    // Only the first value of each palette is compared, which keeps the table to one number per
    // name. A row therefore says nothing about further attributes that a palette sets.
    const values = Object.entries(presets(personality, family)).map(([name, own]) => [name, Object.values(own)[0]]);
    expect(Object.fromEntries(values)).toEqual(expected);
  });

  it('begin with the gobos of all types', () => {
    // The first type has gobos and rotations, the second brings one more gobo. Were the palettes
    // listed type by type, Stars would come after the rotations of the first type.
    const personalities = [turningGobo(), slotted('gobo', 'gobo', { Open: 0, Stars: 10, 'Slow CW': 30 })];
    // Fixture and type share an id here, so each of the two lamps finds its own type in the show.
    const fixtures = personalities.map(({ id }) => testFixture(id, { personalityId: id }));
    const names = palettePresetsByFamily(testShow({ personalities }), 'gobo', fixtures).map(({ name }) => name);
    expect(names.slice(0, 5)).toEqual(['No Gobo', 'Gobo 1', 'Gobo 2', 'Stars', 'No Rotation']);
  });
});

/**
 * Turns plain levels into the form in which palettes store them, one object with a `value` for
 * each attribute.
 */
const valuesOf = (levels: Record<string, number>) =>
  Object.fromEntries(Object.entries(levels).map(([key, value]) => [key, { value }]));

describe('after patching', () => {
  const rgb = testPersonality('rgb', 'dimmer red green blue', { model: 'MAC Example 2' });
  // The lamps point to a type with the id `rgb`. A test that uses this builder has to put a type
  // with that id into its show, even if it makes one of its own.
  const numbered = (...numbers: number[]) =>
    numbers.map((fixtureNumber) => testFixture(`f${fixtureNumber}`, { fixtureNumber, personalityId: 'rgb' }));

  it('groups and palettes take in new fixtures and keep what the operator adjusted', () => {
    // Set from inside the recipe, because immer refuses a recipe that both changes its draft and
    // returns something else. It holds the counts of the latest `add` only, so they have to be
    // checked before the next one.
    let counts = {};
    const add = (show: ReturnType<typeof testShow>, ...numbers: number[]) =>
      produce(show, (draft) => {
        // The lamps must be in the show before the defaults are made: the palettes are generated
        // from the fixtures of the show, and the list of new ones only tells which of them are
        // fresh.
        const fixtures = numbered(...numbers);
        draft.fixtures.push(...fixtures);
        counts = createDefaultGroupsAndPalettes(draft, rgb, fixtures);
      });
    const first = add(testShow({ personalities: [rgb] }), 101, 102, 103, 104, 105, 106);
    // The 18 palettes are the 13 colours and the five steps of the dimmer.
    expect(counts).toEqual({ createdGroups: 3, updatedGroups: 0, createdPalettes: 18, updatedPalettes: 0 });
    expect(first.groups[1]).toMatchObject({ name: 'Odd Example', number: 2, fixtureIds: ['f101', 'f103', 'f105'] });

    // One lamp of six now differs in Red, with 80 against 100. The lamps of the type no longer
    // agree, so the new one gets the generated 100, while the adjusted 80 stays.
    const adjusted = produce(first, (show) => {
      const entry = show.palettes.find((palette) => palette.name === 'Red')?.values.f101?.red;
      if (entry) entry.value = 80;
    });
    const second = add(adjusted, 107);
    // Lamp 107 joins two of the three groups. A palette counts as updated when it was already
    // there before the call, and none gets a new number.
    expect(counts).toEqual({ createdGroups: 0, updatedGroups: 2, createdPalettes: 0, updatedPalettes: 18 });
    const red = second.palettes.find((palette) => palette.name === 'Red');
    expect([red?.values.f101?.red?.value, red?.values.f107?.red?.value]).toEqual([80, 100]);
    expect(second.palettes.map((palette) => palette.number)).toEqual(first.palettes.map((palette) => palette.number));
    // What all of them have, the next one gets as well.
    const chosen = produce(first, (show) => {
      const red = show.palettes.find((palette) => palette.name === 'Red');
      for (const { green } of Object.values(red?.values ?? {})) if (green) green.value = 5;
    });
    const third = add(chosen, 107).palettes.find((palette) => palette.name === 'Red');
    expect(third?.values.f107).toEqual(valuesOf({ red: 100, green: 5, blue: 0 }));
  });

  it('models of one range get groups of their own', () => {
    const spot = testPersonality('spot', 'dimmer', { model: 'Range Spot' });
    const wash = testPersonality('wash', 'dimmer', { model: 'Range Wash' });
    const first = testPersonality('first', 'dimmer', { manufacturer: 'Acme', model: 'Range' });
    const copy = testPersonality('copy', 'dimmer', { manufacturer: 'Other', model: 'Range' });
    // Takes the maker and the model over from the type, as the names of the groups depend on both.
    // Returns a new show, so the calls below can be nested; the innermost runs first.
    const patch = (show: ReturnType<typeof testShow>, personality: Personality, ...ids: string[]) =>
      produce(show, (draft) => {
        const { id: personalityId, manufacturer, model } = personality;
        const fixtures = ids.map((id) => testFixture(id, { personalityId, manufacturer, model }));
        draft.fixtures.push(...fixtures);
        createDefaultGroupsAndPalettes(draft, personality, fixtures);
      });
    let show = patch(testShow({ personalities: [spot, wash, first, copy] }), spot, 's1');
    // While one model of the range is there, the short name is enough. The wash that follows would
    // make it mean two models, so the groups of the spot change to the full name and keep their
    // lamps.
    expect(show.groups.map(({ name }) => name)).toEqual(['All Range', 'Odd Range']);
    show = patch(patch(patch(show, wash, 'w1'), spot, 's2'), wash, 'w2');
    show = patch(patch(patch(show, first, 'f1'), first, 'f2'), copy, 'c1');
    // Two makers use the same model name. The one that came first keeps it, and the later one is
    // told apart by its maker.
    const names = ['Range Spot: s1,s2', 'Range Wash: w1,w2', 'Range: f1,f2', 'Other Range: c1'];
    expect(show.groups.map(({ name, fixtureIds }) => `${name}: ${fixtureIds}`)).toEqual(
      names.flatMap((name) => [`All ${name}`, `Odd ${name}`]),
    );
  });

  it('cues keep a colour that they took from a palette for another lamp', () => {
    // The palette knows only `f1`. The cue took its red for `f2` from it, so `f2` depends on a
    // palette that holds nothing for it.
    const red = { id: 'own', type: 'colour', number: 1, name: 'Red', values: { f1: valuesOf({ red: 80 }) } };
    const values = { f2: { red: { value: 80, paletteId: 'own' } } };
    const show = testShow({
      personalities: [rgb],
      fixtures: numbered(1, 2, 3, 4),
      palettes: [red as unknown as Palette],
      cues: [{ id: 'cue', values } as unknown as Cue],
    });
    // Only `f4` is new, but `f2` and `f3` are missing from the palette too. `f3` is filled in, as
    // no cue refers to the palette for it. `f2` is left out: a value of its own in the palette
    // would replace the 80 that the cue plays now.
    createDefaultGroupsAndPalettes(show, rgb, show.fixtures.slice(3));
    expect(Object.keys(show.palettes[0]?.values ?? {})).toEqual(['f1', 'f3', 'f4']);
  });

  // A palette knows a lamp only by an attribute of its own kind that the lamp has. In the first
  // row `dimmer` is no colour and `colour` is not on the lamp, so the generated blue is added
  // beside them. In the second row the wheel counts, and the lamp keeps just its 30.
  it.each([
    [
      'an attribute that the type lacks',
      { dimmer: 100, colour: 180 },
      { dimmer: 100, colour: 180, red: 0, green: 0, blue: 100, wheel: 0 },
    ],
    ['its colour wheel', { wheel: 30 }, { wheel: 30 }],
  ])('a lamp that a colour names with %s', (_, stored, expected) => {
    const type = testPersonality('rgb', 'dimmer red green blue wheel:colour');
    const blue = { type: 'colour', number: 1, name: 'Blue', values: { f1: valuesOf(stored) } } as unknown as Palette;
    const show = testShow({ personalities: [type], fixtures: numbered(1, 2), palettes: [blue] });
    createDefaultGroupsAndPalettes(show, type, show.fixtures.slice(1));
    const values = show.palettes[0]?.values ?? {};
    // The second lamp gets the generated blue in both rows. What the first one holds can't be
    // copied, because it had no red, green or blue before.
    expect(values).toEqual({ f1: valuesOf(expected), f2: valuesOf({ red: 0, green: 0, blue: 100, wheel: 0 }) });
  });

  it('the white that a new show begins with shines on the lamps that come later', () => {
    // The palette starts without lamps and its name is not that of a generated one. The generated
    // White is merged into it under the name it has, and only for the new lamps.
    const white = { type: 'colour', number: 1, name: 'Open White', values: {} } as unknown as Palette;
    const show = testShow({ personalities: [rgb], fixtures: numbered(1), palettes: [white] });
    createDefaultGroupsAndPalettes(show, rgb, show.fixtures);
    expect(show.palettes[0]?.values).toEqual({ f1: valuesOf({ red: 100, green: 100, blue: 100 }) });
  });

  it('a palette asked for by name replaces what it generates', () => {
    const values = { f1: { red: { value: 100 } } };
    // Spelled differently from the name asked for below: case and hyphen don't count when palettes
    // are compared. The zoom is not part of what is generated and has to survive.
    const stored = {
      id: 'p',
      type: 'colour',
      number: 4,
      name: 'pink purple',
      values: { f1: { red: { value: 1 }, zoom: { value: 2 } } },
    };
    const show = testShow({ palettes: [stored as unknown as Palette] });
    // The kind of a palette belongs to its identity. The same name among the gobos is a new
    // palette, hence one created and one updated.
    expect(
      countPaletteImport(show, [
        { type: 'colour', name: 'Pink-purple' },
        { type: 'gobo', name: 'Pink-purple' },
      ]),
    ).toEqual({ created: 1, updated: 1 });
    // The result is false when a palette was there already and true when one had to be made. The
    // stored palette takes on the new spelling and the new red.
    expect(mergeGeneratedPalette(show, { type: 'colour', name: 'Pink-purple', values })).toBe(false);
    expect(show.palettes[0]).toMatchObject({
      name: 'Pink-purple',
      values: { f1: { red: { value: 100 }, zoom: { value: 2 } } },
    });
    expect(mergeGeneratedPalette(show, { type: 'colour', name: 'Red', values })).toBe(true);
    // The new palette gets number 1 although the other one has 4, so numbers are not simply
    // counted on from the highest.
    expect(show.palettes[1]).toMatchObject({ number: 1, mode: 'individual', recallScope: 'global' });
  });
});

describe('names of groups', () => {
  const location = { ...createPatchLocation(), id: 'truss' };
  // Ten lamps of one model, of which only the first two hang on the truss. The eleventh lamp is
  // another model, which lets a selection be mixed.
  const spots = Array.from({ length: 10 }, (_, index) =>
    testFixture(`s${index + 1}`, { fixtureNumber: index + 1, locationId: index < 2 ? 'truss' : undefined }),
  );
  const all = [...spots, testFixture('wash', { fixtureNumber: 11, model: 'Aura' })];
  // The order of selection doesn't matter: 3, 1, 2 reads as 1-3. A number in front can mean two
  // things: `5 Spot` counts five scattered lamps, while `4 Spot` is the single lamp with number 4.
  // As soon as models are mixed, the model gives way to `Fixtures`.
  it.each([
    [[], 'Group'],
    [[1, 2], 'Truss 1 Spot'],
    [[3, 1, 2], '1-3 Spot'],
    [[1, 3, 5, 7, 9], 'Odd Spot'],
    [[2, 7], '2, 7 Spot'],
    [[1, 2, 3, 5, 8], '5 Spot'],
    [[4], '4 Spot'],
    [[10, 11], '10-11 Fixtures'],
    [[1, 11], '2 Fixtures'],
    [[1, 2, 3, 4, 5, 6, 7, 8, 9, 10], 'All Spot'],
  ])('for %o: %s', (numbers, name) => {
    const fixtures = numbers.map(
      (number) => all.find((fixture) => fixture.fixtureNumber === number) ?? testFixture('?'),
    );
    expect(suggestGroupName(fixtures, all, [location])).toBe(name);
  });

  it('are longer where one word would mean several models, or is one letter', () => {
    // The first two differ only in case and spacing and count as one model. The third shares their
    // first word, and the last would shrink to a single letter, so both need their full names.
    const lamps = ['Robin Pointe', 'robin  pointe', 'Robin Spiider', 'Aura', 'P-6'].map((model, index) =>
      testFixture(`r${index}`, { model, fixtureNumber: index + 1, locationId: 'truss' }),
    );
    expect(suggestGroupName(lamps.slice(2, 3), lamps, [location])).toBe('Truss 1 Robin Spiider');
    const show = { fixtures: lamps, groups: [] as Group[], patchLocations: [location] };
    // The third lamp is left out of the plan but is still in the show. That is enough to keep the
    // first two from being called by the word they share with it.
    createGroupsFromLocations(show, ['r0', 'r1', 'r3', 'r4']);
    expect(show.groups.map(({ name, fixtureIds }) => `${name}: ${fixtureIds}`)).toEqual([
      'All Robin Pointe: r0,r1',
      'All Aura: r3',
      'All P-6: r4',
      'Truss 1: r0,r1,r3,r4',
      'Truss 1 Robin Pointe: r0,r1',
      'Truss 1 Aura: r3',
      'Truss 1 P-6: r4',
    ]);
  });

  // Each row gives the names that somebody changed, the lamps put into the first group, and the
  // groups expected after the second plan. A group is renamed only while it is as it was made.
  // With a foreign lamp in `All Robin`, the group of the truss keeps its short name as well, and
  // no second group is made beside either.
  it.each<[string, Record<string, string>, string[], string[]]>([
    ['become full', {}, [], ['All Robin Pointe: r0', 'Truss 1: r0,r1', 'Truss 1 Robin Pointe: r0']],
    [
      'stay where somebody renamed the group',
      { 'Truss 1 Robin': 'Front' },
      [],
      ['All Robin Pointe: r0', 'Truss 1: r0,r1', 'Front: r0', 'Truss 1 Robin Pointe: r0'],
    ],
    [
      'stay where somebody put another lamp in',
      {},
      ['aura'],
      ['All Robin: r0,aura', 'Truss 1: r0,r1', 'Truss 1 Robin: r0'],
    ],
  ])('%s when a later plan brings another model of the range', (_, renamed, more, expected) => {
    const lamps = ['Robin Pointe', 'Robin Spiider'].map((model, index) =>
      testFixture(`r${index}`, { model, personalityId: model, locationId: 'truss' }),
    );
    const aura = testFixture('aura', { model: 'Aura' });
    // The second model of the range is not in the show yet, so the first plan gives its groups
    // short names.
    const show = { fixtures: [...lamps.slice(0, 1), aura], groups: [] as Group[], patchLocations: [location] };
    createGroupsFromLocations(show, ['r0']);
    // A group without an entry in `renamed` keeps its name. This has to happen between the two
    // plans, as it stands for what an operator did in the meantime.
    for (const group of show.groups) group.name = renamed[group.name] ?? group.name;
    show.groups[0]?.fixtureIds.push(...more);
    show.fixtures = [...lamps, aura];
    createGroupsFromLocations(show, ['r0', 'r1']);
    const groups = show.groups.map(({ name, fixtureIds }) => `${name}: ${fixtureIds}`);
    expect(groups.filter((group) => !group.includes('Spiider'))).toEqual(expected);
    const types = lamps.map(({ model }) => testPersonality(model, '', { model }));
    // Shortening old names must leave these groups as they are. Otherwise the two functions would
    // undo each other's work with each new plan.
    expect(shortenAutoGroupNames(show.groups, show.fixtures, types)).toEqual(show.groups);
  });

  it('stay when a later plan has made one of the lamps another model', () => {
    const lamps = [0, 1, 2].map((index) => testFixture(`f${index}`, { model: 'Fresnel' }));
    const show = { fixtures: lamps, groups: [] as Group[], patchLocations: [] };
    const ids = lamps.map(({ id }) => id);
    createGroupsFromLocations(show, ids);
    // `with` returns a copy, so only the show sees the new model of `f0`. The group made for the
    // old model must keep its name and not follow its first lamp, and the new model gets a group
    // besides.
    show.fixtures = lamps.with(0, testFixture('f0', { model: 'Cyclorama' }));
    createGroupsFromLocations(show, ids);
    expect(show.groups.map(({ name }) => name)).toEqual(['All Fresnel', 'All Cyclorama']);
  });

  it('stay in shows that call a model by one letter', () => {
    const lamps = ['P-6', 'P-6'].map((model, index) => testFixture(`p${index}`, { model }));
    const groups: Group[] = [{ id: 'g', number: 1, name: 'All P', fixtureIds: ['p0'] }];
    // A new group would be called `All P-6`, as above. The group with the one letter is recognised
    // as the same and takes in `p1`, so no second one appears.
    createGroupsFromLocations({ fixtures: lamps, groups, patchLocations: [] }, ['p0', 'p1']);
    expect(groups).toMatchObject([{ name: 'All P', fixtureIds: ['p0', 'p1'] }]);
  });

  it('tell the selected cells', () => {
    const segments = ['a', 'b', 'c'].map((id) => ({ id, name: id, attributes: [] }));
    const type = testPersonality('spot', '', { segments });
    // Only the first of the three cells counts: `c` is the third cell of the type and is shown as
    // 03. The type has no cell `x`, and `s1` is not among the selected lamps.
    const name = describeFixtureSelection(spots.slice(3, 4), all, [], ['s4.c', 's4.x', 's1.a'], [type]);
    expect(name).toBe('4 Spot · Spot.03');
  });

  it('of older automatic groups are shortened while nobody changed these', () => {
    const type = testPersonality('spot', '', { model: 'MAC Spot 7' });
    const group = (name: string, fixtureIds: string[]): Group => ({ id: name, number: 1, name, fixtureIds });
    const ids = spots.map((fixture) => fixture.id);
    // The first group holds all ten lamps, so neither its lower case nor the reversed order stops
    // it from being shortened. The second should hold the lamps with odd numbers but has only
    // `s1`: somebody changed it, and its name stays.
    const groups = [group('all mac spot 7', ids.toReversed()), group('Odd MAC Spot 7', ['s1'])];
    expect(shortenAutoGroupNames(groups, spots, [type]).map((entry) => entry.name)).toEqual([
      'All Spot',
      'Odd MAC Spot 7',
    ]);
  });
});

describe('a group from a macro', () => {
  const fixtures = [testFixture('a', { fixtureNumber: 4 }), testFixture('b', { fixtureNumber: 5 })];
  it('lists ids, then numbers, each once', () => {
    // The ids give `b`, then number 4 adds `a`, and number 5 is `b` again and adds nothing. The
    // name loses its spaces, and as number 1 is taken by the old group, the new one becomes 2.
    const group = buildGroupFromInput(
      { name: ' New ', fixtureIds: ['b'], fixtureNumbers: [4, 5], number: 1 },
      fixtures,
      [{ id: 'g', number: 1, name: 'Old', fixtureIds: [] }],
    );
    expect(group).toMatchObject({ name: 'New', number: 2, fixtureIds: ['b', 'a'] });
  });
  // The message about missing lamps names only what was not found, ids first: number 4 exists and
  // is not listed, and a number that is none appears as null. The call sits in a function of its
  // own because `toThrow` has to catch the error itself.
  it.each([
    [{ fixtureIds: ['a'] }, 'group.create requires a name'],
    [{ name: 'x', fixtureIds: [] }, 'group.create requires fixtureIds or fixtureNumbers'],
    [
      { name: 'x', fixtureIds: ['c'], fixtureNumbers: [4, 'x', 9] },
      'group.create references missing fixtures: c, null, 9',
    ],
  ])('%o fails', (input, message) => expect(() => buildGroupFromInput(input, fixtures, [])).toThrow(message));
});
