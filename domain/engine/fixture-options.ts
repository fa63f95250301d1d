import { ownValue } from '../core/maps';
import { clampPercent } from '../core/numbers';
import type { Attribute } from '../records/fixture-types';
import type { Fixture, FixtureAttributeOption, OptionCurve } from '../records/patch';

export function applyAttributeCurve(value: number, curve: OptionCurve | undefined): number {
  if (!curve || curve === 'linear') return value;
  const x = clampPercent(value) / 100;
  if (curve === 'ease-in') return x * x * 100;
  if (curve === 'ease-out') return (1 - (1 - x) ** 2) * 100;
  return x * x * (3 - 2 * x) * 100;
}

export function hasFixtureOptions({ attributeOptions, fixtureFrozen, swapPanTilt }: Fixture): boolean {
  return Boolean(attributeOptions || fixtureFrozen || swapPanTilt);
}

/** The output of an attribute with its option. On a frozen fixture the values that were not stored still move. */
export function optionValue(
  attribute: Attribute,
  option: FixtureAttributeOption | undefined,
  fixtureFrozen: boolean,
  current: number,
): number {
  let value = !fixtureFrozen && option?.frozen ? (option.freezeValue ?? current) : current;
  if (!fixtureFrozen && option?.invert) value = attribute.min + attribute.max - value;
  value = applyAttributeCurve(value, option?.curve) + (option?.offset ?? 0);
  return clampPercent(value, option?.lowerLimit ?? attribute.min, option?.upperLimit ?? attribute.max);
}

/** A frozen fixture stands as it stood: its stored output only stays within the limits. */
export function limitToOption(value: number, attribute: Attribute, fixture: Fixture): number {
  const option = ownValue(fixture.attributeOptions, attribute.key);
  return clampPercent(value, option?.lowerLimit ?? attribute.min, option?.upperLimit ?? attribute.max);
}
