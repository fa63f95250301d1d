import type { RemoteAttribute, RemoteChannelFunction } from '../../../domain/remote/snapshot';
import type { Choices } from '../../choices';

// Which functions of an attribute count now, and which values its controls cover.

const TOLERANCE = 0.000001;

/** Tells the functions of an attribute apart. */
export const functionId = ({ label, min, max }: RemoteChannelFunction) => `${label} ${min} ${max}`;

export interface Range {
  min: number;
  max: number;
  /** One of several functions is chosen, and the range is its own. */
  active?: RemoteChannelFunction;
  functions: readonly RemoteChannelFunction[];
}

/** Nothing when other attributes have taken all its functions away. */
export function rangeOf(
  attribute: RemoteAttribute,
  attributes: readonly RemoteAttribute[],
  chosen: Choices['functions'],
): Range | undefined {
  const { key, value, min = 0, max = 100, channelFunctions } = attribute;
  const isGoverned = channelFunctions.some(({ modeMasterKey }) => modeMasterKey !== undefined);
  const functions = channelFunctions.filter(({ modeMasterKey, modeMin = 0, modeMax = 0 }) => {
    const master = attributes.find((other) => other.key === modeMasterKey);
    return !master || (master.value >= modeMin - TOLERANCE && master.value <= modeMax + TOLERANCE);
  });
  if (isGoverned && functions.length === 0) return undefined;
  if (functions.length < 2 && !isGoverned) return { min, max, functions: [], active: functions[0] };
  const active =
    functions.find((one) => functionId(one) === chosen[key]) ??
    functions.find((one) => value >= one.min && value <= one.max) ??
    functions[0];
  return { min: active?.min ?? min, max: active?.max ?? max, active, functions };
}
