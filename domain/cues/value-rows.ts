// Stored values as editors have them: a flat list, one row for each target and attribute. Rows never change in place.

import { createId } from '../core/ids';
import { createRecord, ownValue } from '../core/maps';
import { clampPercent, clampTenths } from '../core/numbers';
import type { CueValue, CueValues, ValueTiming } from '../records/cues';
import { withTimes } from './own-times';

export interface ValueRow extends CueValue {
  id: string;
  /** A fixture, or one of its cells. */
  fixtureId: string;
  attribute: string;
}

/** The times that a value can have for itself. */
export type ValueTime = Exclude<keyof ValueTiming, 'curve'>;

const LONGEST_TIME = 3600;

export function valuesToRows(values: CueValues): ValueRow[] {
  const id = createId('value-row');
  const rows: ValueRow[] = [];
  for (const [fixtureId, entries] of Object.entries(values)) {
    for (const [attribute, { value = 0, paletteId, timing }] of Object.entries(entries)) {
      rows.push({ id: `${id}-${rows.length}`, fixtureId, attribute, value, paletteId, timing });
    }
  }
  return rows;
}

/** Of two rows for the same place the later one counts. What says the same as in `before` stays that very record. */
export function rowsToValues(rows: readonly ValueRow[], before?: CueValues): CueValues {
  const values: CueValues = createRecord();
  for (const row of rows) {
    values[row.fixtureId] ??= createRecord();
    const entries = values[row.fixtureId] as Record<string, CueValue>;
    entries[row.attribute] = toValue(row, ownValue(ownValue(before, row.fixtureId), row.attribute));
  }
  if (!before) return values;
  for (const [fixtureId, entries] of Object.entries(values)) {
    const old = ownValue(before, fixtureId);
    if (old && hasSameEntries(entries, old)) values[fixtureId] = old;
  }
  return hasSameEntries(values, before) ? before : values;
}

function toValue(row: ValueRow, before: CueValue | undefined): CueValue {
  const { value, paletteId, timing } = row;
  if (before && before.value === value && before.paletteId === paletteId && before.timing === timing) return before;
  return { value: clampPercent(value), ...(paletteId && { paletteId }), ...(timing && { timing }) };
}

function hasSameEntries<T>(a: Readonly<Record<string, T>>, b: Readonly<Record<string, T>>): boolean {
  const keys = Object.keys(a);
  return keys.length === Object.keys(b).length && keys.every((key) => a[key] === ownValue(b, key));
}

/** What a hand has set no longer comes from a palette, or the palette's value would go on playing. */
export function changeRow(row: ValueRow, fields: Partial<Pick<ValueRow, 'value' | 'attribute'>>): ValueRow {
  return { ...row, ...fields, paletteId: undefined };
}

/** Seconds; nothing for the time of the cue. */
export function changeRowTime(row: ValueRow, time: ValueTime, seconds: number | undefined): ValueRow {
  const own = seconds === undefined ? undefined : clampTenths(seconds, LONGEST_TIME);
  const timing = withTimes(row.timing, { [time]: own });
  return { ...row, timing: Object.keys(timing).length > 0 ? timing : undefined };
}

/** Gives these targets a value. Those that have one for this attribute keep their rows. */
export function addValues(
  rows: readonly ValueRow[],
  targetIds: readonly string[],
  attribute: string,
  value: number,
): ValueRow[] {
  const missing = new Set(targetIds);
  const changed = rows.map((row) => {
    if (row.attribute !== attribute || !targetIds.includes(row.fixtureId)) return row;
    missing.delete(row.fixtureId);
    return changeRow(row, { value });
  });
  const id = createId('value-row');
  const added = [...missing].map((fixtureId, place) => ({ id: `${id}-${place}`, fixtureId, attribute, value }));
  return [...changed, ...added];
}
