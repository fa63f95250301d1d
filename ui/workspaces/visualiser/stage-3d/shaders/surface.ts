import { abs, exp, float, If, length, max, normalize, pow, select, smoothstep, vec2, vec3 } from 'three/tsl';
import {
  type Beam,
  type BeamInputs,
  barColour,
  barSpread,
  blurAt,
  fieldLight,
  hasBlades,
  inBeam,
  type readBlades,
  throughGobos,
} from './beam';
import type { Float, Vec2, Vec3 } from './nodes';

interface Surface {
  normal: Vec3;
  /** 1 for a varnished floor. */
  gloss: Float;
}

/** Light that one beam throws on a point. `surface` is read only when the point lies in the beam. */
export function lightAt(
  inputs: BeamInputs,
  beam: Beam,
  blades: ReturnType<typeof readBlades>,
  point: Vec3,
  eye: Vec3,
  surface: () => Surface,
  shadowSteps: number,
): Vec3 {
  const light = vec3(0).toVar();
  const place = inBeam(beam, point.sub(beam.tip)).toVar();
  const distance = place.z.max(0.01);
  const field = place.xy.div(vec2(beam.half, 0).add(beam.slope.mul(distance))).toVar();
  const isBar = beam.half.greaterThan(0);
  const rim = select(isBar, max(abs(field.x), abs(field.y)), length(field));
  // Most pixels end here.
  If(place.z.greaterThan(beam.near).and(rim.lessThan(1)), () => {
    const { normal, gloss } = surface();
    const blur = blurAt(beam, distance).toVar();
    const lens = beam.tip.add(beam.axis.mul(beam.near));
    const amount = normal
      .dot(normalize(lens.sub(point)))
      .max(0)
      .toVar();
    If(isBar, () => {
      const soft = vec2(1).sub(field.mul(field));
      const spread = distance.mul(beam.half.add(beam.slope.mul(distance)));
      amount.mulAssign(soft.x.mul(soft.y).mul(2).div(spread));
      light.assign(beam.light.mul(barColour(inputs, beam, field.x, barSpread(beam, distance))));
    }).Else(() => {
      amount.mulAssign(fieldLight(beam, field.dot(field), blur).div(distance.mul(distance)));
      light.assign(beam.light);
    });
    If(max(beam.gobo, beam.gobo2).greaterThanEqual(0), () => {
      amount.mulAssign(goboAt(inputs, beam, field, blur));
    });
    If(hasBlades(blades), () => {
      for (const { edge, distance: place } of blades) {
        amount.mulAssign(smoothstep(blur.mul(-0.5), blur.mul(0.5), place.sub(edge.dot(field))));
      }
    });
    // A varnished floor throws part of the light on towards a viewer who faces the lamp.
    const half = normalize(normalize(eye.sub(point)).add(normalize(beam.tip.sub(point))));
    const shine = pow(normal.dot(half).max(0), 60).mul(gloss).mul(5).add(1);
    light.mulAssign(amount.mul(shine).mul(exp(inputs.haze.mul(distance).negate())));
    if (shadowSteps > 0) {
      If(light.x.add(light.y).add(light.z).greaterThan(1e-5), () => {
        light.mulAssign(inputs.solids.open(point.add(normal.mul(0.1)), lens, shadowSteps));
      });
    }
  });
  return light;
}

/** Four looks at a soft picture hide the squares of its smaller levels. */
function goboAt(inputs: BeamInputs, beam: Beam, field: Vec2, blur: Float): Float {
  const light = float(0).toVar();
  const width = blur.mul(55);
  If(blur.lessThan(0.03), () => {
    light.assign(throughGobos(inputs, beam, field, width.mul(2)));
  }).Else(() => {
    const far = blur.mul(0.3);
    const near = far.mul(0.4);
    for (const [x, y] of [
      [far, near],
      [near.negate(), far],
      [far.negate(), near.negate()],
      [near, far.negate()],
    ] as const) {
      light.addAssign(throughGobos(inputs, beam, field.add(vec2(x, y)), width).div(4));
    }
  });
  return light;
}
