/*
 * Feeds bytes to the functions that read gobos, prism, shutter, iris, animation wheel and framing
 * blades, and checks what they report. Small builders describe channels and their functions in
 * short text, and a reader turns bytes into the percent of an attribute, which the functions under
 * test then ask for. Most cases sit on the first or last byte of a range, where a wrong comparison
 * would show. The last test checks the conversion from bytes to percent and on to degrees by
 * itself.
 */
import { expect, it } from 'vitest';
import { attributePercentFromDmx, physicalValueAtPercent } from '../fixtures/physical-values';
import { testAttribute } from '../patch/test-records';
import type { Attribute, ChannelFunction, ChannelSet } from '../records/fixture-types';
import type { WheelSlotLook } from '../records/gdtf';
import {
  activeGobosFromDmx,
  animationWheelFromDmx,
  goboRotationFromDmx,
  goboShakeFromDmx,
  irisFromDmx,
  prismFromDmx,
  prismRotationFromDmx,
  strobeFromDmx,
} from './beam-from-dmx';
import { computeFramingBlades } from './framing-blades';
import type { ReadPercent } from './light-from-dmx';

/** Reads the attributes of a lamp that is patched at that address. */
function percentsFromDmx(bytes: ArrayLike<number | undefined>, address: number): ReadPercent {
  return (attribute) => attributePercentFromDmx(attribute, bytes, address);
}

/**
 * The look is spread last, so an image address ends up beside the label and the byte range.
 */
const set = (label: string, dmxFrom: number, dmxTo: number, look: WheelSlotLook = {}): ChannelSet => ({
  ...{ label, dmxFrom, dmxTo, value: 0 },
  ...look,
});

/** "attribute from to physicalFrom physicalTo". */
const part = (text: string, channelSets: ChannelSet[] = [], more: Partial<ChannelFunction> = {}): ChannelFunction => {
  // Numbers that are left out at the end get defaults: `Gobo2` covers bytes 0 to 255, and `Gobo1 0
  // 99` has a physical range of 0 to 1. A physical range can therefore only be written after a
  // byte range.
  const [attributeName = '', ...numbers] = text.split(' ');
  const [dmxFrom = 0, dmxTo = 255, physicalFrom = 0, physicalTo = 1] = numbers.map(Number);
  return { label: attributeName, attributeName, dmxFrom, dmxTo, physicalFrom, physicalTo, channelSets, ...more };
};

/**
 * The attribute takes its name from the first function, while its key is just `c` and the channel
 * number.
 */
const channel = (place: number, ...channelFunctions: ChannelFunction[]): Attribute =>
  testAttribute(`c${place}`, place, { gdtf: { attributeName: channelFunctions[0]?.attributeName, channelFunctions } });

/**
 * Channels 1, 2, 6 and 7 each hold several functions, so the byte decides both which function is
 * active and how far it is into its range.
 */
const spot: Attribute[] = [
  channel(
    1,
    part('Gobo1 0 99', [set('Open', 0, 9), set('Leaves', 10, 49, { imageUrl: 'leaves' }), set('Glass', 50, 99)]),
    part('Gobo1SelectShake 100 199', [set('Leaves Shake', 100, 199, { imageUrl: 'leaves' })]),
    part('Gobo1WheelSpin 200 255 -90 90'),
  ),
  channel(2, part('Gobo1Pos 0 127 0 540'), part('Gobo1PosRotate 128 255 720 -720')),
  channel(3, part('Gobo2', [set('Open', 0, 127), set('Rings', 128, 255, { imageUrl: 'rings' })])),
  channel(4, part('Prism1', [set('Open', 0, 99), set('5-facet prism', 100, 255)])),
  channel(5, part('Prism1PosRotate 0 255 -100 100')),
  channel(
    6,
    part('Shutter1 0 31', [set('Closed', 0, 31)]),
    part('Shutter1Strobe 32 100 1 18'),
    part('Shutter1StrobeRandom 101 200 2 10'),
    part('Shutter1 201 255 1 1'),
  ),
  channel(7, part('Iris 0 200 1 0'), part('IrisPulse 201 255')),
];

/**
 * With address 1, the first byte belongs to channel 1.
 */
const reading = (...bytes: number[]) => percentsFromDmx(bytes, 1);
/**
 * The keys are channel numbers, and channels that are not named are at 0. So `{ 1: 10 }` leaves
 * the second wheel open and the shutter closed.
 */
const lamp = (bytes: Record<number, number>) => reading(...[1, 2, 3, 4, 5, 6, 7].map((place) => bytes[place] ?? 0));

