import { canonicalJson } from '../core/canonical-json';
import { hashText } from '../core/hash';
import { copyRecord, createRecord, groupBy, ownValue } from '../core/maps';
import { clampPercent } from '../core/numbers';
import { snapshot } from '../core/snapshot';
import { isColourMixKey } from '../fixtures/attributes';
import { lampCells, laserCells } from '../fixtures/lasers';
import type { Cue, CueValues } from '../records/cues';
import type { Attribute, Personality } from '../records/fixture-types';
import type { Fixture } from '../records/patch';
import type { FormerHand, Programmer, ProgrammerValues } from '../records/programmer';
import type { Show } from '../records/show';
import { baseFixtureId, byId } from '../show/show-index';
import { allCellTargetIds } from './attribute-targets';
import { createValueConversion, type StoredValue } from './value-conversion';
import { createCover } from './wheel-colours';

// What was recorded for some fixtures (the sources) goes on to others (the targets): the replacements of an exchange,
// the originals that come back, or copies. Lists of different length are spread over each other.

export type TargetFixture = Pick<Fixture, 'id' | 'personalityId'>;

/** Target id to attribute key to value: cues, palettes and the programmer keep theirs like this. */
export type TargetValues<T extends StoredValue> = Record<string, Record<string, T>>;

/** The item among `otherCount` that stands where item `index` of `count` stands: first to first, last to last. */
export function spreadIndex(index: number, count: number, otherCount: number): number {
  if (otherCount <= 1) return 0;
  if (count <= 1) return Math.round((otherCount - 1) / 2);
  return Math.round((index / (count - 1)) * (otherCount - 1));
}

export function spreadItem<T>(items: readonly T[], index: number, count: number): T | undefined {
  return items[spreadIndex(index, count, items.length)];
}

/** The cell of the replacement that stands for a cell of the original; the whole replacement for all else. */
export function cellTargetOn(
  target: string,
  source: TargetFixture,
  replacement: TargetFixture,
  types: ReadonlyMap<string, Personality>,
): string {
  const [from, to] = [source, replacement].map(({ personalityId }) => types.get(personalityId));
  if (target === source.id || !from || !to) return replacement.id;
  // A laser beside the lamp is none of its cells.
  for (const cellsOf of [lampCells, laserCells]) {
    const place = cellsOf(from).findIndex((segment) => target === `${source.id}.${segment.id}`);
    const cell = place < 0 ? undefined : (cellsOf(to)[place] ?? cellsOf(to).at(-1));
    if (cell) return `${replacement.id}.${cell.id}`;
  }
  return replacement.id;
}

/** The cell of the replacement that stands for the last one of the original, and those beyond, which do the same. */
function cellsFromLast(source: TargetFixture, replacement: TargetFixture, types: ReadonlyMap<string, Personality>) {
  const [from = [], to = []] = [source, replacement].map(({ personalityId }) => {
    const type = types.get(personalityId);
    return type && lampCells(type);
  });
  return from.length > 0 ? to.slice(from.length - 1).map(({ id }) => `${replacement.id}.${id}`) : [];
}

/**
 * What a lamp and its cells have, for one without cells. The whole counts more than a light behind it, and where only cells
 * have dimmers, the brightest one.
 */
function joinParts<T extends StoredValue>(
  values: Readonly<TargetValues<T>>,
  targets: readonly string[],
  whole: string,
) {
  const cells = targets.filter((target) => target !== whole).map((target) => values[target] ?? {});
  const joined: Record<string, T> = Object.assign(createRecord<T>(), ...cells);
  for (const { dimmer } of cells) if (dimmer && dimmer.value > (joined.dimmer?.value ?? 0)) joined.dimmer = dimmer;
  return Object.assign(joined, ownValue(values, whole));
}

function dimCells<T extends StoredValue>(
  added: Map<string, Record<string, T>>,
  cells: Iterable<string>,
  levelOf: (own: number) => number,
): void {
  for (const cell of cells) {
    const part = copyRecord(added.get(cell));
    if (part.dimmer) part.dimmer = { ...part.dimmer, value: clampPercent(levelOf(part.dimmer.value)) };
    added.set(cell, part);
  }
}

interface ChangedValues<T extends StoredValue> {
  dropped: readonly string[];
  added: ReadonlyMap<string, Record<string, T>>;
}

/** Tells what changes in a record of values, or that nothing does. */
export type ValueChange = <T extends StoredValue>(values: Readonly<TargetValues<T>>) => ChangedValues<T> | undefined;

