import { clampPercent } from '../core/numbers';
import type { Attribute } from '../records/fixture-types';

/** The channels of the attribute, most significant first. */
export function channelList({ channel, fineChannel, fineChannels }: Attribute): number[] {
  if (fineChannels?.length) return [channel, ...fineChannels];
  return fineChannel ? [channel, fineChannel] : [channel];
}

/** Names channels by their offsets in a DMX break. */
export const channelPlace = (dmxBreak: number, offsets: readonly number[]) => `${dmxBreak}:${offsets}`;

/** The highest raw value of a channel with these offsets. */
export const highestDmx = (offsets: readonly number[]) => (offsets.length > 1 ? 2 ** (8 * offsets.length) - 1 : 255);

/** Not rounded. */
export const dmxToPercent = (value: number, highest: number) => clampPercent((value / highest) * 100);

/** The nearest raw value. */
export const percentToDmx = (percent: number, highest: number) => Math.round((clampPercent(percent) / 100) * highest);