it('finds the gobos that are in, and how they move', () => {
  const look = (bytes: Record<number, number>) => {
    const read = lamp(bytes);
    const gobos = activeGobosFromDmx(spot, read).map(({ imageUrl, wheel }) => [wheel, imageUrl]);
    const { angle, speed } = goboRotationFromDmx(spot, read, 1);
    return [gobos, Math.round(angle), Math.round(speed), goboShakeFromDmx(spot, read).speed];
  };
  expect(look({ 1: 9 })).toEqual([[], 0, 720 * 0, 0]);
  // Byte 10 is the first of Leaves, and 127 is the last of the position range, which ends at 540
  // degrees.
  expect(look({ 1: 10, 2: 127 })).toEqual([[[1, 'leaves']], 540, 0, 0]);
  // Glass has no image but still counts as a gobo in the beam. Byte 255 on channel 2 is the end of
  // the rotation range, hence a speed of -720 and no angle.
  expect(look({ 1: 50, 2: 255, 3: 128 })).toEqual([
    [
      [1, undefined],
      [2, 'rings'],
    ],
    0,
    -720,
    0,
  ]);
  expect(look({ 1: 199 })).toEqual([[[1, 'leaves']], 0, 0, 5]);
  // The spinning range names no gobo itself, yet Leaves is expected, with the speed from the end
  // of -90 to 90.
  expect(look({ 1: 255, 2: 0 })).toEqual([[[1, 'leaves']], 0, 90, 0]);
});

it('finds prism, shutter and iris', () => {
  expect(prismFromDmx(spot, lamp({ 4: 99 }))).toEqual({ active: false, facets: 1 });
  expect(prismFromDmx(spot, lamp({ 4: 100 }))).toMatchObject({ active: true, facets: 5 });
  expect(prismRotationFromDmx(spot, lamp({ 4: 100, 5: 255 })).speed).toBe(100);
  // These bytes are the edges of the four ranges: 32 and 100 give the ends of 1 to 18, and 200
  // gives the upper end of the random range.
  const shutter = [31, 32, 100, 200, 201].map((value) => strobeFromDmx(spot, lamp({ 6: value })));
  expect(shutter.map(({ style, hz }) => `${style} ${hz}`)).toEqual([
    'closed 0',
    'strobe 1',
    'strobe 18',
    'random 10',
    'open 0',
  ]);
  // Byte 200 is physically 0, but an opening of 0.15 is expected, so the iris does not close
  // entirely. In the pulse range it counts as open.
  expect([0, 100, 200, 255].map((value) => irisFromDmx(spot, lamp({ 7: value })))).toEqual([1, 0.5, 0.15, 1]);
});

it('knows from the names of its places when a shutter is shut, and when it only stands open', () => {
  // The same label means different things: Off in the plain shutter range is closed, while Off in
  // the strobe range means no strobe, and the light stays on.
  const shutter = [
    channel(
      1,
      part('Shutter1 0 19', [set('Off', 0, 9), set('Open 1', 10, 19)]),
      part('Shutter1Strobe 20 49 1 10', [set('Off', 20, 24), set('Normal', 25, 29), set('Shutter open (3)', 30, 49)]),
      part('Shutter1StrobePulseOpen 50 99 1 5', [set('max Pulse Open', 50, 99)]),
    ),
  ];
  const styles = [0, 10, 20, 25, 30, 50].map((value) => strobeFromDmx(shutter, lamp({ 1: value })).style);
  expect(styles).toEqual(['closed', 'open', 'open', 'open', 'open', 'pulse-open']);
});

/**
 * The openings expected at bytes 0, 128 and 255.
 */
const openToClosed = [1, 0.5, 0.15];

// The physical range is the same in each row, so the home value and the labels alone decide the
// direction. A label that names both ends decides nothing, and one that names a single end
// outweighs the home value.
it.each([
  ['no name, at home at 0', [], 0, openToClosed],
  ['no name, at home at 100', [], 100, [0.15, 0.5, 1]],
  ['a closed end at home', [set('Closed', 0, 0), set('', 1, 255)], 0, [0.15, 0.5, 1]],
  ['an open end that is not at home', [set('', 0, 254), set('Open', 255, 255)], 0, [0.15, 0.5, 1]],
  ['both ends in one name', [set('Open to closed', 0, 255)], 100, openToClosed],
])('shows an iris open at home unless a name says otherwise: %s', (_, sets, homeValue, expected) => {
  const iris = { ...channel(1, part('Iris 0 255 0 1', sets)), homeValue };
  expect([0, 128, 255].map((value) => Number(irisFromDmx([iris], reading(value)).toFixed(2)))).toEqual(expected);
});

it('knows lamps that nobody has described by the names of their channels', () => {
  // The places are not in order of value, so the reader cannot rely on their order in the list.
  const presets = [
    { label: 'Strobe', value: 65 },
    { label: 'Closed', value: 0 },
    { label: 'Open', value: 100 },
  ];
  const plain = [
    testAttribute('gobo', 1),
    testAttribute('goboRotate', 2, { homeValue: 50 }),
    testAttribute('shutter', 3, { presets }),
    testAttribute('strobe', 4),
  ];
  // The expected slots fit steps of 32 bytes: 31 is still open, 32 is slot 1 and 255 is slot 7.
  const gobos = [0, 31, 32, 255].map((value) => activeGobosFromDmx(plain, reading(value, 0, 255, 0))[0]?.slot);
  expect(gobos).toEqual([undefined, undefined, 1, 7]);
  expect(goboRotationFromDmx(plain, ({ homeValue }) => homeValue)).toEqual({ angle: 0, speed: 0 });
  // Each pair is shutter, then strobe. Byte 200 is about 78 percent, past Strobe at 65 but short
  // of Open at 100. A closed shutter wins over the strobe channel, whereas an open one lets it
  // through.
  const styles = [
    [0, 0],
    [200, 0],
    [255, 0],
    [255, 9],
    [0, 9],
  ].map(([shutter = 0, strobe = 0]) => strobeFromDmx(plain, reading(0, 0, shutter, strobe)).style);
  expect(styles).toEqual(['closed', 'strobe', 'open', 'strobe', 'closed']);
});

