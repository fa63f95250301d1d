import { roundToHundredth } from '../core/numbers';
import type { PatchLocation } from '../records/patch';
import type { Vector3 } from '../records/scene';
import type { Show } from '../records/show';
import { endsOfSteel, steelOfLocation } from '../stage/steel';
import { isTrussLayoutType } from '../stage/trusses';
import type { Way } from './fronts';
import { depthOnTruss, type PlacedFixture } from './hanging-positions';
import { metresText } from './heights';
import { hasOwnHeight, heightOfMost } from './placed-fixtures';

/** Metres from a truss that clamps explain, and lamps whose files measure them from their middle. */
const ownReach = 0.45;

/** Of the deepest truss on which a lamp that stands upright needs no height. What is deeper is a bridge with rails. */
const deepestTruss = 0.5;

/** What a truss position hangs on, as its lamps need to know it. */
export interface Truss {
  /** One that nobody has drawn hangs where most of its lamps do. */
  isDrawn: boolean;
  /** Metres from its underside to its top. */
  depth: number;
  undersideAt(point: { x: number; z: number }): number;
  /** Of its underside; none where nobody has drawn it. */
  ends: readonly Vector3[];
}

/** Nothing for other positions. */
export function trussOfLamps(
  show: Pick<Show, 'sceneObjects' | 'patchLocations'>,
  position: PatchLocation,
  placed: readonly PlacedFixture[],
): Truss | undefined {
  if (!isTrussLayoutType(position.layoutType)) return undefined;
  const height = heightOfMost(placed, 0);
  const [piece, ...others] = steelOfLocation(show, position, height);
  if (!piece) return { isDrawn: false, depth: 0, undersideAt: () => height, ends: [] };
  const [{ low: start, high }, { low: end }] = endsOfSteel([piece, ...others]);
  const [x, z] = [end.x - start.x, end.z - start.z];
  return {
    isDrawn: true,
    depth: high.y - start.y,
    ends: [start, end],
    undersideAt(point) {
      const along = ((point.x - start.x) * x + (point.z - start.z) * z) / (x * x + z * z || 1);
      return start.y + along * (end.y - start.y);
    },
  };
}

/**
 * How far lamps hang from their truss that need a drop pipe or an outrigger, and how high in it those that are on a rail
 * of a bridge, by their ids.
 */
export function waysFromTruss(
  truss: Truss | undefined,
  position: PatchLocation,
  placed: readonly PlacedFixture[],
  aligned: readonly PlacedFixture[],
  bodies: ReadonlyMap<string, Way>,
): Map<string, string[]> {
  if (!truss) return new Map();
  const onTop = ownReach + Math.min(truss.depth, deepestTruss);
  const ways = placed.map((lamp, index): [string, string[]] => {
    const { fixture, world } = lamp;
    const level = aligned[index]?.world;
    if (!level || !hasOwnHeight(lamp)) return [fixture.id, []];
    const below = roundToHundredth(truss.undersideAt(world) - world.elevation);
    const ahead = roundToHundredth(
      position.layoutType === 'straight-truss' ? depthOnTruss(level, position, aligned) : 0,
    );
    const highest = bodies.get(fixture.id) === 'up' ? onTop : ownReach;
    const words = [
      below > ownReach ? `${metresText(below)} below truss` : '',
      -below > highest ? `${metresText(-below)} above ${truss.isDrawn ? 'underside' : 'truss'}` : '',
      Math.abs(ahead) > ownReach
        ? `${metresText(Math.abs(ahead))} ${ahead > 0 ? 'in front of' : 'behind'} truss centre line`
        : '',
    ];
    return [fixture.id, words.filter(Boolean)];
  });
  return new Map(ways);
}
