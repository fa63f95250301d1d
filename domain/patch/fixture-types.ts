import { groupBy } from '../core/maps';
import { snapshot } from '../core/snapshot';
import { normaliseIdentityText, trimmedText } from '../core/text';
import { personalityIdentityKey } from '../fixtures/identity';
import type { Personality } from '../records/fixture-types';
import type { Fixture } from '../records/patch';

const importedTypeColour = '#6bb7ff';

const fixtureTypeColourPalette: readonly string[] = [
  importedTypeColour,
  '#44bba4',
  '#f6c85f',
  '#b996ff',
  '#ff7f6e',
  '#8bd450',
  '#f18fd1',
  '#66d9ef',
  '#d8a657',
  '#9fb4ff',
];

const modelStopWords = new Set(
  'martin professional mac fixture moving head profile wash beam performance mode standard basic extended'.split(' '),
);

/** The type's own colour, or one that its name always gives when it came without. */
export function fixtureTypeColour(
  personality: Pick<Personality, 'colour' | 'manufacturer' | 'model' | 'mode'>,
): string {
  const { colour, manufacturer, model, mode } = personality;
  if (colour && colour !== importedTypeColour) return colour;
  let hash = 0;
  for (const character of `${manufacturer} ${model} ${mode}`)
    hash = (Math.imul(hash, 31) + character.charCodeAt(0)) | 0;
  return fixtureTypeColourPalette[Math.abs(hash) % fixtureTypeColourPalette.length] ?? importedTypeColour;
}

/** The word of a model's name that people on the stage would call it by. */
export function shortModelName(model: string): string {
  const text = trimmedText(model);
  const words = text.split(/[^a-z0-9]+/i).filter(Boolean);
  const mac = words.findIndex((word) => word.toLowerCase() === 'mac');
  const afterMac = mac < 0 ? undefined : words[mac + 1];
  if (afterMac) return afterMac;
  const telling = words.find((word) => !modelStopWords.has(word.toLowerCase()) && !/^\d+ch$/i.test(word));
  return telling ?? words[0] ?? (text || 'Fixtures');
}

/**
 * By that word, or in full where it tells nobody which lamp is meant: makers call whole series by one, and of a "P-6" it is
 * only the "P".
 */
export function modelNames(fixtures: readonly Pick<Fixture, 'model'>[]): (model: string) => string {
  const models = new Set(fixtures.map(({ model }) => normaliseIdentityText(model)));
  const called = groupBy(models, (model) => shortModelName(model).toLowerCase());
  return (model) => {
    const short = shortModelName(model);
    const isShared = (called.get(short.toLowerCase())?.length ?? 0) > 1;
    return isShared || short.length === 1 ? trimmedText(model) : short;
  };
}

/** "4.Front spot". */
export function fixtureDisplayLabel(fixture: Pick<Fixture, 'fixtureNumber' | 'name'>): string {
  return `${fixture.fixtureNumber}.${fixture.name}`;
}

type TypedFixture = Pick<Fixture, 'personalityId' | 'manufacturer' | 'model'>;

/** The same for all modes of one fixture model. */
function fixtureTypeKey(fixture: TypedFixture, personalities: readonly Personality[]): string {
  const { manufacturer, model } = fixture;
  const personality = personalities.find((entry) => entry.id === fixture.personalityId);
  return personalityIdentityKey(personality ? snapshot(personality) : { manufacturer, model });
}

/** Whether a fixture is of the same model as a type. One whose own type is missing goes by its names. */
export function isSameFixtureType(
  fixture: TypedFixture,
  personalities: readonly Personality[],
  personality: Personality,
): boolean {
  const isKnown = personalities.some((entry) => entry.id === fixture.personalityId);
  const { manufacturer, model } = personality;
  return (
    fixtureTypeKey(fixture, personalities) ===
    personalityIdentityKey(isKnown ? snapshot(personality) : { manufacturer, model })
  );
}

/** All fixtures when no type is asked for. */
export function fixturesOfType<T extends TypedFixture>(
  fixtures: readonly T[],
  personalities: readonly Personality[],
  typeKey: string | undefined,
): readonly T[] {
  if (!typeKey) return fixtures;
  return fixtures.filter((fixture) => fixtureTypeKey(fixture, personalities) === typeKey);
}

export interface FixtureTypeSummary {
  id: string;
  label: string;
  title: string;
  colour: string;
  fixtureCount: number;
}

/** The patched types in the order of their first fixture numbers. */
export function summarisePatchedFixtureTypes(
  fixtures: readonly Fixture[],
  personalities: readonly Personality[],
): FixtureTypeSummary[] {
  const summaries = new Map<string, FixtureTypeSummary>();
  for (const fixture of [...fixtures].sort((a, b) => a.fixtureNumber - b.fixtureNumber)) {
    const id = fixtureTypeKey(fixture, personalities);
    const known = summaries.get(id);
    if (known) {
      known.fixtureCount++;
      continue;
    }
    const label = trimmedText(fixture.model) || 'Fixture';
    const title = [trimmedText(fixture.manufacturer), label].filter(Boolean).join(' ');
    summaries.set(id, { id, label, title, colour: fixture.typeColour, fixtureCount: 1 });
  }
  return [...summaries.values()];
}
