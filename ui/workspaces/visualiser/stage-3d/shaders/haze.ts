import {
  abs,
  atan,
  exp,
  float,
  If,
  Loop,
  length,
  max,
  min,
  mix,
  pow,
  select,
  smoothstep,
  sqrt,
  vec2,
  vec3,
} from 'three/tsl';
import {
  type Beam,
  type BeamInputs,
  barColour,
  barSpread,
  blurAt,
  fieldLight,
  hasBlades,
  inBeam,
  onGobo,
  type readBlades,
  throughGobos,
} from './beam';
import { type Float, grain, type Vec2, type Vec3 } from './nodes';

/** How the gobos in a beam are seen: not at all but by their brightness, or with their rays. */
export type GoboMethod = 'brightness' | 'rays';

export interface HazeOptions {
  gobos: GoboMethod;
  /** Steps towards the lamp in search of what stands in its way; 0 for no shadows. */
  shadowSteps: number;
}

/** The part of a ray that is still looked at. */
interface Span {
  from: Float;
  to: Float;
  /** Metres from its beginning in which no haze hangs. */
  clear: Float;
}

/**
 * Light that one beam scatters towards the eye along a ray. In the beam's own coordinates the ray is a straight line
 * through the picture, and the light per step is even, so the sum has a closed form.
 */
export function hazeAlong(
  inputs: BeamInputs,
  beam: Beam,
  blades: ReturnType<typeof readBlades>,
  eye: Vec3,
  direction: Vec3,
  span: Span,
  options: HazeOptions,
): Vec3 {
  const light = vec3(0).toVar();
  const start = inBeam(beam, eye.sub(beam.tip)).toVar();
  const way = inBeam(beam, direction).toVar();
  cutWithBeam(beam, start, way, span);
  If(span.to.greaterThan(span.from), () => {
    const first = start.add(way.mul(span.from)).toVar();
    const last = start.add(way.mul(span.to)).toVar();
    const near = first.z.max(0.01);
    const far = last.z.max(0.01);
    const middle = sqrt(near.mul(far)).toVar();
    const bar = vec2(beam.half, 0);
    const from = first.xy.div(bar.add(beam.slope.mul(near))).toVar();
    const to = last.xy.div(bar.add(beam.slope.mul(far))).toVar();
    const isBar = beam.half.greaterThan(0);
    const spread = select(isBar, middle.mul(beam.half.add(beam.slope.mul(middle))), near.mul(far));
    const amount = span.to.sub(span.from).div(spread).toVar();
    const blur = blurAt(beam, middle).toVar();
    If(hasBlades(blades), () => {
      amount.mulAssign(cutWithBlades(blades, from, to));
    });
    amount.mulAssign(fieldAlong(beam, from, to, blur));
    goboAlong(inputs, beam, from, to, blur, amount, options.gobos);

    const distance = span.from.add(span.to).mul(0.5);
    const place = eye.add(direction.mul(distance)).toVar();
    const smoke = smoothstep(0.15, 0.85, inputs.smoke.thickness(place, inputs.time)).mul(2);
    amount.mulAssign(mix(float(1), smoke, inputs.clouds));
    if (options.shadowSteps > 0) {
      // A little away from the point itself, or people wear a dark halo.
      const lens = beam.tip.add(beam.axis.mul(beam.near));
      amount.mulAssign(inputs.solids.open(place, lens, options.shadowSteps, 0.22));
    }
    // Haze throws light mostly forward: a beam that comes at you is several times brighter than one that goes away.
    const towards = place.sub(beam.tip).normalize().dot(direction).negate();
    const phase = float(0.75)
      .div(pow(float(1.25).sub(towards), 1.5))
      .mul(0.6)
      .add(0.4)
      .div(4 * Math.PI);
    const left = exp(inputs.haze.mul(distance.sub(span.clear).max(0).add(middle)).negate());
    const colour = beam.light.toVar();
    If(isBar, () => {
      colour.mulAssign(barColour(inputs, beam, from.x.add(to.x).mul(0.5), barSpread(beam, middle)));
    });
    light.assign(colour.mul(amount.mul(phase).mul(inputs.haze).mul(left)));
  });
  return light;
}

/** Keeps the part of the span where `height + rise * way` isn't below 0. */
function keepAbove(span: Span, height: Float, rise: Float): void {
  const slope = select(abs(rise).lessThan(1e-6), float(1e-6), rise).toVar();
  const cut = height.negate().div(slope).toVar();
  If(slope.greaterThan(0), () => {
    span.from.assign(max(span.from, cut));
  }).Else(() => {
    span.to.assign(min(span.to, cut));
  });
}

function cutWithBeam(beam: Beam, start: Vec3, way: Vec3, span: Span): void {
  keepAbove(span, start.z.sub(beam.near), way.z);
  keepAbove(span, beam.far.sub(start.z), way.z.negate());
  If(beam.half.greaterThan(0), () => {
    const height = beam.slope.mul(start.z);
    const rise = beam.slope.mul(way.z);
    const width = beam.half.add(height);
    keepAbove(span, width.sub(start.x), rise.sub(way.x));
    keepAbove(span, width.add(start.x), rise.add(way.x));
    keepAbove(span, height.sub(start.y), rise.sub(way.y));
    keepAbove(span, height.add(start.y), rise.add(way.y));
  }).Else(() => {
    cutWithCone(beam, start, way, span);
  });
}

