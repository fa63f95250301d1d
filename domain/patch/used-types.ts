import { arraysEqual, mapUnchanged, withFields } from '../core/identity';
import { normaliseIdentityText, optionalTrimmedText } from '../core/text';
import { patchedUniverses } from '../fixtures/break-address';
import { isSameMode } from '../fixtures/identity';
import { applyPowerDefaults } from '../fixtures/personality-power';
import type { Personality, PersonalityReference } from '../records/fixture-types';
import type { Fixture } from '../records/patch';
import type { Show } from '../records/show';
import { findMoves, followMovedKeys } from './moved-keys';

type ShowTypes = Pick<Show, 'fixtures' | 'fixtureExchanges' | 'personalities' | 'personalityReferences'>;
type Library = readonly Personality[];

/** The ids of the fixture types in use, also by fixtures that are exchanged for a while. */
export function collectUsedPersonalityIds(show: Pick<Show, 'fixtures' | 'fixtureExchanges'>): Set<string> {
  const ids = [
    ...show.fixtures.map((fixture) => fixture.personalityId),
    ...show.fixtureExchanges.flatMap((exchange) => [
      exchange.replacementPersonalityId,
      exchange.originalFixture?.personalityId,
      ...(exchange.originalFixtures ?? []).map((fixture) => fixture?.personalityId),
    ]),
  ];
  return new Set(ids.filter((id) => typeof id === 'string'));
}

export function createPersonalityReference(personality: Personality): PersonalityReference {
  const { id, sourceType, manufacturer, model, mode } = personality;
  return {
    id,
    sourceType,
    sourceFile: optionalTrimmedText(personality.sourceFile),
    sourceRevisionId: optionalTrimmedText(personality.sourceRevisionId),
    sourceUuid: optionalTrimmedText(personality.sourceUuid),
    manufacturer,
    model,
    mode,
    ...(findMoves(personality) && { hasMoved: true as const }),
  };
}

/** The references that a saved show needs; the show's own types describe themselves best. */
export function listShowPersonalityReferences(show: ShowTypes): PersonalityReference[] {
  const used = collectUsedPersonalityIds(show);
  const references = [...show.personalityReferences, ...show.personalities.map(createPersonalityReference)];
  const byId = new Map(references.filter(({ id }) => used.has(id)).map((reference) => [reference.id, reference]));
  return [...byId.values()];
}

export function listUsedPersonalities(show: ShowTypes): Personality[] {
  const used = collectUsedPersonalityIds(show);
  return show.personalities.filter((personality) => used.has(personality.id));
}

/** The type that the reference means, under the reference's id. */
function matchPersonalityReference(reference: PersonalityReference, candidates: Library): Personality | undefined {
  const match =
    candidates.find((candidate) => candidate.id === reference.id) ??
    candidates.find((candidate) => isSameMode(candidate, reference));
  return match && withFields(match, { id: reference.id });
}

/** Every edit asks for the types that a show lacks: a list that has none to offer is searched only once for each. */
function findMeantType(reference: PersonalityReference, candidates: Library): Personality | undefined {
  const { unmatched } = indexLibrary(candidates);
  if (unmatched.has(reference)) return undefined;
  const match = matchPersonalityReference(reference, candidates);
  if (!match) unmatched.add(reference);
  return match;
}

/** The types that the show uses. The library's are newer than the copies that a show may carry. */
export function resolveUsedPersonalities(show: ShowTypes, library: Library): Personality[] {
  const fromLibrary = indexLibrary(library).byId;
  const fromShow = indexLibrary(show.personalities).byId;
  return [...collectUsedPersonalityIds(show)].flatMap((id) => {
    const known = fromLibrary.get(id) ?? fromShow.get(id);
    if (known) return [known];
    const reference = show.personalityReferences.find((entry) => entry.id === id);
    return (reference && (findMeantType(reference, library) ?? findMeantType(reference, show.personalities))) ?? [];
  });
}

/** The show with the types that it uses; the show itself when it has just these. */
export function withUsedPersonalities(show: Show, library: Library): Show {
  const personalities = resolveUsedPersonalities(show, library);
  if (arraysEqual(personalities, show.personalities)) return show;
  return { ...show, ...followMovedKeys(show, personalities), personalities };
}

/** The library's own versions of the types that the show uses. */
export function findLibraryPersonalitiesForShow(show: ShowTypes, library: Library): Personality[] {
  return [...collectUsedPersonalityIds(show)].flatMap((id) => {
    const own = show.personalities.find((personality) => personality.id === id);
    const reference = own
      ? createPersonalityReference(own)
      : (show.personalityReferences.find((entry) => entry.id === id) ?? describeByFixture(show, id));
    return matchPersonalityReference(reference, library) ?? [];
  });
}

