import { isSameData } from '../core/identity';
import { snapshot } from '../core/snapshot';
import type { PowerSource } from '../records/power';
import type { Show } from '../records/show';

/** The distribution that feeds the source in the end; the source itself where sources feed each other in a ring. */
export function powerSourceRoot(id: string, sources: readonly PowerSource[]): string {
  const parents = new Map(sources.map((source) => [source.id, source.parentSourceId]));
  const path = new Set([id]);
  let root = id;
  for (;;) {
    const parentId = parents.get(root);
    if (!parentId || !parents.has(parentId)) return root;
    if (path.has(parentId)) return id;
    path.add(parentId);
    root = parentId;
  }
}

/** Some sources of a show, as they were edited beside it. */
export interface EditedPowerSources {
  /** All that were taken, also those that were deleted since. */
  ids: ReadonlySet<string>;
  sources: readonly PowerSource[];
}

export function arePowerSourcesEdited(show: Show, { ids, sources }: EditedPowerSources): boolean {
  const before = show.powerSources.filter(({ id }) => ids.has(id));
  return !isSameData(before, sources);
}

/** Puts the edited sources in the place of the old ones. Fixtures on those that are gone have none. Changes the show. */
export function replacePowerSources(show: Show, { ids, sources }: EditedPowerSources): void {
  const before = snapshot(show.powerSources);
  const first = before.findIndex(({ id }) => ids.has(id));
  const place = first < 0 ? before.length : first;
  const others = before.slice(place).filter(({ id }) => !ids.has(id));
  show.powerSources = [...before.slice(0, place), ...sources, ...others];
  const kept = new Set(sources.map(({ id }) => id));
  for (const [index, { powerSourceId: id }] of snapshot(show.fixtures).entries()) {
    const fixture = id && ids.has(id) && !kept.has(id) && show.fixtures[index];
    if (fixture) fixture.powerSourceId = undefined;
  }
}
