import { expect, test } from 'vitest';
import { formatTimecodeText, normaliseFrameRate, parseTimecodeInput } from './timecode';

test.each([
  [3723.6, 25, '01:02:03:15'],
  [59.99, 25, '00:01:00:00'],
  [3725.5, 30, '01:02:05:15'],
  [0.999, 29.97, '00:00:01:00'],
  [0.5, undefined, '00:00:00:13'],
  [90_000, 25, '25:00:00:00'],
  [-3, 25, '00:00:00:00'],
  [Number.NaN, 25, '00:00:00:00'],
])('%s seconds at %s frames read %s', (seconds, rate, text) => {
  expect(formatTimecodeText(seconds, rate)).toBe(text);
});

test.each([
  ['', 0],
  [' 90 ', 90],
  ['1.5', 1.5],
  ['1:30', 90],
  ['0:1:30', 90],
  ['0:0:90:0', 90],
  ['0:0:1:12', 1.48],
  ['1::2', 3602],
  ['1:-30', 30],
  ['-1:00', 0],
  ['1:2:3:4:5', null],
  ['-5', null],
  ['.5', null],
  ['1e3', null],
  ['abc', null],
  ['1:x', null],
])('the operator types "%s"', (text, seconds) => {
  expect(parseTimecodeInput(text, 25)).toBe(seconds);
});

test('only the usual frame rates count', () => {
  expect([24, '29.97', 60, undefined].map(normaliseFrameRate)).toEqual([24, 29.97, 25, 25]);
});