function describeByFixture(show: ShowTypes, id: string): PersonalityReference {
  const fixture = show.fixtures.find((entry) => entry.personalityId === id);
  return { id, manufacturer: fixture?.manufacturer ?? '', model: fixture?.model ?? '', mode: fixture?.mode ?? '' };
}

/** The show with its types taken from the library; the show itself when that changes nothing. */
export function resolveShowPersonalities(show: Show, library: Library): Show {
  const resolved = withUsedPersonalities(show, library);
  const types = indexLibrary(resolved.personalities).byId;
  const fixtures = mapUnchanged(resolved.fixtures, (fixture) => {
    const { powerConnector, powerLoadAmps } = applyPowerDefaults({ ...fixture }, types.get(fixture.personalityId));
    return withFields(fixture, { powerConnector, powerLoadAmps });
  });
  return withFields(resolved, { fixtures });
}

/** Types that neither the library nor the show has, described as well as the show can. */
export function listMissingPersonalities(show: ShowTypes, library: Library): PersonalityReference[] {
  const found = new Set(resolveUsedPersonalities(show, library).map((personality) => personality.id));
  const missing = [...collectUsedPersonalityIds(show)].filter((id) => !found.has(id));
  return missing.map((id) => {
    const reference = show.personalityReferences.find((entry) => entry.id === id);
    if (reference) return reference;
    const { manufacturer, model, mode } = describeByFixture(show, id);
    return {
      id,
      manufacturer: manufacturer || 'Unknown manufacturer',
      model: model || id,
      mode: mode || 'Unknown mode',
    };
  });
}

/** Where lamps stand whose types are missing. Ascending. */
export function listUniversesOfMissingTypes(show: ShowTypes, library: Library): number[] {
  const missing = new Set(listMissingPersonalities(show, library).map(({ id }) => id));
  const fixtures = show.fixtures.filter(({ personalityId }) => missing.has(personalityId));
  return [...patchedUniverses(fixtures)].sort((a, b) => a - b);
}

type NamedType = Pick<Personality, 'manufacturer' | 'model' | 'mode'>;

/** Nothing when a part of the name is missing. */
function fullName({ manufacturer, model, mode }: NamedType): string | undefined {
  const parts = [manufacturer, model, mode].map(normaliseIdentityText);
  return parts.every(Boolean) ? parts.join('\n') : undefined;
}

interface LibraryIndex {
  /** Patching adds types to a show's list in place. */
  size: number;
  byId: Map<string, Personality>;
  /** Made when a name is first looked up: that is seldom, and every import brings another library. */
  byName?: Map<string | undefined, Personality>;
  /** What none of the types is meant by. */
  unmatched: WeakSet<PersonalityReference>;
}

const indexes = new WeakMap<Library, LibraryIndex>();

/** Looking up thousands of fixtures among thousands of types; of types with the same id or name the first counts. */
function indexLibrary(library: Library): LibraryIndex {
  const known = indexes.get(library);
  if (known?.size === library.length) return known;
  const byId = new Map(library.toReversed().map((personality) => [personality.id, personality]));
  const index = { size: library.length, byId, unmatched: new WeakSet<PersonalityReference>() };
  indexes.set(library, index);
  return index;
}

/** The fixture's type by its id, unless that is another type than the fixture names and the library has the named one. */
export function findMatchingLibraryPersonality(
  fixture: Pick<Fixture, 'personalityId' | 'manufacturer' | 'model' | 'mode'>,
  library: Library,
): Personality | undefined {
  const index = indexLibrary(library);
  index.byName ??= new Map(library.toReversed().map((personality) => [fullName(personality), personality]));
  const { byId, byName } = index;
  const identified = byId.get(fixture.personalityId);
  const name = fullName(fixture);
  const named = name === undefined ? undefined : byName.get(name);
  if (!identified || !named) return identified ?? named;
  return fullName(identified) === name ? identified : named;
}

/**
 * Gives fixtures of unknown types the library's type of their manufacturer, model and mode. Where a revision is named it
 * can be fetched as it was.
 */
export function relinkFixturePersonalities(show: Show, library: Library): Show {
  const missing = listMissingPersonalities(show, library);
  const unknown = new Set(missing.filter(({ sourceRevisionId }) => !sourceRevisionId).map(({ id }) => id));
  const references = new Map(show.personalityReferences.map((reference) => [reference.id, reference]));
  const fixtures = mapUnchanged(show.fixtures, (fixture) => {
    const { personalityId } = fixture;
    const id = unknown.has(personalityId) ? findMatchingLibraryPersonality(fixture, library)?.id : undefined;
    if (id === undefined) return fixture;
    // What the show holds is still by the type that it knew.
    const known = references.get(personalityId);
    if (known && !references.has(id)) references.set(id, { ...known, id });
    return { ...fixture, personalityId: id };
  });
  if (fixtures === show.fixtures) return show;
  return resolveShowPersonalities({ ...show, fixtures, personalityReferences: [...references.values()] }, library);
}
