/*
 * Finds which source drives a fixture's attribute by way of its DMX channel. It works out the
 * address from the patch, looks that address up in the calculated output, and accepts the record
 * only if it belongs to the attribute asked for.
 */
import { fixtureBreakAddress } from '../../../domain/fixtures/break-address';
import { dmxBreakOf } from '../../../domain/fixtures/shared-channels';
import type { ChannelSource, EngineResult } from '../../../domain/records/light';
import type { Show } from '../../../domain/records/show';
import { targetAttribute, targetFixture } from '../../../domain/show/show-index';

/** Whose value is on the attribute's channel; nothing when it is not this one's. */
export function drivingSource(
  show: Show,
  output: EngineResult,
  targetId: string,
  key: string,
): ChannelSource | undefined {
  const fixture = targetFixture(show, targetId);
  const attribute = targetAttribute(show, targetId, key);
  const start = fixture && attribute && fixtureBreakAddress(fixture, dmxBreakOf(attribute));
  if (!start || attribute.channel <= 0) return undefined;
  // Addresses and channels both count from 1, hence the minus one: a start at 10 and channel 3
  // give address 12.
  const record = output.source(start.universe, start.address + attribute.channel - 1);
  return record?.attribute === key ? record : undefined;
}
