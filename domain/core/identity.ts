// What did not change stays the very same object, so that everybody can tell by identity what to compute or draw again.

/** Maps a list; when no item changes, the list itself comes back. */
export function mapUnchanged<T>(list: T[], change: (item: T, index: number) => T): T[] {
  const changed = list.map(change);
  return changed.every((item, index) => item === list[index]) ? list : changed;
}

/** The record with these fields, or the record itself when it already has them. */
export function withFields<T extends object>(record: T, fields: Partial<T>): T {
  let changed: T | undefined;
  for (const key of Object.keys(fields) as (keyof T)[]) {
    if (record[key] === fields[key]) continue;
    changed ??= { ...record };
    changed[key] = fields[key] as T[keyof T];
  }
  return changed ?? record;
}

/** True for plain data that says the same. A field without a value counts like none. */
export function isSameData(a: unknown, b: unknown): boolean {
  if (Object.is(a, b)) return true;
  if (typeof a !== 'object' || typeof b !== 'object' || a === null || b === null) return false;
  if (Array.isArray(a) || Array.isArray(b)) {
    return (
      Array.isArray(a) &&
      Array.isArray(b) &&
      a.length === b.length &&
      a.every((item, index) => isSameData(item, b[index]))
    );
  }
  const valuesOf = (record: object) => Object.entries(record).filter(([, value]) => value !== undefined);
  const values = valuesOf(a);
  return (
    values.length === valuesOf(b).length &&
    values.every(([key, value]) => Object.hasOwn(b, key) && isSameData(value, (b as Record<string, unknown>)[key]))
  );
}
