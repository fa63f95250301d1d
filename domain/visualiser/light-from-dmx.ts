import type { Attribute } from '../records/fixture-types';

/** An attribute's value in percent, as it leaves the console. */
export type ReadPercent = (attribute: Attribute) => number;

export const isCalledMaster = ({ key, name }: Attribute) => /master/i.test(`${key} ${name}`);

/**
 * How bright it is, 0 to 100: the brightest of its own dimmers, behind the ones that are masters. What has no dimmer at
 * all is always open.
 */
export function intensityFromDmx(
  attributes: readonly Attribute[],
  read: ReadPercent,
  isMasterDimmer: (attribute: Attribute) => boolean = isCalledMaster,
): number {
  let own: number | undefined;
  let masters = 1;
  for (const attribute of attributes) {
    if (attribute.group !== 'intensity' || attribute.channel <= 0) continue;
    const level = read(attribute);
    if (isMasterDimmer(attribute)) masters *= level / 100;
    else own = Math.max(own ?? 0, level);
  }
  return (own ?? 100) * masters;
}
