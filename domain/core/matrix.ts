import type { Vector3 } from '../records/scene';
import { isFiniteNumber } from './numbers';

// Column-major 4x4 matrices, metres, Y up: what scene objects carry. Angles are degrees.

const degrees = 180 / Math.PI;

export function identityMatrix(): number[] {
  return [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1];
}

export function isMatrix(value: unknown): value is number[] {
  return Array.isArray(value) && value.length === 16 && value.every(isFiniteNumber);
}

export const isSameMatrix = (a: readonly number[], b: readonly number[]): boolean =>
  a.every((value, index) => Math.abs(value - (b[index] ?? 0)) <= 1e-7);

/** Stands at the point, turned about the vertical axis. */
export function turnedMatrix(point: Vector3, angle: number): number[] {
  const cos = Math.cos(angle / degrees);
  const sin = Math.sin(angle / degrees);
  return [cos, 0, -sin, 0, 0, 1, 0, 0, sin, 0, cos, 0, point.x, point.y, point.z, 1];
}

/** What `first` does after `second`. */
export function multiplyMatrices(first: readonly number[], second: readonly number[]): number[] {
  const product: number[] = [];
  for (let column = 0; column < 16; column += 4) {
    for (let row = 0; row < 4; row++) {
      let sum = 0;
      for (let step = 0; step < 4; step++) sum += cell(first, step * 4 + row) * cell(second, column + step);
      product.push(sum);
    }
  }
  return product;
}

const toYUp = [1, 0, 0, 0, 0, 0, -1, 0, 0, 1, 0, 0, 0, 0, 0, 1];
const toZUp = [1, 0, 0, 0, 0, 0, 1, 0, 0, -1, 0, 0, 0, 0, 0, 1];

/** From the space of plans and lamps' files, with Z up, to that of the scene, with Y up: (x, y, z) goes to (x, z, -y). */
export const mvrToSceneMatrix = (matrix: readonly number[]) => multiplyMatrices(toYUp, multiplyMatrices(matrix, toZUp));

export const sceneToMvrMatrix = (matrix: readonly number[]) => multiplyMatrices(toZUp, multiplyMatrices(matrix, toYUp));

/** The way back, or nothing when the matrix flattens space. */
export function invertMatrix(matrix: readonly number[]): number[] | undefined {
  const [x, y, z] = [matrix.slice(0, 3), matrix.slice(4, 7), matrix.slice(8, 11)];
  const volume = dot(x, cross(y, z));
  const size = Math.sqrt(dot(x, x) * dot(y, y) * dot(z, z));
  if (!(Math.abs(volume) > size * 1e-9)) return undefined;
  const rows = [cross(y, z), cross(z, x), cross(x, y)].map((row) => row.map((value) => value / volume));
  const columns = [0, 1, 2].flatMap((column) => [...rows.map((row) => cell(row, column)), 0]);
  const origin = matrix.slice(12, 15);
  return [...columns, ...rows.map((row) => -dot(row, origin)), 1];
}

/** Turns about X, Y and Z, in that order, and then moves to the point. */
export function rotationMatrix(angles: Vector3, point: Vector3 = { x: 0, y: 0, z: 0 }): number[] {
  const [cx, cy, cz] = [angles.x, angles.y, angles.z].map((angle) => Math.cos(angle / degrees)) as [
    number,
    number,
    number,
  ];
  const [sx, sy, sz] = [angles.x, angles.y, angles.z].map((angle) => Math.sin(angle / degrees)) as [
    number,
    number,
    number,
  ];
  return [
    ...[cy * cz, sx * sy * cz + cx * sz, sx * sz - cx * sy * cz, 0],
    ...[-cy * sz, cx * cz - sx * sy * sz, cx * sy * sz + sx * cz, 0],
    ...[sy, -sx * cy, cx * cy, 0],
    ...[point.x, point.y, point.z, 1],
  ];
}

export function transformPoint(matrix: readonly number[], point: Vector3): Vector3 {
  const { x, y, z } = point;
  const row = (index: number) =>
    cell(matrix, index) * x + cell(matrix, index + 4) * y + cell(matrix, index + 8) * z + cell(matrix, index + 12);
  return { x: row(0), y: row(1), z: row(2) };
}

/** The matrix without its scale: only where the object stands and how it is turned. */
export function rigidFrame(matrix: unknown): number[] {
  if (!isMatrix(matrix)) return identityMatrix();
  const position = matrix.slice(12, 15);
  const [first, second, third] = [matrix.slice(0, 3), matrix.slice(4, 7), matrix.slice(8, 11)];
  const mirrored = dot(cross(first, second), third) < 0;
  const x = unit(mirrored ? first.map((value) => -value) : first);
  const y = x && unit(second.map((value, index) => value - dot(x, second) * (x[index] ?? 0)));
  if (!x || !y) return [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, ...position, 1];
  return [...x, 0, ...y, 0, ...cross(x, y), 0, ...position, 1];
}

/** The turns of a rigid frame about X, Y and Z, in that order. */
export function rotationAngles(frame: readonly number[]): Vector3 {
  const sine = Math.min(1, Math.max(-1, cell(frame, 8)));
  const y = Math.asin(sine) * degrees;
  if (Math.abs(sine) > 0.9999999) return { x: Math.atan2(cell(frame, 6), cell(frame, 5)) * degrees, y, z: 0 };
  const x = Math.atan2(-cell(frame, 9), cell(frame, 10)) * degrees;
  const z = Math.atan2(-cell(frame, 4), cell(frame, 0)) * degrees;
  return withSmallerTurns({ x, y, z });
}

/**
 * Two sets of angles describe each rotation. This is the one with the smaller turns, so that an object turned by 135
 * degrees does not read as one turned by 45 and flipped.
 */
export function withSmallerTurns(angles: Vector3): Vector3 {
  const { x, y, z } = angles;
  const other = { x: x > 0 ? x - 180 : x + 180, y: (y > 0 ? 180 : -180) - y, z: z > 0 ? z - 180 : z + 180 };
  return turn(other) < turn(angles) ? other : angles;
}

function turn({ x, y, z }: Vector3): number {
  return Math.abs(x) + Math.abs(y) + Math.abs(z);
}

function cell(matrix: readonly number[], index: number): number {
  return matrix[index] ?? 0;
}

function dot(a: readonly number[], b: readonly number[]): number {
  return cell(a, 0) * cell(b, 0) + cell(a, 1) * cell(b, 1) + cell(a, 2) * cell(b, 2);
}

function cross(a: readonly number[], b: readonly number[]): number[] {
  return [
    cell(a, 1) * cell(b, 2) - cell(a, 2) * cell(b, 1),
    cell(a, 2) * cell(b, 0) - cell(a, 0) * cell(b, 2),
    cell(a, 0) * cell(b, 1) - cell(a, 1) * cell(b, 0),
  ];
}

function unit(vector: readonly number[]): number[] | undefined {
  const length = Math.sqrt(dot(vector, vector));
  return length > 1e-12 ? vector.map((value) => value / length) : undefined;
}