/** Prepares a transfer once for many cues. */
export function createValueTransfer(
  sources: readonly TargetFixture[],
  targets: readonly TargetFixture[],
  personalities: readonly Personality[],
  keepSources: boolean,
): ValueChange {
  const types = byId(personalities);
  const targetIds = new Set(targets.map((target) => target.id));
  const concernedIds = new Set([...targetIds, ...sources.map((source) => source.id)]);
  const conversionBetween = rememberConversions(types);
  const isDimmedAsWhole = ({ personalityId }: TargetFixture) =>
    types.get(personalityId)?.attributes.some(({ key }) => key === 'dimmer');
  const routes = targets.flatMap((replacement, index) => {
    const source = spreadItem(sources, index, targets.length);
    if (!source) return [];
    return [{ source, replacement, ...conversionBetween(source.personalityId, replacement.personalityId) }];
  });

  return <T extends StoredValue>(values: Readonly<TargetValues<T>>) => {
    const isTouched = (target: string) => concernedIds.has(baseFixtureId(target));
    const entries = groupBy(Object.keys(values).filter(isTouched), baseFixtureId);
    if (routes.length === 0 || entries.size === 0) return undefined;
    const left = [...entries.keys()].filter((id) => targetIds.has(id) || !keepSources);
    const added = new Map<string, Record<string, T>>();
    for (const { source, replacement, convert, spread, cover, forAll = [] } of routes) {
      const own = entries.get(source.id) ?? [];
      if (own.length > 1 && !types.get(replacement.personalityId)?.segments?.length) {
        added.set(replacement.id, convert(joinParts(values, own, source.id)));
        continue;
      }
      const whole = spread && ownValue(values, source.id);
      const parts = whole && spread(convert(whole));
      // First, so that what the cells have of their own replaces it.
      for (const [suffix, part] of parts ?? []) if (suffix) added.set(replacement.id + suffix, part);
      const covering = cover?.(ownValue(values, source.id) ?? {});
      const convertCell = (part: Record<string, T>) => {
        if (!covering) return convert(part);
        const converted = copyRecord(convert({ ...covering, ...part }));
        for (const key in covering) if (!ownValue(part, key)) delete converted[key];
        return converted;
      };
      const dimmedCells = new Set<string>();
      for (const target of own) {
        const to = cellTargetOn(target, source, replacement, types);
        const converted = parts && target === source.id ? parts.get('') : convertCell(values[target] ?? {});
        if (!converted) continue;
        const other = added.get(to);
        added.set(to, other ? Object.assign(copyRecord(other), converted) : converted);
        // The dimmers of its cells were all that the lamp had, and now there is one for the whole.
        if (to === replacement.id || !converted.dimmer || !isDimmedAsWhole(replacement) || isDimmedAsWhole(source))
          continue;
        const whole = copyRecord(added.get(replacement.id));
        if ((whole.dimmer?.value ?? 0) <= converted.dimmer.value) whole.dimmer = converted.dimmer;
        added.set(replacement.id, whole);
        dimmedCells.add(to);
      }
      // Behind it they keep their differences, and aren't dimmed a second time.
      const level = added.get(replacement.id)?.dimmer?.value ?? 0;
      dimCells(added, dimmedCells, (value) => (level > 0 ? (value / level) * 100 : 100));
      const former = ownValue(values, source.id)?.dimmer;
      if (former && isDimmedAsWhole(source) && !isDimmedAsWhole(replacement)) {
        const cells = own.filter((target) => target !== source.id && values[target]?.dimmer);
        const places = new Set(cells.map((cell) => cellTargetOn(cell, source, replacement, types)));
        dimCells(added, places, (value) => (value * former.value) / 100);
      }
      if (forAll.length > 0 && own.some((target) => target !== source.id)) {
        const joined = convert(joinParts(values, own, source.id));
        const shared = forAll.flatMap((key) => (joined[key] ? [[key, joined[key]] as const] : []));
        added.set(replacement.id, Object.assign(copyRecord(added.get(replacement.id)), createRecord(shared)));
      }
      const [last, ...further] = cellsFromLast(source, replacement, types);
      const ofLast = last && added.get(last);
      if (ofLast) for (const cell of further) added.set(cell, ofLast);
    }
    return { dropped: left.flatMap((id) => entries.get(id) ?? []), added };
  };
}

/** The same number as long as what these fixtures hold would become the same values on fixtures of the other type. */
export function markConversion(
  sources: readonly TargetFixture[],
  personalityId: string,
  personalities: readonly Personality[],
): number {
  const types = byId(personalities);
  const samples = [...new Set(sources.map((source) => source.personalityId))].map((sourceType) => {
    const { attributes = [], segments = [] } = types.get(sourceType) ?? {};
    const from = { id: 'from', personalityId: sourceType };
    const transfer = createValueTransfer([from], [{ id: 'to', personalityId }], personalities, true);
    return [0, 20, 50, 100].map((value) => {
      const valuesOf = (own: readonly Attribute[]) => createRecord(own.map(({ key }) => [key, { value }]));
      const cells = segments.map((cell) => [`${from.id}.${cell.id}`, valuesOf(cell.attributes)] as const);
      return [...(transfer(createRecord([[from.id, valuesOf(attributes)], ...cells]))?.added ?? [])];
    });
  });
  return hashText(canonicalJson(samples));
}

interface Conversion {
  convert: ReturnType<typeof createValueConversion>;
  /** For what was set on the whole lamp. Absent where all of it stays there. */
  spread?: ReturnType<typeof createSpread>;
  /** What stands over the colours of all cells. */
  cover?: ReturnType<typeof createCover>;
  /** What the new lamp has but once, for all that its cells show. */
  forAll?: readonly string[];
}

