import { expect, it } from 'vitest';
import { testAttribute, testFixture, testPersonality } from '../patch/test-records';
import type { DmxFrame } from '../records/light';
import { lampCellValueCount, lampUse, lampValue, lampValueCount } from './lamp-values';
import { RigReader } from './rig-reader';

const frame = (universe: number, ...bytes: number[]): DmxFrame => {
  const channels = new Uint8Array(512);
  channels.set(bytes);
  return { universe, channels, sources: {} };
};

const numberOf = (rig: RigReader, place: number, name: keyof typeof lampValue) =>
  rig.values[place * lampValueCount + lampValue[name]];

it('reads again only the lamps whose channels changed', () => {
  const personality = testPersonality('spot', 'dimmer red green blue speed');
  const lamps = [1, 6, 11].map((address) => ({ personality, fixture: testFixture(`f${address}`, { address }) }));
  const rig = new RigReader(lamps, () => 0);
  const frames = [frame(1, 255, 255, 0, 0, 0, 51, 0, 255, 0)];
  const changed = () => [...rig.changed.subarray(0, rig.read(frames))];
  expect(changed()).toEqual([0, 1, 2]);
  expect([0, 1, 2].map((place) => numberOf(rig, place, 'intensity'))).toEqual([1, expect.closeTo(0.2), 0]);
  expect(numberOf(rig, 1, 'green')).toBe(1);
  expect(changed()).toEqual([]);
  const channels = frames[0]?.channels as Uint8Array;
  channels[5] = 102;
  // Nobody sees its speed.
  channels[4] = 9;
  expect(changed()).toEqual([1]);
  expect(numberOf(rig, 1, 'intensity')).toBeCloseTo(0.4);
});

it('lets a head turn as if all of it were read again', () => {
  const personality = testPersonality('head', 'dimmer pan tilt zoom');
  const lamps = [1, 5].map((address) => ({ personality, fixture: testFixture(`f${address}`, { address }) }));
  const channels = [255, 10, 20, 30, 128, 40, 50, 60];
  const kept = new RigReader(lamps, () => 0);
  kept.read([frame(1, ...channels)]);
  for (const [channel, value] of [
    [1, 200],
    [6, 0],
    [5, 99],
    [7, 200],
    [2, 255],
  ] as const) {
    channels[channel] = value;
    kept.read([frame(1, ...channels)]);
    const fresh = new RigReader(lamps, () => 0);
    fresh.read([frame(1, ...channels)]);
    expect([...kept.changes]).toEqual(
      channel < 4 ? [lampUse.way, 0] : [0, channel === 7 ? lampUse.light : lampUse.way],
    );
    expect(kept.values).toEqual(fresh.values);
  }
});

it('finds the bytes of a lamp at several addresses, and leaves at home what has none', () => {
  const inBreak = (key: string, channel: number, dmxBreak: number) =>
    testAttribute(key, channel, { homeValue: 100, gdtf: { dmxBreak } });
  const attributes = [inBreak('dimmer', 2, 1), inBreak('red', 1, 2), inBreak('green', 2, 2), inBreak('blue', 1, 3)];
  const personality = testPersonality('split', '', { attributes });
  const fixture = testFixture('f', { address: 10, dmxBreaks: { 2: { universe: 4, address: 512 } } });
  const rig = new RigReader([{ personality, fixture }], () => 0);
  rig.read([frame(1, ...Array(10).fill(0), 51), frame(4, ...Array(511).fill(9), 0)]);
  const light = (['intensity', 'red', 'green', 'blue'] as const).map((name) => numberOf(rig, 0, name));
  expect(light).toEqual([expect.closeTo(0.2), 0, 1, 1]);
});

it('gives each cell its own light, and the lamp their mean', () => {
  const cell = (id: string, first: number) => ({
    ...{ id, name: id },
    attributes: ['red', 'green', 'blue'].map((key, index) => testAttribute(key, first + index)),
  });
  const personality = testPersonality('bar', 'dimmer shutter', { segments: [cell('1', 3), cell('2', 6)] });
  const fixture = testFixture('f', {
    visualiserSettings: { intensityScale: 50, gel: { name: 'Red', colour: '#ff0000' } },
  });
  const rig = new RigReader(
    [
      { personality, fixture: testFixture('plain') },
      { personality, fixture },
    ],
    () => 0,
  );
  rig.read([frame(1, 255, 255, 255, 0, 0, 0, 0, 255)]);
  const cells = (place: number) => [...rig.cells.subarray(place * lampCellValueCount, place * lampCellValueCount + 8)];
  expect([...rig.cellCounts]).toEqual([2, 2]);
  expect(cells(0)).toEqual([1, 0, 0, 1, 0, 0, 1, 1]);
  expect(cells(1)).toEqual([0.5, 0, 0, 1, 0, 0, 0, 1]);
  const light = (['intensity', 'red', 'blue'] as const).map((name) => numberOf(rig, 0, name));
  expect(light).toEqual([0.5, 1, 1]);
});
