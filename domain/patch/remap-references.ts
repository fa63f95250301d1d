import { createId } from '../core/ids';
import { groupBy } from '../core/maps';
import { clampNumber, isFiniteNumber, meanOf } from '../core/numbers';
import { snapshot } from '../core/snapshot';
import type { EffectInstance } from '../records/effects';
import type { Personality } from '../records/fixture-types';
import type { PixelMapperCell } from '../records/pixel-mapper';
import type { Show } from '../records/show';
import type { VisualiserLayoutPosition } from '../records/visualiser';
import { baseFixtureId, byId } from '../show/show-index';
import { mirrorActiveLayout } from '../stage/location-objects';
import { mountReplacements } from './mount-replacements';
import type { TargetFixture } from './transfer-values';
import { allStoredCues, cellTargetOn, spreadIndex, spreadItem } from './transfer-values';

interface Remapping {
  sources: readonly TargetFixture[];
  targets: readonly TargetFixture[];
  /** As it was before. */
  rig: Pick<Show, 'fixtures' | 'patchLocations' | 'personalities'>;
  types: ReadonlyMap<string, Personality>;
  keepSources: boolean;
}

/**
 * The targets take the places of the sources in groups, masters, effects, visualiser layouts and pixel layouts, or join
 * them there when the sources stay. Changes the show.
 */
export function remapFixtureReferences(
  show: Show,
  sources: readonly TargetFixture[],
  targets: readonly TargetFixture[],
  keepSources = false,
): void {
  const rig = {
    fixtures: snapshot(show.fixtures),
    patchLocations: snapshot(show.patchLocations),
    personalities: snapshot(show.personalities),
  };
  const remapping = { sources, targets, rig, types: byId(rig.personalities), keepSources };
  const ids = (list: string[]) => remapFixtureIds(list, remapping, (_, replacement) => replacement.id);
  for (const group of show.groups) group.fixtureIds = ids(group.fixtureIds);
  for (const master of show.masters) {
    master.fixtureIds = ids(master.fixtureIds);
    master.excludedFixtureIds = ids(master.excludedFixtureIds);
  }
  // Copies look for places of their own: where a source hangs, nothing else can.
  for (const location of keepSources ? [] : show.patchLocations) {
    if (location.slots) location.slots = ids(location.slots);
  }
  for (const effect of allEffects(show)) {
    effect.fixtureIds = remapFixtureIds(effect.fixtureIds, remapping, (target, replacement, source) =>
      cellTargetOn(target, source, replacement, remapping.types),
    );
  }
  for (const layout of show.visualiserLayouts) {
    if (layout.fixtureIds) layout.fixtureIds = ids(layout.fixtureIds);
    if (layout.individualFixtureIds) layout.individualFixtureIds = ids(layout.individualFixtureIds);
    if (!keepSources) remapLayoutPositions(layout.fixtures, remapping);
  }
  if (show.visualiserLayouts.length > 0) mirrorActiveLayout(show);
  else if (!keepSources) remapLayoutPositions(show.visualiserLayout, remapping);
  for (const layout of show.pixelMapperLayouts) {
    layout.cells = remapPixelCells(layout.cells, remapping, layout.width, layout.height);
  }
}

function allEffects(show: Show): Set<EffectInstance> {
  return new Set([...show.effects, ...[...allStoredCues(show), ...show.palettes].flatMap((item) => item.effects)]);
}

/** The same list when none of the sources is in it. */
function remapFixtureIds(
  ids: string[],
  { sources, targets, keepSources }: Remapping,
  mapTarget: (target: string, replacement: TargetFixture, source: TargetFixture) => string,
): string[] {
  const sourceIds = new Set(sources.map((source) => source.id));
  const isOfSource = (id: string) => sourceIds.has(baseFixtureId(id));
  const first = ids.findIndex(isOfSource);
  if (first < 0) return ids;
  const joined = new Set<string>();
  const idsOf = groupBy(ids, baseFixtureId);
  const join = (source: TargetFixture | undefined, replacement: TargetFixture | undefined) => {
    if (!source || !replacement) return;
    for (const id of idsOf.get(source.id) ?? []) joined.add(mapTarget(id, replacement, source));
  };
  for (const [index, target] of targets.entries()) join(spreadItem(sources, index, targets.length), target);
  // With fewer targets than sources, every source still hands its place to one of them.
  for (const [index, source] of sources.entries()) join(source, spreadItem(targets, index, sources.length));
  const rest = keepSources ? [...ids] : ids.filter((id) => !isOfSource(id));
  rest.splice(keepSources ? first + 1 : first, 0, ...joined);
  return rest;
}

