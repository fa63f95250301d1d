import { createRecord } from '../core/maps';
import type { ProgrammerSource, ProgrammerValue, ProgrammerValues } from '../programmer/records';

/** The programmer's values as columns, in the manner of `CueColumns`. */
export interface ProgrammerColumns {
  targets: string[];
  ends: Uint32Array;
  keys: string[];
  key: Uint16Array;
  value: Float64Array;
  /** Milliseconds. */
  updatedAt: Float64Array;
  sources: ProgrammerSource[];
  source: Uint8Array;
  /** Of `updatedAt`. */
  earliest: number;
  latest: number;
}

const known = new WeakMap<ProgrammerValues, ProgrammerColumns>();

export function programmerColumns(values: ProgrammerValues): ProgrammerColumns {
  let columns = known.get(values);
  if (!columns) {
    columns = buildColumns(values);
    known.set(values, columns);
  }
  return columns;
}

/** A record that stands for columns that came without one. */
export function programmerValuesOfColumns(columns: ProgrammerColumns): ProgrammerValues {
  const values: ProgrammerValues = createRecord();
  known.set(values, columns);
  return values;
}

function buildColumns(values: ProgrammerValues): ProgrammerColumns {
  const targets = Object.keys(values);
  const ends = new Uint32Array(targets.length);
  let count = 0;
  for (const [place, targetId] of targets.entries()) {
    count += Object.keys(values[targetId] ?? {}).length;
    ends[place] = count;
  }
  const keys = new Map<string, number>();
  const sources = new Map<ProgrammerSource, number>();
  const columns: ProgrammerColumns = {
    targets,
    ends,
    keys: [],
    key: new Uint16Array(count),
    value: new Float64Array(count),
    updatedAt: new Float64Array(count),
    sources: [],
    source: new Uint8Array(count),
    earliest: Number.POSITIVE_INFINITY,
    latest: Number.NEGATIVE_INFINITY,
  };
  let entry = 0;
  for (const targetId of targets) {
    const inner = values[targetId] ?? {};
    for (const name of Object.keys(inner)) {
      const { value, source, updatedAt } = inner[name] as ProgrammerValue;
      columns.key[entry] = numberOf(keys, name);
      columns.value[entry] = value;
      columns.updatedAt[entry] = updatedAt;
      columns.source[entry] = numberOf(sources, source);
      columns.earliest = Math.min(columns.earliest, updatedAt);
      columns.latest = Math.max(columns.latest, updatedAt);
      entry++;
    }
  }
  columns.keys = [...keys.keys()];
  columns.sources = [...sources.keys()];
  return columns;
}

function numberOf<T>(numbers: Map<T, number>, item: T): number {
  let number = numbers.get(item);
  if (number === undefined) {
    number = numbers.size;
    numbers.set(item, number);
  }
  return number;
}
