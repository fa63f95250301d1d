import { expect, it } from 'vitest';
import { writeCsv } from './csv';

it.each([
  ['Spot 1', 'Spot 1'],
  ['1 All, 2 "Odd"', '"1 All, 2 ""Odd"""'],
  ['two\nlines', '"two\nlines"'],
  ['=1+1', "'=1+1"],
  ['+SUM(A1)', "'+SUM(A1)"],
  ['-2+3', "'-2+3"],
  ['@now', "'@now"],
  ['\tx', "'\tx"],
  ['\r=1', '"\'\r=1"'],
  ['=HYPERLINK("a","b")', '"\'=HYPERLINK(""a"",""b"")"'],
  // Other programs would read the apostrophe as part of these.
  ['-', '-'],
  ['-12.5', '-12.5'],
  [-3, '-3'],
  ['—', '—'],
])('writes %j as %j', (cell, text) => {
  expect(writeCsv([[cell]])).toBe(text);
});
