import { rotationMatrix } from '../core/matrix';
import type { Show } from '../records/show';
import { byId } from '../show/show-index';
import { fixtureRotation3D } from '../stage/placement';
import { isDrawnStanding } from '../visualiser/gdtf-models';
import type { Truss } from './drop-pipes';
import type { PlacedFixture } from './hanging-positions';

/** Metres over the underside of a truss: what is lower is mounted under it. */
const least = 0.05;

/** Those whose bodies are above what they are mounted on, by their ids. */
export function uprightLamps(
  { personalities }: Pick<Show, 'personalities'>,
  truss: Truss | undefined,
  placed: readonly PlacedFixture[],
): ReadonlySet<string> {
  const types = byId(personalities);
  const upright = placed.filter(({ fixture, entry, world }) => {
    if (!entry) return false;
    const { x, y, z } = fixtureRotation3D(entry);
    const up = rotationMatrix({ x, y: -y, z })[5] ?? 1;
    const type = types.get(fixture.personalityId);
    if (!type || !isDrawnStanding(type)) return up < -0.5;
    // Those that hang unturned under their truss have their places from an earlier version of the desk.
    return up > 0.5 && truss?.isDrawn && world.elevation - truss.undersideAt(world) > least;
  });
  return new Set(upright.map(({ fixture }) => fixture.id));
}
