import { abs, exp2, Fn, float, log2, max, min, mix, pow, select, texture, uniform, vec2, vec3, vec4 } from 'three/tsl';
import {
  CustomBlending,
  HalfFloatType,
  type NodeMaterial,
  OneMinusSrcAlphaFactor,
  RenderTarget,
  SrcAlphaFactor,
  type Texture,
} from 'three/webgpu';
import { strongest } from './beam';
import { fillMaterial, pixelOf } from './fill';
import { type Float, grain, here, type Vec3 } from './nodes';
import { isSelected } from './solid';

/** How bright the picture is made. */
export class Exposure {
  /** What the operator sets. */
  readonly factor = uniform(1);
  /** Share of the way to a new brightness that the eye goes in one picture; 1 after a jump of the camera. */
  readonly rate = uniform(1);
  /** How much of a difference the eye makes up for: a dim look stays dimmer than a bright one. */
  readonly share = uniform(0.55);
  /** 1 in a blackout: then white walls are as dark as a black stage. */
  readonly blackout = uniform(0);
  /** What the eye is used to, in one pixel. Another quality goes on from there. */
  readonly eye = new RenderTarget(1, 1, { type: HalfFloatType, depthBuffer: false });

  dispose(): void {
    this.eye.dispose();
  }
}

/** Half the size. The first one keeps single bright pixels from flickering. */
export function shrinkMaterial(source: Texture, isFirst: boolean): NodeMaterial {
  return fillMaterial(
    Fn(() => {
      const pixel = pixelOf(source).toVar();
      const sum = vec3(0).toVar();
      for (const [x, y] of [
        [-1, -1],
        [1, -1],
        [-1, 1],
        [1, 1],
      ] as const) {
        const colour = texture(source, here.add(pixel.mul(vec2(x, y)))).xyz;
        sum.addAssign(isFirst ? min(colour, vec3(60)) : colour);
      }
      return vec4(sum.div(4), 1);
    })(),
  );
}

/** Twice the size, laid over what is there. */
export function growMaterial(source: Texture): NodeMaterial {
  const material = fillMaterial(
    Fn(() => {
      const pixel = pixelOf(source).toVar();
      const sum = vec3(0).toVar();
      for (const [x, y] of [
        [-0.7, 0],
        [0.7, 0],
        [0, -0.7],
        [0, 0.7],
      ] as const) {
        sum.addAssign(texture(source, here.add(pixel.mul(vec2(x, y)))).xyz);
      }
      return vec4(sum.div(4), 0.6);
    })(),
  );
  return layOver(material);
}

function layOver(material: NodeMaterial): NodeMaterial {
  material.transparent = true;
  material.blending = CustomBlending;
  material.blendSrc = SrcAlphaFactor;
  material.blendDst = OneMinusSrcAlphaFactor;
  return material;
}

/** A single pixel that follows the mean brightness. Lit places count and darkness doesn't: a lone spot is no full stage. */
export function eyeMaterial(smallest: Texture, { rate }: Exposure): NodeMaterial {
  const material = fillMaterial(
    Fn(() => {
      const brightness = float(0).toVar();
      const weights = float(1e-4).toVar();
      for (let place = 0; place < 96; place++) {
        const at = vec2(((place % 12) + 0.5) / 12, (Math.floor(place / 12) + 0.5) / 8);
        const light = strongest(texture(smallest, at).xyz).toVar();
        const weight = light.div(light.add(0.05));
        brightness.addAssign(log2(light.add(1e-4)).mul(weight));
        weights.addAssign(weight);
      }
      return vec4(vec3(brightness.div(weights)), rate);
    })(),
  );
  return layOver(material);
}

interface PictureSources {
  /** In true brightness. */
  light: Texture;
  glare: Texture;
  eye: Texture;
  colours: Texture;
}

