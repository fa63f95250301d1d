// Cues and palettes make up most of a show, and saving follows every change: what was packed once is remembered until
// the cue itself, the type of one of its fixtures or the extent of one of its palettes changes.

import { ownValue } from '../core/maps';
import { isFiniteNumber } from '../core/numbers';
import type { CueValue, CueValues } from '../records/cues';
import type { Palette } from '../records/palettes';
import {
  type FixturesById,
  type FoldedValues,
  foldFixtureTypeValues,
  type StoredValue,
  targetPersonalityId,
} from './fixture-type-values';

interface RememberedValues {
  packed: object;
  types: FixturesById;
  /** The palettes that it names, as they were; nothing for those that were missing. */
  palettes: Map<string, CueValues | undefined>;
}

const remembered = new WeakMap<object, RememberedValues>();

/** The record with its values folded, and without those that its palettes hold anyway. */
export function packValues<T extends { values: CueValues }>(
  record: T,
  types: FixturesById,
  palettes: ReadonlyMap<string, Palette>,
): Omit<T, 'values'> & FoldedValues {
  const known = remembered.get(record);
  if (known && isStillRight(known, record.values, types, palettes)) {
    return known.packed as Omit<T, 'values'> & FoldedValues;
  }
  const named = new Map<string, CueValues | undefined>();
  const folded = foldFixtureTypeValues(record.values, types, referenceWriter(palettes, named));
  // A damaged file may have left groups on the record that fit no fixture any more.
  const packed = { ...record, fixtureTypeValues: undefined, ...folded };
  remembered.set(record, { packed, types, palettes: named });
  return packed;
}

function isStillRight(
  known: RememberedValues,
  values: CueValues,
  types: FixturesById,
  palettes: ReadonlyMap<string, Palette>,
): boolean {
  if (known.types !== types) {
    for (const target of Object.keys(values)) {
      if (targetPersonalityId(known.types, target) !== targetPersonalityId(types, target)) return false;
    }
    known.types = types;
  }
  for (const [id, before] of known.palettes) {
    const after = palettes.get(id)?.values;
    if (before === after) continue;
    if (!before || !after || !isSameExtent(before, after)) return false;
    known.palettes.set(id, after);
  }
  return true;
}

let lastTypes: FixturesById = new Map();

/** The very same map for as long as no fixture comes, goes or changes its type. */
export function fixtureTypes(fixtures: readonly { id: string; personalityId: string }[]): FixturesById {
  const isSame =
    fixtures.length === lastTypes.size &&
    fixtures.every(({ id, personalityId }) => lastTypes.get(id)?.personalityId === personalityId);
  if (!isSame) lastTypes = new Map(fixtures.map(({ id, personalityId }) => [id, { personalityId }]));
  return lastTypes;
}

/** A palette stands in for a value of the same target and attribute, but only while it has one there. */
function referenceWriter(palettes: ReadonlyMap<string, Palette>, named: Map<string, CueValues | undefined>) {
  const references = new Map<string, StoredValue>();
  return (value: StoredValue, target: string, key: string): StoredValue => {
    const { paletteId, timing } = value;
    if (!paletteId) return value;
    let reference = references.get(paletteId);
    if (!reference) {
      reference = { paletteId };
      references.set(paletteId, reference);
      named.set(paletteId, palettes.get(paletteId)?.values);
    }
    if (!isFiniteNumber(ownValue(ownValue(named.get(paletteId), target), key)?.value)) return value;
    return timing ? { paletteId, timing } : reference;
  };
}

let lastCompared: { before: CueValues; after: CueValues; isSame: boolean } | undefined;

/** Whether two versions of a palette hold values for the same attributes of the same targets. */
function isSameExtent(before: CueValues, after: CueValues): boolean {
  if (lastCompared?.before !== before || lastCompared.after !== after) {
    lastCompared = { before, after, isSame: covers(before, after) && covers(after, before) };
  }
  return lastCompared.isSame;
}

function covers(values: CueValues, others: CueValues): boolean {
  return Object.keys(others).every((target) => {
    const attributes = ownValue(values, target);
    const needed = others[target] as Record<string, CueValue>;
    return (
      attributes === needed || Object.keys(needed).every((key) => isFiniteNumber(ownValue(attributes, key)?.value))
    );
  });
}
