import { rgbPercentToHex } from '../core/colour';
import type { GdtfColour } from '../records/gdtf';
import { parseNumber } from './xml-values';

const gammaEncoded = (light: number) => (light <= 0.0031308 ? 12.92 * light : 1.055 * light ** (1 / 2.4) - 0.055);

const screenPercent = (light: number) => 100 * gammaEncoded(Math.min(1, Math.max(0, light)));

/** Reads "x, y, luminance" as the format writes colours; nothing for what is no colour. */
export function gdtfColourFromCie(text: string | null | undefined): GdtfColour | undefined {
  const numbers = (text ?? '')
    .trim()
    .split(/[\s,]+/)
    .map(parseNumber);
  const [x, y, measured] = numbers;
  if (numbers.length !== 3 || x === undefined || y === undefined || measured === undefined) return undefined;
  if (x < 0 || x > 1 || y <= 0 || y > 1 || x + y > 1 || measured < 0) return undefined;
  // A white that is all but black doesn't exist: this one was counted from 0 to 1.
  const isWhite = Math.hypot(x - 0.3127, y - 0.329) < 0.01;
  const luminance = Math.min(100, isWhite && measured <= 1 ? 100 * measured : measured);
  const Y = luminance / 100;
  const X = (x * Y) / y;
  const Z = ((1 - x - y) * Y) / y;
  const red = 3.2404542 * X - 1.5371385 * Y - 0.4985314 * Z;
  const green = -0.969266 * X + 1.8760108 * Y + 0.041556 * Z;
  const blue = 0.0556434 * X - 0.2040259 * Y + 1.0572252 * Z;
  return { x, y, luminance, hex: rgbPercentToHex(screenPercent(red), screenPercent(green), screenPercent(blue)) };
}
