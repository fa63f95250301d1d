import { isSameData } from '../core/identity';
import { snapshot } from '../core/snapshot';
import { normaliseIdentityText } from '../core/text';
import { joinPlannedLayers } from '../patch/planned-layers';
import type { Fixture, PatchLocation } from '../records/patch';
import type { Show } from '../records/show';
import { byId } from '../show/show-index';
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
  const fixtures = patched.filter(({ id }) => wanted.has(id)).sort(byNumber);
  const typeOf = typeNames(show, patched);
  const candidates = collect(fixtures, [(fixture) => `All ${typeOf(fixture)}`, ...locationNames(show, typeOf)]);
  const counts = { createdGroups: 0, updatedGroups: 0 };
  for (const { name, fixtures: members } of candidates.values()) addToGroup(show, name, [...members], counts);
  return counts;
}

/**
 * For after a change of the show: lamps that are new since the `former` ones, or hang elsewhere now, go over to the layer
 * and the groups of their location. A group that held anything but the lamps of its location is somebody's own, and stays.
 * Changes the show.
 */
export function followLocations(
  show: Pick<Show, 'fixtures' | 'groups' | 'patchLocations'>,
  former: readonly Fixture[],
): void {
  const fixtures = snapshot(show.fixtures);
  const [before, now] = [byId(former), byId(fixtures)];
  const moved = fixtures.filter((lamp) => {
    const own = before.get(lamp.id);
    return !own || own.locationId !== lamp.locationId;
  });
  if (moved.length === 0) return;
  joinPlannedLayers(show, former, moved);
  const names = locationNames(show, typeNames(show, fixtures));
  const [hung, joining] = [collect(former, names), collect(moved, names)];
  const movedIds = new Set(moved.map(({ id }) => id));
  for (const [index, { name, fixtureIds }] of snapshot(show.groups).entries()) {
    const key = normaliseGroupName(name);
    const expected = new Set([...(hung.get(key)?.fixtures ?? [])].map(({ id }) => id));
    if (fixtureIds.length !== expected.size || !fixtureIds.every((id) => expected.has(id))) continue;
    const staying = fixtureIds.filter((id) => !movedIds.has(id)).flatMap((id) => now.get(id) ?? []);
    const newcomers = [...(joining.get(key)?.fixtures ?? [])].sort(byNumber);
    const members = [...staying, ...newcomers];
    // Where somebody has chosen another order, newcomers are the last.
    if (isSameData(staying, staying.toSorted(byNumber))) members.sort(byNumber);
    const ids = members.map(({ id }) => id);
    const group = show.groups[index];
    if (group && !isSameData(ids, fixtureIds)) group.fixtureIds = ids;
  }
}

type NameOf = (fixture: Fixture) => string | undefined;

const byNumber = (a: Fixture, b: Fixture) => a.fixtureNumber - b.fixtureNumber;

/** What the groups of a location are called: after it, and after it and the type. */
function locationNames(show: Pick<Show, 'patchLocations'>, typeOf: (fixture: Fixture) => string): NameOf[] {
  const locations = new Map(snapshot(show.patchLocations).map(({ id, name }) => [id, name]));
  const locationOf = ({ locationId }: Fixture) => locations.get(locationId ?? '');
  return [locationOf, (fixture) => locationOf(fixture)?.trim() && `${locationOf(fixture)} ${typeOf(fixture)}`];
}

/** Names that say the same but for gaps and letter case are one type. */
function typeNames(show: Pick<Show, 'groups'>, patched: readonly Fixture[]): (fixture: Fixture) => string {
  const modelOf = ({ model, name }: Fixture) => normaliseIdentityText(model || name);
  const names = new Map<string, string>();
  return (fixture) => {
    const key = modelOf(fixture);
    const isOfModel = (other: Fixture) => modelOf(other) === key;
    const own = { ...fixture, model: fixture.model || fixture.name };
    const type = names.get(key) ?? groupedModelName(show, own, patched, isOfModel);
    names.set(key, type);
    return type;
  };
}

/** The fixtures of each group, by its name. */
function collect(
  fixtures: readonly Fixture[],
  names: readonly NameOf[],
): Map<string, { name: string; fixtures: Set<Fixture> }> {
  const candidates = new Map<string, { name: string; fixtures: Set<Fixture> }>();
  for (const nameOf of names) {
    for (const fixture of fixtures) {
      const name = nameOf(fixture)?.trim().replace(/\s+/g, ' ');
      if (!name) continue;
      const candidate = candidates.get(normaliseGroupName(name)) ?? { name, fixtures: new Set() };
      candidates.set(normaliseGroupName(name), candidate);
      candidate.fixtures.add(fixture);
    }
  }
  return candidates;
}
