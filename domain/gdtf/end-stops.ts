import type { Attribute } from '../records/fixture-types';
import { channelList, dmxToPercent, highestDmx, percentToDmx } from './channels';

/**
 * Many files rest pan and tilt at an end stop, where a head looks into the ceiling. Then this is its middle: 0°, or half
 * way where the file gives no angles on both sides of that. Any other value stays.
 */
export function offEndStop(attribute: Attribute, value: number): number {
  const { key, gdtf } = attribute;
  const highest = highestDmx(channelList(attribute));
  const raw = percentToDmx(value, highest);
  const move = gdtf?.channelFunctions?.find(({ dmxFrom, dmxTo }) => raw >= dmxFrom && raw <= dmxTo) ?? gdtf;
  if (!/^(pan|tilt)-?\d*$/i.test(move?.attributeName ?? key)) return value;
  const { dmxFrom = 0, dmxTo = highest, physicalFrom = 0, physicalTo = 0 } = move ?? {};
  if (raw !== dmxFrom && raw !== dmxTo) return value;
  const middle = physicalFrom * physicalTo < 0 ? physicalFrom / (physicalFrom - physicalTo) : 0.5;
  return dmxToPercent(Math.round(dmxFrom + (dmxTo - dmxFrom) * middle), highest);
}
