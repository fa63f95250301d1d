import { describe, expect, it } from 'vitest';
import { testAttribute } from '../patch/test-records';
import type { Attribute } from '../records/fixture-types';
import { describeAnimationPreset } from './animation-presets';
import {
  bladePolygon,
  buildFrame,
  dragBlade,
  type FramingItem,
  findBeamShapers,
  frameDegrees,
  gripBlade,
  sortAttributeControls,
} from './framing';
import { functionChoice, shownFunction, valueOfFunction } from './function-ranges';

const item = (name: string, value = 0, parts: Partial<Attribute> = {}): FramingItem => ({
  attribute: testAttribute(name.replaceAll(' ', '-'), 1, { name, ...parts }),
  value,
  mixed: false,
  range: { min: 0, max: 100 },
  programmed: false,
});
const names = (rows: readonly FramingItem[]) => rows.map(({ attribute }) => attribute.name);

describe('a framing shutter', () => {
  const rows = ['ShaperRot', 'Blade 3 B', 'Blade 1 B', 'Blade 3 A', 'Blade 1 A'].map((name) => item(name, 20));
  const frame = buildFrame(sortAttributeControls(rows));

  it('has its blades side by side', () => {
    expect(names(sortAttributeControls(rows))).toEqual([
      'Blade 1 A',
      'Blade 1 B',
      'Blade 3 A',
      'Blade 3 B',
      'ShaperRot',
    ]);
    expect([...frame.sides].map(([side, blades]) => bladePolygon(side, blades))).toEqual([
      '0,100 100,100 100,80 0,80',
      '0,0 100,0 100,20 0,20',
    ]);
    // How a single blade is turned says nothing of how deep it stands.
    expect(buildFrame([...rows, item('Blade 3 Rot', 50)]).sides).toEqual(frame.sides);
    expect([50, 100].map((value) => frameDegrees(buildFrame([item('ShaperRot', value)])))).toEqual([0, 45]);
  });

  it.each([
    ['both ends', { x: 50, y: 5 }, { x: 90, y: 15 }, { 'Blade 3 A': 30, 'Blade 3 B': 30 }],
    ['the near end', { x: 10, y: 5 }, { x: 10, y: 40 }, { 'Blade 3 A': 40 }],
    ['the lower one of two that are as near', { x: 10, y: 50 }, { x: 10, y: 60 }, { 'Blade 1 A': 40 }],
    ['nothing that is there already', { x: 10, y: 5 }, { x: 10, y: 20 }, {}],
  ])('is dragged by %s', (_, from, to, expected) => {
    const grip = gripBlade(frame, from);
    const moved = grip ? dragBlade(frame, grip, to) : [];
    expect(Object.fromEntries(moved.map(({ item: blade, value }) => [blade.attribute.name, value]))).toEqual(expected);
  });
});

it('finds four shapers behind one selector, and no fewer', () => {
  const sets = [1, 2, 3, 4].map((n) => ({
    label: `Beam Shaper ${n}`,
    dmxFrom: 10 * n,
    dmxTo: 10 * n + 9,
    value: 4 * n,
  }));
  const selector = (count: number) =>
    item('Shaper mode', 0, {
      gdtf: {
        attributeName: 'ShaperMode',
        channelFunctions: [{ label: 'Mode', dmxFrom: 0, dmxTo: 255, channelSets: sets.slice(0, count) }],
      },
    });
  const channelFunctions = sets.map(({ dmxFrom, dmxTo }, place) => ({
    label: `Position ${place}`,
    dmxFrom: 0,
    dmxTo: 51 * (place + 1),
    modeMaster: 'ShaperMode',
    modeMasterAttribute: 'ShaperMode',
    modeFrom: dmxFrom,
    modeTo: dmxTo,
  }));
  const position = item('Shaper position', 0, { gdtf: { channelFunctions } });
  const found = findBeamShapers([position, selector(4)]);
  expect(found?.shapers.map(({ selectorValue, range }) => [selectorValue, range.max])).toEqual([
    [4, 20],
    [8, 40],
    [12, 60],
    [16, 80],
  ]);
  expect(findBeamShapers([position, selector(3)])).toBeUndefined();
});

describe('the functions of one channel', () => {
  const set = (label: string, dmxFrom: number, imageUrl?: string) => ({
    ...{ label, dmxFrom, dmxTo: dmxFrom + 9, value: dmxFrom / 2.55, imageUrl },
  });
  const gobo = testAttribute('gobo:gobo', 1, {
    gdtf: {
      channelFunctions: [
        {
          ...{ label: 'Gobo', dmxFrom: 0, dmxTo: 99, value: 0 },
          channelSets: [set('Open', 0), set('Leaves', 10), set('Stars', 20, 'stars.png')],
        },
        {
          ...{ label: 'Shake', dmxFrom: 100, dmxTo: 255, value: 60 },
          channelSets: [set('leaves', 110), set('Stars shake', 120, 'stars.png')],
        },
      ],
    },
  });
  const [still, shake] = gobo.gdtf?.channelFunctions ?? [];

  it('keep the gobo that is in the light', () => {
    const at = (dmx: number) =>
      Math.round(valueOfFunction(gobo, shake ?? { label: '', dmxFrom: 0, dmxTo: 0 }, dmx / 2.55) * 2.55);
    expect([at(15), at(25), at(3)]).toEqual([110, 120, 153]);
  });

  it('show the one that the lamp stands in, whatever was chosen before', () => {
    const functions = gobo.gdtf?.channelFunctions ?? [];
    const shown = (chosen: string | undefined, dmx: number) =>
      shownFunction(gobo, functions, chosen, dmx / 2.55)?.label;
    expect([shown(undefined, 120), shown('Shake:100:255', 120), shown('Shake:100:255', 15)]).toEqual([
      ...['Shake', 'Shake', 'Gobo'],
    ]);
  });

  it('are offered while their master allows them', () => {
    const master = testAttribute('mode', 2, { gdtf: { attributeName: 'Mode' } });
    const mastered = { ...shake, modeMaster: 'Mode', modeFrom: 0, modeTo: 99 } as typeof still & object;
    const attribute = { ...gobo, gdtf: { channelFunctions: [mastered] } };
    const choice = (percent: number) => functionChoice(attribute, [attribute, master], () => percent)?.length;
    expect([choice(0), choice(80)]).toEqual([1, 0]);
    expect(
      functionChoice({ ...gobo, gdtf: { channelFunctions: [still as typeof mastered] } }, [], () => 0),
    ).toBeUndefined();
  });
});

it.each([
  ['Run Forwards,  Fast Rewind', 'Runs forward'],
  ['run forward fast rewind 2', 'Runs forward'],
  ['Smoothly', undefined],
])('says what %o looks like', (label, expected) => {
  expect(describeAnimationPreset(label)?.slice(0, 12)).toBe(expected);
});
