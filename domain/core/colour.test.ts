import { expect, test } from 'vitest';
import { effectColourToHex, hexToRgbPercent, hsvToRgbPercent, rgbPercentToHex, rgbToHsv } from './colour';

test.each([
  [0, { red: 100, green: 0, blue: 0 }],
  [60, { red: 100, green: 100, blue: 0 }],
  [150, { red: 0, green: 100, blue: 50 }],
  [240, { red: 0, green: 0, blue: 100 }],
  [-60, { red: 100, green: 0, blue: 100 }],
])('hue %i and back', (hue, colour) => {
  expect(hsvToRgbPercent(hue, 100, 100)).toEqual(colour);
  const back = rgbToHsv(colour.red, colour.green, colour.blue);
  expect(back.hue).toBeCloseTo((hue + 360) % 360);
  expect([back.saturation, back.brightness]).toEqual([100, 100]);
});

test('colour texts', () => {
  expect(rgbPercentToHex(100, 50, -3)).toBe('#ff7f00');
  expect(hexToRgbPercent('ff8000')).toEqual({ red: 100, green: 50, blue: 0 });
  expect(hexToRgbPercent('#f80')).toEqual({ red: 0, green: 0, blue: 0 });
  expect(effectColourToHex({ red: 1, green: 0.5, blue: 'x' })).toBe('#ff8000');
});
