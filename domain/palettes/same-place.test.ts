/*
 * Checks that a value set on one fixture is carried over to others by what it does there, not by
 * its number. The builders make shutters, zooms and focuses that differ in slots or direction;
 * `placeAttributeValues` gets the leading target first and returns its change before those of the
 * others.
 */
import { expect, test } from 'vitest';
import { testAttribute, testFixture } from '../patch/test-records';
import type { Attribute } from '../records/fixture-types';
import { placeAttributeValues } from './same-place';

const shutter = (slots: Record<string, number>, parts: Partial<Attribute> = {}) =>
  testAttribute('strobe:shutter', 1, {
    presets: Object.entries(slots).map(([label, value]) => ({ label, value })),
    ...parts,
  });
/**
 * The two shutters have the same kinds of slots at different values, but only this one can close.
 */
const closing = shutter({ Closed: 0, Open: 10, 'Strobe slow': 20, 'Strobe fast': 60 }, { homeValue: 10 });
const opening = shutter({ Open: 0, 'Strobe slow': 5, 'Strobe fast': 90 });
const zoom = (physicalFrom: number, physicalTo: number) =>
  testAttribute('zoom:beam', 1, { gdtf: { attributeName: 'Zoom', physicalFrom, physicalTo } });
const focus = (label: string) => {
  const channelSets = [{ label, value: 0, dmxFrom: 0, dmxTo: 100 }];
  return testAttribute('focus:focus', 1, { gdtf: { attributeName: 'Focus1', channelSets } });
};

// "As wide" means the same share of each lamp's own range, not the same angle: 30 is 36.5 degrees
// on the first zoom, which the second would reach at about 12.
test.each([
  ['open', closing, 10, opening, 0],
  ['open', opening, 0, closing, 10],
  ['closed, which the other can not', closing, 0, opening, undefined],
  ['a shutter, which the other has not', closing, 10, testAttribute('strobe:control', 1), undefined],
  ['wide', zoom(50, 5), 0, zoom(5, 50), 100],
  ['as wide', zoom(50, 5), 30, zoom(40, 10), 30],
  ['far', focus('Distant'), 0, focus('Near'), 100],
  ['a level', testAttribute('iris', 1), 40, testAttribute('iris', 1), 40],
])('others do what the first one does there: %s', (_, first, value, other, expected) => {
  const targets = [first, other].map((attribute, place) => ({
    ...{ fixture: testFixture(`${place}`), attribute },
    targetIds: [`${place}`],
  }));
  const values = placeAttributeValues(targets, value).map((change) => change.value);
  // A target that can't do the same gets no change at all, so only the first value is left.
  expect(values).toEqual(expected === undefined ? [value] : [value, expected]);
});

test('others flash in the same way, from slow to fast', () => {
  const fast = (value: number) => {
    const targets = [closing, opening].map((attribute) => ({ fixture: testFixture('f'), attribute, targetIds: ['f'] }));
    // Without a second change this gives 0, which fails both expectations below.
    return placeAttributeValues(targets, value)[1]?.value ?? 0;
  };
  // 20 is the slow strobe of the first shutter, and the second has its own at 5.
  expect(fast(20)).toBeCloseTo(5, 0);
  expect(fast(100)).toBe(100);
});