/** What the screen shows: exposure, tone, the edge around what is selected. */
export function pictureMaterial({ light, glare, eye, colours }: PictureSources, exposure: Exposure): NodeMaterial {
  return fillMaterial(
    Fn(() => {
      const seen = texture(eye, vec2(0.5)).x.toVar();
      const lit = float(-0.4).sub(seen).mul(exposure.share);
      const adapted = mix(lit, float(-5).sub(seen), exposure.blackout).clamp(-1.5, 3);
      const bright = mix(texture(light, here).xyz, texture(glare, here).xyz, 0.06);
      const shown = toned(bright.mul(exposure.factor).mul(exp2(adapted)).toVar()).toVar();
      const pixel = pixelOf(colours).toVar();
      const mark = (x: number, y: number) => isSelected(texture(colours, here.add(pixel.mul(vec2(x, y)))).w);
      const around = max(max(mark(1.5, 0), mark(-1.5, 0)), max(mark(0, 1.5), mark(0, -1.5)));
      shown.assign(mix(shown, vec3(1), around.sub(mark(0, 0)).clamp(0, 1)));
      return vec4(screenColour(shown).add(grain().sub(0.5).div(255)), 1);
    })(),
  );
}

/**
 * Straight up to the knee, then a long shoulder on the strongest colour; only far overshoot bleaches towards white. On
 * each colour by itself it would turn amber yellow and blue violet.
 */
function toned(light: Vec3): Vec3 {
  const knee = 0.55;
  const room = 1 - knee;
  const peak = strongest(light).max(1e-6).toVar();
  const over = peak.sub(knee).max(0);
  const shoulder = float(1).sub(float(room * room).div(over.add(room)));
  const held = select(peak.lessThan(knee), peak, shoulder).toVar();
  // A short toe keeps black black in haze.
  held.mulAssign(held.div(held.add(0.007)));
  const bleach = float(1).sub(float(1).div(peak.sub(held).mul(0.09).add(1)));
  const colour = light.mul(held.div(peak)).toVar();
  // The blue of a lamp lies outside the screen's colours: a little green keeps it as bright as on the stage.
  const blue = colour.z;
  colour.assign(vec3(colour.x.add(blue.mul(0.03)), colour.y.add(blue.mul(0.07)), blue).min(1));
  return mix(colour, vec3(held), bleach);
}

const screenColour = (linear: Vec3): Vec3 => vec3(screenValue(linear.x), screenValue(linear.y), screenValue(linear.z));

const screenValue = (linear: Float): Float =>
  select(
    linear.lessThan(0.0031308),
    linear.mul(12.92),
    pow(linear.max(1e-6), 1 / 2.4)
      .mul(1.055)
      .sub(0.055),
  );

/** Softens edges along the direction in which brightness changes. */
export function smoothMaterial(source: Texture): NodeMaterial {
  return fillMaterial(
    Fn(() => {
      const pixel = pixelOf(source).toVar();
      const at = (x: number, y: number) => texture(source, here.add(pixel.mul(vec2(x, y)))).xyz;
      const brightness = (colour: Vec3) => colour.dot(vec3(0.3, 0.6, 0.1));
      const upperLeft = brightness(at(-1, -1)).toVar();
      const upperRight = brightness(at(1, -1)).toVar();
      const lowerLeft = brightness(at(-1, 1)).toVar();
      const lowerRight = brightness(at(1, 1)).toVar();
      const middle = brightness(at(0, 0));
      const darkest = min(middle, min(min(upperLeft, upperRight), min(lowerLeft, lowerRight)));
      const brightest = max(middle, max(max(upperLeft, upperRight), max(lowerLeft, lowerRight)));
      const x = lowerLeft.add(lowerRight).sub(upperLeft.add(upperRight)).toVar();
      const y = upperLeft.add(lowerLeft).sub(upperRight.add(lowerRight)).toVar();
      const least = max(upperLeft.add(upperRight).add(lowerLeft).add(lowerRight).mul(0.03), 0.008);
      const along = vec2(x, y)
        .div(min(abs(x), abs(y)).add(least))
        .clamp(-6, 6)
        .mul(pixel)
        .toVar();
      const tap = (way: number) => texture(source, here.add(along.mul(way))).xyz;
      const narrow = tap(-1 / 6)
        .add(tap(1 / 6))
        .mul(0.5)
        .toVar();
      const wide = narrow
        .mul(0.5)
        .add(tap(-0.5).add(tap(0.5)).mul(0.25))
        .toVar();
      const result = brightness(wide);
      return vec4(select(result.lessThan(darkest).or(result.greaterThan(brightest)), narrow, wide), 1);
    })(),
  );
}
