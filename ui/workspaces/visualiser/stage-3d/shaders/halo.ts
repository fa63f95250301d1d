/*
 * Draws one glow per beam as an instanced square that faces the viewer. The vertex stage reads the
 * beam's row by instance index and works out direction, visibility, size and light once per
 * corner, with the same result at all four. The fragment stage only shapes that light by distance
 * from the centre. Blending adds without a depth test, so hiding rests on the sampled depth alone.
 */
import {
  exp,
  Fn,
  float,
  instanceIndex,
  int,
  length,
  max,
  positionGeometry,
  select,
  smoothstep,
  sqrt,
  step,
  texture,
  varying,
  vec2,
  vec4,
} from 'three/tsl';
import { Float32BufferAttribute, InstancedBufferGeometry, NodeMaterial, type Texture } from 'three/webgpu';
import { type BeamInputs, readBeam, strongest } from './beam';
import { addUp } from './hull';
import type { ViewUniforms } from './view';

/** A square around each lens. */
export function createHaloSquares(): InstancedBufferGeometry {
  const squares = new InstancedBufferGeometry();
  squares.setAttribute('position', new Float32BufferAttribute([-1, -1, 0, 1, -1, 0, 1, 1, 0, -1, 1, 0], 3));
  squares.setIndex([0, 1, 2, 0, 2, 3]);
  // Nothing is drawn until the caller sets the count to the number of beams.
  squares.instanceCount = 0;
  return squares;
}

/** The dazzle around a lens that looks at you. It goes when something hides the lens. */
export function haloMaterial(inputs: BeamInputs, view: ViewUniforms, depths: Texture): NodeMaterial {
  const beam = readBeam((index) => inputs.rows.at(index, int(instanceIndex)));
  const lens = beam.tip.add(beam.axis.mul(beam.near.add(0.05)));
  const way = view.eye.sub(lens);
  const towards = beam.axis.dot(way.div(length(way)));
  // Tangent of the angle between axis and eye. Divided by the slope it is 1 at the beam's edge:
  // slope 0.1 and tangent 0.2 give 2, outside.
  const slant = sqrt(max(float(1).sub(towards.mul(towards)), 0)).div(max(towards, 0.001));
  const outside = slant.div(beam.slope);
  // Within the beam you look into the lamp; beside it only stray light from the glass is left.
  const looking = smoothstep(1.25, 0.6, outside)
    .add(exp(outside.negate().mul(0.5)).mul(0.06))
    .add(0.004);
  const direct = select(towards.greaterThan(0), looking, float(0));
  const clip = view.toClip.mul(vec4(lens, 1));
  const place = clip.xy.div(clip.w).mul(vec2(0.5, -0.5)).add(0.5);
  // One sample at the lens centre switches the whole glow; the 0.35 of slack keeps the lamp's own
  // body from hiding it.
  const isSeen = step(clip.w, texture(depths, place).level(int(0)).x.add(0.35));
  const square = beam.slope.mul(beam.slope);
  const power = strongest(beam.light).mul(square);
  const glare = sqrt(direct.mul(power).div(beam.slope.add(0.05))).mul(0.35);
  const size = beam.lens.mul(1.5).add(glare).min(1.6);
  const isRound = select(beam.half.greaterThan(0), float(0), float(1));
  const light = varying(
    beam.light
      .mul(square.div(square.add(0.002)))
      .mul(direct)
      .mul(isSeen)
      .mul(isRound),
  );

  const material = new NodeMaterial();
  // Added before the division by w, so the square shrinks with distance.
  material.vertexNode = clip.add(vec4(positionGeometry.xy.mul(size).mul(view.zoom), 0, 0));
  addUp(material);
  const corner = varying(positionGeometry.xy);
  material.fragmentNode = Fn(() => {
    const radius = length(corner).toVar();
    const soft = max(float(1).sub(radius), 0);
    const shape = soft
      .mul(soft)
      .mul(0.05)
      .add(exp(radius.mul(radius).mul(-60)).mul(0.7));
    return vec4(light.mul(shape.mul(step(radius, 1))), 1);
  })();
  return material;
}
