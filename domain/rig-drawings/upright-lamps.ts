import { memoised } from '../core/identity';
import { rotationMatrix } from '../core/matrix';
import type { Personality } from '../records/fixture-types';
import type { Show } from '../records/show';
import { byId } from '../show/show-index';
import { fixtureRotation3D } from '../stage/placement';
import { buildGdtfFixtureModel, modelBeams } from '../visualiser/gdtf-models';
import type { Truss } from './drop-pipes';
import type { PlacedFixture } from './hanging-positions';
import { gdtfModelHeights } from './model-drawing';
import { extentOf } from './svg';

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
    // The desk leaves every lamp unturned that it hangs under a truss.
    return up > 0.5 && truss !== undefined && world.elevation - truss.undersideAt(world) > least;
  });
  return new Set(upright.map(({ fixture }) => fixture.id));
}

/**
 * Makers draw most lamps as they hang from their base, and some as they stand on it. Many bodies are plain boxes around
 * their origin: then only the light tells on which side of it the lamp is.
 */
const isDrawnStanding = memoised((type: Personality): boolean => {
  const model = buildGdtfFixtureModel(type);
  if (!model) return false;
  const { bottom, top } = gdtfModelHeights(model);
  const lights = modelBeams(model).map(({ matrix }) => matrix[14] ?? 0);
  // Unless it is clearly above its base, it hangs.
  const [low, high] = extentOf([bottom, top, ...lights]);
  return low + high > 0.2 * (high - low);
});
