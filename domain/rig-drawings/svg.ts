import { escapeXml, withoutXmlControls } from '../core/text';
import { normaliseGelColour } from '../visualiser/visualiser-settings';

// Drawings are written as text, in millimetres of paper with y growing downwards, so that a worker, a page and tests get
// the very same ones.

export interface Box {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** Maps metres to millimetres of the sheet. */
export type ToSheet = (metres: number) => number;

export const inkColour = '#111827';
export const steelColour = '#334155';
export const sceneryColour = '#657481';

/** A measure as it is written: hundredths of a millimetre. */
export const mm = (value: number) => String(Math.round(value * 100) / 100 + 0);

const plainText = /^[\w #./:|+()-]*$/;

export function svgText(value = ''): string {
  return plainText.test(value) ? value : escapeXml(withoutXmlControls(value));
}

export function drawText(x: number, y: number, className: string, words: string, attributes = ''): string {
  return `<text x="${mm(x)}" y="${mm(y)}" class="${className}"${attributes}>${svgText(words)}</text>`;
}

export function drawLine(x1: number, y1: number, x2: number, y2: number, attributes = ''): string {
  return `<path d="${linePath(x1, y1, x2, y2)}"${attributes}/>`;
}

export const linePath = (x1: number, y1: number, x2: number, y2: number) => `M${mm(x1)} ${mm(y1)}L${mm(x2)} ${mm(y2)}`;

export function drawBox({ x, y, width, height }: Box, attributes = ''): string {
  return `<rect x="${mm(x)}" y="${mm(y)}" width="${mm(width)}" height="${mm(height)}"${attributes}/>`;
}

/** What stands at each corner of a path that has it as its marker. It is drawn around 0, 0. */
export const defineStamp = (id: string, drawing: string) =>
  `<marker id="${id}" markerUnits="userSpaceOnUse" overflow="visible">${drawing}</marker>`;

/** The least and the greatest of any number of values. */
export function extentOf(values: Iterable<number>): [least: number, greatest: number] {
  let [least, greatest] = [Infinity, -Infinity];
  for (const value of values) {
    if (value < least) least = value;
    if (value > greatest) greatest = value;
  }
  return [least, greatest];
}

const inks = new Map<string, string>();

/** A colour as ink: the same hue, dark enough to be seen on white paper and by a black and white printer. */
export function inkOf(colour: string | undefined, fallback = inkColour): string {
  const known = normaliseGelColour(colour) ?? fallback;
  let ink = inks.get(known);
  if (!ink) {
    ink = darken(known);
    inks.set(known, ink);
  }
  return ink;
}

const enoughContrast = 5.5;

function darken(colour: string): string {
  let parts = [1, 3, 5].map((at) => Number.parseInt(colour.slice(at, at + 2), 16) / 255);
  while (1.05 / (luminance(parts) + 0.05) < enoughContrast) parts = parts.map((part) => part * 0.96);
  const digits = parts.map((part) =>
    Math.round(part * 255)
      .toString(16)
      .padStart(2, '0'),
  );
  return `#${digits.join('')}`;
}

function luminance([red = 0, green = 0, blue = 0]: readonly number[]): number {
  const linear = (part: number) => (part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4);
  return linear(red) * 0.2126 + linear(green) * 0.7152 + linear(blue) * 0.0722;
}
