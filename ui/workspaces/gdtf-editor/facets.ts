import type { GdtfNode } from '../../../domain/gdtf-document/records';
import { attributeOf } from '../../../domain/gdtf-document/tree';
import { readNumbers } from './read-numbers';

// A facet puts a copy of the beam beside it: turned and scaled by the first numbers of its matrix, and moved by the last
// three, in radii of the beam.

export type FacetMatrix = readonly number[];

const identity: FacetMatrix = [1, 0, 0, 0, 1, 0, 0, 0, 1];

export function parseFacetRotation(text: string): FacetMatrix {
  const numbers = readNumbers(text);
  return identity.map((value, place) => numbers[place] ?? value);
}

export const formatFacetRotation = (matrix: FacetMatrix): string =>
  [0, 3, 6].map((row) => `{${matrix.slice(row, row + 3).join(',')}}`).join('');

export const formatProjectionNumber = (value: number): string =>
  Number.isFinite(value) ? String(Number(value.toFixed(4)) || 0) : '0';

/** Degrees, against the clock. */
export const facetProjectedAngle = ([m0 = 1, m1 = 0]: FacetMatrix): number => (Math.atan2(m1, m0) * 180) / Math.PI;

export const facetProjectedScale = ([m0 = 1, m1 = 0, , m3 = 0, m4 = 1]: FacetMatrix): number =>
  Math.sqrt(Math.max(0.000001, Math.hypot(m0, m1) * Math.hypot(m3, m4)));

/** The same place with another angle and size. Shear is gone then. */
export function turnedFacet(matrix: FacetMatrix, degrees: number, scale: number): FacetMatrix {
  const angle = (degrees * Math.PI) / 180;
  const [cosine, sine] = [scale * Math.cos(angle), scale * Math.sin(angle)];
  return matrix.with(0, cosine).with(1, sine).with(3, -sine).with(4, cosine);
}

export const movedFacet = (matrix: FacetMatrix, x: number, y: number): FacetMatrix => matrix.with(6, x).with(7, y);

/** Half of a view in which every copy of the beam has room; the beam itself has 120. */
export function facetViewSize(matrices: readonly FacetMatrix[]): number {
  const reach = matrices.map(([m0 = 1, m1 = 0, , m3 = 0, m4 = 1, , m6 = 0, m7 = 0]) =>
    Math.max(Math.abs(m6) + Math.hypot(m0, m3), Math.abs(m7) + Math.hypot(m1, m4)),
  );
  return Math.max(146.4, ...reach.map((radii) => 1.12 * 120 * radii));
}

export function facetColourCss(facet: GdtfNode): string {
  const [x, y, luminance] = attributeOf(facet, 'Color').split(',').map(Number.parseFloat);
  if (x === undefined || y === undefined || luminance === undefined || !Number.isFinite(x + y + luminance)) {
    return '#d8dde1';
  }
  const below = Math.max(y, 0.0001);
  const [X, Y, Z] = [(x * luminance) / below, luminance, ((1 - x - y) * luminance) / below];
  const rows = [
    3.2406 * X - 1.5372 * Y - 0.4986 * Z,
    -0.9689 * X + 1.8758 * Y + 0.0415 * Z,
    0.0557 * X - 0.204 * Y + 1.057 * Z,
  ];
  return `rgb(${rows.map((light) => Math.round(255 * Math.min(1, Math.max(0, light / 100)))).join(' ')})`;
}
