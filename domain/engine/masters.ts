import { remember } from '../core/identity';
import { clampPercent, isFiniteNumber } from '../core/numbers';
import type { Group } from '../records/palettes';
import type { Master, MasterType, RuntimeLevels } from '../records/playback';
import type { Show } from '../records/show';
import { baseFixtureId, showIndex } from '../show/show-index';
import { playbackLevel } from './playbacks';

/** Speed masters go up to double speed. */
const topLevel = (master: Master) => (master.type === 'speed' ? 200 : 100);

/** The level that was set on the master itself, and when (milliseconds). */
export function masterOwnLevel(master: Master): { value: number; activatedAt: number } | undefined {
  if (!isFiniteNumber(master.level)) return undefined;
  return {
    value: clampPercent(master.level, 0, topLevel(master)),
    activatedAt: master.activatedAt ?? master.updatedAt ?? 0,
  };
}

/** A master follows its own level or one of its faders, whichever was touched last; nothing when it has neither. */
export function resolveMasterLevel(show: Show, masterId: string, runtimeLevels: RuntimeLevels): number | undefined {
  const index = showIndex(show);
  const master = index.mastersById.get(masterId);
  if (!master) return undefined;
  let latest = masterOwnLevel(master);
  for (const playback of index.playbacksByMasterId.get(masterId) ?? []) {
    const { activatedAt } = playback;
    if (latest && activatedAt < latest.activatedAt) continue;
    const min = isFiniteNumber(playback.masterMin) ? playback.masterMin : 0;
    const max = isFiniteNumber(playback.masterMax) ? playback.masterMax : topLevel(master);
    latest = { value: min + (playbackLevel(playback, runtimeLevels) / 100) * (max - min), activatedAt };
  }
  return latest?.value;
}

interface FixtureSets {
  groups: readonly Group[];
  included?: ReadonlySet<string>;
  excluded?: ReadonlySet<string>;
}

const knownSets = new WeakMap<Master, FixtureSets>();

/** The fixtures that a master names, or those that it excludes. Groups may list cells: they stand for their fixture. */
export function masterFixtureSet(show: Show, master: Master, excluded = false): ReadonlySet<string> {
  let sets = knownSets.get(master);
  if (sets?.groups !== show.groups) sets = remember(knownSets, master, { groups: show.groups });
  const kind = excluded ? 'excluded' : 'included';
  sets[kind] ??= excluded
    ? collectFixtures(show, master.excludedFixtureIds, master.excludedGroupIds)
    : collectFixtures(show, master.fixtureIds, master.groupIds);
  return sets[kind];
}

function collectFixtures(show: Show, fixtureIds: readonly string[], groupIds: readonly string[]): Set<string> {
  const { groupsById } = showIndex(show);
  const set = new Set(fixtureIds.map(baseFixtureId));
  for (const groupId of groupIds) {
    for (const id of groupsById.get(groupId)?.fixtureIds ?? []) set.add(baseFixtureId(id));
  }
  return set;
}

function masterIncludesTarget(show: Show, master: Master, targetId: string): boolean {
  return masterFixtureSet(show, master).has(baseFixtureId(targetId));
}

const factorOf = (level: number) => Math.max(0, level / 100);

/** The masters of one type that have a level, with what they multiply by. */
export function masterFactors(
  show: Show,
  runtimeLevels: RuntimeLevels,
  type: MasterType,
): { master: Master; factor: number }[] {
  return show.masters.flatMap((master) => {
    const level = master.type === type ? resolveMasterLevel(show, master.id, runtimeLevels) : undefined;
    return level === undefined ? [] : [{ master, factor: factorOf(level) }];
  });
}

export function masterFactor(show: Show, runtimeLevels: RuntimeLevels, targetId: string, type: MasterType): number {
  let product = 1;
  for (const { master, factor } of masterFactors(show, runtimeLevels, type)) {
    if (masterIncludesTarget(show, master, targetId)) product *= factor;
  }
  return product;
}

/** A grand master reaches every fixture but those that it excludes. */
export function grandMasterFactor(show: Show, runtimeLevels: RuntimeLevels, targetId: string): number {
  let product = 1;
  for (const { master, factor } of masterFactors(show, runtimeLevels, 'grand')) {
    if (!masterFixtureSet(show, master, true).has(baseFixtureId(targetId))) product *= factor;
  }
  return product;
}

export function pixelLayerMasterFactor(
  show: Show,
  runtimeLevels: RuntimeLevels,
  layerId: string,
  type: MasterType,
): number {
  let product = 1;
  for (const { master, factor } of masterFactors(show, runtimeLevels, type)) {
    if (master.pixelLayerIds.includes(layerId)) product *= factor;
  }
  return product;
}
