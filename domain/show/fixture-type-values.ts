// Fixtures of one type mostly hold the same values. A file names such values once for all of them.
// A big show has millions of values, so the loops here make no object that they don't keep.

import { isSameData } from '../core/identity';
import { isRecord } from '../core/maps';
import type { CueValue } from '../cues/records';
import type { Fixture } from '../patch/records';

/** A value as a file holds it: one that its palette gives may be missing. */
export type StoredValue = Partial<CueValue>;
export type StoredAttributes = Record<string, StoredValue>;
/** Target id to attribute key to what is stored there. */
export type StoredValues = Record<string, StoredAttributes>;

export interface FixtureTypeValueGroup {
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

/**
 * A copy that takes any key as an ordinary entry. Made this way it stays as small and quick as an object literal, which
 * an object that is created without a prototype is not.
 */
export function copyEntries<T>(source: Readonly<Record<string, T>>): Record<string, T> {
  return Object.setPrototypeOf({ ...source }, null);
}

export function targetPersonalityId(fixturesById: FixturesById, target: string): string | undefined {
  const fixture = fixturesById.get(target) ?? fixturesById.get(target.split('.', 1)[0] as string);
  return fixture?.personalityId;
}

/** What is not folded stays the very same object. */
export function foldFixtureTypeValues(values: StoredValues, fixturesById: FixturesById): FoldedValues {
  const folded: FixtureTypeValueGroup[] = [];
  const groupOf = new Map<string, FixtureTypeValueGroup>();
  for (const [personalityId, targets] of targetsByType(values, fixturesById)) {
    const group = commonValues(personalityId, targets, values);
    if (!group || !savesSpace(group, values)) continue;
    folded.push(group);
    for (const target of targets) groupOf.set(target, group);
  }
  if (folded.length === 0) return { values };

  const rest: StoredValues = copyEntries({});
  for (const target of Object.keys(values)) {
    const group = groupOf.get(target);
    const attributes = values[target] as StoredAttributes;
    const kept = group ? withoutCommon(attributes, group.values) : attributes;
    if (kept) rest[target] = kept;
  }
  return { values: rest, fixtureTypeValues: folded };
}

function targetsByType(values: StoredValues, fixturesById: FixturesById): Map<string, string[]> {
  const types = new Map<string, string[]>();
  for (const target of Object.keys(values)) {
    const personalityId = targetPersonalityId(fixturesById, target);
    if (personalityId === undefined) continue;
    const targets = types.get(personalityId);
    if (targets) targets.push(target);
    else types.set(personalityId, [target]);
  }
  return types;
}

function commonValues(
  personalityId: string,
  targets: string[],
  values: StoredValues,
): FixtureTypeValueGroup | undefined {
  const [first, ...others] = targets;
  if (first === undefined || others.length === 0) return undefined;
  const model = values[first] as StoredAttributes;
  let keys = Object.keys(model);
  for (const target of others) {
    const attributes = values[target] as StoredAttributes;
    const isShared = (key: string) => Object.hasOwn(attributes, key) && isSameValue(model[key], attributes[key]);
    if (!keys.every(isShared)) keys = keys.filter(isShared);
    if (keys.length === 0) return undefined;
  }
  const common: StoredAttributes = copyEntries({});
  for (const key of keys) common[key] = model[key] as StoredValue;
  return { personalityId, fixtureIds: targets, values: common };
}

function isSameValue(a: StoredValue | undefined, b: StoredValue | undefined): boolean {
  if (a === b) return true;
  return a?.value === b?.value && a?.paletteId === b?.paletteId && isSameData(a?.timing, b?.timing);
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

/** Nothing when all values are common. */
function withoutCommon(attributes: StoredAttributes, common: StoredAttributes): StoredAttributes | undefined {
  let rest: StoredAttributes | undefined;
  for (const key of Object.keys(attributes)) {
    if (Object.hasOwn(common, key)) continue;
    rest ??= copyEntries({});
    rest[key] = attributes[key] as StoredValue;
  }
  return rest;
}

export function expandFixtureTypeValues(
  stored: { values?: unknown; fixtureTypeValues?: unknown },
  fixturesById: FixturesById,
): StoredValues {
  const { values, fixtureTypeValues: groups } = stored;
  const expanded = copyEntries(isRecord(values) ? (values as StoredValues) : {});
  if (groups === undefined || groups === null) return expanded;
  if (!Array.isArray(groups)) throw new Error('Invalid fixture-type values.');

  const copied = new Set<string>();
  for (const group of groups) {
    if (!isGroup(group)) throw new Error('Invalid fixture-type value group.');
    const keys = Object.keys(group.values);
    for (const target of group.fixtureIds) {
      if (typeof target !== 'string' || targetPersonalityId(fixturesById, target) !== group.personalityId) {
        throw new Error('Fixture-type values reference an incompatible or missing fixture.');
      }
      const own = expanded[target];
      if (!isRecord(own)) {
        expanded[target] = copyEntries(group.values);
        copied.add(target);
        continue;
      }
      const attributes = copied.has(target) ? own : copyEntries(own);
      for (const key of keys) {
        if (key in attributes) throw new Error('Conflicting fixture-type attribute values.');
        attributes[key] = group.values[key] as StoredValue;
      }
      expanded[target] = attributes;
      copied.add(target);
    }
  }
  return expanded;
}

function isGroup(value: unknown): value is Omit<FixtureTypeValueGroup, 'fixtureIds'> & { fixtureIds: unknown[] } {
  return (
    isRecord(value) &&
    typeof value.personalityId === 'string' &&
    Array.isArray(value.fixtureIds) &&
    isRecord(value.values)
  );
}
