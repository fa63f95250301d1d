/*
 * Turns the attributes of light-related nodes into points that can be drawn: chromaticities,
 * spectra and dimming curves. Each exported function takes one node and returns fresh data without
 * changing the node. Points whose numbers are missing, unreadable or out of range are left out, so
 * a drawing can use what it gets without checking it again.
 */
import type { GdtfNode } from '../../../domain/gdtf-document/records';
import { attributeOf, childrenOf, ownText } from '../../../domain/gdtf-document/tree';
import { readNumbers } from './read-numbers';

// The numbers behind the drawings of light.

export interface ChromaticityPoint {
  x: number;
  y: number;
  name: string;
}

/**
 * NaN fails both comparisons, so unreadable numbers are refused here too.
 */
const isShare = (value: number | undefined): value is number => value !== undefined && value >= 0 && value <= 1;

/**
 * A list of one point or none, so that callers can spread it and a faulty colour simply drops out.
 */
function pointOf(text: string, name: string): ChromaticityPoint[] {
  const [x, y] = readNumbers(text);
  return isShare(x) && isShare(y) ? [{ x, y, name }] : [];
}

const photoPrimaries = ['0.7347, 0.2653', '0.1596, 0.8404', '0.0366, 0.0001', '0.3457, 0.3585'];

/** Red, green, blue and the white point. */
const colourSpacePresets: ReadonlyMap<string, readonly string[]> = new Map([
  ['sRGB', ['0.64, 0.33', '0.30, 0.60', '0.15, 0.06', '0.3127, 0.329']],
  ['ProPhoto', photoPrimaries],
  ['ANSI', photoPrimaries],
]);

export function colourSpacePoints(node: GdtfNode) {
  const mode = attributeOf(node, 'Mode') || 'sRGB';
  const own = ['Red', 'Green', 'Blue', 'WhitePoint'].map((name) => attributeOf(node, name));
  // Only the mode "Custom" reads the node's own colours. A node without a mode counts as sRGB.
  const [red = '', green = '', blue = '', white = ''] = mode === 'Custom' ? own : (colourSpacePresets.get(mode) ?? []);
  return {
    mode,
    primaries: [...pointOf(red, 'R'), ...pointOf(green, 'G'), ...pointOf(blue, 'B')],
    whitePoint: pointOf(white, 'W')[0],
  };
}

export function gamutPoints(node: GdtfNode): ChromaticityPoint[] {
  const numbers = readNumbers(attributeOf(node, 'Points'));
  const points: ChromaticityPoint[] = [];
  // Numbers come in threes, of which the first two are used. An incomplete rest is ignored: seven
  // numbers give two points.
  for (let place = 0; place + 2 < numbers.length; place += 3) {
    const [x, y] = numbers.slice(place);
    // The names count the points that are kept, so after a refused second point the third is
    // called P2.
    if (isShare(x) && isShare(y)) points.push({ x, y, name: `P${points.length + 1}` });
  }
  return points;
}

/**
 * Blank text becomes NaN, since Number would make it 0 and a missing measurement would look like a
 * real one.
 */
const readValue = (node: GdtfNode, name: string) => {
  const text = attributeOf(node, name);
  return text.trim() ? Number(text) : Number.NaN;
};

interface SpectrumPoint {
  wavelength: number;
  energy: number;
}

/**
 * Sorted by wavelength, so that a line through the points runs one way whatever their order in the
 * file.
 */
export function spectrumPoints(measurement: GdtfNode): SpectrumPoint[] {
  return childrenOf(measurement, 'MeasurementPoint')
    .map((point) => ({ wavelength: readValue(point, 'WaveLength'), energy: readValue(point, 'Energy') }))
    .filter(({ wavelength, energy }) => Number.isFinite(wavelength) && Number.isFinite(energy) && energy >= 0)
    .sort((one, other) => one.wavelength - other.wavelength);
}

interface ResponsePoint {
  percent: number;
  value: number;
}

/** What a dimming curve gives at each whole percent. */
export function responseCurve(profile: GdtfNode): ResponsePoint[] {
  const points = childrenOf(profile, 'Point')
    .map((point) => ({
      start: readValue(point, 'DMXPercentage'),
      terms: ['CFC0', 'CFC1', 'CFC2', 'CFC3'].map((name) => Number(ownText(point, name) ?? 0)),
    }))
    .sort((one, other) => one.start - other.start);
  return Array.from({ length: 101 }, (_, percent) => {
    // Needs the points in order of their start: the last one that starts at or before this percent
    // is in force.
    const point = points.findLast(({ start }) => start <= percent);
    const along = point ? (percent - point.start) / 100 : 0;
    // The four terms are the factors of a cubic. A point at 50 with CFC0 10 and CFC1 80 gives 10 +
    // 80 × 0.25 = 30 at 75. Before the first point, or without any, the curve is a straight line.
    const value = point ? point.terms.reduce((sum, term, power) => sum + term * along ** power, 0) : percent;
    return { percent, value };
  }).filter(({ value }) => Number.isFinite(value));
}
