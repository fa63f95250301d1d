// What did not change stays the very same object, so that everybody can tell by identity what to compute or draw again.

/** Maps a list; when no item changes, the list itself comes back. */
export function mapUnchanged<T>(list: T[], change: (item: T, index: number) => T): T[] {
  const changed = list.map(change);
  return changed.every((item, index) => item === list[index]) ? list : changed;
}

/** The record with these fields, or the record itself when it already has them. */
export function withFields<T extends object>(record: T, fields: Partial<T>): T {
  const same = Object.entries(fields).every(([key, value]) => record[key as keyof T] === value);
  return same ? record : { ...record, ...fields };
}
