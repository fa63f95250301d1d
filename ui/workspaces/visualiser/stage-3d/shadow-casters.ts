import { type Mesh, Vector3 } from 'three/webgpu';

/** Of one thing; of a finer one some are left out. */
const mostTriangles = 200_000;

/** The corners of all triangles where they stand, nine numbers for each. */
export function trianglesOf(meshes: readonly Mesh[]): Float32Array {
  const numbers: number[] = [];
  const corner = new Vector3();
  for (const { geometry, matrixWorld } of meshes) {
    const places = geometry.getAttribute('position');
    const { index } = geometry;
    const count = index?.count ?? places.count;
    const every = Math.ceil(count / 3 / mostTriangles);
    for (let first = 0; first + 2 < count; first += 3 * every) {
      for (let next = first; next < first + 3; next++) {
        corner.fromBufferAttribute(places, index ? index.getX(next) : next).applyMatrix4(matrixWorld);
        numbers.push(corner.x, corner.y, corner.z);
      }
    }
  }
  return Float32Array.from(numbers);
}
