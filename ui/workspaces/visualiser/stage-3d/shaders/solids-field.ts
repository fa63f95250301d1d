import { abs, Break, float, If, int, Loop, max, min, select, smoothstep, texture3D, uniform, vec3 } from 'three/tsl';
import { Data3DTexture, LinearFilter, RedFormat, Vector3 } from 'three/webgpu';
import { type DistanceField, type FieldBox, fieldReach } from '../../../../../domain/visualiser/distance-field';
import type { Float, Vec3 } from './nodes';

/** The part of the stage on which things throw shadows, seen from its middle. */
export const shadowBox: FieldBox = { min: { x: -10, y: -0.1, z: -7.5 }, size: [250, 63, 188], cell: 0.08 };

const extent = shadowBox.size.map((cells) => cells * shadowBox.cell);

/** How far the nearest solid is, everywhere on the stage. All lamps get their shadows from it. */
export class SolidsField {
  private solids = createSolids(new Uint8Array([255]), [1, 1, 1]);
  private readonly node = texture3D(this.solids);
  /** Higher than this there is nothing. */
  private readonly top = uniform(-1);
  private readonly corner = uniform(new Vector3());

  /** `corner` is where its box begins. */
  show({ distances, top }: DistanceField, { x, y, z }: FieldBox['min']): void {
    this.solids.dispose();
    this.solids = createSolids(distances, shadowBox.size);
    this.node.value = this.solids;
    this.top.value = top;
    this.corner.value.set(x, y, z);
  }

  /** Share of a lamp that is seen from a point, 0..1. */
  open(from: Vec3, lamp: Vec3, steps: number, start = 0.16): Float {
    const to = lamp.sub(from).toVar();
    const distance = to.length().toVar();
    const direction = to.div(distance).toVar();
    const seen = float(1).toVar();
    const way = float(start).toVar();
    const end = distance.sub(0.3).toVar();
    // Only the part of the way below the highest solid matters.
    const rise = direction.y;
    const cross = this.top.sub(from.y).div(select(abs(rise).lessThan(1e-4), float(1e-4), rise));
    If(rise.greaterThan(0), () => {
      end.assign(min(end, cross));
    }).ElseIf(from.y.greaterThan(this.top), () => {
      way.assign(max(way, cross));
    });
    Loop({ start: 0, end: steps, type: 'int', condition: '<' }, () => {
      If(way.greaterThanEqual(end).or(seen.lessThan(0.01)), () => {
        Break();
      });
      const place = from.add(direction.mul(way)).sub(this.corner);
      const inBox = place.div(vec3(extent[0] ?? 1, extent[1] ?? 1, extent[2] ?? 1));
      const nearest = this.node.sample(inBox).level(int(0)).x.mul(fieldReach).toVar();
      seen.assign(min(seen, smoothstep(0, way.mul(0.03).add(0.06), nearest)));
      way.addAssign(max(nearest.mul(0.9), 0.07));
    });
    return seen;
  }

  dispose(): void {
    this.solids.dispose();
  }
}

function createSolids(distances: Uint8Array, size: FieldBox['size']): Data3DTexture {
  const solids = new Data3DTexture(distances as Uint8Array<ArrayBuffer>, ...size);
  solids.format = RedFormat;
  solids.minFilter = LinearFilter;
  solids.magFilter = LinearFilter;
  solids.needsUpdate = true;
  return solids;
}
