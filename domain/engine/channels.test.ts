import { describe, expect, it } from 'vitest';
import { findAddressConflicts } from '../fixtures/conflicts';
import { attribute, fixture, fixtureType, show } from '../testing/records';
import { types } from '../testing/rig';
import { describeDmxChannelSource, formatPercent } from './channel-description';

describe('address conflicts', () => {
  const type = (id: string, footprint: number, metadata = {}) =>
    fixtureType({ id, attributes: [attribute('zoom', 'beam', 1)], footprint, metadata });
  const head = type('head', 16);
  const wash = type('wash', 8);
  const split = type('split', 1, { gdtfBreakFootprints: { 1: 4, 2: 4 } });
  const find = (...fixtures: ReturnType<typeof fixture>[]) =>
    findAddressConflicts(fixtures, [head, wash, split]).map((conflict) => Object.values(conflict));

  it('finds fixtures that overlap, not those that touch', () => {
    expect(find(fixture('f1', 'head', 1), fixture('f2', 'wash', 10))).toEqual([['f1', 'f2', 1, 10, 16]]);
    expect(find(fixture('f1', 'head', 1), fixture('f2', 'wash', 17))).toEqual([]);
    const same = find(fixture('f3', 'head', 1), fixture('f1', 'head', 1), fixture('f2', 'head', 1));
    expect(same.map(([first, second]) => [first, second])).toEqual([
      ['f1', 'f2'],
      ['f1', 'f3'],
      ['f2', 'f3'],
    ]);
  });

  it('looks at each DMX break, also of the same fixture', () => {
    const dmxBreaks = { 2: { universe: 1, address: 3 } };
    expect(find(fixture('f1', 'split', 1, { dmxBreaks }))).toEqual([['f1', 'f1', 1, 3, 4]]);
  });
});

describe('channel descriptions', () => {
  const stage = show({ personalities: types, fixtures: [fixture('f1', 'strip', 1, { name: 'Left' })] });
  const source = { fixtureId: 'f1.c1', attribute: 'red', value: 50 };

  it.each([
    ['Home', 'Home - Default'],
    ['LTP hold', 'LTP Hold - Held Value'],
    ['Programmer (palette)', 'Programmer - Preset'],
    ['Programmer effect: Pulse', 'Programmer - Effect'],
    ['Pixel Mapper Live', 'Programmer - Pixel Mapper'],
    ['Pixel Mapper: Song', 'Song - Pixel Mapper'],
    ['Fixture macro: Reset', 'Fixture macro: Reset - Direct'],
  ])('reads %s', (label, expected) => {
    const { title } = describeDmxChannelSource(stage, { ...source, source: label }, 128);
    expect(title).toBe(`1 - strip - Left\nred - 50% - DMX 128\n${expected}`);
  });

  it('says so when there is nobody, or nobody left', () => {
    expect(describeDmxChannelSource(stage, undefined, 0)).toMatchObject({
      fixtureLine: 'Unpatched channel',
      attributeLine: 'No attribute - DMX 0',
      sourceLine: 'No value source - No generator',
    });
    const gone = { ...source, fixtureId: 'gone', source: 'pb', valueSource: 'pb', valueGenerator: 'Cue' };
    expect(describeDmxChannelSource(stage, gone, 1).title).toBe('gone\nred - 50% - DMX 1\npb - Cue');
    expect([12.345, 0.5, 50].map(formatPercent)).toEqual(['12.35%', '0.5%', '50%']);
  });
});
