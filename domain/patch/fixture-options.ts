import { copyRecord, ownValue } from '../core/maps';
import { clampPercent, isFiniteNumber } from '../core/numbers';
import type { Attribute } from '../records/fixture-types';
import type { Fixture, FixtureAttributeOption, OptionCurve } from '../records/patch';

export const optionCurves: readonly OptionCurve[] = ['linear', 'ease-in', 'ease-out', 'ease-in-out'];

type AttributeRange = Pick<Attribute, 'min' | 'max'>;

export function applyAttributeCurve(value: number, curve: OptionCurve | undefined): number {
  if (!curve || curve === 'linear') return value;
  const x = clampPercent(value) / 100;
  if (curve === 'ease-in') return x * x * 100;
  if (curve === 'ease-out') return (1 - (1 - x) ** 2) * 100;
  return x * x * (3 - 2 * x) * 100;
}

/** The value that the curve bends into this one. */
function unbend(value: number, curve: OptionCurve | undefined): number {
  if (!curve || curve === 'linear') return value;
  const y = clampPercent(value) / 100;
  if (curve === 'ease-in') return Math.sqrt(y) * 100;
  if (curve === 'ease-out') return (1 - Math.sqrt(1 - y)) * 100;
  return (0.5 - Math.sin(Math.asin(1 - 2 * y) / 3)) * 100;
}

export function hasFixtureOptions({ attributeOptions, fixtureFrozen, swapPanTilt }: Fixture): boolean {
  return Boolean(attributeOptions || fixtureFrozen || swapPanTilt);
}

/** The output of an attribute with its option. On a frozen fixture the values that were not stored still move. */
export function optionValue(
  attribute: AttributeRange,
  option: FixtureAttributeOption | undefined,
  fixtureFrozen: boolean,
  current: number,
): number {
  let value = !fixtureFrozen && option?.frozen ? (option.freezeValue ?? current) : current;
  if (!fixtureFrozen && option?.invert) value = attribute.min + attribute.max - value;
  value = applyAttributeCurve(value, option?.curve) + (option?.offset ?? 0);
  return clampPercent(value, option?.lowerLimit ?? attribute.min, option?.upperLimit ?? attribute.max);
}

/** The way back: the value that an attribute must freeze at, so that its other options turn it into this output. */
export function freezeValueFor(
  { min, max }: AttributeRange,
  { invert, curve, offset = 0 }: FixtureAttributeOption,
  output: number,
): number {
  const value = unbend(output - offset, curve);
  return invert ? min + max - value : value;
}

/** Where the output of an attribute is seen: on some fixtures pan and tilt change places last. */
export function outputKey({ swapPanTilt }: Pick<Fixture, 'swapPanTilt'>, key: string): string {
  if (!swapPanTilt) return key;
  return key === 'pan' ? 'tilt' : key === 'tilt' ? 'pan' : key;
}

/** Where a fixture stands that is being frozen, but for the outputs that somebody has given it. */
export function valuesToFreeze(
  fixture: Fixture,
  keys: Iterable<string>,
  live: (key: string) => number | undefined,
  given: Iterable<readonly [key: string, output: number]> = [],
): Record<string, number> {
  const values = copyRecord(fixture.freezeValues);
  const present = fixture.fixtureFrozen ? [] : Array.from(keys, (key) => [key, live(key)] as const);
  for (const [key, output] of [...present, ...given]) {
    if (isFiniteNumber(output)) values[outputKey(fixture, key)] = output;
  }
  return values;
}

/** A frozen fixture stands as it stood: its stored output only stays within the limits. */
export function limitToOption(value: number, attribute: Attribute, fixture: Fixture): number {
  const option = ownValue(fixture.attributeOptions, attribute.key);
  return clampPercent(value, option?.lowerLimit ?? attribute.min, option?.upperLimit ?? attribute.max);
}
