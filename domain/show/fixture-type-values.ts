// Fixtures of one type mostly hold the same values. A file names such values once for all of them.

import { isSameData } from '../core/identity';
import { copyRecord, createRecord, isRecord } from '../core/maps';
import type { Fixture } from '../patch/records';

/** Target id to attribute key to what is stored there. */
export type StoredValues = Record<string, Record<string, unknown>>;

export interface FixtureTypeValueGroup {
  personalityId: string;
  /** Fixtures and cells. */
  fixtureIds: string[];
  values: Record<string, unknown>;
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

/** Values are only moved, never changed or copied: what is not folded stays the very same object. */
export function foldFixtureTypeValues(values: StoredValues, fixturesById: FixturesById): FoldedValues {
  const folded: FixtureTypeValueGroup[] = [];
  const remainders = new Map<string, Record<string, unknown> | undefined>();
  for (const [personalityId, targets] of targetsByType(values, fixturesById)) {
    const group = commonValues(personalityId, targets, values);
    if (!group || !savesSpace(group, values)) continue;
    folded.push(group);
    for (const target of targets) remainders.set(target, withoutKeys(values[target] ?? {}, group.values));
  }
  if (folded.length === 0) return { values };

  const rest: StoredValues = createRecord();
  for (const target of Object.keys(values)) {
    const attributes = remainders.has(target) ? remainders.get(target) : values[target];
    if (attributes) rest[target] = attributes;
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
  const common = copyRecord(values[first]);
  let keys = Object.keys(common);
  for (const target of others) {
    const attributes = values[target] ?? {};
    const shared = keys.filter((key) => Object.hasOwn(attributes, key) && isSameData(common[key], attributes[key]));
    if (shared.length === 0) return undefined;
    if (shared.length < keys.length) keys = shared;
  }
  return { personalityId, fixtureIds: targets, values: createRecord(keys.map((key) => [key, common[key]])) };
}

/** Compares the lengths of the JSON texts without writing those of all targets. */
function savesSpace(group: FixtureTypeValueGroup, values: StoredValues): boolean {
  const common = Object.keys(group.values).length;
  const entries = JSON.stringify(group.values).length - 2;
  let saved = 0;
  let emptied = 0;
  for (const target of group.fixtureIds) {
    if (Object.keys(values[target] ?? {}).length > common) saved += entries + 1;
    else {
      saved += JSON.stringify(target).length + entries + 3;
      emptied += 1;
    }
  }
  const separators = emptied === group.fixtureIds.length ? emptied - 1 : emptied;
  return JSON.stringify(group).length < saved + separators;
}

function withoutKeys(attributes: Record<string, unknown>, left: Record<string, unknown>) {
  const rest = Object.entries(attributes).filter(([key]) => !Object.hasOwn(left, key));
  return rest.length > 0 ? createRecord(rest) : undefined;
}

export function expandFixtureTypeValues(
  stored: { values?: unknown; fixtureTypeValues?: unknown },
  fixturesById: FixturesById,
): StoredValues {
  const { values, fixtureTypeValues: groups } = stored;
  if (groups === undefined || groups === null) return (values ?? createRecord()) as StoredValues;
  if (!Array.isArray(groups)) throw new Error('Invalid fixture-type values.');

  const expanded = copyRecord(isRecord(values) ? (values as StoredValues) : undefined);
  const copied = new Set<string>();
  for (const group of groups) {
    if (!isGroup(group)) throw new Error('Invalid fixture-type value group.');
    const shared = Object.entries(group.values);
    for (const target of group.fixtureIds) {
      if (typeof target !== 'string' || targetPersonalityId(fixturesById, target) !== group.personalityId) {
        throw new Error('Fixture-type values reference an incompatible or missing fixture.');
      }
      if (!copied.has(target)) expanded[target] = copyRecord(asAttributes(expanded[target]));
      copied.add(target);
      const attributes = expanded[target] as Record<string, unknown>;
      for (const [key, value] of shared) {
        if (key in attributes) throw new Error('Conflicting fixture-type attribute values.');
        attributes[key] = value;
      }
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

function asAttributes(value: unknown): Record<string, unknown> | undefined {
  return isRecord(value) ? value : undefined;
}
