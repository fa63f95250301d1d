import { expect, it } from 'vitest';
import { identityMatrix } from '../core/matrix';
import { testAttribute, testFixture, testPersonality, testShow } from '../patch/test-records';
import type { GdtfGeometry } from '../records/gdtf';
import { fixturePersonality } from '../show/show-index';
import { computeFixtureDisplayColour, sentTo, whatIsMissing } from './display-colour';

const cell = (id: string, first: number) => ({
  id,
  name: id,
  attributes: ['red', 'green', 'blue'].map((key, index) => testAttribute(key, first + index)),
});

const part = (name: string, type: string, ...children: GdtfGeometry[]): GdtfGeometry => ({
  name,
  type,
  matrix: identityMatrix(),
  children,
});
const partDimmer = (key: string, channel: number, geometry: string) =>
  testAttribute(key, channel, { group: 'intensity', gdtf: { attributeName: 'Dimmer', geometry } });

const shutter = (channel: number) => {
  const sets = [
    { label: 'Closed', value: 0, dmxFrom: 0, dmxTo: 31 },
    { label: 'Open', value: 13, dmxFrom: 32, dmxTo: 63 },
    { label: 'Strobe', value: 26, dmxFrom: 64, dmxTo: 255 },
  ];
  return testAttribute('shutter:beam', channel, { gdtf: { attributeName: 'Shutter1', channelSets: sets } });
};

const wheel = (channel: number, key = 'wheel:colour', attributeName = 'Color1') => {
  const slots = [
    { label: 'No function', value: 0, dmxFrom: 0, dmxTo: 9, hex: '#ffffff' },
    { label: 'Red', value: 4, dmxFrom: 10, dmxTo: 20, hex: '#ff0000' },
    { label: 'Full White', value: 9, dmxFrom: 21, dmxTo: 30, hex: '#ffffff' },
  ];
  const channelSets = slots.map(({ hex, ...slot }) => ({ ...slot, colour: { x: 0, y: 0, luminance: 0, hex } }));
  return testAttribute(key, channel, { gdtf: { attributeName, channelSets } });
};

const whites = testAttribute('whites:colour', 4, {
  gdtf: {
    attributeName: 'CTC',
    channelSets: [
      { label: '2800K', value: 0, dmxFrom: 0, dmxTo: 240 },
      { label: 'ColorMix', value: 94.5, dmxFrom: 241, dmxTo: 255 },
    ],
  },
});

const types = [
  testPersonality('shuttered', '', { attributes: [testAttribute('dimmer', 1), shutter(2)] }),
  testPersonality('blinder', 'dimmer', {
    segments: [2, 3].map((channel) => ({ id: `${channel}`, name: '', attributes: [shutter(channel)] })),
  }),
  testPersonality('head', '', {
    attributes: [partDimmer('field', 1, 'Field'), partDimmer('flower', 2, 'Flower'), partDimmer('dimmer', 3, 'Head')],
    metadata: { gdtfGeometries: [part('Head', 'Axis', part('Field', 'Geometry', part('Flower', 'Beam')))] },
  }),
  testPersonality('dimmed', 'dimmer red green blue white'),
  testPersonality('bare', 'red green blue'),
  testPersonality('cmy', 'dimmer cyan magenta yellow cto:colour'),
  testPersonality('hsi', 'dimmer hue:colour saturation:colour'),
  testPersonality('lamp', 'dimmer'),
  testPersonality('bar', 'dimmer', { segments: [cell('1', 2), cell('2', 5)] }),
  testPersonality('whites', '', { attributes: [...testPersonality('', 'red green blue').attributes, whites] }),
  testPersonality('wheel', 'dimmer', { attributes: [testAttribute('dimmer', 1), wheel(2)] }),
  testPersonality('gobos', '', {
    attributes: [
      ...['red', 'green', 'blue'].map((key, index) => testAttribute(key, index + 1)),
      wheel(4, 'gobo:gobo', 'Gobo1'),
    ],
  }),
  ...['red green blue', 'cyan magenta yellow', 'hue:colour saturation:colour x:beam'].map((mix) =>
    testPersonality(`${mix.split(/\W/)[0]} and wheel`, '', {
      attributes: [...mix.split(' ').map((key, index) => testAttribute(key, index + 1)), wheel(4)],
    }),
  ),
];

