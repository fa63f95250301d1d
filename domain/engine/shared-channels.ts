import type { Attribute } from '../fixtures/records';

export function dmxBreakOf(attribute: Attribute): number {
  return attribute.gdtf?.dmxBreak ?? 1;
}

const known = new WeakMap<readonly Attribute[], Attribute[][]>();

/** A unit's attributes by the DMX channel that they share; those without a channel are left out. */
export function sharedChannels(attributes: readonly Attribute[]): readonly Attribute[][] {
  let channels = known.get(attributes);
  if (!channels) {
    const groups = new Map<string, Attribute[]>();
    for (const attribute of attributes) {
      if (!(attribute.channel > 0)) continue;
      const place = `${dmxBreakOf(attribute)}:${attribute.channel}`;
      const group = groups.get(place);
      if (group) group.push(attribute);
      else groups.set(place, [attribute]);
    }
    channels = [...groups.values()];
    known.set(attributes, channels);
  }
  return channels;
}

/**
 * The bits of an attribute's value and its channels within the DMX break, most significant first. There are never more
 * bits than the channels can carry, or the coarse channel would get the lowest ones.
 */
export function attributeChannels(attribute: Attribute): { bits: number; channels: number[] } {
  const { channel, fineChannel, fineChannels, resolution } = attribute;
  const fineOnes = (fineChannels ?? []).filter((fine) => fine > 0);
  const channels = [channel, ...(fineOnes.length === 0 && fineChannel ? [fineChannel] : fineOnes)];
  const bits = resolution ?? 8 * (1 + fineOnes.length);
  const bytes = Math.max(1, Math.min(Math.ceil(bits / 8), channels.length));
  return { bits: 8 * bytes, channels: channels.slice(0, bytes) };
}
