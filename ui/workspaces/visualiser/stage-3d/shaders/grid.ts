import {
  abs,
  Discard,
  Fn,
  float,
  fract,
  fwidth,
  If,
  max,
  min,
  positionGeometry,
  screenUV,
  smoothstep,
  texture,
  varying,
  vec3,
  vec4,
} from 'three/tsl';
import { DoubleSide, NodeMaterial, PlaneGeometry, type Texture } from 'three/webgpu';
import type { Float, Vec2 } from './nodes';
import type { ViewUniforms } from './view';

/** Metres. */
const size = 40;

/** Lines on the floor, a metre apart, each fifth one stronger. They are no part of the stage: no lamp lights them. */
export function createGrid(view: ViewUniforms, depths: Texture): { shape: PlaneGeometry; material: NodeMaterial } {
  const material = new NodeMaterial();
  const place = positionGeometry.xy.mul(size).add(view.middle.xz);
  const clip = view.toClip.mul(vec4(place.x, 0.004, place.y, 1));
  material.vertexNode = clip;
  material.side = DoubleSide;
  material.transparent = true;
  material.depthTest = false;
  material.depthWrite = false;
  const onFloor = varying(place);
  const depth = varying(clip.w);
  material.fragmentNode = Fn(() => {
    const nearest = texture(depths, screenUV).x;
    // What stands before it hides it; a little more room for the floor itself.
    If(nearest.greaterThan(0).and(depth.greaterThan(nearest.mul(1.002).add(0.02))), () => {
      Discard();
    });
    const strength = max(lines(onFloor, 1).mul(0.16), lines(onFloor, 5).mul(0.3));
    return vec4(vec3(0.75, 0.8, 0.86), strength);
  })();
  return { shape: new PlaneGeometry(1, 1), material };
}

/** 1 on a line, and 0 where so many would be one grey. */
function lines(place: Vec2, distance: number): Float {
  const scaled = place.div(distance);
  const width = fwidth(scaled).toVar();
  const away = abs(fract(scaled.add(0.5)).sub(0.5)).div(width.max(1e-6));
  const nearest = min(away.x, away.y);
  const crowd = smoothstep(0.5, 0.15, max(width.x, width.y));
  return float(1).sub(nearest.min(1)).mul(crowd);
}
