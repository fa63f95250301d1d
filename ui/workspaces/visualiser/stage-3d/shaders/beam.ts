import { cross, float, floor, fract, If, int, log2, max, mix, smoothstep, sqrt, uniform, vec2, vec3 } from 'three/tsl';
import type { Node } from 'three/webgpu';
import { lampCellCount } from '../../../../../domain/visualiser/lamp-values';
import { beamTexels } from '../beam-rows';
import { GoboPictures } from './gobo-pictures';
import type { Float, Vec2, Vec3, Vec4 } from './nodes';
import { NumberTable } from './number-table';
import { Smoke } from './smoke';
import { SolidsField } from './solids-field';

/** What the shaders of beams read. */
export class BeamInputs {
  readonly rows = new NumberTable(beamTexels);
  readonly cells = new NumberTable(lampCellCount);
  readonly gobos = new GoboPictures();
  readonly smoke = new Smoke();
  readonly solids = new SolidsField();
  /** Share of the light that is scattered in a metre. */
  readonly haze = uniform(0.018);
  /** 0 for even haze, 1 for clouds. */
  readonly clouds = uniform(0.7);
  /** Seconds. */
  readonly time = uniform(0);

  dispose(): void {
    for (const part of [this.rows, this.cells, this.gobos, this.smoke, this.solids]) part.dispose();
  }
}

/** The numbers of a beam, written by `optics.ts`, under the names of the formulas. */
export function readBeam(texel: (index: number) => Vec4) {
  const [first, second, third, fourth] = [texel(0), texel(1), texel(2), texel(3)];
  const [fifth, sixth, seventh, last] = [texel(4), texel(5), texel(6), texel(10)];
  return {
    /** Where its edges would meet, behind the lens. */
    tip: first.xyz,
    /** Tangent of half the angle. */
    slope: first.w,
    axis: second.xyz,
    /** From the tip along the axis to the lens, and to the end. */
    near: second.w,
    far: third.w,
    right: third.xyz,
    up: cross(second.xyz, third.xyz),
    light: fourth.xyz,
    lens: fourth.w,
    softness: fifth.x,
    focus: fifth.y,
    defocus: fifth.z,
    bell: fifth.w,
    gobo: sixth.x,
    goboTurn: sixth.yz,
    row: sixth.w,
    goboPlace: seventh.xy,
    /** Half the length of a bar, 0 for a round beam. */
    half: seventh.z,
    /** Of a bar; of a round beam the share of light that its gobo lets through. */
    cells: seventh.w,
    gobo2: last.x,
    gobo2Turn: last.yz,
    gobo2Shift: last.w,
  };
}

export type Beam = ReturnType<typeof readBeam>;

/** The four framing blades: the direction of each edge across the field, and how far it lies from the middle. */
export function readBlades(texel: (index: number) => Vec4): { edge: Vec2; distance: Float }[] {
  const [a, b, c] = [texel(7), texel(8), texel(9)];
  return [
    { edge: a.xy, distance: a.z },
    { edge: vec2(a.w, b.x), distance: b.y },
    { edge: b.zw, distance: c.x },
    { edge: c.yz, distance: c.w },
  ];
}

/** Blades that aren't in lie far outside. */
export function hasBlades(blades: readonly { distance: Float }[]): Node<'bool'> {
  const nearest: Float = blades.reduce<Float>((least, { distance }) => least.min(distance), float(9));
  return nearest.lessThan(5);
}

/** A direction as the beam sees it: across, up and along its axis. */
export const inBeam = (beam: Beam, direction: Vec3): Vec3 =>
  vec3(direction.dot(beam.right), direction.dot(beam.up), direction.dot(beam.axis));

const turned = (place: Vec2, turn: Vec2): Vec2 =>
  vec2(place.x.mul(turn.x).sub(place.y.mul(turn.y)), place.x.mul(turn.y).add(place.y.mul(turn.x)));

/** From the field, whose rim is at 1, to the picture of the gobo. */
export const onGobo = (beam: Beam, field: Vec2): Vec2 => turned(field, beam.goboTurn).add(beam.goboPlace);

const onSecondGobo = (beam: Beam, field: Vec2): Vec2 => turned(field.add(vec2(beam.gobo2Shift, 0)), beam.gobo2Turn);

/** What the gobos let through around a place of the field. `width` is how many pixels of them are seen as one. */
export function throughGobos({ gobos }: BeamInputs, beam: Beam, field: Vec2, width: Float): Float {
  const level = log2(width.add(1));
  const light = float(1).toVar();
  If(beam.gobo.greaterThanEqual(0), () => {
    light.assign(gobos.picture(beam.gobo, onGobo(beam, field), level));
  });
  If(beam.gobo2.greaterThanEqual(0), () => {
    light.mulAssign(gobos.picture(beam.gobo2, onSecondGobo(beam, field), level.add(1)));
  });
  return light;
}

/** How far out of focus the picture is at a distance from the tip, as a share of the field's radius. */
export const blurAt = (beam: Beam, distance: Float): Float =>
  beam.softness.add(beam.defocus.mul(float(1).div(distance).sub(beam.focus).abs())).min(0.9);

/** Light across the field: even with a soft rim, or bell-shaped. Both carry the same total. */
export function fieldLight(beam: Beam, radiusSquared: Float, blur: Float): Float {
  const rim = blur.mul(-0.5).add(1);
  // What a rim of this softness leaves over.
  const total = rim.mul(rim).mul(blur.mul(-0.17).add(1)).max(0.5);
  const inside = smoothstep(0, blur.mul(1.5), float(1).sub(sqrt(radiusSquared)));
  const even = inside.mul(float(1.4).sub(radiusSquared.mul(0.8))).div(total);
  const bell = float(1).sub(radiusSquared).max(0).pow(2).mul(3);
  return mix(even, bell, beam.bell);
}

/** The colour of a bar at a place along it, -1..1. It mixes its cells more the wider they have spread. */
export function barColour({ cells }: BeamInputs, beam: Beam, place: Float, spread: Float): Vec3 {
  const sum = vec3(0).toVar();
  for (const side of [-0.8, 0, 0.8]) {
    const at = place.add(spread.mul(side)).mul(0.5).add(0.5).clamp(0, 0.999).mul(beam.cells).sub(0.5).max(0);
    const first = floor(at);
    const colour = (cell: Float) => cells.at(int(cell.min(beam.cells.sub(1))), int(beam.row)).xyz;
    sum.addAssign(mix(colour(first), colour(first.add(1)), fract(at)));
  }
  return sum.div(3);
}

/** How far the cells of a bar have spread at a distance. */
export const barSpread = (beam: Beam, distance: Float): Float =>
  beam.slope.mul(distance).div(beam.half.add(beam.slope.mul(distance)));

export const strongest = (colour: Vec3): Float => max(colour.x, max(colour.y, colour.z));
