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
  return { x, y, luminance, hex: hexOfLight(screenLight(x, y, luminance)) };
}

type Light = [red: number, green: number, blue: number];

/** From 0 to 1, and beyond for what no screen can show. */
function screenLight(x: number, y: number, luminance: number): Light {
  const Y = luminance / 100;
  const X = (x * Y) / y;
  const Z = ((1 - x - y) * Y) / y;
  return [
    3.2404542 * X - 1.5371385 * Y - 0.4985314 * Z,
    -0.969266 * X + 1.8760108 * Y + 0.041556 * Z,
    0.0556434 * X - 0.2040259 * Y + 1.0572252 * Z,
  ];
}

const hexOfLight = ([red, green, blue]: Light) =>
  rgbPercentToHex(screenPercent(red), screenPercent(green), screenPercent(blue));

/** "#rrggbb" of a filter before a white lamp. It keeps its hue where a program writes the same luminance for all. */
export function filterColourFromCie(text: string | null | undefined): string | undefined {
  const colour = gdtfColourFromCie(text);
  if (!colour) return undefined;
  const { x, y, luminance } = colour;
  // Hardly a filter is that dark: these were counted from 0 to 1.
  const light = screenLight(x, y, luminance <= 1 ? 100 * luminance || 100 : luminance);
  const peak = Math.max(1, ...light);
  return hexOfLight(light.map((part) => part / peak) as Light);
}

/** The way back, from "#rrggbb". */
export function cieOfFilter(hex: string): string {
  const [red, green, blue] = [1, 3, 5].map((start) => {
    const level = Number.parseInt(hex.slice(start, start + 2), 16) / 255;
    return level <= 0.04045 ? level / 12.92 : ((level + 0.055) / 1.055) ** 2.4;
  }) as Light;
  const X = 0.4124564 * red + 0.3575761 * green + 0.1804375 * blue;
  const Y = 0.2126729 * red + 0.7151522 * green + 0.072175 * blue;
  const Z = 0.0193339 * red + 0.119192 * green + 0.9503041 * blue;
  const sum = X + Y + Z;
  const parts = sum > 0 ? [X / sum, Y / sum, 100 * Y] : [0.3127, 0.329, 0];
  return parts.map((part) => part.toFixed(6)).join(',');
}
