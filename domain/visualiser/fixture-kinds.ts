import { isRecord } from '../core/maps';
import { clampNumber, positive } from '../core/numbers';
import { toText } from '../core/text';
import { allPersonalityAttributes } from '../fixtures/fixture-units';
import type { Attribute, Personality } from '../records/fixture-types';
import type { Dimensions } from '../records/scene';

export type FixtureKind = 'moving-head' | 'batten' | 'profile' | 'wash' | 'par' | 'other';

const words: readonly (readonly [RegExp, FixtureKind])[] = [
  [/colorband|batten|strip|pixel|\bbar\b/, 'batten'],
  [/profile|ellipsoid|leko/, 'profile'],
  [/fresnel|wash/, 'wash'],
  [/\bpar/, 'par'],
];

/** What turns both ways is a moving head, whatever it is called, and nothing else is one. */
export function classifyFixtureKind({ icon, model, metadata, attributes, segments = [] }: Personality): FixtureKind {
  const turns = (axis: string) =>
    attributes.some(({ key, gdtf }) => key === axis || gdtf?.attributeName?.toLowerCase() === axis);
  if (turns('pan') && turns('tilt')) return 'moving-head';
  const text = [icon, model, metadata?.fixtureType].map(toText).join(' ').toLowerCase();
  const kind = words.find(([rule]) => rule.test(text))?.[1];
  return kind ?? (segments.length > 1 ? 'batten' : 'other');
}

/** What turns at least one way aims itself. Hands aim all others. */
export const isMovingHead = (type: Pick<Personality, 'attributes' | 'segments'>) =>
  allPersonalityAttributes(type).some(isPanOrTilt);

export const isPanOrTilt = ({ key }: Attribute) => key === 'pan' || key === 'tilt';

const usualSizes: Readonly<Record<FixtureKind, Dimensions>> = {
  'moving-head': { width: 0.38, height: 0.56, depth: 0.34 },
  batten: { width: 1.05, height: 0.18, depth: 0.2 },
  profile: { width: 0.32, height: 0.3, depth: 0.68 },
  par: { width: 0.32, height: 0.34, depth: 0.42 },
  wash: { width: 0.4, height: 0.32, depth: 0.38 },
  other: { width: 0.34, height: 0.28, depth: 0.34 },
};

/** Metres. What the fixture type leaves out is as usual for its kind. */
export function resolveFixtureDimensions(personality: Personality): Dimensions {
  const usual = usualSizes[classifyFixtureKind(personality)];
  const { visualiserDimensions, physicalDimensions, dimensions } = personality.metadata ?? {};
  const given = [visualiserDimensions, physicalDimensions, dimensions].find(isRecord);
  const size = (side: keyof Dimensions) => {
    const value = positive(given?.[side]);
    return value ? clampNumber(value, 0.05, 8) : usual[side];
  };
  return { width: size('width'), height: size('height'), depth: size('depth') };
}
