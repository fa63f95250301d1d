import { memoised } from '../core/identity';
import { patchedUniverses } from '../fixtures/break-address';
import type { Show } from '../records/show';
import { planRoutes } from './route-plan';

type Patch = Pick<Show, 'fixtures' | 'dmxUniverses' | 'networkInterfaces' | 'outputDevices'>;

/** The universes with fixtures whose light goes nowhere: switched off, without a route, or behind closed doors. */
export const unsentUniverses = memoised((show: Patch): readonly number[] => {
  const used = patchedUniverses(show.fixtures);
  const routes = planRoutes({ ...show, dmxUniverses: show.dmxUniverses.filter(({ universe }) => used.has(universe)) });
  return [...used].filter((universe) => !routes[universe]?.length).sort((a, b) => a - b);
});

/** Whether light can reach any lamp; a show without lamps lacks none. */
export function isAnythingSent(show: Patch): boolean {
  const unsent = unsentUniverses(show);
  return unsent.length === 0 || patchedUniverses(show.fixtures).size > unsent.length;
}

/** In a few words, for where it stands all the time; nothing when there is nothing to say. */
export function unsentText(universes: readonly number[]): string {
  if (universes.length === 0) return '';
  return `${universes.length > 3 ? `${universes.length} universes` : universes.map((n) => `U${n}`).join(', ')} not sent`;
}
