/*
 * Finds a readable name for a set of fixtures, renames automatic groups that carry long model
 * names, and builds a group from unchecked input. A suggested name compares the chosen fixtures
 * with the patched ones of the same type and takes the first description that fits exactly,
 * falling back to numbers or a count. The description of a selection puts its cells behind that
 * name. The functions share no state and leave the arrays they get unchanged: results are new
 * strings, copies or a new group that the caller has to store.
 */
import { createId } from '../core/ids';
import { isWholeNumber } from '../core/numbers';
import { asList, asObject } from '../core/read';
import { trimmedText, twoDigits } from '../core/text';
import { modelNames, shortModelName } from '../patch/fixture-types';
import type { Personality } from '../records/fixture-types';
import type { Group } from '../records/palettes';
import type { Fixture, PatchLocation } from '../records/patch';
import { nextFreeGroupNumber, normaliseGroupName } from './names';

/** A name for a group of these fixtures: where they hang or which of their type they are, else their numbers. */
export function suggestGroupName(
  fixtures: readonly Fixture[],
  allFixtures: readonly Fixture[],
  locations: readonly PatchLocation[],
): string {
  // Sorting a copy leaves the caller's order alone. The range below needs ascending numbers, and
  // the lowest one lends its type and location to the comparisons.
  const sorted = [...fixtures].sort((a, b) => a.fixtureNumber - b.fixtureNumber);
  const [first] = sorted;
  if (!first) return 'Group';
  const numbers = sorted.map((fixture) => fixture.fixtureNumber);
  const nameOfModel = modelNames(allFixtures);
  const typeOf = (fixture: Fixture) => nameOfModel(modelOf(fixture));
  const type = typeOf(first);
  // Numbers 4, 5, 6 give "4-6". A gap, a repeated number or a single fixture gives no range.
  const range = numbers.length > 1 && isConsecutive(numbers) ? `${numbers[0]}-${numbers.at(-1)}` : undefined;
  if (sorted.some((fixture) => typeOf(fixture) !== type)) return `${range ?? numbers.length} Fixtures`;

  const sameType = allFixtures.filter((fixture) => typeOf(fixture) === type);
  const location = locations.find((entry) => entry.id === first.locationId);
  if (location && sorted.every((fixture) => fixture.locationId === location.id)) {
    // The location names the group only if it holds every fixture of this type there; a part of
    // them falls through to the rules below.
    const there = sameType.filter((fixture) => fixture.locationId === location.id);
    if (sameMembers(ids(there), ids(sorted))) return `${location.name} ${type}`;
  }
  const ofType = sameType.map((fixture) => fixture.fixtureNumber);
  const isOdd = (number: number) => number % 2 === 1;
  // "All" has to come before "Odd" and "Even": where a type only has the numbers 1 and 3, both
  // "All" and "Odd" would fit.
  if (sameMembers(ofType, numbers)) return `All ${type}`;
  if (sameMembers(ofType.filter(isOdd), numbers)) return `Odd ${type}`;
  if (
    sameMembers(
      ofType.filter((number) => !isOdd(number)),
      numbers,
    )
  )
    return `Even ${type}`;
  // Without a range, up to four numbers are listed, as in "1, 3, 4", and more become a count: 1,
  // 2, 4, 6, 9 gives "5".
  return `${range ?? (numbers.length <= 4 ? numbers.join(', ') : numbers.length)} ${type}`;
}

/** The suggested name, followed by the selected cells: "All Bar · Bar.01, Bar.03". */
export function describeFixtureSelection(
  fixtures: readonly Fixture[],
  allFixtures: readonly Fixture[],
  locations: readonly PatchLocation[],
  targetIds: readonly string[],
  personalities: readonly Personality[],
): string {
  const labels = new Map<string, string>();
  for (const fixture of fixtures) {
    const segments = personalities.find((entry) => entry.id === fixture.personalityId)?.segments ?? [];
    for (const [index, segment] of segments.entries()) {
      const label = `${shortModelName(modelOf(fixture))}.${twoDigits(index + 1)}`;
      // The key has to be built just like the target id of a cell, or the lookup below finds no
      // label.
      labels.set(`${fixture.id}.${segment.id}`, label);
    }
  }
  // Targets without a label, such as whole fixtures, drop out. The same cell of two fixtures with
  // one short name is listed once.
  const cells = new Set(targetIds.map((id) => labels.get(id)).filter((label) => label !== undefined));
  const name = suggestGroupName(fixtures, allFixtures, locations);
  return cells.size > 0 ? `${name} · ${[...cells].join(', ')}` : name;
}

