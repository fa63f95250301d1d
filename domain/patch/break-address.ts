import type { DmxBreakPatch, Fixture } from './records';

/** Where a DMX break of a fixture starts; nothing when that break is not patched. */
export function fixtureBreakAddress(
  fixture: Pick<Fixture, 'universe' | 'address' | 'dmxBreaks'>,
  dmxBreak: number,
): DmxBreakPatch | undefined {
  if (dmxBreak === 1) return { universe: fixture.universe, address: fixture.address };
  return fixture.dmxBreaks?.[dmxBreak];
}

/** The universes with an address of a fixture, further DMX breaks included. */
export function patchedUniverses(fixtures: readonly Pick<Fixture, 'universe' | 'dmxBreaks'>[]): Set<number> {
  const patched = new Set<number>();
  for (const { universe, dmxBreaks } of fixtures) {
    patched.add(universe);
    if (dmxBreaks) for (const place of Object.values(dmxBreaks)) patched.add(place.universe);
  }
  return patched;
}
