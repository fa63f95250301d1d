import type { Show } from '../records/show';
import { byId } from '../show/show-index';
import { bodyTowards, mostTilt } from '../stage/mounted-bodies';
import { isMovingHead } from '../visualiser/fixture-kinds';
import { isDrawnStanding } from '../visualiser/gdtf-models';
import type { Truss } from './drop-pipes';
import { type Way, wayOf, ways } from './fronts';
import type { PlacedFixture, PositionGeometry } from './hanging-positions';

/** Metres over the underside of a truss: what is lower is mounted under it. */
const least = 0.05;

/**
 * Where the bodies of lamps are, seen from what they are mounted on, by their ids; nothing for those that hang. Other lamps
 * than moving heads are tilted to aim them, and are only known to stand.
 */
export function bodiesOfLamps(
  { personalities }: Pick<Show, 'personalities'>,
  truss: Truss | undefined,
  { rotation }: Pick<PositionGeometry, 'rotation'>,
  placed: readonly PlacedFixture[],
): ReadonlyMap<string, Way> {
  const types = byId(personalities);
  const bodies = placed.flatMap(({ fixture, entry, world }): [string, Way][] => {
    if (!entry) return [];
    const type = types.get(fixture.personalityId);
    const isStanding = type !== undefined && isDrawnStanding(type);
    const way = ways[wayOf(bodyTowards(type, entry), mostTilt, rotation)];
    if (!way || way === 'down') return [];
    if (way !== 'up') return type && isMovingHead(type) ? [[fixture.id, way]] : [];
    // Those that hang unturned have their places from an earlier version of the desk.
    const isOnTop = truss ? truss.isDrawn && world.elevation - truss.undersideAt(world) > least : fixture.mvrUuid;
    return isStanding && !isOnTop ? [] : [[fixture.id, way]];
  });
  return new Map(bodies);
}
