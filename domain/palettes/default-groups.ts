import { createId } from '../core/ids';
import { groupBy } from '../core/maps';
import { snapshot } from '../core/snapshot';
import { normaliseIdentityText } from '../core/text';
import { isSameFixtureType, modelNames, shortModelName } from '../patch/fixture-types';
import type { Personality } from '../records/fixture-types';
import type { Fixture } from '../records/patch';
import type { Show } from '../records/show';
import { nextFreeGroupNumber, normaliseGroupName } from './names';

export interface GroupsCount {
  createdGroups: number;
  updatedGroups: number;
}

/**
 * One of all fixtures of the type, and two of every other one. Groups that are there take in all of them, or only the
 * `joining` ones. Changes the show.
 */
export function createTypeGroups(
  show: Pick<Show, 'fixtures' | 'groups' | 'patchLocations' | 'personalities'>,
  personality: Personality,
  counts: GroupsCount,
  joining?: readonly Fixture[],
): void {
  const patched = snapshot(show.fixtures);
  lengthenAutoGroupNames(show, patched);
  const personalities = snapshot(show.personalities);
  const name = groupedModelName(show, personality, patched, (fixture) =>
    isSameFixtureType(fixture, personalities, personality),
  );
  const fixtures = patched.filter((fixture) => fixture.personalityId === personality.id);
  const isOdd = ({ fixtureNumber }: Fixture) => fixtureNumber % 2 === 1;
  const groups: [string, (fixture: Fixture) => boolean][] = [
    [`All ${name}`, () => true],
    [`Odd ${name}`, isOdd],
    [`Even ${name}`, (fixture) => !isOdd(fixture)],
  ];
  for (const [name, isMember] of groups) {
    addToGroup(show, name, ((findGroup(show, name) && joining) ?? fixtures).filter(isMember), counts);
  }
}

/**
 * Groups that were called by one word before another model of the range came take the full name, unless somebody renamed
 * them or put other lamps in. Changes the show.
 */
export function lengthenAutoGroupNames(
  show: Pick<Show, 'groups' | 'patchLocations'>,
  fixtures: readonly Fixture[],
): void {
  const nameOfModel = modelNames(fixtures);
  const prefixes = ['All', 'Odd', 'Even', ...show.patchLocations.map(({ name }) => name)];
  for (const [, alike] of groupBy(fixtures, ({ model }) => normaliseIdentityText(model))) {
    const model = alike[0]?.model ?? '';
    const [shortName, fullName] = [shortModelName(model), nameOfModel(model)];
    // Groups of one letter are from older shows, and stay.
    if (!fullName || fullName === shortName || shortName.length === 1) continue;
    const ids = new Set(alike.map(({ id }) => id));
    for (const prefix of prefixes) {
      const group = show.groups.find(({ name }) => name === `${prefix} ${shortName}`);
      const isOwn = group && group.fixtureIds.length > 0 && group.fixtureIds.every((id) => ids.has(id));
      if (isOwn && !findGroup(show, `${prefix} ${fullName}`)) group.name = `${prefix} ${fullName}`;
      // The others go by the name of this one: new lamps would get a second set of them.
      if (prefix === 'All' && findGroup(show, `All ${shortName}`)) break;
    }
  }
}

/** As its groups call it already. Where a name would mean several models, or a group of it is one of others, it is longer. */
export function groupedModelName(
  show: Pick<Show, 'groups'>,
  { manufacturer, model }: Pick<Fixture, 'manufacturer' | 'model'>,
  fixtures: readonly Fixture[],
  isOfModel: (fixture: Fixture) => boolean,
): string {
  const isOfOthers = (name: string) => {
    const ids = new Set(findGroup(show, `All ${name}`)?.fixtureIds);
    const members = fixtures.filter(({ id }) => ids.has(id));
    // Some of them may have become another model since.
    return 2 * members.filter(isOfModel).length < members.length;
  };
  const names = [model, shortModelName(model), `${manufacturer} ${model}`].filter((name) => !isOfOthers(name));
  const wanted = modelNames(fixtures)(model);
  return names.find((name) => findGroup(show, `All ${name}`)) ?? (names.includes(wanted) ? wanted : names[0]) ?? model;
}

/** Makes the group when there is none of that name. Changes the show. */
export function addToGroup(
  show: Pick<Show, 'groups'>,
  name: string,
  fixtures: readonly Fixture[],
  counts: GroupsCount,
): void {
  if (fixtures.length === 0) return;
  const ids = fixtures.map((fixture) => fixture.id);
  const group = findGroup(show, name);
  if (!group) {
    show.groups.push({ id: createId('group'), number: nextFreeGroupNumber(show.groups), name, fixtureIds: ids });
    counts.createdGroups++;
    return;
  }
  const members = new Set(group.fixtureIds);
  const missing = ids.filter((id) => !members.has(id));
  if (missing.length === 0) return;
  group.fixtureIds.push(...missing);
  counts.updatedGroups++;
}

export function findGroup(show: Pick<Show, 'groups'>, name: string): Show['groups'][0] | undefined {
  return show.groups.find((entry) => normaliseGroupName(entry.name) === normaliseGroupName(name));
}
