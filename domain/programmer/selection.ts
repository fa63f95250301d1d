import { arraysEqual, mapUnchanged, remember } from '../core/identity';
import type { Group } from '../records/palettes';
import type { Fixture } from '../records/patch';
import type { Show } from '../records/show';
import { baseFixtureId, fixturePersonality, showIndex } from '../show/show-index';

// The selection is part of the show. On a selected fixture with cells, no list of cells means all of them, an empty list
// means the fixture as a whole. On a fixture that is not selected the list is empty.

/** The fixtures with their marks, and the order in which the operator chose them. */
export type Selection = Pick<Show, 'fixtures' | 'fixtureSelectionOrder'>;

const inOrder = new WeakMap<readonly Fixture[], { order: readonly string[]; selected: readonly Fixture[] }>();

/** The selected fixtures as they were chosen; one that the order does not know comes last. */
export function selectedFixturesInOrder({ fixtures, fixtureSelectionOrder: order }: Selection): readonly Fixture[] {
  const known = inOrder.get(fixtures);
  if (known?.order === order) return known.selected;
  const left = new Map(fixtures.filter((fixture) => fixture.selected).map((fixture) => [fixture.id, fixture]));
  const chosen: Fixture[] = [];
  for (const id of order) {
    const fixture = left.get(id);
    if (fixture) chosen.push(fixture);
    left.delete(id);
  }
  return remember(inOrder, fixtures, { order, selected: [...chosen, ...left.values()] }).selected;
}

const cellIds = (show: Show, fixture: Fixture): string[] =>
  (fixturePersonality(show, fixture).segments ?? []).map((segment) => segment.id);

/** What the fixture stands for in the selection: its chosen cells, or the fixture itself. */
export function selectedTargetsOf(show: Show, fixture: Fixture): string[] {
  const all = cellIds(show, fixture);
  const chosen = all.length > 0 ? (fixture.selectedSegmentIds ?? all) : [];
  return chosen.length > 0 ? chosen.map((id) => `${fixture.id}.${id}`) : [fixture.id];
}

/** In the order of the patch. */
export function selectedTargetIds(show: Show): string[] {
  return show.fixtures.filter((fixture) => fixture.selected).flatMap((fixture) => selectedTargetsOf(show, fixture));
}

/** What a group of the selection holds, in the order of selection. */
export function groupTargetIds(show: Show, kind: 'fixtures' | 'sub-fixtures'): string[] {
  const selected = selectedFixturesInOrder(show);
  if (kind === 'fixtures') return selected.map((fixture) => fixture.id);
  return selected.flatMap((fixture) => selectedTargetsOf(show, fixture));
}

/** True when everything that a group names is selected. */
export function isGroupFullySelected(show: Show, { fixtureIds }: Pick<Group, 'fixtureIds'>): boolean {
  const { fixturesById } = showIndex(show);
  return (
    fixtureIds.length > 0 &&
    fixtureIds.every((targetId) => {
      const fixtureId = baseFixtureId(targetId);
      const fixture = fixturesById.get(fixtureId);
      if (!fixture?.selected) return false;
      const cells = fixture.selectedSegmentIds ?? [];
      return targetId === fixtureId || cells.length === 0 || cells.includes(targetId.slice(fixtureId.length + 1));
    })
  );
}

/** The fixture chosen or not; the same record when it was so already. */
function withFixtureSelection(show: Show, fixture: Fixture, selected: boolean, keepCells = true): Fixture {
  const chosen = keepCells ? (fixture.selectedSegmentIds ?? []) : [];
  if (!selected) return withCells(fixture, false, []);
  return withCells(fixture, true, chosen.length > 0 ? chosen : cellIds(show, fixture));
}

function withCells(fixture: Fixture, selected: boolean, cells: readonly string[]): Fixture {
  const same = fixture.selected === selected && arraysEqual(fixture.selectedSegmentIds ?? [], cells);
  return same ? fixture : { ...fixture, selected, selectedSegmentIds: [...cells] };
}

/** Selects exactly these fixtures, or these besides the ones that are selected. */
export function selectFixtures(show: Show, ids: readonly string[], add = false): Selection {
  const chosen = new Set(ids);
  const fixtures = mapUnchanged(show.fixtures, (fixture) =>
    withFixtureSelection(show, fixture, (add && fixture.selected) || chosen.has(fixture.id)),
  );
  return withOrder(show, fixtures, add ? [...show.fixtureSelectionOrder, ...chosen] : [...chosen]);
}

export function toggleFixture(show: Show, id: string): Selection {
  const fixtures = mapUnchanged(show.fixtures, (fixture) =>
    fixture.id === id ? withFixtureSelection(show, fixture, !fixture.selected, false) : fixture,
  );
  if (fixtures === show.fixtures) return show;
  return withOrder(show, fixtures, [...show.fixtureSelectionOrder.filter((entry) => entry !== id), id]);
}

