import { rotationMatrix, transformPoint } from '../core/matrix';
import type { Personality } from '../records/fixture-types';
import type { PatchLocation } from '../records/patch';
import type { RigShow } from '../records/rig-drawings';
import type { Vector3 } from '../records/scene';
import { byId } from '../show/show-index';
import { fixtureRotation3D } from '../stage/placement';
import type { PlacedFixture, PositionGeometry } from './hanging-positions';
import { sideTowards } from './stage-sides';

// A moving head looks the same from both sides, and aims the wrong way when it hangs turned by half.

/** Beyond the four sides of the stage, clockwise as on a plan. */
const ways = ['to the audience', 'to stage left', 'upstage', 'to stage right', 'up', 'down'] as const;

export interface Fronts {
  /** For the sheet. */
  sentence?: string;
  /** What its label says of a head, by its id: nothing where it hangs as most do. */
  notes: ReadonlyMap<string, string | undefined>;
}

const isAimed = ({ attributes }: Pick<Personality, 'attributes'>): boolean =>
  attributes.some(({ key }) => key === 'pan' || key === 'tilt');

/** Where the fronts of the moving heads of a position point. */
export function frontsOfHeads(
  { personalities }: Pick<RigShow, 'personalities'>,
  { layoutType }: Pick<PatchLocation, 'layoutType'>,
  { rotation }: Pick<PositionGeometry, 'rotation'>,
  placed: readonly PlacedFixture[],
): Fronts {
  const types = byId(personalities);
  const heads = placed.flatMap(({ fixture, entry }) => {
    const type = types.get(fixture.personalityId);
    return entry && type && isAimed(type) ? [{ id: fixture.id, way: frontOf(fixtureRotation3D(entry), rotation) }] : [];
  });
  const counts = ways.map((_, way) => heads.filter((head) => head.way === way).length);
  const most = counts.indexOf(Math.max(...counts));
  const isMixed = heads.some(({ way }) => way !== most);
  // Around a circle each has a way of its own.
  if (heads.length === 0 || (isMixed && layoutType === 'circle-truss')) {
    return { notes: new Map(heads.map(({ id }) => [id, undefined])) };
  }
  const noteOn = (way: number) => {
    if (way === most) return undefined;
    return Math.max(way, most) < 4 && Math.abs(way - most) === 2 ? 'Other way round' : `Front ${ways[way]}`;
  };
  return {
    sentence: `Moving heads: front ${ways[most]}${isMixed ? ' unless labelled otherwise' : ''}`,
    notes: new Map(heads.map(({ id, way }) => [id, noteOn(way)])),
  };
}

/** Files of lamps show their front to the audience as long as nobody has turned them. */
function frontOf(turned: Vector3, rotation: number): number {
  const { x, y, z } = transformPoint(rotationMatrix({ ...turned, y: -turned.y }), { x: 0, y: 0, z: 1 });
  if (Math.abs(y) > Math.SQRT1_2) return y > 0 ? 4 : 5;
  return sideTowards((Math.atan2(x, z) / Math.PI) * 180, rotation);
}
