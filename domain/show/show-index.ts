import { memoised } from '../core/identity';
import { groupBy } from '../core/maps';
import { findPersonality } from '../fixtures/built-in-types';
import { findAddressConflicts } from '../fixtures/conflicts';
import { type FixtureUnit, fixtureUnits } from '../fixtures/fixture-units';
import type { Attribute, Personality } from '../records/fixture-types';
import type { AddressConflict } from '../records/light';
import type { Group } from '../records/palettes';
import type { Fixture } from '../records/patch';
import type { Playback } from '../records/playback';
import type { Show } from '../records/show';

/** The part of a cell id that names its fixture. */
export function baseFixtureId(targetId: string): string {
  const stop = targetId.indexOf('.');
  return stop < 0 ? targetId : targetId.slice(0, stop);
}

/** A fixture or one of its cells, as something that takes values. */
export interface Target {
  id: string;
  fixture: Fixture;
  personality: Personality;
  unit: FixtureUnit;
  isCell: boolean;
}

const mapOf = memoised(
  (list: readonly { id: string }[]): ReadonlyMap<string, { id: string }> =>
    new Map(list.map((record) => [record.id, record])),
);

/** A list's records by id. Kept with the list, so that a show that changed elsewhere costs nothing. */
export function byId<T extends { id: string }>(list: readonly T[]): ReadonlyMap<string, T> {
  return mapOf(list) as ReadonlyMap<string, T>;
}

/** Look-ups in one show record, each built when it is first needed. */
export class ShowIndex {
  private targetsById = new Map<string, Target | undefined>();
  private allTargets?: Target[];
  private byGroupNumber?: Map<string, Group>;
  private byMaster?: Map<string, Playback[]>;
  private conflicts?: AddressConflict[];

  constructor(readonly show: Show) {}

  get fixturesById() {
    return byId(this.show.fixtures);
  }
  get groupsById() {
    return byId(this.show.groups);
  }
  get personalitiesById() {
    return byId(this.show.personalities);
  }
  get cuesById() {
    return byId(this.show.cues);
  }
  get cueListsById() {
    return byId(this.show.cueLists);
  }
  get playbacksById() {
    return byId(this.show.playbacks);
  }
  get mastersById() {
    return byId(this.show.masters);
  }
  get palettesById() {
    return byId(this.show.palettes);
  }
  get pixelMapperLayoutsById() {
    return byId(this.show.pixelMapperLayouts);
  }
  get pixelMapperPalettesById() {
    return byId(this.show.pixelMapperPalettes);
  }

  get groupsByNumber(): ReadonlyMap<string, Group> {
    this.byGroupNumber ??= new Map(this.show.groups.map((group) => [String(group.number), group]));
    return this.byGroupNumber;
  }

  get playbacksByMasterId(): ReadonlyMap<string, Playback[]> {
    this.byMaster ??= groupBy(
      this.show.playbacks.filter(({ assignedType }) => assignedType === 'master'),
      ({ assignedId = '' }) => assignedId,
    );
    return this.byMaster;
  }

  get addressConflicts(): AddressConflict[] {
    this.conflicts ??= findAddressConflicts(this.show.fixtures, this.show.personalities);
    return this.conflicts;
  }

  personality(fixture: Fixture): Personality {
    return this.personalitiesById.get(fixture.personalityId) ?? findPersonality(fixture.personalityId);
  }

  /** Every fixture, each followed by its cells. */
  get targets(): readonly Target[] {
    this.allTargets ??= this.show.fixtures.flatMap((fixture) => {
      const personality = this.personality(fixture);
      return fixtureUnits(personality).map((unit) => ({
        id: fixture.id + unit.suffix,
        fixture,
        personality,
        unit,
        isCell: unit.suffix !== '',
      }));
    });
    return this.allTargets;
  }

  /** The fixture or cell of that id; nothing for a cell that the fixture's type does not have. */
  target(targetId: string): Target | undefined {
    if (this.targetsById.has(targetId)) return this.targetsById.get(targetId);
    const fixture = findFixture(this.fixturesById, targetId);
    let target: Target | undefined;
    if (fixture) {
      const personality = this.personality(fixture);
      const suffix = targetId.slice(fixture.id.length);
      const unit = fixtureUnits(personality).find((candidate) => candidate.suffix === suffix);
      if (unit) target = { id: targetId, fixture, personality, unit, isCell: suffix !== '' };
    }
    this.targetsById.set(targetId, target);
    return target;
  }
}

/** Fixture ids hold no full stop, but a file may bring one that does. */
export function findFixture<T>(fixtures: ReadonlyMap<string, T>, targetId: string): T | undefined {
  for (let stop = targetId.indexOf('.'); stop >= 0; stop = targetId.indexOf('.', stop + 1)) {
    const fixture = fixtures.get(targetId.slice(0, stop));
    if (fixture !== undefined) return fixture;
  }
  return fixtures.get(targetId);
}

/** Show records never change in place, so each one has its index for good. */
export const showIndex = memoised((show: Show) => new ShowIndex(show));

export function targetFixture(show: Show, targetId: string): Fixture | undefined {
  return findFixture(showIndex(show).fixturesById, targetId);
}

export function fixturePersonality(show: Show, fixture: Fixture): Personality {
  return showIndex(show).personality(fixture);
}

/** The target's own attributes; those of the fixture for a cell that its type does not have. */
export function targetAttributes(show: Show, targetId: string): readonly Attribute[] {
  const index = showIndex(show);
  const target = index.target(targetId);
  if (target) return target.unit.attributes;
  const fixture = targetFixture(show, targetId);
  return fixture ? index.personality(fixture).attributes : [];
}

/**
 * The definition behind a value of that target. A whole fixture takes the one of its first cell for keys that only its
 * cells have, so that a dimmer set on a bar is a dimmer there too.
 */
export function targetAttribute(show: Show, targetId: string, key: string): Attribute | undefined {
  return showIndex(show).target(targetId)?.unit.definitions.get(key);
}

/** "group:<id or number>" or the plain id of a group. */
export function targetGroup(show: Show, entry: string): Group | undefined {
  const index = showIndex(show);
  if (!entry.startsWith('group:')) return index.groupsById.get(entry);
  const name = entry.slice('group:'.length);
  return index.groupsById.get(name) ?? index.groupsByNumber.get(name);
}
