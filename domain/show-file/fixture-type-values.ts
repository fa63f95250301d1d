// Fixtures of one type mostly hold the same values. A file names such values once for all of them.
// A big show has millions of values, so the loops here make no object that they don't keep.

import { isSameData } from '../core/identity';
import { copyRecord, createRecord, isRecord } from '../core/maps';
import { isMissing } from '../core/read';
import type { CueValue } from '../records/cues';
import type { Fixture } from '../records/patch';

/** A value as a file holds it: one that its palette gives may be missing. */
export type StoredValue = Partial<CueValue>;
type StoredAttributes = Record<string, StoredValue>;
/** Target id to attribute key to what is stored there. */
type StoredValues = Record<string, StoredAttributes>;

interface FixtureTypeValueGroup {
  personalityId: string;
  /** Fixtures and cells. */
  fixtureIds: string[];
  values: StoredAttributes;
}

export interface FoldedValues {
  values: StoredValues;
  fixtureTypeValues?: FixtureTypeValueGroup[];
}

export type FixturesById = ReadonlyMap<string, Pick<Fixture, 'personalityId'>>;

export function targetPersonalityId(fixturesById: FixturesById, target: string): string | undefined {
  const fixture = fixturesById.get(target) ?? fixturesById.get(target.split('.', 1)[0] as string);
  return fixture?.personalityId;
}

/** How a value is written: as it is, or as less than that. Equal values give equal results. */
type WriteValue = (value: StoredValue, target: string, key: string) => StoredValue;

/**
 * Targets are written in the order of their ids, which does not depend on what was folded. So a show that is opened and
 * saved again gives the same file.
 */
export function foldFixtureTypeValues(
  values: StoredValues,
  fixturesById: FixturesById,
  write: WriteValue = (value) => value,
): FoldedValues {
  const targets = Object.keys(values).sort();
  const folded: FixtureTypeValueGroup[] = [];
  const commonOf = new Map<string, StoredAttributes>();
  for (const [personalityId, fixtureIds] of groupByType(targets, fixturesById)) {
    const common = commonValues(fixtureIds, values, write);
    const group = common && { personalityId, fixtureIds, values: common };
    if (!group || !savesSpace(group, values)) continue;
    folded.push(group);
    for (const target of fixtureIds) commonOf.set(target, common);
  }

  const rest: StoredValues = createRecord();
  for (const target of targets) {
    const attributes = remainingValues(values[target] as StoredAttributes, target, commonOf.get(target), write);
    if (attributes) rest[target] = attributes;
  }
  return folded.length > 0 ? { values: rest, fixtureTypeValues: folded } : { values: rest };
}

function groupByType(targets: readonly string[], fixturesById: FixturesById): Map<string, string[]> {
  const types = new Map<string, string[]>();
  for (const target of targets) {
    const personalityId = targetPersonalityId(fixturesById, target);
    if (personalityId === undefined) continue;
    const group = types.get(personalityId);
    if (group) group.push(target);
    else types.set(personalityId, [target]);
  }
  return types;
}

function commonValues(targets: readonly string[], values: StoredValues, write: WriteValue) {
  const [first, ...others] = targets;
  if (first === undefined || others.length === 0) return undefined;
  const common = copyRecord(values[first] as StoredAttributes);
  let keys = Object.keys(common);
  for (const key of keys) common[key] = write(common[key] as StoredValue, first, key);
  for (const target of others) {
    const attributes = values[target] as StoredAttributes;
    const isShared = (key: string) => {
      const value = Object.hasOwn(attributes, key) ? attributes[key] : undefined;
      return value !== undefined && isSameValue(common[key] as StoredValue, write(value, target, key));
    };
    if (!keys.every(isShared)) keys = keys.filter(isShared);
    if (keys.length === 0) return undefined;
  }
  const shared: StoredAttributes = createRecord();
  for (const key of keys) shared[key] = common[key] as StoredValue;
  return shared;
}

function isSameValue(a: StoredValue, b: StoredValue): boolean {
  if (a === b) return true;
  return a.value === b.value && a.paletteId === b.paletteId && isSameData(a.timing, b.timing);
}