/** Older shows named the automatic groups by the whole model. Groups that were changed since keep their names. */
export function shortenAutoGroupNames(
  groups: readonly Group[],
  fixtures: readonly Fixture[],
  personalities: readonly Personality[],
): Group[] {
  // Member lists are copied too, so neither renaming nor a later change of the result reaches the
  // groups passed in.
  const shortened = groups.map((group) => ({ ...group, fixtureIds: [...group.fixtureIds] }));
  const nameOfModel = modelNames(fixtures);
  for (const { id, model } of personalities) {
    const longName = trimmedText(model) || 'Fixtures';
    const shortName = nameOfModel(model);
    if (normaliseGroupName(longName) === normaliseGroupName(shortName)) continue;
    const ofType = fixtures.filter((fixture) => fixture.personalityId === id);
    const odd = ofType.filter((fixture) => fixture.fixtureNumber % 2 === 1);
    const even = ofType.filter((fixture) => fixture.fixtureNumber % 2 !== 1);
    for (const [prefix, members] of [
      ['All', ofType],
      ['Odd', odd],
      ['Even', even],
    ] as const) {
      const named = (name: string) => (group: Group) => normaliseGroupName(group.name) === normaliseGroupName(name);
      const group = shortened.find(named(`${prefix} ${longName}`));
      // This looks in the copies, so names given earlier in the loop count as taken: of two models
      // with the same short name, the second keeps its long one.
      if (!group || members.length === 0 || shortened.some(named(`${prefix} ${shortName}`))) continue;
      // The length is compared as well because sameMembers ignores repeats: a group holding one
      // fixture twice counts as changed.
      const unchanged = group.fixtureIds.length === members.length && sameMembers(group.fixtureIds, ids(members));
      if (unchanged) group.name = `${prefix} ${shortName}`;
    }
  }
  return shortened;
}

/** A group as a macro or another program asks for it. Throws what its author should read. */
export function buildGroupFromInput(input: unknown, fixtures: readonly Fixture[], groups: readonly Group[]): Group {
  const wanted = asObject(input);
  const name = trimmedText(wanted.name);
  if (!name) throw new Error('group.create requires a name');
  const wantedIds = asList(wanted.fixtureIds).map(String);
  // Unusable numbers become null instead of being dropped, so they match no fixture and are
  // reported as missing.
  const wantedNumbers = asList(wanted.fixtureNumbers).map((number) => (isWholeNumber(number) ? number : null));
  if (wantedIds.length + wantedNumbers.length === 0) {
    throw new Error('group.create requires fixtureIds or fixtureNumbers');
  }
  const byId = new Map(fixtures.map((fixture) => [fixture.id, fixture.id]));
  const byNumber = new Map<unknown, string>(fixtures.map((fixture) => [fixture.fixtureNumber, fixture.id]));
  // Ids first, then numbers: the check below pairs each request with its result by index, so both
  // lists need this order.
  const members = [...wantedIds.map((id) => byId.get(id)), ...wantedNumbers.map((number) => byNumber.get(number))];
  const missing = [...wantedIds, ...wantedNumbers].filter((_, index) => members[index] === undefined);
  if (missing.length > 0)
    throw new Error(`group.create references missing fixtures: ${missing.map(String).join(', ')}`);
  const { number } = wanted;
  // A requested number that is taken or not whole is replaced by the lowest free one without an
  // error. A fixture asked for by both id and number joins once.
  return {
    id: createId('group'),
    number:
      isWholeNumber(number) && !groups.some((group) => group.number === number) ? number : nextFreeGroupNumber(groups),
    name,
    fixtureIds: [...new Set(members.filter((id) => id !== undefined))],
  };
}

const modelOf = ({ model, name }: Fixture) => trimmedText(model) || trimmedText(name);

function ids(fixtures: readonly Fixture[]): string[] {
  return fixtures.map((fixture) => fixture.id);
}

/**
 * An empty list or a single number passes too, which is why the caller checks the length first.
 */
function isConsecutive(numbers: readonly number[]): boolean {
  return numbers.every((number, index) => index === 0 || number === (numbers[index - 1] ?? 0) + 1);
}

/**
 * Order and repeats don't matter. With equally many distinct entries on both sides, finding all of
 * b in a is enough.
 */
function sameMembers<T>(a: readonly T[], b: readonly T[]): boolean {
  const members = new Set(a);
  return members.size === new Set(b).size && b.every((entry) => members.has(entry));
}