function cutWithCone(beam: Beam, start: Vec3, way: Vec3, span: Span): void {
  const square = beam.slope.mul(beam.slope);
  const a = way.xy.dot(way.xy).sub(square.mul(way.z).mul(way.z)).toVar();
  const b = start.xy.dot(way.xy).sub(square.mul(start.z).mul(way.z)).toVar();
  const c = start.xy.dot(start.xy).sub(square.mul(start.z).mul(start.z));
  const inside = b.mul(b).sub(a.mul(c)).toVar();
  const root = sqrt(inside.max(0));
  const divisor = select(abs(a).lessThan(1e-7), float(1e-7), a).toVar();
  const one = b.negate().sub(root).div(divisor).toVar();
  const other = b.negate().add(root).div(divisor).toVar();
  If(inside.lessThan(0), () => {
    span.to.assign(-1);
  })
    .ElseIf(divisor.greaterThan(0), () => {
      span.from.assign(max(span.from, min(one, other)));
      span.to.assign(min(span.to, max(one, other)));
    })
    .ElseIf(way.z.greaterThan(0), () => {
      span.from.assign(max(span.from, max(one, other)));
    })
    .Else(() => {
      span.to.assign(min(span.to, min(one, other)));
    });
}

/** Shortens the line through the field to what the blades leave of it, and answers with that share. */
function cutWithBlades(blades: ReturnType<typeof readBlades>, from: Vec2, to: Vec2): Float {
  const start = float(0).toVar();
  const end = float(1).toVar();
  for (const { edge, distance } of blades) {
    const before = distance.sub(edge.dot(from)).toVar();
    const after = distance.sub(edge.dot(to)).toVar();
    const cut = before.div(before.sub(after).add(1e-6));
    If(before.lessThan(0).and(after.lessThan(0)), () => {
      end.assign(-1);
    })
      .ElseIf(before.lessThan(0), () => {
        start.assign(max(start, cut));
      })
      .ElseIf(after.lessThan(0), () => {
        end.assign(min(end, cut));
      });
  }
  const first = mix(from, to, start).toVar();
  to.assign(mix(from, to, end));
  from.assign(first);
  return end.sub(start).max(0);
}

/** The mean of the field along a line. Three points at these places are exact for the bell. */
function fieldAlong(beam: Beam, from: Vec2, to: Vec2, blur: Float): Float {
  const round = float(0).toVar();
  for (const [place, weight] of [
    [0.1127, 0.2778],
    [0.5, 0.4444],
    [0.8873, 0.2778],
  ] as const) {
    const field = mix(from, to, float(place)).toVar();
    round.addAssign(fieldLight(beam, field.dot(field), blur).mul(weight));
  }
  const bar = float(1).sub(abs(from.y.add(to.y)).mul(0.3));
  return select(beam.half.greaterThan(0), bar, round);
}

function goboAlong(
  inputs: BeamInputs,
  beam: Beam,
  from: Vec2,
  to: Vec2,
  blur: Float,
  amount: Float,
  method: GoboMethod,
): void {
  if (method === 'brightness') {
    If(beam.gobo.greaterThanEqual(0), () => {
      amount.mulAssign(beam.cells);
    });
    return;
  }
  // The table knows one picture. Two at once, which is rare, are walked through.
  If(beam.gobo2.greaterThanEqual(0), () => {
    amount.mulAssign(walkGobos(inputs, beam, from, to, blur, 10));
  }).ElseIf(beam.gobo.greaterThanEqual(0), () => {
    const first = onGobo(beam, from).toVar();
    const last = onGobo(beam, to).toVar();
    const span = length(last.sub(first)).toVar();
    If(span.greaterThan(0.08), () => {
      const along = last.sub(first).div(span).toVar();
      const offset = along.x.mul(first.y).sub(along.y.mul(first.x)).mul(0.5).add(0.5);
      const direction = atan(along.y, along.x).div(2 * Math.PI);
      const until = (place: Vec2) =>
        inputs.gobos.lineSum(beam.gobo, offset, direction, along.dot(place).mul(0.5).add(0.5));
      const light = until(last).sub(until(first)).div(span).max(0);
      amount.mulAssign(mix(light.x, light.y, smoothstep(0.02, 0.3, blur)));
    }).Else(() => {
      amount.mulAssign(throughGobos(inputs, beam, from.add(to).mul(0.5), blur.mul(90)));
    });
  });
}

function walkGobos(inputs: BeamInputs, beam: Beam, from: Vec2, to: Vec2, blur: Float, steps: number): Float {
  const shift = grain().toVar();
  const sum = float(0).toVar();
  Loop(steps, ({ i }) => {
    const place = mix(from, to, float(i).add(shift).div(steps)).toVar();
    sum.addAssign(throughGobos(inputs, beam, place, blur.mul(90)).div(steps));
  });
  return sum;
}
