import {
  abs,
  attribute,
  cos,
  cross,
  float,
  floor,
  fract,
  int,
  length,
  max,
  mix,
  normalGeometry,
  positionGeometry,
  select,
  sin,
  smoothstep,
  step,
  uniform,
  varying,
  vec3,
  vec4,
} from 'three/tsl';
import { DoubleSide, type Matrix4, type Node, type NodeMaterial } from 'three/webgpu';
import { strongest } from './beam';
import type { Float, Vec3, Vec4 } from './nodes';
import type { NumberTable } from './number-table';
import { solidMaterial } from './solid';
import type { ViewUniforms } from './view';

/** A fixture's place and pan; how it hangs; size and tilt; its light and whether it is selected; its cells. */
export const poseTexels = 5;

export interface BodyJoints {
  /** The yoke in the body, the head in the yoke. */
  yoke: Matrix4;
  head: Matrix4;
}

/** All fixtures with the same body in one go: each takes its pose from its row. */
export function bodyMaterial(
  poses: NumberTable,
  cells: NumberTable,
  view: ViewUniforms,
  joints: BodyJoints,
  hasCells: boolean,
): NodeMaterial {
  const row = attribute<'float'>('row', 'float');
  const part = attribute<'float'>('part', 'float');
  const texel = (index: number): Vec4 => poses.at(index, int(row));
  const [place, hanging, size, light] = [texel(0), texel(1), texel(2), texel(3)];
  const posed = pose(joints, part, place.w, size.w, size.xyz);
  const world = turnedBy(hanging, posed(positionGeometry.mul(size.xyz), 1)).add(place.xyz);
  const clip = view.toClip.mul(vec4(world, 1));

  const isLens = step(2.5, varying(part));
  const colour = varying(light.xyz).setInterpolation('flat');
  const spot = varying(attribute<'vec2'>('spot', 'vec2'));
  // Hot in the middle, dim at the rim.
  const round = smoothstep(0.54, 0.09, length(spot)).mul(0.85).add(0.15);
  const shine = hasCells ? cellLight(cells, row, varying(texel(4).x).setInterpolation('flat'), spot.x) : vec3(round);
  const glow = colour.mul(shine);
  const power = strongest(glow);
  const marked = attribute<'float'>('marked', 'float');
  const material = solidMaterial(mix(vec3(0.09), glow.div(max(power, 0.001)), isLens), {
    mark: varying(max(light.w, marked)).mul(0.5),
    light: isLens.mul(power),
    normal: varying(turnedBy(hanging, posed(normalGeometry, 0))),
    depth: varying(clip.w),
  });
  material.vertexNode = clip;
  material.side = DoubleSide;
  return material;
}

/** How a corner of the body stands when the yoke has panned and the head has tilted. `isPlace` is 0 for directions. */
function pose({ yoke, head }: BodyJoints, part: Float, pan: Float, tilt: Float, size: Vec3) {
  const [yokeFrame, headFrame] = [uniform(yoke), uniform(head)];
  const inFrame = (frame: Node<'mat4'>, vector: Vec3, isPlace: number) =>
    frame.mul(vec4(vector, 0)).xyz.add(frame.mul(vec4(0, 0, 0, isPlace)).xyz.mul(size));
  return (vector: Vec3, isPlace: number): Vec3 => {
    const tilted = vec3(
      vector.x,
      vector.y.mul(cos(tilt)).sub(vector.z.mul(sin(tilt))),
      vector.y.mul(sin(tilt)).add(vector.z.mul(cos(tilt))),
    );
    const inYoke = select(part.greaterThan(1.5), inFrame(headFrame, tilted, isPlace), vector);
    const panned = vec3(
      inYoke.x.mul(cos(pan)).add(inYoke.z.mul(sin(pan))),
      inYoke.y,
      inYoke.z.mul(cos(pan)).sub(inYoke.x.mul(sin(pan))),
    );
    return select(part.greaterThan(0.5), inFrame(yokeFrame, panned, isPlace), vector);
  };
}

const turnedBy = (turn: Vec4, vector: Vec3): Vec3 =>
  vector.add(cross(turn.xyz, cross(turn.xyz, vector).add(vector.mul(turn.w))).mul(2));

function cellLight(cells: NumberTable, row: Float, count: Float, across: Float): Vec3 {
  const place = across.div(0.97).add(0.5).clamp(0, 0.999).mul(count);
  const ring = smoothstep(0.48, 0.3, abs(fract(place).sub(0.5)));
  const fixture = varying(row).setInterpolation('flat');
  return cells.at(int(floor(place)), int(fixture.add(float(0.5)))).xyz.mul(ring);
}