it('obeys the channel that decides what another one does', () => {
  const mode = testAttribute('mode', 2);
  const only = (from: number, to: number) => ({ modeMaster: 'mode', modeFrom: from, modeTo: to });
  // Both functions cover all the bytes of the wheel, so byte 5 fits either one; the mode channel
  // has to choose, and it changes over between 99 and 100.
  const wheel = channel(
    1,
    part('Gobo1', [set('Star', 0, 255, { imageUrl: 'star' })], only(0, 99)),
    part('Gobo1', [set('Cone', 0, 255, { imageUrl: 'cone' })], only(100, 255)),
  );
  const images = [99, 100].map((value) => activeGobosFromDmx([wheel, mode], reading(5, value))[0]?.imageUrl);
  expect(images).toEqual(['star', 'cone']);
});

it('moves an animation wheel into the beam along its path', () => {
  const animationSystem = {
    p1: [2, 0] as [number, number],
    p2: [1, 0] as [number, number],
    p3: [0, 0] as [number, number],
    radius: 0.25,
  };
  const wheels = [{ name: 'Disc', slots: [{ name: 'Open' }, { name: 'Fire', imageUrl: 'fire', animationSystem }] }];
  const attributes = [
    channel(1, part('AnimationWheel1 0 255 0 1', [], { wheel: 'Disc' })),
    channel(2, part('AnimationWheel1PosRotate 0 255 -360 360')),
  ];
  expect(animationWheelFromDmx(attributes, reading(0, 255), wheels)).toBeUndefined();
  expect(animationWheelFromDmx(attributes, reading(255, 255), wheels)).toMatchObject({
    imageUrl: 'fire',
    x: 0,
    radius: 0.25,
    insertion: 1,
    speed: 360,
  });
  // Byte 51 is a fifth of the way, and the path runs evenly from x = 2 to 0, which gives 2 - 0.4 =
  // 1.6. With 0 digits, the check allows a difference of just under 0.5.
  expect(animationWheelFromDmx(attributes, reading(51, 255), wheels)?.x).toBeCloseTo(1.6, 0);
});

it('reads framing blades, however they are written', () => {
  // Blade 3 has no letter, so its 102 of 255 sets both sides to 0.4. Shutter1 must not count as a
  // blade: at 255 without a letter, it would otherwise raise `blade1B` from 0.
  const names = ['Blade1A', 'Blade1B', 'Framing Shutter 2 A', 'Blade 3', 'ShaperRot', 'BladeSoft1A', 'Shutter1'];
  const attributes = names.map((name, index) => testAttribute(`c${index + 1}`, index + 1, { name }));
  const blades = computeFramingBlades(attributes, reading(255, 0, 51, 102, 255, 255, 255));
  expect(blades).toEqual({
    ...{ blade1A: 1, blade1B: 0, blade2A: expect.closeTo(0.2), blade2B: 0 },
    ...{ blade3A: expect.closeTo(0.4), blade3B: expect.closeTo(0.4), blade4A: 0, blade4B: 0, rotation: 45 },
  });
});

it('turns bytes into percent, and percent into degrees', () => {
  const pan = testAttribute('pan', 1, { fineChannel: 2, fineChannels: [2], resolution: 16, homeValue: 50 });
  // Address 3 starts at the third byte, so both 255s are read as one 16-bit value.
  expect(attributePercentFromDmx(pan, [0, 0, 255, 255], 3)).toBe(100);
  // When the fine byte or the whole universe is absent, the home value 50 is expected, not a value
  // made from the coarse byte alone.
  expect(attributePercentFromDmx(pan, [0, 0, 255], 3)).toBe(50);
  expect(attributePercentFromDmx(pan, undefined, 1)).toBe(50);
  const degrees = (gdtf: Attribute['gdtf']) => physicalValueAtPercent({ ...pan, gdtf }, 75, -270, 270);
  // Without a description, the range passed in applies: -270 + 0.75 * 540 = 135. A described range
  // replaces it, even a reversed one: 200 - 0.75 * 400 = -100.
  expect([degrees(undefined), degrees({ physicalFrom: 200, physicalTo: -200 })]).toEqual([135, -100]);
  // At 75 percent the 16-bit value is about 49151, halfway through the second function, which
  // gives -45. The functions take precedence over the outer range of 0 to 1.
  const halves = [part('Pan 0 32767 0 90'), part('Pan 32768 65535 0 -90')];
  expect(degrees({ physicalFrom: 0, physicalTo: 1, channelFunctions: halves })).toBeCloseTo(-45, 2);
});
