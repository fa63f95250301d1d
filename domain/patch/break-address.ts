import type { DmxBreakPatch, Fixture } from './records';

/** Where a DMX break of a fixture starts; nothing when that break is not patched. */
export function fixtureBreakAddress(
  fixture: Pick<Fixture, 'universe' | 'address' | 'dmxBreaks'>,
  dmxBreak: number,
): DmxBreakPatch | undefined {
  if (dmxBreak === 1) return { universe: fixture.universe, address: fixture.address };
  return fixture.dmxBreaks?.[dmxBreak];
}
