// What did not change stays the very same object, so that everybody can tell by identity what to compute or draw again.

/** Maps a list; when no item changes, the list itself comes back. */
export function mapUnchanged<T>(list: T[], change: (item: T, index: number) => T): T[] {
  const changed = list.map(change);
  return changed.every((item, index) => item === list[index]) ? list : changed;
}

/** True for lists of the very same items in the same order. */
export function arraysEqual(a: readonly unknown[], b: readonly unknown[]): boolean {
  return a === b || (a.length === b.length && a.every((item, index) => item === b[index]));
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
  if (Array.isArray(a) !== Array.isArray(b)) return false;
  const first = a as Record<string, unknown>;
  const second = b as Record<string, unknown>;
  const hasValue = (record: Record<string, unknown>, key: string) =>
    Object.hasOwn(record, key) && record[key] !== undefined;
  return (
    Object.keys(first).every((key) =>
      hasValue(second, key) ? isSameData(first[key], second[key]) : first[key] === undefined,
    ) && Object.keys(second).every((key) => !hasValue(second, key) || hasValue(first, key))
  );
}

/** Makes one derived record for each source record, so that what did not change stays the same object. */
export function memoised<Key extends object, Value>(make: (key: Key) => Value): (key: Key) => Value {
  const known = new WeakMap<Key, Value>();
  return (key) => {
    const value = known.get(key);
    if (value !== undefined || known.has(key)) return value as Value;
    return remember(known, key, make(key));
  };
}

/**
 * Keeps a value with its record, and answers with it. Never with the draft of a change: that still changes, and what was
 * read from it can't be read after the change. Whatever is found is no draft then, so only what is new is looked at.
 */
export function remember<Key extends object, Value>(known: WeakMap<Key, Value>, key: Key, value: Value): Value {
  if (isDraft(key) || (Array.isArray(key) && key.some(isDraft))) {
    draftFound(new Error('A look-up was given the draft of a change. Ask before the change, or with its `snapshot`.'));
  } else known.set(key, value);
  return value;
}

/** What `immer` knows of a draft. Its own `isDraft` would bring all of it into pages that change nothing. */
const draftState = Symbol.for('immer-state');
const isDraft = (value: { [draftState]?: unknown } | null | undefined) => value?.[draftState] !== undefined;

let draftFound = (mistake: Error): void => {
  throw mistake;
};

/** For where somebody runs a show: a slow answer is better there than a press without one. */
export function whenDraftFound(listener: (mistake: Error) => void): void {
  draftFound = listener;
}
