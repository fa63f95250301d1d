import { remember } from '../core/identity';
import { createRecord } from '../core/maps';
import type { ProgrammerSource, ProgrammerValue, ProgrammerValues } from '../records/programmer';
import { countByTarget, Numbering } from './columns';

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
  return known.get(values) ?? remember(known, values, buildColumns(values));
}

/** A record that stands for columns that came without one. */
export function programmerValuesOfColumns(columns: ProgrammerColumns): ProgrammerValues {
  const values: ProgrammerValues = createRecord();
  known.set(values, columns);
  return values;
}

/** The values themselves, for whoever looks at them one by one. */
export function readProgrammerColumns(columns: ProgrammerColumns): ProgrammerValues {
  const values: ProgrammerValues = createRecord();
  let entry = 0;
  for (const [place, targetId] of columns.targets.entries()) {
    const inner = createRecord<ProgrammerValue>();
    for (; entry < (columns.ends[place] as number); entry++) {
      inner[columns.keys[columns.key[entry] as number] as string] = {
        value: columns.value[entry] as number,
        source: columns.sources[columns.source[entry] as number] as ProgrammerSource,
        updatedAt: columns.updatedAt[entry] as number,
      };
    }
    values[targetId] = inner;
  }
  return values;
}

function buildColumns(values: ProgrammerValues): ProgrammerColumns {
  const { targets, ends, count } = countByTarget(values);
  const keys = new Numbering<string>();
  const sources = new Numbering<ProgrammerSource>();
  const columns: ProgrammerColumns = {
    targets,
    ends,
    keys: keys.list,
    key: new Uint16Array(count),
    value: new Float64Array(count),
    updatedAt: new Float64Array(count),
    sources: sources.list,
    source: new Uint8Array(count),
    earliest: Number.POSITIVE_INFINITY,
    latest: Number.NEGATIVE_INFINITY,
  };
  let entry = 0;
  for (const targetId of targets) {
    const inner = values[targetId] ?? {};
    for (const name of Object.keys(inner)) {
      const { value, source, updatedAt } = inner[name] as ProgrammerValue;
      columns.key[entry] = keys.place(name, name);
      columns.value[entry] = value;
      columns.updatedAt[entry] = updatedAt;
      columns.source[entry] = sources.place(source, source);
      columns.earliest = Math.min(columns.earliest, updatedAt);
      columns.latest = Math.max(columns.latest, updatedAt);
      entry++;
    }
  }
  return columns;
}
