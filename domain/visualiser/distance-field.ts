import type { Vector3 } from '../records/scene';

/** A box of the stage in cells, each with the distance to the nearest solid thing. */
export interface FieldBox {
  min: Vector3;
  /** Cells along X, Y and Z. */
  size: readonly [number, number, number];
  /** Metres. */
  cell: number;
}

export interface DistanceField {
  /** 0 at a solid, 255 from `fieldReach` on. */
  distances: Uint8Array;
  /** Metres above the floor: higher than that there is nothing. */
  top: number;
}

/** Metres. */
export const fieldReach = 2;

/**
 * How far it is to the nearest solid, for each cell. With it a lit point finds out whether a lamp sees it in a few long
 * steps, and one field serves all lamps. `triangles` has nine numbers for each.
 */
export function createDistanceField(triangles: Float32Array, box: FieldBox): DistanceField {
  const [nx, ny, nz] = box.size;
  const squares = new Float32Array(nx * ny * nz).fill(far);
  const top = markSolids(squares, triangles, box);
  // The exact distance, one axis after the other.
  const sweep = createSweep(squares, Math.max(nx, ny, nz));
  for (let z = 0; z < nz; z++) for (let y = 0; y < ny; y++) sweep((z * ny + y) * nx, 1, nx);
  for (let z = 0; z < nz; z++) for (let x = 0; x < nx; x++) sweep(z * ny * nx + x, nx, ny);
  for (let y = 0; y < ny; y++) for (let x = 0; x < nx; x++) sweep(y * nx + x, nx * ny, nz);
  const distances = new Uint8Array(squares.length);
  const scale = (box.cell * 255) / fieldReach;
  for (let index = 0; index < squares.length; index++) {
    distances[index] = Math.min(255, Math.sqrt(squares[index] ?? far) * scale);
  }
  return { distances, top: top < 0 ? box.min.y : box.min.y + (top + 2) * box.cell };
}

/** Of a square in cells. */
const far = 1e6;

/** So many take seconds. What would take longer throws no shadow. */
const mostSamples = 5e8;

/** Sets each cell that a triangle passes to 0. Answers with the highest row of cells, or -1. */
function markSolids(squares: Float32Array, triangles: Float32Array, { min, size, cell }: FieldBox): number {
  const [nx, ny, nz] = size;
  const corner = (index: number) => [
    ((triangles[index] ?? 0) - min.x) / cell,
    ((triangles[index + 1] ?? 0) - min.y) / cell,
    ((triangles[index + 2] ?? 0) - min.z) / cell,
  ];
  let top = -1;
  let samples = 0;
  for (let start = 0; start + 8 < triangles.length; start += 9) {
    const [ax = 0, ay = 0, az = 0] = corner(start);
    const [bx = 0, by = 0, bz = 0] = corner(start + 3);
    const [cx = 0, cy = 0, cz = 0] = corner(start + 6);
    const longest = Math.max(
      Math.hypot(ax - bx, ay - by, az - bz),
      Math.hypot(ax - cx, ay - cy, az - cz),
      Math.hypot(bx - cx, by - cy, bz - cz),
    );
    // NaN and what is larger than any stage marks nothing.
    if (!(longest < 4000)) continue;
    const steps = Math.max(1, Math.ceil(longest / 0.7));
    samples += steps * steps;
    if (samples > mostSamples) break;
    for (let u = 0; u <= steps; u++) {
      for (let v = 0; v <= steps - u; v++) {
        const [p, q] = [u / steps, v / steps];
        const x = Math.floor(ax + (bx - ax) * p + (cx - ax) * q);
        const y = Math.floor(ay + (by - ay) * p + (cy - ay) * q);
        const z = Math.floor(az + (bz - az) * p + (cz - az) * q);
        if (x < 0 || y < 0 || z < 0 || x >= nx || y >= ny || z >= nz) continue;
        squares[(z * ny + y) * nx + x] = 0;
        top = Math.max(top, y);
      }
    }
  }
  return top;
}

/** Lower envelope of the parabolas over one line of cells. */
function createSweep(squares: Float32Array, longest: number): (start: number, stride: number, count: number) => void {
  const heights = new Float64Array(longest);
  const tips = new Int32Array(longest);
  const ends = new Float64Array(longest + 1);
  const height = (index: number) => heights[index] ?? 0;
  const tip = (index: number) => tips[index] ?? 0;
  const end = (index: number) => ends[index] ?? 0;
  const crossing = (a: number, b: number) => (height(a) + a * a - height(b) - b * b) / (2 * a - 2 * b);
  return (start, stride, count) => {
    let isEmpty = true;
    for (let index = 0; index < count; index++) {
      heights[index] = squares[start + index * stride] ?? far;
      if (height(index) < far) isEmpty = false;
    }
    if (isEmpty) return;
    let last = 0;
    tips[0] = 0;
    ends[0] = Number.NEGATIVE_INFINITY;
    ends[1] = Number.POSITIVE_INFINITY;
    for (let index = 1; index < count; index++) {
      let cut = crossing(index, tip(last));
      while (cut <= end(last)) {
        last--;
        cut = crossing(index, tip(last));
      }
      last++;
      tips[last] = index;
      ends[last] = cut;
      ends[last + 1] = Number.POSITIVE_INFINITY;
    }
    let nearest = 0;
    for (let index = 0; index < count; index++) {
      while (end(nearest + 1) < index) nearest++;
      squares[start + index * stride] = (index - tip(nearest)) ** 2 + height(tip(nearest));
    }
  };
}
