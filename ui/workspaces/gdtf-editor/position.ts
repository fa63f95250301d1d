import { identityMatrixText } from '../../../domain/gdtf/geometries';
import { numberTexts } from './read-numbers';

// Where a part of the body sits, in numbers that people measure.

export interface Placement {
  /** Millimetres. */
  x: number;
  y: number;
  z: number;
  /** Degrees about the axes, one after the other. */
  rotation: readonly [x: number, y: number, z: number];
}

const readTexts = (text: string): string[] => {
  const numbers = numberTexts(text);
  return numbers.length === 16 ? numbers : numberTexts(identityMatrixText);
};

/** Row by row. */
const readMatrix = (text: string) => readTexts(text).map(Number);

const writeMatrix = (numbers: readonly (string | number)[]) =>
  [0, 4, 8, 12].map((row) => `{${numbers.slice(row, row + 4).join(',')}}`).join('');

const degrees = 180 / Math.PI;
const tidy = (value: number, decimals: number) => Number(value.toFixed(decimals)) || 0;

/** The lengths of the columns; a mirrored body has the first one turned round. */
function scaleOf(m: readonly number[]): [number, number, number] {
  const at = (place: number) => m[place] ?? 0;
  const length = (column: number) => Math.hypot(at(column), at(4 + column), at(8 + column)) || 1;
  const determinant =
    at(0) * (at(5) * at(10) - at(6) * at(9)) -
    at(1) * (at(4) * at(10) - at(6) * at(8)) +
    at(2) * (at(4) * at(9) - at(5) * at(8));
  return [determinant < 0 ? -length(0) : length(0), length(1), length(2)];
}

type Angles = [x: number, y: number, z: number];

function readAngles(m: readonly number[]): Angles {
  const scale = scaleOf(m);
  const r = (row: number, column: 0 | 1 | 2) => (m[4 * row + column] ?? 0) / scale[column];
  const y = Math.asin(Math.min(1, Math.max(-1, r(0, 2))));
  const isFree = Math.abs(r(0, 2)) < 0.9999999;
  const x = isFree ? Math.atan2(-r(1, 2), r(2, 2)) : Math.atan2(r(2, 1), r(1, 1));
  const z = isFree ? Math.atan2(-r(0, 1), r(0, 0)) : 0;
  return [x, y, z];
}

export function readPlacement(text: string): Placement {
  const m = readMatrix(text);
  const [x, y, z] = readAngles(m);
  const [moveX = 0, moveY = 0, moveZ = 0] = [3, 7, 11].map((place) => tidy(1000 * (m[place] ?? 0), 5));
  return {
    x: moveX,
    y: moveY,
    z: moveZ,
    rotation: [tidy(x * degrees, 5), tidy(y * degrees, 5), tidy(z * degrees, 5)],
  };
}

/** All other numbers stay exactly as they were written. */
export function moveMatrix(text: string, axis: 0 | 1 | 2, millimetres: number): string {
  return writeMatrix(readTexts(text).with(4 * axis + 3, String(millimetres / 1000)));
}

export function turnMatrix(text: string, axis: 0 | 1 | 2, angle: number): string {
  const m = readMatrix(text);
  const scale = scaleOf(m);
  const [a, b, c] = readAngles(m).with(axis, angle / degrees) as Angles;
  const [sx, cx, sy, cy, sz, cz] = [Math.sin(a), Math.cos(a), Math.sin(b), Math.cos(b), Math.sin(c), Math.cos(c)];
  const rows = [
    [cy * cz, -cy * sz, sy],
    [cx * sz + sx * cz * sy, cx * cz - sx * sz * sy, -sx * cy],
    [sx * sz - cx * cz * sy, sx * cz + cx * sz * sy, cx * cy],
  ];
  const turned = rows.flatMap((row, index) => [
    ...row.map((value, column) => value * (scale[column] ?? 1)),
    m[4 * index + 3] ?? 0,
  ]);
  return writeMatrix([...turned, 0, 0, 0, 1].map((value) => tidy(value, 10)));
}
