// Where something stands and how it is turned, as twelve numbers: the directions of its X, Y and Z, and its place. Beams
// are computed from these for each picture, so nothing here makes an object.

export type Frame = Float32Array;

export const frameAt = (x = 0, y = 0, z = 0): Frame => Float32Array.of(1, 0, 0, 0, 1, 0, 0, 0, 1, x, y, z);

/** From the sixteen numbers of a matrix, column by column. */
export function frameOfMatrix(matrix: readonly number[]): Frame {
  return Float32Array.from([0, 1, 2, 4, 5, 6, 8, 9, 10, 12, 13, 14], (index) => matrix[index] ?? 0);
}

const cell = (frame: Frame, index: number): number => frame[index] ?? 0;

/** `inner` stands in `outer`. The result may be neither of them. */
export function placeFrame(outer: Frame, inner: Frame, result: Frame): void {
  for (let row = 0; row < 3; row++) {
    const x = cell(outer, row);
    const y = cell(outer, row + 3);
    const z = cell(outer, row + 6);
    for (let column = 0; column < 12; column += 3) {
      result[column + row] = x * cell(inner, column) + y * cell(inner, column + 1) + z * cell(inner, column + 2);
    }
    result[row + 9] = cell(result, row + 9) + cell(outer, row + 9);
  }
}

/** Turns it about its own Y. */
export function panFrame(frame: Frame, angle: number): void {
  turnColumns(frame, 6, 0, angle);
}

/** Turns it about its own X. */
export function tiltFrame(frame: Frame, angle: number): void {
  turnColumns(frame, 3, 6, angle);
}

function turnColumns(frame: Frame, first: number, second: number, angle: number): void {
  const cos = Math.cos(angle);
  const sin = Math.sin(angle);
  for (let row = 0; row < 3; row++) {
    const a = cell(frame, first + row);
    const b = cell(frame, second + row);
    frame[first + row] = a * cos + b * sin;
    frame[second + row] = b * cos - a * sin;
  }
}
