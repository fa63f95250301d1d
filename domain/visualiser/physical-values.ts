import { clampPercent } from '../core/numbers';
import { dmxMaximumValue, isPercentInChannelFunction, physicalValueAtDmx } from '../fixtures/channel-functions';
import type { Attribute } from '../fixtures/records';
import { attributeChannels } from '../fixtures/shared-channels';
import type { ReadPercent } from './light-from-dmx';

/**
 * What a value means in degrees, hertz or metres. The fallback is the range of the whole channel for a type that does not
 * say.
 */
export function physicalValueAtPercent(attribute: Attribute, percent = 50, fallbackFrom = 0, fallbackTo = 1): number {
  const value = clampPercent(percent);
  const maximum = dmxMaximumValue(attribute);
  const active = attribute.gdtf?.channelFunctions?.find((own) => isPercentInChannelFunction(attribute, own, value));
  const physical = physicalValueAtDmx(attribute, (value / 100) * maximum, maximum, active);
  return physical ?? fallbackFrom + ((fallbackTo - fallbackFrom) * value) / 100;
}

/**
 * The attribute's value in percent, from the bytes of a universe and the address at which its DMX break starts. Without
 * a byte there it is the fallback.
 */
export function attributePercentFromDmx(
  attribute: Attribute,
  bytes: ArrayLike<number | undefined> | undefined,
  address: number,
  fallback = attribute.homeValue,
): number {
  const { channels } = attributeChannels(attribute);
  let raw = 0;
  for (const channel of channels) {
    const byte = channel > 0 ? bytes?.[address + channel - 2] : undefined;
    if (byte === undefined) return fallback;
    raw = raw * 256 + byte;
  }
  return (raw / (256 ** channels.length - 1)) * 100;
}

/** Reads the attributes of a lamp that is patched at that address. */
export function percentsFromDmx(bytes: ArrayLike<number | undefined>, address: number): ReadPercent {
  return (attribute) => attributePercentFromDmx(attribute, bytes, address);
}
