import { isSameData } from '../core/identity';
import { snapshot } from '../patch/snapshot';
import type { Show } from '../show/records';
import type { AutoPowerPatch } from './auto-patch';
import type { PowerSource } from './records';

export const autoPatchPreset = 'auto-socapex';

/** The distribution that feeds the source in the end; the source itself when sources feed each other in a ring. */
export function powerSourceRoot(id: string, sources: readonly PowerSource[]): string {
  const byId = new Map(sources.map((source) => [source.id, source]));
  const path = new Set([id]);
  let root = id;
  for (;;) {
    const parentId = byId.get(root)?.parentSourceId;
    if (!parentId || !byId.has(parentId)) return root;
    if (path.has(parentId)) return id;
    path.add(parentId);
    root = parentId;
  }
}

/** Whether an edited distribution says anything else than the show. */
export const hasEditedSources = (sources: readonly PowerSource[], edited: ReadonlySet<string>, copy: PowerSource[]) =>
  !isSameData(
    sources.filter(({ id }) => edited.has(id)),
    copy,
  );

/** Puts an edited distribution in the place of the old one. Fixtures on sources that are gone have none then. */
export function replacePowerSources(show: Show, edited: ReadonlySet<string>, copy: readonly PowerSource[]): void {
  const sources = snapshot(show.powerSources);
  const kept = new Set(copy.map(({ id }) => id));
  const place = sources.findIndex(({ id }) => edited.has(id));
  const before = place < 0 ? sources : sources.slice(0, place);
  const after = place < 0 ? [] : sources.slice(place).filter(({ id }) => !edited.has(id));
  show.powerSources = [...before, ...copy, ...after];
  for (const [index, { powerSourceId }] of snapshot(show.fixtures).entries()) {
    const fixture = show.fixtures[index];
    if (fixture && powerSourceId && edited.has(powerSourceId) && !kept.has(powerSourceId)) {
      fixture.powerSourceId = undefined;
    }
  }
}

/** What an earlier automatic patch made goes; sources made by hand stay. Changes the show. */
export function applyAutoPowerPatch(show: Show, { powerSources, assignments }: AutoPowerPatch): void {
  const sources = snapshot(show.powerSources);
  const old = new Set(sources.flatMap(({ id, presetId }) => (presetId === autoPatchPreset ? [id] : [])));
  show.powerSources = [...sources.filter(({ id }) => !old.has(id)), ...powerSources];
  const byFixture = new Map(assignments.map((assignment) => [assignment.fixtureId, assignment]));
  for (const [index, { id, powerSourceId }] of snapshot(show.fixtures).entries()) {
    const assigned = byFixture.get(id);
    if (!assigned && !(powerSourceId && old.has(powerSourceId))) continue;
    const { powerSourceId: source, powerCircuit, powerBreakout } = assigned ?? {};
    Object.assign(show.fixtures[index] ?? {}, { powerSourceId: source, powerCircuit, powerBreakout });
  }
}
