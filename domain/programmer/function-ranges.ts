import { clampNumber } from '../core/numbers';
import { normaliseIdentityText } from '../core/text';
import {
  channelFunctionDmxRange,
  chosenPresetValue,
  isChannelFunctionModeActive,
  isPercentInChannelFunction,
} from '../fixtures/channel-functions';
import type { Attribute, ChannelFunction } from '../records/fixture-types';

// A channel that does several things has a control with its functions to choose from.

/** The functions that other attributes allow at present, where there is a choice; else nothing. */
export function functionChoice(
  attribute: Attribute,
  attributes: readonly Attribute[],
  percentOf: (attribute: Attribute) => number,
): ChannelFunction[] | undefined {
  const functions = attribute.gdtf?.channelFunctions ?? [];
  const hasMaster = functions.some(({ modeMaster }) => modeMaster);
  const active = hasMaster
    ? functions.filter((own) => isChannelFunctionModeActive(own, attributes, percentOf))
    : functions;
  return active.length > 1 || hasMaster ? active : undefined;
}

export const functionKey = ({ label, dmxFrom, dmxTo }: ChannelFunction) => `${label}:${dmxFrom}:${dmxTo}`;

const functionAt = (attribute: Attribute, functions: readonly ChannelFunction[] = [], value: number) =>
  functions.find((own) => isPercentInChannelFunction(attribute, own, value));

/**
 * The one that the value lies in; of several the chosen one. A palette, or other fixtures, bring a value of another
 * function, whatever was chosen before.
 */
export function shownFunction(
  attribute: Attribute,
  functions: readonly ChannelFunction[],
  chosen: string | undefined,
  value: number,
): ChannelFunction | undefined {
  const wanted = functions.find((own) => functionKey(own) === chosen);
  if (wanted && isPercentInChannelFunction(attribute, wanted, value)) return wanted;
  return functionAt(attribute, functions, value) ?? wanted ?? functions[0];
}

/** Where a function begins. A gobo stays the same one when it starts to shake. */
export function valueOfFunction(attribute: Attribute, next: ChannelFunction, value: number): number {
  const { min, max } = channelFunctionDmxRange(attribute, next);
  const present = functionAt(attribute, attribute.gdtf?.channelFunctions, value);
  const own =
    attribute.group === 'gobo'
      ? present?.channelSets?.find((set) => isPercentInChannelFunction(attribute, set, value))
      : undefined;
  // "Gobo 3" may be called "Gobo 3 Shake" there, but its picture is the same.
  const same =
    own &&
    (next.channelSets?.find((set) => normaliseIdentityText(set.label) === normaliseIdentityText(own.label)) ??
      next.channelSets?.find((set) => set.imageUrl && set.imageUrl === own.imageUrl));
  return clampNumber(same ? chosenPresetValue(attribute, same.value) : (next.value ?? min), min, max);
}
