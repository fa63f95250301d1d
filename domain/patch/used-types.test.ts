/*
 * Runs small hand-made shows and libraries through the functions that decide which types a show
 * uses, where each comes from and what is reported when none is found. Most cases pass from used
 * ids to a lookup by id, then to a match by reference, and end at the resolved show or the list of
 * missing types. Object identity counts as a result here: `toBe` proves that an unchanged show,
 * fixture list or type comes back without a copy.
 */
import { expect, test } from 'vitest';
import type { Personality, PersonalityReference } from '../records/fixture-types';
import { testFixture, testPersonality, testShow } from './test-records';
import {
  collectUsedPersonalityIds,
  findLibraryPersonalitiesForShow,
  findMatchingLibraryPersonality,
  listMissingPersonalities,
  listShowPersonalityReferences,
  listUniversesOfMissingTypes,
  relinkFixturePersonalities,
  resolveShowPersonalities,
  withUsedPersonalities,
} from './used-types';

const spot = testPersonality('spot', 'dimmer', { sourceType: 'gdtf', sourceUuid: 'AB', model: 'Spot' });
const reference = (id: string, parts: Partial<PersonalityReference> = {}): PersonalityReference => ({
  id,
  manufacturer: 'Acme',
  model: 'Spot',
  mode: 'Basic',
  ...parts,
});

test('types in use, also by exchanged fixtures', () => {
  const original = testFixture('original', { personalityId: 'old' });
  const show = testShow({
    fixtures: [testFixture('a'), testFixture('b')],
    fixtureExchanges: [
      { id: 'x', replacementPersonalityId: 'new', originalFixture: original, originalFixtures: [original] },
    ],
    personalities: [testPersonality('unused', 'dimmer'), { ...spot, sourceFile: ' ' }],
    personalityReferences: [reference('spot', { model: 'Old name' }), reference('old'), reference('unused')],
  });
  // Both fixtures are of `spot` and `old` occurs twice in the exchange, so the set holds each
  // once, in order of first appearance: fixtures, then replacement, then originals.
  expect([...collectUsedPersonalityIds(show)]).toEqual(['spot', 'new', 'old']);
  // The show's own type overwrites the saved reference with the same id but keeps its place, so
  // `Old name` gives way to `Spot`. The blank source file becomes undefined, which `toEqual`
  // ignores.
  expect(listShowPersonalityReferences(show)).toEqual([
    reference('spot', { sourceType: 'gdtf', sourceUuid: 'AB' }),
    reference('old'),
  ]);
});

test.each<[string, Partial<PersonalityReference>, boolean]>([
  ['the same id in the online library', { sourceUuid: 'AB', mode: ' BASIC ' }, true],
  ['another mode', { sourceUuid: 'AB', mode: 'Ba sic' }, false],
  ['only the name', {}, false],
  ['the same file and name', { sourceFile: 'SPOT.gdtf', model: 'spot' }, true],
  ['the same file, another name', { sourceFile: 'spot.gdtf', model: 'Wash' }, false],
])('a show saved with references finds its type by %s', (_, parts, isFound) => {
  // A different id makes the lookup by id fail, so only the reference's other fields can find the
  // type. The match then takes the reference's id, `spot`.
  const library: Personality[] = [{ ...spot, id: 'library-id', sourceFile: 'spot.gdtf' }];
  const show = testShow({ fixtures: [testFixture('a')], personalityReferences: [reference('spot', parts)] });
  const resolved = resolveShowPersonalities(show, library);
  expect(resolved.personalities.map(({ id }) => id)).toEqual(isFound ? ['spot'] : []);
  expect(resolved.fixtures).toBe(show.fixtures);
  expect(listMissingPersonalities(resolved, library)).toEqual(isFound ? [] : show.personalityReferences);
  expect(findLibraryPersonalitiesForShow(show, library)).toHaveLength(isFound ? 1 : 0);
});

