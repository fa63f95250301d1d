import { int, positionGeometry, texture, textureSize, vec2, vec4 } from 'three/tsl';
import { BufferGeometry, Float32BufferAttribute, type Node, NodeMaterial, type Texture } from 'three/webgpu';
import type { Vec2 } from './nodes';

/** One triangle that is larger than the picture. */
export function createFillShape(): BufferGeometry {
  return new BufferGeometry().setAttribute('position', new Float32BufferAttribute([-1, -1, 0, 3, -1, 0, -1, 3, 0], 3));
}

/** For a pass that fills the whole picture. */
export function fillMaterial(colour: Node<'vec4'>): NodeMaterial {
  const material = new NodeMaterial();
  material.vertexNode = vec4(positionGeometry.xy, 0, 1);
  material.depthTest = false;
  material.depthWrite = false;
  material.fragmentNode = colour;
  return material;
}

/** In pixels. Asked on the card, because pictures change their size and shaders don't. */
export const sizeOf = (picture: Texture): Vec2 => vec2(textureSize(texture(picture), int(0)) as unknown as Vec2);

/** One pixel as a share of the picture. */
export const pixelOf = (picture: Texture): Vec2 => vec2(1).div(sizeOf(picture));