function remapLayoutPositions(
  positions: Record<string, VisualiserLayoutPosition>,
  { sources, targets, rig }: Remapping,
): void {
  const given = sources.map(({ id }) => (Object.hasOwn(positions, id) ? positions[id] : undefined));
  if (given.every((position) => !position)) return;
  const mount = mountReplacements(rig, snapshot(positions));
  const placed = targets.map((target, index) => {
    const position = interpolateLayoutPosition(given, index, targets.length);
    const source = spreadItem(sources, index, targets.length);
    return position && source && mount(position, source, target);
  });
  for (const source of sources) delete positions[source.id];
  for (const [index, target] of targets.entries()) {
    const position = placed[index];
    if (position) positions[target.id] = position;
  }
}

/** The place of the `index`-th of `count` fixtures along the placements of others, some of which may have none. */
export function interpolateLayoutPosition(
  positions: readonly (VisualiserLayoutPosition | undefined)[],
  index: number,
  count: number,
): VisualiserLayoutPosition | undefined {
  const last = positions.length - 1;
  const wanted = count <= 1 ? last / 2 : (index / (count - 1)) * last;
  const nearestKnown = (start: number, step: 1 | -1) => {
    let place = start;
    while (place >= 0 && place <= last && !positions[place]) place += step;
    return place;
  };
  const before = nearestKnown(Math.floor(wanted), -1);
  const after = nearestKnown(Math.ceil(wanted), 1);
  const from = positions[before] ?? positions[after];
  const to = positions[after] ?? from;
  if (!from || !to) return undefined;
  if (from === to) return { ...from };
  const way = (wanted - before) / (after - before);
  const between = (a: number, b: number) => a + (b - a) * way;
  const result: VisualiserLayoutPosition = {
    x: between(from.x, to.x),
    y: between(from.y, to.y),
    rotation: between(from.rotation, to.rotation),
  };
  for (const field of ['elevation', 'rotationX', 'rotationZ'] as const) {
    const [a, b] = [from[field], to[field]];
    if (isFiniteNumber(a) && isFiniteNumber(b)) result[field] = between(a, b);
    else if (a !== undefined || b !== undefined) result[field] = a ?? b;
  }
  return result;
}

/** The targets' cells lie where the sources' lay, around the same middle. */
function remapPixelCells(
  cells: PixelMapperCell[],
  { sources, targets, types, keepSources }: Remapping,
  width: number,
  height: number,
): PixelMapperCell[] {
  const cellsOf = sources.map(({ id }) =>
    cells.filter((cell) => cell.fixtureId === id).sort((a, b) => a.segment - b.segment),
  );
  const places = cells.flatMap(({ fixtureId }, index) => (sources.some(({ id }) => id === fixtureId) ? [index] : []));
  const [first] = places;
  const last = places.at(-1);
  if (first === undefined || last === undefined) return cells;
  const middles = cellsOf.map((own) => (own.length > 0 ? middleOf(own) : undefined));

  const added = targets.flatMap((target, index) => {
    const from = spreadIndex(index, targets.length, sources.length);
    const own = cellsOf[from] ?? [];
    const middle = middles[from];
    if (!middle) return [];
    const goal = interpolateLayoutPosition(middles, index, targets.length) ?? middle;
    const whole = own.find((cell) => cell.segment === -1);
    const count = whole ? 1 : Math.max(1, types.get(target.personalityId)?.segments?.length ?? 0);
    return Array.from({ length: count }, (_, segment): PixelMapperCell => {
      const cell = whole ?? (own[spreadIndex(segment, count, own.length)] as PixelMapperCell);
      // One cell that becomes several: they line up around it.
      const aside = own.length === 1 ? segment - (count - 1) / 2 : 0;
      return {
        ...cell,
        id: createId('pixel-cell'),
        fixtureId: target.id,
        segment: whole ? -1 : segment,
        x: clampNumber(goal.x + cell.x - middle.x + aside, 0, Math.max(0, width - 0.01)),
        y: clampNumber(goal.y + cell.y - middle.y, 0, Math.max(0, height - 0.01)),
      };
    });
  });
  const sourceIds = new Set(sources.map(({ id }) => id));
  const rest = keepSources ? [...cells] : cells.filter((cell) => !sourceIds.has(cell.fixtureId));
  rest.splice(keepSources ? last + 1 : first, 0, ...added);
  return rest;
}

function middleOf(cells: readonly PixelMapperCell[]): VisualiserLayoutPosition {
  return { x: meanOf(cells.map((cell) => cell.x)), y: meanOf(cells.map((cell) => cell.y)), rotation: 0 };
}
