import { fract, screenCoordinate, screenUV, vec2 } from 'three/tsl';
import type { Node } from 'three/webgpu';

export type Float = Node<'float'>;
export type Vec2 = Node<'vec2'>;
export type Vec3 = Node<'vec3'>;
export type Vec4 = Node<'vec4'>;

/** Where this pixel lies in the picture, 0..1. */
export const here: Vec2 = screenUV as unknown as Vec2;

/** 0..1, another for each pixel and spread so evenly that neighbours make up for each other. */
export const grain = (): Float =>
  fract(fract((screenCoordinate as unknown as Vec2).dot(vec2(0.06711056, 0.00583715))).mul(52.9829189));
