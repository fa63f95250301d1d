import type { Attribute, Personality } from '../records/fixture-types';
import type { Fixture, FixtureAttributeOption } from '../records/patch';
import { findPersonalityAttribute } from './attribute-targets';

/** Whether an option makes a difference for its attribute. */
export function isAttributeOptionConfigured(
  { invert, frozen, offset, curve, lowerLimit, upperLimit }: FixtureAttributeOption,
  { min, max }: Pick<Attribute, 'min' | 'max'>,
): boolean {
  const isBent = (offset ?? 0) !== 0 || (curve ?? 'linear') !== 'linear';
  return Boolean(invert || frozen) || isBent || (lowerLimit ?? min) !== min || (upperLimit ?? max) !== max;
}

/** What a fixture does otherwise than its type, in a few words. */
export function describeFixtureOptions(fixture: Fixture, personality: Personality): string {
  const texts: string[] = [];
  if (fixture.swapPanTilt) texts.push('Pan ↔ Tilt');
  if (fixture.fixtureFrozen) texts.push('Fixture frozen');
  for (const [key, option] of Object.entries(fixture.attributeOptions ?? {})) {
    const attribute = findPersonalityAttribute(personality, key);
    if (!attribute || !isAttributeOptionConfigured(option, attribute)) continue;
    texts.push(`${key} ${option.invert ? 'inverted' : 'configured'}`);
  }
  return texts.join(', ');
}
