import { int, texture3D, vec3 } from 'three/tsl';
import { Data3DTexture, LinearFilter, RedFormat, RepeatWrapping } from 'three/webgpu';
import { seededRandom } from '../../../../../domain/core/order';
import type { Float, Vec3 } from './nodes';

/** Cells of the smoke along each side. It repeats itself after them. */
const size = 32;

/** Thick and thin places in the haze that drift about 0.1 m a second. */
export class Smoke {
  private readonly smoke = createSmoke();
  private readonly node = texture3D(this.smoke);

  thickness(place: Vec3, time: Float): Float {
    const drift = vec3(time.mul(0.013), time.mul(-0.006), time.mul(0.009));
    return this.node.sample(place.mul(0.13).add(drift)).level(int(0)).x;
  }

  dispose(): void {
    this.smoke.dispose();
  }
}

function createSmoke(): Data3DTexture {
  const random = seededRandom('smoke');
  const octaves = [4, 8, 16].map((cells, index) => ({
    cells,
    weight: 0.57 / 2 ** index,
    values: Float32Array.from({ length: cells ** 3 }, random),
  }));
  const bytes = new Uint8Array(size ** 3);
  for (let place = 0; place < bytes.length; place++) {
    const x = place % size;
    const y = Math.floor(place / size) % size;
    const z = Math.floor(place / size ** 2);
    let sum = 0;
    for (const { cells, weight, values } of octaves) {
      const scale = cells / size;
      sum += weight * between(values, cells, x * scale, y * scale, z * scale);
    }
    bytes[place] = Math.min(255, sum * 255);
  }
  const smoke = new Data3DTexture(bytes, size, size, size);
  smoke.format = RedFormat;
  smoke.minFilter = LinearFilter;
  smoke.magFilter = LinearFilter;
  smoke.wrapS = RepeatWrapping;
  smoke.wrapT = RepeatWrapping;
  smoke.wrapR = RepeatWrapping;
  smoke.needsUpdate = true;
  return smoke;
}

/** The value at a place between eight of the lattice. */
function between(values: Float32Array, cells: number, x: number, y: number, z: number): number {
  const [i, j, k] = [Math.floor(x), Math.floor(y), Math.floor(z)];
  const ease = (part: number) => part * part * (3 - 2 * part);
  const [u, v, w] = [ease(x - i), ease(y - j), ease(z - k)];
  let sum = 0;
  for (const [a, p] of [[i, 1 - u] as const, [i + 1, u] as const]) {
    for (const [b, q] of [[j, 1 - v] as const, [j + 1, v] as const]) {
      for (const [c, r] of [[k, 1 - w] as const, [k + 1, w] as const]) {
        sum += (values[((c % cells) * cells + (b % cells)) * cells + (a % cells)] ?? 0) * p * q * r;
      }
    }
  }
  return sum;
}
