import { snapshot } from '../core/snapshot';
import { normaliseIdentityText } from '../core/text';
import type { Fixture, PatchLocation } from '../records/patch';
import type { Show } from '../records/show';
import { addToGroup, findGroup, type GroupsCount, groupedModelName, lengthenAutoGroupNames } from './default-groups';
import { normaliseGroupName } from './names';

/** Those that only lamps of the location are in go by its new name, or it would get a second set. Changes the show. */
export function renameLocationGroups(
  show: Pick<Show, 'fixtures' | 'groups'>,
  location: Pick<PatchLocation, 'id' | 'name'>,
  name: string,
): void {
  const hung = new Set(
    snapshot(show.fixtures).flatMap(({ id, locationId }) => (locationId === location.id ? [id] : [])),
  );
  for (const group of show.groups) {
    const isNamed = group.name === location.name || group.name.startsWith(`${location.name} `);
    const newName = name + group.name.slice(location.name.length);
    if (isNamed && !findGroup(show, newName) && group.fixtureIds.every((id) => hung.has(id))) group.name = newName;
  }
}

/** Groups by type, by location and by both, as far as these fixtures go. Changes the show; answers how many. */
export function createGroupsFromLocations(
  show: Pick<Show, 'fixtures' | 'groups' | 'patchLocations'>,
  fixtureIds: readonly string[],
): GroupsCount {
  const wanted = new Set(fixtureIds);
  const patched = snapshot(show.fixtures);
  lengthenAutoGroupNames(show, patched);
  const fixtures = patched.filter(({ id }) => wanted.has(id)).sort((a, b) => a.fixtureNumber - b.fixtureNumber);
  const locations = new Map(snapshot(show.patchLocations).map(({ id, name }) => [id, name]));
  // Names that say the same but for gaps and letter case are one type.
  const modelOf = ({ model, name }: Fixture) => normaliseIdentityText(model || name);
  const typeNames = new Map<string, string>();
  const typeOf = (fixture: Fixture) => {
    const key = modelOf(fixture);
    const isOfModel = (other: Fixture) => modelOf(other) === key;
    const own = { ...fixture, model: fixture.model || fixture.name };
    const type = typeNames.get(key) ?? groupedModelName(show, own, patched, isOfModel);
    typeNames.set(key, type);
    return type;
  };
  const candidates = new Map<string, { name: string; fixtures: Set<Fixture> }>();
  const collect = (nameOf: (fixture: Fixture) => string | undefined) => {
    for (const fixture of fixtures) {
      const name = nameOf(fixture)?.trim().replace(/\s+/g, ' ');
      if (!name) continue;
      const candidate = candidates.get(normaliseGroupName(name)) ?? { name, fixtures: new Set() };
      candidates.set(normaliseGroupName(name), candidate);
      candidate.fixtures.add(fixture);
    }
  };
  const locationOf = ({ locationId }: Fixture) => locations.get(locationId ?? '');
  collect((fixture) => `All ${typeOf(fixture)}`);
  collect(locationOf);
  collect((fixture) => locationOf(fixture)?.trim() && `${locationOf(fixture)} ${typeOf(fixture)}`);

  const counts = { createdGroups: 0, updatedGroups: 0 };
  for (const { name, fixtures: members } of candidates.values()) addToGroup(show, name, [...members], counts);
  return counts;
}