function lit(personalityId: string, channels: number[]): Parameters<typeof computeFixtureDisplayColour> {
  const fixture = testFixture('f', { personalityId, universe: 3, address: 11 });
  const frame = { universe: 3, channels: new Uint8Array(512), sources: {} };
  frame.channels.set(channels, 10);
  return [testShow({ fixtures: [fixture], personalities: types }), new Map([[3, frame]]), fixture];
}

it.each([
  ['dimmed', [128, 255, 0, 0, 0], 'rgb(128, 0, 0)', 'rgb(255, 0, 0)', 50],
  ['dimmed', [0, 255, 0, 0, 0], 'rgb(0, 0, 0)', 'rgb(0, 0, 0)', 0],
  ['bare', [51, 0, 0], 'rgb(51, 0, 0)', 'rgb(255, 0, 0)', 20],
  ['cmy', [255, 0, 255, 255, 0], 'rgb(255, 0, 0)', 'rgb(255, 0, 0)', 100],
  ['cmy', [255, 0, 0, 0, 255], 'rgb(255, 189, 87)', 'rgb(255, 189, 87)', 100],
  ['hsi', [51, 85, 255], 'rgb(0, 51, 0)', 'rgb(0, 255, 0)', 20],
  ['lamp', [51], 'rgb(51, 51, 51)', 'rgb(255, 255, 255)', 20],
  ['head', [255, 0, 51], 'rgb(51, 51, 51)', 'rgb(255, 255, 255)', 20],
  ['bar', [128, 255, 0, 0, 0, 0, 255], 'rgb(64, 0, 64)', 'rgb(127, 0, 127)', 50],
  ['wheel', [255, 15], 'rgb(255, 0, 0)', 'rgb(255, 0, 0)', 100],
  ['red and wheel', [0, 255, 0, 15], 'rgb(255, 0, 0)', 'rgb(255, 0, 0)', 100],
  ['red and wheel', [0, 255, 0, 25], 'rgb(255, 255, 255)', 'rgb(255, 255, 255)', 100],
  ['red and wheel', [0, 255, 0, 0], 'rgb(0, 255, 0)', 'rgb(0, 255, 0)', 100],
  ['red and wheel', [0, 0, 0, 0], 'rgb(0, 0, 0)', 'rgb(0, 0, 0)', 0],
  ['whites', [255, 0, 0, 0], 'rgb(255, 255, 255)', 'rgb(255, 255, 255)', 100],
  ['whites', [255, 0, 0, 241], 'rgb(255, 0, 0)', 'rgb(255, 0, 0)', 100],
  ['gobos', [0, 255, 0, 25], 'rgb(0, 255, 0)', 'rgb(0, 255, 0)', 100],
  ['gobos', [255, 255, 0, 15], 'rgb(255, 0, 0)', 'rgb(255, 0, 0)', 100],
  ['hue and wheel', [85, 255, 0, 15], 'rgb(255, 0, 0)', 'rgb(255, 0, 0)', 100],
  ['cyan and wheel', [255, 0, 0, 15], 'rgb(0, 0, 0)', 'rgb(0, 0, 0)', 0],
  ['shuttered', [255, 0], 'rgb(0, 0, 0)', 'rgb(0, 0, 0)', 0],
  ['shuttered', [255, 40], 'rgb(255, 255, 255)', 'rgb(255, 255, 255)', 100],
  ['shuttered', [255, 100], 'rgb(255, 255, 255)', 'rgb(255, 255, 255)', 100],
  ['blinder', [255, 0, 40], 'rgb(127, 127, 127)', 'rgb(255, 255, 255)', 50],
])('a %s fixture with %j shines in %s, %s at full, at %i %%', (personalityId, channels, css, colour, intensity) => {
  expect(computeFixtureDisplayColour(...lit(personalityId, channels))).toEqual({ css, colour, intensity });
});

it.each([
  ['dimmed', [255, 0, 0, 0, 0], 'colour'],
  ['dimmed', [0, 0, 0, 0, 0], 'colour'],
  ['dimmed', [0, 255, 0, 0, 0], 'dimmer'],
  ['dimmed', [1, 255, 0, 0, 0], undefined],
  ['lamp', [0], 'dimmer'],
  ['bar', [0, 0, 0, 0, 0, 0, 255], 'dimmer'],
  ['wheel', [0, 0], 'dimmer'],
])('a %s fixture with %j lacks %s', (personalityId, channels, missing) => {
  const [show, frames, fixture] = lit(personalityId, channels);
  expect(whatIsMissing(fixturePersonality(show, fixture), sentTo(frames, fixture))).toBe(missing);
});
