import { clampNumber, clampPercent } from './numbers';

/** Red, green and blue in percent. */
export interface RgbPercent {
  red: number;
  green: number;
  blue: number;
}

/** Hue in degrees, the others in percent. */
interface Hsv {
  hue: number;
  saturation: number;
  brightness: number;
}

export function rgbToHsv(red: number, green: number, blue: number): Hsv {
  const [r, g, b] = [red / 100, green / 100, blue / 100];
  const max = Math.max(r, g, b);
  const delta = max - Math.min(r, g, b);
  let sector = 0;
  if (delta === 0) sector = 0;
  else if (max === r) sector = (g - b) / delta + (g < b ? 6 : 0);
  else if (max === g) sector = (b - r) / delta + 2;
  else sector = (r - g) / delta + 4;
  return { hue: sector * 60, saturation: max === 0 ? 0 : (delta / max) * 100, brightness: max * 100 };
}

export function hsvToRgbPercent(hue: number, saturation: number, brightness: number): RgbPercent {
  const sector = (((hue % 360) + 360) % 360) / 60;
  const value = clampPercent(brightness) / 100;
  const chroma = value * (clampPercent(saturation) / 100);
  const second = chroma * (1 - Math.abs((sector % 2) - 1));
  const percent = (channel: number) => Math.round((channel + value - chroma) * 100);
  const rgb = (r: number, g: number, b: number) => ({ red: percent(r), green: percent(g), blue: percent(b) });
  if (sector < 1) return rgb(chroma, second, 0);
  if (sector < 2) return rgb(second, chroma, 0);
  if (sector < 3) return rgb(0, chroma, second);
  if (sector < 4) return rgb(0, second, chroma);
  if (sector < 5) return rgb(second, 0, chroma);
  return rgb(chroma, 0, second);
}

const hexByte = (byte: number) => Math.round(byte).toString(16).padStart(2, '0');

/** "#rrggbb". */
export function rgbPercentToHex(red: number, green: number, blue: number): string {
  return `#${[red, green, blue].map((channel) => hexByte(clampPercent(channel) * 2.55)).join('')}`;
}

/** Six hexadecimal digits, with or without "#"; any other text gives black. */
export function hexToRgbPercent(text: string): RgbPercent {
  const digits = /^#?([0-9a-f]{6})$/i.exec(text)?.[1] ?? '000000';
  const percent = (start: number) => Math.round((Number.parseInt(digits.slice(start, start + 2), 16) / 255) * 100);
  return { red: percent(0), green: percent(2), blue: percent(4) };
}

/** In percents of light. */
export const colourDistance = (a: RgbPercent, b: RgbPercent): number =>
  Math.hypot(a.red - b.red, a.green - b.green, a.blue - b.blue);

export function cmyToRgbPercent(cyan: number, magenta: number, yellow: number): RgbPercent {
  return { red: 100 - clampPercent(cyan), green: 100 - clampPercent(magenta), blue: 100 - clampPercent(yellow) };
}

export function rgbToCmyPercent(red: number, green: number, blue: number) {
  return { cyan: 100 - clampPercent(red), magenta: 100 - clampPercent(green), yellow: 100 - clampPercent(blue) };
}

/** Red, green and blue from 0 to 1, as effects hold them; anything but a number counts as 0. */
export function effectColourToHex(colour: { red?: unknown; green?: unknown; blue?: unknown } | null | undefined) {
  return `#${[colour?.red, colour?.green, colour?.blue]
    .map((channel) => hexByte(clampNumber(channel, 0, 1) * 255))
    .join('')}`;
}

/** What takes a colour out of white light. */
export const filterOfLight: ReadonlyMap<string, string> = new Map([
  ['red', 'cyan'],
  ['green', 'magenta'],
  ['blue', 'yellow'],
]);
