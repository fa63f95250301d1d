import { mapUnchanged, withFields } from '../core/identity';
import type { Attribute, ChannelSet } from '../records/fixture-types';

interface FunctionRange {
  dmxFrom?: number;
  dmxTo?: number;
  channelSets?: ChannelSet[];
}

/**
 * Some files give a function no end. It then reaches as far as its channel sets, and each set up to the next. The
 * attribute itself comes back when nothing is to be mended.
 */
export function normaliseGdtfAttributeData(attribute: Attribute): Attribute {
  if (!attribute.gdtf) return attribute;
  const gdtf = repairFunctionRange(attribute.gdtf);
  const channelFunctions = gdtf.channelFunctions && mapUnchanged(gdtf.channelFunctions, repairFunctionRange);
  return withFields(attribute, { gdtf: withFields(gdtf, { channelFunctions }) });
}

function repairFunctionRange<T extends FunctionRange>(range: T): T {
  const { dmxFrom, dmxTo, channelSets = [] } = range;
  if (dmxFrom === undefined || dmxFrom !== dmxTo) return range;
  const end = Math.max(...channelSets.flatMap((set) => [set.dmxFrom, set.dmxTo]).filter(Number.isFinite));
  if (end <= dmxTo) return range;
  return {
    ...range,
    dmxTo: end,
    channelSets: channelSets.map((set, index) => {
      if (!(set.dmxTo < set.dmxFrom)) return set;
      const next = channelSets[index + 1];
      return { ...set, dmxTo: Math.max(set.dmxFrom, next ? next.dmxFrom - 1 : end) };
    }),
  };
}