function rememberConversions(types: ReadonlyMap<string, Personality>) {
  const known = new Map<Personality, Map<Personality, Conversion>>();
  return (fromId: string, toId: string): Conversion => {
    const from = types.get(fromId);
    const to = types.get(toId);
    // Within one type a value between two presets stays there; values of a type that is missing are kept as they are.
    if (!from || !to || from === to) return { convert: (values) => values };
    const fromHere = known.get(from) ?? new Map<Personality, Conversion>();
    known.set(from, fromHere);
    const conversion = fromHere.get(to) ?? {
      convert: createValueConversion(from, to),
      spread: to.segments?.length ? createSpread(from, to) : undefined,
      cover: createCover(from),
      forAll: keysForAll(from, to),
    };
    fromHere.set(to, conversion);
    return conversion;
  };
}

/** Attributes that cells of the former lamp had, or that make the colour which these made. */
function keysForAll(from: Personality, to: Personality): string[] {
  const [before, after] = [from, to].map(
    ({ segments = [] }) => new Set(segments.flatMap(({ attributes }) => attributes.map(({ key }) => key))),
  ) as [Set<string>, Set<string>];
  if (before.size === 0 || after.size === 0) return [];
  const joinsColours = [...before].some(isColourMixKey) && ![...after].some(isColourMixKey);
  const isForAll = ({ key, group }: Attribute) => before.has(key) || (joinsColours && group === 'colour');
  return to.attributes
    .filter((own) => own.key !== 'dimmer' && !after.has(own.key) && isForAll(own))
    .map(({ key }) => key);
}

/**
 * Hands and palettes set on the cells what these have. What was set on the whole lamp goes there, too: else it would stay
 * beneath what the cells get later, in all cues that follow. Gives the parts by what follows the id of the lamp.
 */
function createSpread(from: Personality, to: Personality) {
  const known = new Map<string, string>();
  const findPlaces = (key: string) => {
    const before = allCellTargetIds({ id: '' }, from, key);
    // A light behind the cells has values of its own.
    const isApart = before.length > 1 && before.includes('');
    return isApart ? '' : allCellTargetIds({ id: '' }, to, key).join('\n');
  };
  const placesOf = (key: string) => {
    const places = known.get(key) ?? findPlaces(key);
    known.set(key, places);
    return places;
  };
  return <T>(values: Readonly<Record<string, T>>) => {
    const parts = new Map<string, Record<string, T>>();
    for (const [places, keys] of groupBy(Object.keys(values), placesOf)) {
      // Hundreds of cells can share it.
      const part = createRecord(keys.map((key) => [key, values[key] as T] as const));
      for (const suffix of places.split('\n')) {
        const other = parts.get(suffix);
        parts.set(suffix, other ? Object.assign(copyRecord(other), part) : part);
      }
    }
    return parts;
  };
}

/** The same record when nothing changes; else a new one in which all other entries are the very same. */
export function changedValues<T extends StoredValue>(values: TargetValues<T>, change: ValueChange): TargetValues<T> {
  const changes = change(values);
  if (!changes) return values;
  const dropped = new Set(changes.dropped);
  const next = createRecord<Record<string, T>>();
  for (const target of Object.keys(values)) {
    if (!dropped.has(target)) next[target] = values[target] as Record<string, T>;
  }
  for (const [target, value] of changes.added) next[target] = value;
  return next;
}

/** Carries over what all cues and palettes hold. Changes the show. */
export function remapStoredValues(
  show: Show,
  sources: readonly TargetFixture[],
  targets: readonly TargetFixture[],
  keepSources: boolean,
): void {
  changeStoredValues(show, createValueTransfer(sources, targets, snapshot(show.personalities), keepSources));
}

/** Changes the values of every cue and palette in the show. A step and the show's list go on sharing those of a cue. */
export function changeStoredValues(show: Show, change: ValueChange): void {
  const changed = new Map<CueValues, CueValues>();
  for (const item of [...allStoredCues(show), ...show.palettes]) {
    const values = snapshot(item.values);
    const next = changed.get(values) ?? changedValues(values, change);
    changed.set(values, next);
    // Frozen, or the end of the change would look through every entry of it once more.
    if (next !== values) item.values = Object.freeze(next);
  }
}

/** The programmer with its values changed, and with them those that Undo and Redo bring back. */
export function changeProgrammerValues(programmer: Programmer, change: ValueChange): Programmer {
  const changed = (values: ProgrammerValues) => changedValues(values, change);
  const changedHand = (hand: FormerHand) => ({ ...hand, values: changed(hand.values) });
  return {
    ...programmer,
    values: changed(programmer.values),
    undoStack: programmer.undoStack.map(changedHand),
    redoStack: programmer.redoStack.map(changedHand),
  };
}

/** Every cue record: those of steps are records of their own, or the very ones that the show lists. */
export function allStoredCues(show: Pick<Show, 'cues' | 'chases' | 'cueLists'>): Set<Cue> {
  const steps = [...show.chases, ...show.cueLists].flatMap((list) => list.steps);
  return new Set([...show.cues, ...steps.map((step) => step.cue)]);
}