test('a type that is missing is looked for once in each library, and found in the next one', () => {
  let reads = 0;
  const other = { ...spot, id: 'other', sourceUuid: 'CD' };
  const countRead = () => {
    reads += 1;
    return 'Basic';
  };
  // Counts how often the search compares this type, since that comparison reads its mode.
  Object.defineProperty(other, 'mode', { enumerable: true, get: countRead });
  const show = testShow({
    fixtures: [testFixture('a', { personalityId: 'theirs' })],
    personalityReferences: [reference('theirs', { sourceUuid: 'AB' })],
  });
  const library = [other];
  // Each pass has a new show object but the same reference and library array, which are what a
  // failed search is remembered by.
  for (let edit = 0; edit < 5; edit++) expect(withUsedPersonalities({ ...show }, library).personalities).toEqual([]);
  expect(reads).toBe(1);
  // A new array has no remembered failures, so the same reference is searched for again.
  expect(withUsedPersonalities(show, [...library, spot]).personalities).toMatchObject([
    { id: 'theirs', model: 'Spot' },
  ]);
});

test("the library's type replaces the show's copy and gives fixtures their load", () => {
  const powered = { ...spot, metadata: { gdtfPower: { connector: 'CEE 16A', electricalPayloadWatts: 460 } } };
  const fixtures = [testFixture('a'), testFixture('b', { powerConnector: 'Socapex', powerLoadAmps: 0 })];
  const show = testShow({ fixtures, personalities: [spot] });
  const resolved = resolveShowPersonalities(show, [powered]);
  expect(resolved.personalities[0]).toBe(powered);
  expect(resolved.fixtures[0]).toMatchObject({ powerConnector: 'CEE 16A', powerLoadAmps: 2 });
  // A load of 0 counts as set, so this fixture keeps its own values and stays the same object.
  expect(resolved.fixtures[1]).toBe(fixtures[1]);
  expect(resolveShowPersonalities(resolved, [powered])).toBe(resolved);
});

test('a missing type is described by its fixture', () => {
  const fixture = testFixture('a', { personalityId: 'gone', manufacturer: '', model: '', mode: '' });
  expect(listMissingPersonalities(testShow({ fixtures: [fixture] }), [])).toEqual([
    { id: 'gone', manufacturer: 'Unknown manufacturer', model: 'gone', mode: 'Unknown mode' },
  ]);
  // The fixture stands in universe 7 with a further break in 3, and both are listed in ascending
  // order. The second fixture's type is in the library and adds nothing.
  const others = [{ ...fixture, universe: 7, dmxBreaks: { 2: { universe: 3, address: 1 } } }, testFixture('known')];
  expect(listUniversesOfMissingTypes(testShow({ fixtures: others }), [spot])).toEqual([3, 7]);
});

test('fixtures are linked to the type that they name', () => {
  const wash = testPersonality('wash', 'dimmer', { model: 'Wash' });
  const library = [spot, wash, { ...wash, id: 'second wash' }];
  const find = (parts: object) => findMatchingLibraryPersonality(testFixture('a', parts), library)?.id;
  // The id leads to `spot`, but the library has the named type, so the name wins, whatever its
  // case and outer spaces.
  expect(find({ personalityId: 'spot', model: ' WASH' })).toBe('wash');
  // Two types share this name; the id decides between them, where the name alone would give the
  // first.
  expect(find({ personalityId: 'second wash', model: 'Wash' })).toBe('second wash');
  expect(find({ personalityId: 'spot', model: 'Unknown' })).toBe('spot');
  expect(find({ personalityId: 'gone', model: '' })).toBeUndefined();

  const show = testShow({
    fixtures: [testFixture('a', { model: 'Wash' }), testFixture('b', { personalityId: 'gone', model: 'Wash' })],
    personalities: [spot],
  });
  const relinked = relinkFixturePersonalities(show, library);
  // Fixture `a` names another type too, but keeps `spot` because only fixtures whose type is
  // missing are relinked.
  expect(relinked.fixtures.map(({ personalityId }) => personalityId)).toEqual(['spot', 'wash']);
  expect(relinked.personalities.map(({ id }) => id)).toEqual(['spot', 'wash']);
  expect(relinkFixturePersonalities(relinked, library)).toBe(relinked);
});
