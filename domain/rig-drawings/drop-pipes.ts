import { medianOrDefault, roundToHundredth } from '../core/numbers';
import type { PatchLocation } from '../records/patch';
import type { Show } from '../records/show';
import { endsOfSteel, steelOfLocation } from '../stage/steel';
import { isTrussLayoutType } from '../stage/trusses';
import { depthOnTruss, type PlacedFixture } from './hanging-positions';
import { metresText } from './heights';
import { hasOwnHeight } from './placed-fixtures';

/** Metres from a truss that clamps explain, and lamps whose files measure them from their middle. */
const ownReach = 0.45;

/** Of the deepest truss on which a lamp that stands upright needs no height. What is deeper is a bridge with rails. */
const deepestTruss = 0.5;

/** The steel of a truss position as its lamps need to know it. */
export interface Truss {
  /** Metres from its underside to its top. */
  depth: number;
  undersideAt(point: PlacedFixture['world']): number;
}

/** Nothing where nobody has drawn one. */
export function trussOfLamps(
  show: Pick<Show, 'sceneObjects' | 'patchLocations'>,
  position: PatchLocation,
  placed: readonly PlacedFixture[],
): Truss | undefined {
  const heights = placed.map(({ world }) => world.elevation);
  const [piece, ...others] = isTrussLayoutType(position.layoutType)
    ? steelOfLocation(show, position, medianOrDefault(heights, 0))
    : [];
  if (!piece) return undefined;
  const [{ low: start, high }, { low: end }] = endsOfSteel([piece, ...others]);
  const [x, z] = [end.x - start.x, end.z - start.z];
  return {
    depth: high.y - start.y,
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
  upright: ReadonlySet<string>,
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
    const highest = upright.has(fixture.id) ? onTop : ownReach;
    const words = [
      below > ownReach ? `${metresText(below)} below truss` : '',
      -below > highest ? `${metresText(-below)} above underside` : '',
      Math.abs(ahead) > ownReach
        ? `${metresText(Math.abs(ahead))} ${ahead > 0 ? 'in front of' : 'behind'} truss centre line`
        : '',
    ];
    return [fixture.id, words.filter(Boolean)];
  });
  return new Map(ways);
}
