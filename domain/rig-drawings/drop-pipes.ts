import { medianOrDefault, roundToHundredth } from '../core/numbers';
import type { PatchLocation } from '../records/patch';
import type { Show } from '../records/show';
import { standsUpright } from '../stage/placement';
import { endsOfSteel, steelOfLocation } from '../stage/steel';
import { isTrussLayoutType } from '../stage/trusses';
import { depthOnTruss, type PlacedFixture } from './hanging-positions';
import { metresText } from './heights';
import { hasOwnHeight } from './placed-fixtures';

/** Metres from a truss that clamps explain, and lamps whose files measure them from their middle. */
const ownReach = 0.45;

/** Of the deepest truss on which a lamp that stands upright needs no height. What is deeper is a bridge with rails. */
const deepestTruss = 0.5;

/**
 * How far lamps hang from their truss that need a drop pipe or an outrigger, and how high in it those that are on a rail
 * of a bridge, by their ids.
 */
export function waysFromTruss(
  show: Pick<Show, 'sceneObjects' | 'patchLocations'>,
  position: PatchLocation,
  placed: readonly PlacedFixture[],
  aligned: readonly PlacedFixture[],
): Map<string, string[]> {
  const heights = placed.map(({ world }) => world.elevation);
  const [piece, ...others] = isTrussLayoutType(position.layoutType)
    ? steelOfLocation(show, position, medianOrDefault(heights, 0))
    : [];
  if (!piece) return new Map();
  const [{ low: start, high }, { low: end }] = endsOfSteel([piece, ...others]);
  const onTop = ownReach + Math.min(high.y - start.y, deepestTruss);
  const [x, z] = [end.x - start.x, end.z - start.z];
  const undersideAt = (point: PlacedFixture['world']) => {
    const along = ((point.x - start.x) * x + (point.z - start.z) * z) / (x * x + z * z || 1);
    return start.y + along * (end.y - start.y);
  };
  const ways = placed.map((lamp, index): [string, string[]] => {
    const { fixture, world } = lamp;
    const level = aligned[index]?.world;
    if (!level || !hasOwnHeight(lamp)) return [fixture.id, []];
    const below = roundToHundredth(undersideAt(world) - world.elevation);
    const ahead = roundToHundredth(
      position.layoutType === 'straight-truss' ? depthOnTruss(level, position, aligned) : 0,
    );
    const highest = lamp.entry && standsUpright(lamp.entry) ? onTop : ownReach;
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
