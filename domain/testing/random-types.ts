/*
 * Builds a list of fixture types whose channel layouts differ: with and without a dimmer, with
 * colours that add or filter, with fine channels, and with cells that hold colours, dimmers or
 * movement. The small helpers make attributes and cells, and `fixtureType` turns them into
 * complete records and works out the footprint. The helpers are constants that the list calls
 * while the module loads, so they have to stand above it. Importers share the same objects, so a
 * change made to one of them shows up for the others.
 */
import type { Attribute, Personality } from '../records/fixture-types';
import { attribute, colours, dimmer, fixtureType } from './records';

/**
 * The values lie on the 0 to 100 range that `attribute` sets by default; they are not bytes. In
 * `head` the shutter has its home at 100, above the 70 of the highest place, so its home is not
 * the exact value of a listed place.
 */
const shutterPlaces = [
  { label: 'Closed', value: 0 },
  { label: 'Strobe', value: 30 },
  { label: 'Open', value: 70 },
];

/**
 * The callback gets a cell number that starts at 0, while ids and names start at 1. Channels count
 * from the start of the fixture and not of the cell, so the callback has to add the offset itself.
 * In `bar`, `2 + 3 * cell` puts the reds on 2, 5 and 8; the last blue is on 10, and tilt follows
 * on 11.
 */
const cells = (count: number, attributes: (cell: number) => Attribute[]) =>
  Array.from({ length: count }, (_, cell) => ({
    id: `c${cell + 1}`,
    name: `Cell ${cell + 1}`,
    attributes: attributes(cell),
  }));

/**
 * The home value 0 is also the value of Open, so at home the wheel is on that place and not on
 * Red. On channel 12 of `bar` it is the highest channel and so sets the footprint.
 */
const colourWheel = (channel: number) =>
  attribute('colourWheel', 'colour', channel, 0, {
    presets: [
      { label: 'Open', value: 0 },
      { label: 'Red', value: 40 },
    ],
  });

/**
 * Here the home value 0 is that of a white, and the place named for colour mixing has the value
 * 60. `panel` has this channel next to its red, green and blue.
 */
const whitesOverMix = (channel: number) =>
  attribute('CTC', 'colour', channel, 0, {
    presets: [
      { label: '2800K', value: 0 },
      { label: 'Color Mix', value: 60 },
    ],
  });

/** One of every kind that the engine treats in its own way. */
export const randomTypes: Personality[] = [
  fixtureType({ id: 'lamp', attributes: [dimmer(1)] }),
  fixtureType({
    id: 'head',
    attributes: [
      attribute('pan', 'position', 1, 50, { fineChannel: 2, resolution: 16 }),
      attribute('tilt', 'position', 3, 50, { fineChannels: [4] }),
      dimmer(5),
      ...colours(6, 'red', 'green', 'blue', 'white'),
      attribute('gobo', 'gobo', 10),
      attribute('goboRotate', 'gobo', 10, 50),
      attribute('shutter', 'shutter', 11, 100, { presets: shutterPlaces }),
      attribute('strobe', 'shutter', 11),
      attribute('zoom', 'beam', 12, 50),
      attribute('iris', 'beam', 13, 30, { fineChannel: 14, resolution: 16 }),
      attribute('focus', 'focus', 13, 50, { fineChannel: 15, resolution: 16 }),
      attribute('none', 'control', 0),
      colourWheel(16),
    ],
  }),
  fixtureType({ id: 'rgb', attributes: colours(1, 'red', 'green', 'blue') }),
  fixtureType({
    id: 'rgbw',
    attributes: [...colours(1, 'red', 'green', 'blue', 'white'), attribute('pan', 'position', 5)],
  }),
  fixtureType({ id: 'panel', attributes: [dimmer(1), ...colours(2, 'red', 'green', 'blue'), whitesOverMix(5)] }),
  fixtureType({ id: 'cmy', attributes: [dimmer(1), ...colours(2, 'cyan', 'magenta', 'yellow')] }),
  fixtureType({ id: 'hsi', attributes: [dimmer(1), ...colours(2, 'hue', 'saturation')] }),
  fixtureType({ id: 'cmy-dark', attributes: colours(1, 'cyan', 'magenta', 'yellow') }),
  fixtureType({
    id: 'wide',
    attributes: [
      attribute('dimmer', 'intensity', 1, 0, { fineChannels: [2, 3] }),
      attribute('pan', 'position', 4, 50, { resolution: 32, fineChannels: [5, 6, 7] }),
      attribute('tilt', 'position', 8, 50, { resolution: 16, fineChannel: 9 }),
      attribute('iris', 'beam', 1, 30, { gdtf: { dmxBreak: 2 } }),
    ],
  }),
  fixtureType({
    id: 'scoop',
    attributes: [
      attribute('dimmer', 'intensity', 1, 0, { name: 'Dimmer 1' }),
      attribute('dimmer2', 'intensity', 2, 0, { name: 'Dimmer 2' }),
      attribute('white', 'intensity', 3),
    ],
  }),
  fixtureType({ id: 'flood', attributes: [...colours(1, 'red'), attribute('white', 'intensity', 2)] }),
  fixtureType({
    id: 'bar',
    attributes: [dimmer(1), attribute('tilt', 'position', 11, 50), colourWheel(12)],
    segments: cells(3, (cell) => colours(2 + 3 * cell, 'red', 'green', 'blue')),
  }),
  fixtureType({
    id: 'wash',
    attributes: [dimmer(1), attribute('dimmer-2', 'intensity', 2)],
    segments: [
      { id: 'c1', name: 'Left', masterDimmerChannel: 1, attributes: colours(3, 'red', 'green', 'blue') },
      { id: 'c2', name: 'Right', masterDimmerChannel: 2, attributes: colours(6, 'cyan', 'magenta', 'yellow') },
      { id: 'c3', name: 'Ring', attributes: colours(9, 'red') },
    ],
  }),
  fixtureType({
    id: 'sun-bar',
    attributes: colours(1, 'white', 'red'),
    segments: cells(2, (cell) => colours(3 + 3 * cell, 'red', 'green', 'blue')),
  }),
  fixtureType({
    id: 'twin',
    attributes: [attribute('pan', 'position', 1, 50), ...colours(6, 'cyan', 'magenta', 'yellow')],
    segments: cells(2, (cell) => [dimmer(2 + 2 * cell), attribute('zoom', 'beam', 3 + 2 * cell, 50)]),
  }),
  fixtureType({
    id: 'strip',
    attributes: [attribute('tilt', 'position', 1, 40)],
    segments: cells(2, (cell) => colours(2 + 3 * cell, 'red', 'green', 'blue')),
  }),
  fixtureType({
    id: 'blinder',
    attributes: colours(1, 'red'),
    segments: cells(2, (cell) => [
      dimmer(2 + 3 * cell),
      ...colours(3 + 3 * cell, 'red'),
      attribute('pan', 'position', 4 + 3 * cell, 50),
    ]),
  }),
  fixtureType({
    id: 'mixed',
    attributes: [],
    segments: [
      { id: 'c1', name: 'Filters', attributes: colours(1, 'cyan', 'magenta', 'yellow') },
      { id: 'c2', name: 'Lamp', attributes: [dimmer(4), attribute('zoom', 'beam', 5, 20)] },
    ],
  }),
];
