import { Box3, Euler, Matrix4, Quaternion, Vector3 } from 'three/webgpu';
import { positive } from '../../../../domain/core/numbers';
import { finiteOr } from '../../../../domain/core/read';
import { defaultTrimHeight } from '../../../../domain/stage/trusses';
import type { FixtureKind } from '../../../../domain/visualiser/fixture-kinds';
import type { Body, BodyShape } from './bodies';
import { frameOfMatrix } from './frames';
import type { BeamSource } from './optics';
import type { PlainBody } from './shapes';
import type { StageEmitter, StageFixture } from './state';

/** What the light of a kind of fixture is like when its file doesn't say. */
interface KindOfLight {
  body: PlainBody;
  /** Kilolumens. */
  flux: number;
  lensRadius: number;
  bell: number;
}

export const kindsOfLight: Readonly<Record<FixtureKind, KindOfLight>> = {
  'moving-head': { body: 'mover', flux: 12, lensRadius: 0.075, bell: 0 },
  batten: { body: 'bar', flux: 14, lensRadius: 0.04, bell: 0.5 },
  profile: { body: 'profile', flux: 8, lensRadius: 0.08, bell: 0 },
  wash: { body: 'can', flux: 9, lensRadius: 0.11, bell: 0.9 },
  par: { body: 'can', flux: 6, lensRadius: 0.09, bell: 0.8 },
  other: { body: 'can', flux: 6, lensRadius: 0.08, bell: 0.5 },
};

/** A body that is there to hang, with the places in its head where light leaves it along -Y. */
export interface FittedBody {
  shape: BodyShape;
  /** What its size of 1 stands for. */
  size: Body['size'];
  /** Metres around it while its head looks straight on, and wherever it looks. */
  bounds: Box3;
  reach: Box3;
  /** Of the whole fixture, and of each emitter in order. */
  lens: Matrix4;
  lenses: readonly Matrix4[];
}

/** Adds the room for a head that turns about `pivot` any way, and is so long. */
export const reachOf = (bounds: Box3, pivot: Vector3, length: number): Box3 =>
  bounds.clone().union(new Box3(pivot, pivot.clone()).expandByScalar(length));

/**
 * Floor fixtures may be given by their middle: this is where a lamp of usual height has it. Plans give their base, and none
 * stands in its floor.
 */
const standingHeight = defaultTrimHeight('upstage-floor');

function hangingOf({ transform, standing, floor = 0 }: StageFixture): { position: Vector3; turn: Quaternion } {
  const { position, rotation } = transform;
  // A number that is none moves nothing.
  const sound = (value: number) => finiteOr(value, 0);
  const turn = new Quaternion().setFromEuler(new Euler(sound(rotation.x), sound(rotation.y), sound(rotation.z)));
  const place = new Vector3(sound(position.x), sound(position.y), sound(position.z));
  if (!standing) return { position: place, turn };
  place.y = Math.max(floor, place.y - standingHeight);
  return { position: place, turn: turn.multiply(upsideDown) };
}

const upsideDown = new Quaternion(1, 0, 0, 0);

export function bodyOf(fixture: StageFixture, { shape, size }: FittedBody, cells: number): Body {
  const { position, turn } = hangingOf(fixture);
  return { shape, position: position.toArray(), hanging: turn.toArray(), size, cells, flux: fluxOf(fixture) };
}

/** One beam for all its light. */
export function wholeBeam(fixture: StageFixture, body: FittedBody, row: number, cells: number): BeamSource {
  const [first] = fixture.emitters;
  const radius = radiusOf(fixture, first) * Math.sqrt(Math.max(1, fixture.emitters.length));
  return {
    ...beamFrom(fixture, body, body.lens, first),
    row,
    lensRadius: Math.min(radius, Math.max(fixture.physical.width, fixture.physical.depth) / 2),
    flux: fluxOf(fixture),
    cells,
    length: fixture.kind === 'batten' && cells > 1 ? fixture.physical.width : 0,
  };
}

/** One beam for each emitter of the model, with a row of numbers for each from `firstRow` on. */
export function emitterBeams(fixture: StageFixture, body: FittedBody, firstRow: number): BeamSource[] {
  return fixture.emitters.map((emitter, index) => ({
    ...beamFrom(fixture, body, body.lenses[index] ?? body.lens, emitter),
    row: firstRow + index,
    lensRadius: radiusOf(fixture, emitter),
    flux: fluxOf(fixture, emitter),
    cells: 0,
    length: 0,
  }));
}

function beamFrom(fixture: StageFixture, { shape, size }: FittedBody, lens: Matrix4, emitter?: StageEmitter) {
  const { position, turn } = hangingOf(fixture);
  const place = new Matrix4().compose(position, turn, new Vector3(1, 1, 1));
  return {
    yoke: frameOfMatrix(place.multiply(stretched(shape.yoke, size)).elements),
    head: frameOfMatrix(stretched(shape.head, size).elements),
    lens: frameOfMatrix(lens.elements),
    bell: kindsOfLight[fixture.kind].bell,
    tungsten: isTungsten(fixture, emitter),
  };
}

/** The joint of a body that has another size: its place grows, its turn stays. */
function stretched(joint: Matrix4, [width, height, depth]: Body['size']): Matrix4 {
  const place = new Vector3().setFromMatrixPosition(joint).multiply(new Vector3(width, height, depth));
  return joint.clone().setPosition(place);
}

const radiusOf = ({ kind }: StageFixture, emitter?: StageEmitter): number =>
  positive(emitter?.sourceRadius ?? emitter?.beam?.physical.beamRadius) ?? kindsOfLight[kind].lensRadius;

/** Kilolumens of one emitter, or of all. */
function fluxOf(fixture: StageFixture, emitter?: StageEmitter): number {
  const { emitters, kind } = fixture;
  const own = (each: StageEmitter) => {
    const lumens = positive(each.beam?.physical.luminousFlux);
    return lumens ? lumens / 1000 : kindsOfLight[kind].flux / emitters.length;
  };
  const flux = emitter ? own(emitter) : emitters.reduce((sum, each) => sum + own(each), 0) || kindsOfLight[kind].flux;
  return Math.min(200, flux);
}

/** A warm lamp that mixes no colours has a filament. */
function isTungsten({ kind, patched }: StageFixture, emitter?: StageEmitter): boolean {
  if (!patched || patched.personality.attributes.some(({ group }) => group === 'colour')) return false;
  const kelvin = positive(emitter?.beam?.physical.colorTemperature);
  return kelvin ? kelvin <= 3400 : kind === 'profile' || kind === 'par';
}