/** Compares the lengths of the JSON texts without writing those of all targets. */
function savesSpace(group: FixtureTypeValueGroup, values: StoredValues): boolean {
  const common = Object.keys(group.values).length;
  const entries = JSON.stringify(group.values).length - 2;
  let saved = 0;
  let emptied = 0;
  for (const target of group.fixtureIds) {
    if (Object.keys(values[target] as StoredAttributes).length > common) saved += entries + 1;
    else {
      saved += JSON.stringify(target).length + entries + 3;
      emptied += 1;
    }
  }
  const separators = emptied === group.fixtureIds.length ? emptied - 1 : emptied;
  return JSON.stringify(group).length < saved + separators;
}

/** Nothing when all values are common; the very same record when all are written as they are. */
function remainingValues(
  attributes: StoredAttributes,
  target: string,
  common: StoredAttributes | undefined,
  write: WriteValue,
): StoredAttributes | undefined {
  let rest: StoredAttributes | undefined;
  let isChanged = common !== undefined;
  for (const key of Object.keys(attributes)) {
    if (common && Object.hasOwn(common, key)) continue;
    const value = attributes[key] as StoredValue;
    const written = write(value, target, key);
    isChanged ||= written !== value;
    rest ??= createRecord();
    rest[key] = written;
  }
  return isChanged ? rest : attributes;
}

/** Gives a value that only names its palette the value that the palette holds for it. */
export type ReadValue = (stored: StoredValue, target: string, key: string) => StoredValue;

/** Every target gets a map of attributes of its own. The values in it may be shared: nobody changes one in place. */
export function expandFixtureTypeValues(
  stored: { values?: unknown; fixtureTypeValues?: unknown },
  fixturesById: FixturesById,
  read: ReadValue = (value) => value,
): StoredValues {
  const groups = stored.fixtureTypeValues ?? [];
  const values = isRecord(stored.values) ? (stored.values as StoredValues) : {};
  if (!Array.isArray(groups)) throw new Error('Invalid fixture-type values.');

  const common = new Map<string, StoredAttributes>();
  for (const group of groups) {
    if (!isGroup(group)) throw new Error('Invalid fixture-type value group.');
    const incomplete = Object.keys(group.values).filter((key) => needsPalette(group.values[key]));
    for (const target of group.fixtureIds) {
      if (typeof target !== 'string' || targetPersonalityId(fixturesById, target) !== group.personalityId) {
        throw new Error('Fixture-type values reference an incompatible or missing fixture.');
      }
      const attributes = copyRecord(group.values);
      for (const key of incomplete) attributes[key] = read(attributes[key] as StoredValue, target, key);
      const earlier = common.get(target);
      common.set(target, earlier ? addValues(earlier, attributes) : attributes);
    }
  }

  const expanded: StoredValues = createRecord();
  for (const target of Object.keys(values)) {
    const own = values[target] as StoredAttributes;
    expanded[target] = isRecord(own) ? addValues(common.get(target) ?? createRecord(), own, target, read) : own;
    common.delete(target);
  }
  for (const [target, attributes] of common) expanded[target] = attributes;
  return expanded;
}

function addValues(
  attributes: StoredAttributes,
  more: StoredAttributes,
  target = '',
  read?: ReadValue,
): StoredAttributes {
  for (const key of Object.keys(more)) {
    if (key in attributes) throw new Error('Conflicting fixture-type attribute values.');
    const value = more[key] as StoredValue;
    attributes[key] = read && needsPalette(value) ? read(value, target, key) : value;
  }
  return attributes;
}

function needsPalette(value: unknown): boolean {
  return isRecord(value) && isMissing(value.value) && Boolean(value.paletteId);
}

function isGroup(value: unknown): value is Omit<FixtureTypeValueGroup, 'fixtureIds'> & { fixtureIds: unknown[] } {
  return (
    isRecord(value) &&
    typeof value.personalityId === 'string' &&
    Array.isArray(value.fixtureIds) &&
    isRecord(value.values)
  );
}
