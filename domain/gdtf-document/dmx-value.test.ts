import { expect, it } from 'vitest';
import { parseDmxValue, readDmxValueClamped } from './dmx-value';

it.each<[text: string, bytes: number | undefined, value: number]>([
  ['0/1', undefined, 0],
  ['255/1', undefined, 255],
  ['4294967295/4', undefined, 4294967295],
  ['1/1', 2, 257],
  ['3/1', 2, 771],
  ['255/1', 4, 4294967295],
  ['32768/2', 1, 127],
  ['32768/2s', 1, 128],
  ['128/1s', 2, 32768],
  ['256/1', undefined, Number.NaN],
  ['0/5', undefined, Number.NaN],
  ['1.5/1', undefined, Number.NaN],
  ['-1/1', undefined, Number.NaN],
  ['12', undefined, Number.NaN],
  ['12/1 ', undefined, Number.NaN],
])('%s in %s bytes is %s', (text, bytes, value) => {
  expect(parseDmxValue(text, bytes)).toBe(value);
});

it('always has a value to draw', () => {
  const values = ['', 'x', '300/1', '999/1s', '128/1'].map((text) => readDmxValueClamped(text, 1, 7));
  expect(values).toEqual([7, 7, 255, 255, 128]);
  expect(readDmxValueClamped(undefined, 2, 7)).toBe(7);
});