/** Adds a group's fixtures and cells to the selection, or takes them out of it. */
export function selectGroup(show: Show, group: Pick<Group, 'fixtureIds'>, remove = false): Selection {
  const named = new Map<string, { whole: boolean; cells: string[] }>();
  for (const targetId of group.fixtureIds) {
    const fixtureId = baseFixtureId(targetId);
    const entry = named.get(fixtureId) ?? { whole: false, cells: [] };
    if (targetId === fixtureId) entry.whole = true;
    else entry.cells.push(targetId.slice(fixtureId.length + 1));
    named.set(fixtureId, entry);
  }
  const fixtures = mapUnchanged(show.fixtures, (fixture) => {
    const entry = named.get(fixture.id);
    if (!entry || (remove && !fixture.selected)) return fixture;
    if (entry.whole) return withFixtureSelection(show, fixture, !remove, false);
    if (!remove) return withCells(fixture, true, toggleIds(fixture.selectedSegmentIds ?? [], entry.cells, true));
    const left = toggleIds(fixture.selectedSegmentIds ?? cellIds(show, fixture), entry.cells, false);
    return withCells(fixture, left.length > 0, left);
  });
  const rest = fixtures.filter((fixture) => fixture.selected).map((fixture) => fixture.id);
  return withOrder(show, fixtures, [...show.fixtureSelectionOrder, ...(remove ? [] : [...named.keys(), ...rest])]);
}

/** Each selected fixture once, in this order. */
function withOrder(show: Show, fixtures: Fixture[], order: readonly string[]): Selection {
  const selected = new Set(fixtures.filter((fixture) => fixture.selected).map((fixture) => fixture.id));
  const next = [...new Set(order)].filter((id) => selected.has(id));
  const same = arraysEqual(next, show.fixtureSelectionOrder);
  return { fixtures, fixtureSelectionOrder: same ? show.fixtureSelectionOrder : next };
}

/** Chooses cells of the selected fixtures, or leaves them out. The map names them by fixture. */
export function selectCells(show: Show, cells: ReadonlyMap<string, readonly string[]>, select: boolean): Selection {
  return changeCells(show, (fixture, all) => {
    const given = cells.get(fixture.id)?.filter((id) => all.includes(id));
    return given && toggleIds(fixture.selectedSegmentIds ?? all, given, select);
  });
}

/** `cellId` null makes the fixture one whole target. */
export function toggleCell(show: Show, fixtureId: string, cellId: string | null): Selection {
  return changeCells(show, (fixture) => {
    if (fixture.id !== fixtureId) return undefined;
    const chosen = fixture.selectedSegmentIds ?? [];
    return cellId === null ? [] : toggleIds(chosen, [cellId], !chosen.includes(cellId));
  });
}

/** The cell with this index (from 0) in every selected fixture that has one; null makes them whole targets. */
export function toggleCellIndex(show: Show, index: number | null): Selection {
  const lists = toggleCellIndexSelection(cellSelections(show, selectedFixturesInOrder(show)), index);
  return changeCells(show, (fixture) => lists.get(fixture.id));
}

function changeCells(
  show: Show,
  change: (fixture: Fixture, cellIds: readonly string[]) => readonly string[] | undefined,
): Selection {
  const fixtures = mapUnchanged(show.fixtures, (fixture) => {
    const next = fixture.selected ? change(fixture, cellIds(show, fixture)) : undefined;
    const before = fixture.selectedSegmentIds;
    return !next || (before && arraysEqual(before, next)) ? fixture : { ...fixture, selectedSegmentIds: [...next] };
  });
  return { fixtures, fixtureSelectionOrder: show.fixtureSelectionOrder };
}

/** The cells of one fixture, and which of them are chosen. */
export interface CellSelection {
  fixtureId: string;
  segmentIds: readonly string[];
  selectedSegmentIds: readonly string[];
}

/** One entry for each of the fixtures that has cells. */
export function cellSelections(show: Show, fixtures: readonly Fixture[]): CellSelection[] {
  return fixtures
    .map((fixture) => {
      const segmentIds = cellIds(show, fixture);
      return { fixtureId: fixture.id, segmentIds, selectedSegmentIds: fixture.selectedSegmentIds ?? segmentIds };
    })
    .filter(({ segmentIds }) => segmentIds.length > 0);
}

function toggleCellIndexSelection(
  entries: readonly CellSelection[],
  index: number | null,
): Map<string, readonly string[]> {
  const select = index !== null && !isSegmentIndexSelected(entries, index);
  return new Map(
    entries.map(({ fixtureId, segmentIds, selectedSegmentIds }) => {
      const cell = index === null ? undefined : segmentIds[index];
      if (index === null) return [fixtureId, []];
      return [fixtureId, cell === undefined ? selectedSegmentIds : toggleIds(selectedSegmentIds, [cell], select)];
    }),
  );
}

/** True when every fixture that has a cell there has it chosen. */
export function isSegmentIndexSelected(entries: readonly CellSelection[], index: number): boolean {
  const having = entries.filter(({ segmentIds }) => segmentIds[index] !== undefined);
  return (
    having.length > 0 &&
    having.every(({ segmentIds, selectedSegmentIds }) => selectedSegmentIds.includes(segmentIds[index] ?? ''))
  );
}

/** True when all of the fixtures are whole targets. */
export function hasNoSegmentSelection(entries: readonly CellSelection[]): boolean {
  return entries.length > 0 && entries.every(({ selectedSegmentIds }) => selectedSegmentIds.length === 0);
}

/** The list with the ids added at its end, or without them. */
export function toggleIds(list: readonly string[], given: readonly string[], on: boolean): string[] {
  return on ? [...new Set([...list, ...given])] : list.filter((id) => !given.includes(id));
}
