import { int, texture3D, vec3 } from 'three/tsl';
import { Data3DTexture, LinearFilter, MathUtils, RedFormat, RepeatWrapping } from 'three/webgpu';
import { seededRandom } from '../../../../../domain/core/order';
import type { Float, Vec3 } from './nodes';

const { lerp, smoothstep } = MathUtils;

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

/** The same for all views. */
let smokeBytes: Uint8Array<ArrayBuffer> | undefined;

function createSmoke(): Data3DTexture {
  smokeBytes ??= computeSmoke();
  const smoke = new Data3DTexture(smokeBytes, size, size, size);
  smoke.format = RedFormat;
  smoke.minFilter = LinearFilter;
  smoke.magFilter = LinearFilter;
  smoke.wrapS = RepeatWrapping;
  smoke.wrapT = RepeatWrapping;
  smoke.wrapR = RepeatWrapping;
  smoke.needsUpdate = true;
  return smoke;
}

function computeSmoke(): Uint8Array<ArrayBuffer> {
  const random = seededRandom('smoke');
  const sums = new Float32Array(size ** 3);
  for (const [octave, cells] of [4, 8, 16].entries()) {
    const values = Float32Array.from({ length: cells ** 3 }, random);
    addOctave(sums, values, cells, (0.57 / 2 ** octave) * 255);
  }
  return Uint8Array.from(sums, (sum) => Math.min(255, sum));
}

/** Lays a lattice of values over the whole, smoothly from one to the next. Row by row, so that it is quick. */
function addOctave(sums: Float32Array, values: Float32Array, cells: number, weight: number): void {
  const steps = size / cells;
  const eased = Float32Array.from({ length: steps }, (_, step) => smoothstep(step / steps, 0, 1));
  const at = (x: number, y: number, z: number) =>
    values[((z % cells) * cells + (y % cells)) * cells + (x % cells)] ?? 0;
  for (let row = 0; row < size * size; row++) {
    const [y, z] = [row % size, Math.floor(row / size)];
    const [j, k] = [Math.floor(y / steps), Math.floor(z / steps)];
    const [v, w] = [eased[y % steps] ?? 0, eased[z % steps] ?? 0];
    const across = (x: number) =>
      lerp(lerp(at(x, j, k), at(x, j + 1, k), v), lerp(at(x, j, k + 1), at(x, j + 1, k + 1), v), w) * weight;
    let next = across(0);
    for (let cell = 0; cell < cells; cell++) {
      const from = next;
      next = across(cell + 1);
      for (let step = 0; step < steps; step++) {
        const place = row * size + cell * steps + step;
        sums[place] = (sums[place] ?? 0) + lerp(from, next, eased[step] ?? 0);
      }
    }
  }
}
