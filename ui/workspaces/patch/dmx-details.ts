/*
 * Turns the attributes of a fixture type into rows of ready-made text, one for each attribute, in
 * channel order. The number of bits sets the highest raw value, from which the default, home and
 * locate percentages and the fallback range are worked out. Function texts come from the most
 * detailed GDTF data there is.
 */
import { clampNumber, roundToHundredth } from '../../../domain/core/numbers';
import type { Attribute, ChannelSet } from '../../../domain/records/fixture-types';

/** A range of raw values and what it does. */
interface DmxRangeText {
  label: string;
  range: string;
  /** The named parts of a function. */
  parts: string;
}

/** One attribute of a fixture type as a manual would print it. */
interface DmxDetail {
  key: string;
  channels: string;
  name: string;
  group: string;
  resolution: string;
  defaultValue: string;
  homeValue: string;
  locateValue: string;
  functions: DmxRangeText[];
}

export function describeDmxChannels(attributes: readonly Attribute[]): DmxDetail[] {
  // Sorts a copy, so the type's own attribute list keeps its order.
  return attributes.toSorted((a, b) => a.channel - b.channel).map(describe);
}

export const hasFineChannels = (attributes: readonly Attribute[]) =>
  attributes.some((attribute) => (attribute.resolution ?? 8) > 8);

function describe(attribute: Attribute): DmxDetail {
  const { key, name, group, channel, min, max } = attribute;
  const fine = attribute.fineChannels ?? (attribute.fineChannel ? [attribute.fineChannel] : []);
  // A stated resolution wins; otherwise each fine channel adds 8 bits. One fine channel gives 16
  // bits and a highest value of 65535.
  const bits = attribute.resolution ?? 8 * (1 + fine.length);
  const highest = 2 ** bits - 1;
  // The raw value respects the attribute's limits, but the percentage is printed as stored. In 16
  // bits, 50% with a maximum of 40 gives "26214 (50%)".
  const value = (percent: number) =>
    `${Math.round((clampNumber(percent, min, max) / 100) * highest)} (${roundToHundredth(percent)}%)`;
  return {
    key,
    channels: [channel, ...fine].join(' / '),
    name,
    group,
    resolution: `${bits} bit`,
    defaultValue: value(attribute.defaultValue),
    homeValue: value(attribute.homeValue),
    locateValue: value(attribute.locateValue),
    functions: describeFunctions(attribute, highest),
  };
}

function describeFunctions({ name, gdtf }: Attribute, highest: number): DmxRangeText[] {
  const functions = gdtf?.channelFunctions ?? [];
  // A single function says no more than the attribute does, so it falls through to the named sets.
  if (functions.length > 1) {
    return functions.map((entry) => ({
      label: entry.label,
      range: rangeOf(entry),
      parts: namedSets(entry.channelSets)
        .map((set) => `${set.label} ${rangeOf(set)}`)
        .join(' · '),
    }));
  }
  const sets = namedSets(gdtf?.channelSets);
  if (sets.length > 0) return sets.map((set) => ({ label: set.label, range: rangeOf(set), parts: '' }));
  const label = `${gdtf?.functionName || gdtf?.displayName || name}:`;
  // With neither functions nor named sets, one line covers the whole range, from 0 to the highest
  // value unless the GDTF data gives limits.
  return [{ label, range: rangeOf({ dmxFrom: gdtf?.dmxFrom ?? 0, dmxTo: gdtf?.dmxTo ?? highest }), parts: '' }];
}

const rangeOf = ({ dmxFrom, dmxTo }: Pick<ChannelSet, 'dmxFrom' | 'dmxTo'>) => `${dmxFrom}-${dmxTo}`;
/**
 * Sets with a missing or blank label are left out, as there would be nothing to print beside their
 * range.
 */
const namedSets = (sets: readonly ChannelSet[] = []) => sets.filter(({ label }) => label?.trim());
