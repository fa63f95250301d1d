import {
  abs,
  Discard,
  Fn,
  float,
  If,
  instanceIndex,
  int,
  max,
  mix,
  normalize,
  positionGeometry,
  select,
  texture,
  varying,
  vec2,
  vec3,
  vec4,
} from 'three/tsl';
import {
  AddEquation,
  BackSide,
  CustomBlending,
  Float32BufferAttribute,
  FrontSide,
  GreaterDepth,
  InstancedBufferGeometry,
  NodeMaterial,
  OneFactor,
  type Texture,
} from 'three/webgpu';
import { type Beam, type BeamInputs, readBeam, readBlades } from './beam';
import { type HazeOptions, hazeAlong } from './haze';
import { here, type Vec3, type Vec4 } from './nodes';
import { isGlossy } from './solid';
import { lightAt } from './surface';
import type { ViewUniforms } from './view';

const sides = 12;

/** A closed prism from the lens to the end of a beam, once for each. Only its back is drawn: the eye may be inside. */
export function createHull(): InstancedBufferGeometry {
  const corners: number[] = [];
  const index: number[] = [];
  const outside = 1 / Math.cos(Math.PI / sides);
  for (const end of [0, 1]) {
    for (let side = 0; side < sides; side++) {
      const angle = Math.PI / 4 + (side / sides) * 2 * Math.PI;
      corners.push(Math.cos(angle) * outside, Math.sin(angle) * outside, end);
    }
  }
  for (let side = 0; side < sides; side++) {
    const next = (side + 1) % sides;
    index.push(side, next, sides + next, side, sides + next, sides + side);
    if (side > 1) index.push(0, side, side - 1, sides, sides + side - 1, sides + side);
  }
  const hull = new InstancedBufferGeometry();
  hull.setAttribute('position', new Float32BufferAttribute(corners, 3));
  hull.setIndex(index);
  hull.instanceCount = 0;
  return hull;
}

/** What the solids have left behind for each pixel. */
export interface SolidTextures {
  colours: Texture;
  normals: Texture;
  depths: Texture;
}

/** The light of all beams in haze. In the mirror it is what the floor shows of them. */
export function hazeMaterial(
  inputs: BeamInputs,
  view: ViewUniforms,
  { depths }: SolidTextures,
  options: HazeOptions,
  isMirror = false,
): NodeMaterial {
  const { material, place, beam, blades } = hullMaterial(inputs, view, isMirror);
  material.fragmentNode = Fn(() => {
    const eye = isMirror ? view.eye.mul(vec3(1, -1, 1)) : view.eye;
    const direction = normalize(place.sub(eye)).toVar();
    // Plan views look through a long lens from far away: numbers stay small from the near plane on.
    const start = eye.add(direction.mul(view.near)).toVar();
    const span = {
      from: (isMirror ? start.y.negate().div(direction.y.max(0.001)) : float(0)).toVar(),
      to: (isMirror ? float(60) : view.distance(depths, here, direction).sub(view.near)).toVar(),
      clear: view.clearAir,
    };
    return shown(hazeAlong(inputs, beam, blades, start, direction, span, options));
  })();
  return material;
}

/** The light of all beams on what they meet. */
export function surfaceMaterial(
  inputs: BeamInputs,
  view: ViewUniforms,
  { colours, normals, depths }: SolidTextures,
  shadowSteps: number,
): NodeMaterial {
  const { material, place, beam, blades } = hullMaterial(inputs, view);
  onlyInFront(material);
  material.fragmentNode = Fn(() => {
    const direction = normalize(place.sub(view.eye)).toVar();
    const point = view.eye.add(direction.mul(view.distance(depths, here, direction)));
    const surface = () => ({
      normal: texture(normals, here).level(int(0)).xyz.toVar(),
      gloss: select(isGlossy(texture(colours, here).level(int(0)).w), float(1), float(0)),
    });
    return shown(lightAt(inputs, beam, blades, point, view.eye, surface, shadowSteps));
  })();
  return material;
}

/** Counts the beams behind each pixel: what they cost. */
export function countMaterial(inputs: BeamInputs, view: ViewUniforms): NodeMaterial {
  const { material } = hullMaterial(inputs, view);
  material.fragmentNode = vec4(1, 1, 1, 1);
  return material;
}

/** What lies behind the far side of a beam can't be lit by it: the depth test drops it before anything is computed. */
function onlyInFront(material: NodeMaterial): void {
  material.depthTest = true;
  material.depthFunc = GreaterDepth;
}

function shown(light: Vec3): Vec4 {
  const colour = light.toVar();
  If(colour.x.add(colour.y).add(colour.z).lessThanEqual(0), () => {
    Discard();
  });
  return vec4(colour, 1);
}

interface HullMaterial {
  material: NodeMaterial;
  /** Of the pixel, on the hull. */
  place: Vec3;
  beam: Beam;
  blades: ReturnType<typeof readBlades>;
}

function hullMaterial(inputs: BeamInputs, view: ViewUniforms, isMirror = false): HullMaterial {
  const texel = (index: number) => inputs.rows.at(index, int(instanceIndex));
  const { tip, axis, right, up, near, far, slope, half } = readBeam(texel);
  const corner = positionGeometry;
  const way = mix(near, far, corner.z);
  const radius = slope.mul(way);
  const square = corner.xy.div(max(abs(corner.x), abs(corner.y))).mul(vec2(half.add(radius), radius));
  const across = select(half.greaterThan(0), square, corner.xy.mul(radius));
  const world = tip.add(right.mul(across.x)).add(up.mul(across.y)).add(axis.mul(way));
  const material = new NodeMaterial();
  material.vertexNode = view.toClip.mul(vec4(isMirror ? world.mul(vec3(1, -1, 1)) : world, 1));
  material.side = isMirror ? FrontSide : BackSide;
  addUp(material);
  // The same for the whole beam: handed over once, not read again for each pixel.
  const flat = new Map(
    [0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10].map((index) => [index, varying(texel(index)).setInterpolation('flat')]),
  );
  const read = (index: number) => flat.get(index) as Vec4;
  return { material, place: varying(world), beam: readBeam(read), blades: readBlades(read) };
}

/** Light adds up, whatever comes first. */
export function addUp(material: NodeMaterial): void {
  material.depthTest = false;
  material.depthWrite = false;
  material.transparent = true;
  material.blending = CustomBlending;
  material.blendSrc = OneFactor;
  material.blendDst = OneFactor;
  material.blendEquation = AddEquation;
}
