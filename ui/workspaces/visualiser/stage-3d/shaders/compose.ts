import {
  abs,
  exp,
  Fn,
  float,
  floor,
  fract,
  min,
  mix,
  normalize,
  pow,
  sqrt,
  step,
  texture,
  uniform,
  vec2,
  vec3,
  vec4,
} from 'three/tsl';
import { type NodeMaterial, type RenderTarget, Vector3 } from 'three/webgpu';
import { bounceFields } from '../beam-rows';
import type { BeamInputs } from './beam';
import { fillMaterial, pixelOf, sizeOf } from './fill';
import type { SolidTextures } from './hull';
import { type Float, here, type Vec3 } from './nodes';
import { isGlossy } from './solid';
import type { ViewUniforms } from './view';

/** Light that comes from everywhere a little. */
export class RoomLight {
  readonly ambient = uniform(new Vector3());
  /** What the floor throws back, field by field. */
  readonly bounce = Array.from({ length: bounceFields }, () => uniform(new Vector3()));

  /** A soft lamp over the shoulder of whoever looks: for things that are looked at, not lit. */
  readonly work = uniform(0);

  /** Eight fields of the floor act as weak lamps. Places count from the middle of the stage. */
  at(place: Vec3, normal: Vec3, eye: Vec3): Vec3 {
    const shoulder = normalize(normalize(eye.sub(place)).add(vec3(-0.35, 0.8, 0.1)));
    const light = vec3(this.ambient).add(normal.dot(shoulder).max(0).add(0.12).mul(this.work)).toVar();
    for (const [index, colour] of this.bounce.entries()) {
      const way = vec3((index % 4) * 5 - 7.5, 0.3, index < 4 ? -3.75 : 3.75)
        .sub(place)
        .toVar();
      const square = way.dot(way).add(6);
      const facing = normal
        .dot(way.div(sqrt(square)))
        .mul(0.6)
        .add(0.42)
        .max(0.03);
      light.addAssign(colour.mul(facing).div(square));
    }
    return light;
  }

  sum(): Vec3 {
    return this.bounce.reduce<Vec3>((sum, colour) => sum.add(colour), vec3(0));
  }
}

interface ComposeSources {
  solids: SolidTextures;
  light: RenderTarget;
  haze: RenderTarget;
  /** What the floor shows of the beams. */
  mirror?: RenderTarget;
}

/** Puts light on surfaces and in haze together, in true brightness. */
export function composeMaterial(
  inputs: BeamInputs,
  view: ViewUniforms,
  room: RoomLight,
  { solids, light, haze, mirror }: ComposeSources,
): NodeMaterial {
  return fillMaterial(
    Fn(() => {
      const colour = texture(solids.colours, here).toVar();
      const normal = texture(solids.normals, here).toVar();
      const direction = view.direction().toVar();
      const distance = view.distance(solids.depths, here, direction).toVar();
      const place = view.eye.add(direction.mul(distance)).toVar();
      const received = texture(light.texture, here).xyz.add(
        room.at(place.sub(view.middle), normal.xyz, view.eye.sub(view.middle)),
      );
      const own = normal.w;
      const shine = colour.xyz.mul(own).mul(1.2);
      const picture = mix(colour.xyz.mul(received).div(Math.PI), shine, step(0.0001, own)).toVar();
      // The haze itself glows in the light of the room, and veils what lies behind.
      const thick = distance.sub(view.near).sub(view.clearAir).clamp(0, 30);
      const veil = float(1)
        .sub(exp(inputs.haze.mul(thick).negate()))
        .toVar();
      picture.mulAssign(float(1).sub(veil.mul(0.7)));
      picture.addAssign(room.sum().mul(veil).mul(0.00035));
      picture.addAssign(enlarged(haze, solids));
      if (mirror) {
        const flat = isGlossy(colour.w).and(normal.y.greaterThan(0.9)).select(float(1), float(0));
        const slant = pow(float(1).sub(normal.y.mul(direction.y).negate().clamp(0, 1)), 5)
          .mul(0.9)
          .add(0.04);
        picture.addAssign(smeared(mirror).mul(0.11).mul(slant).mul(flat));
      }
      return vec4(min(picture, vec3(4000)), 1);
    })(),
  );
}

/** The smaller picture of the haze, from those neighbours that lie as far away as this pixel. */
function enlarged(haze: RenderTarget, { depths }: SolidTextures): Vec3 {
  const size = sizeOf(haze.texture).toVar();
  const place = here.mul(size).sub(0.5);
  const corner = floor(place);
  const part = fract(place);
  const depth = texture(depths, here).x.max(0.01).toVar();
  const sum = vec3(0).toVar();
  const weights = float(1e-5).toVar();
  for (const [x, y] of [
    [0, 0],
    [1, 0],
    [0, 1],
    [1, 1],
  ] as const) {
    const neighbour = corner
      .add(vec2(x + 0.5, y + 0.5))
      .div(size)
      .toVar();
    const difference = abs(texture(depths, neighbour).x.max(0.01).div(depth).sub(1));
    const nearness = share(part.x, x).mul(share(part.y, y)).add(0.01);
    const weight = nearness.div(difference.mul(30).add(0.05)).toVar();
    sum.addAssign(texture(haze.texture, neighbour).xyz.mul(weight));
    weights.addAssign(weight);
  }
  return sum.div(weights);
}

const share = (part: Float, side: 0 | 1): Float => (side ? part : part.oneMinus());

/** A varnished floor smears what it mirrors towards the viewer: one texel at a time, or beams would show ghosts. */
function smeared(mirror: RenderTarget): Vec3 {
  const sum = vec3(0).toVar();
  const texel = pixelOf(mirror.texture).mul(vec2(0, 1)).toVar();
  for (const [index, weight] of [0.04, 0.11, 0.21, 0.28, 0.21, 0.11, 0.04].entries()) {
    sum.addAssign(texture(mirror.texture, here.add(texel.mul(index - 3))).xyz.mul(weight * 5));
  }
  return sum;
}
