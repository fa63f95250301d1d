// What differs between two versions of a show, small enough to send for every GO. Unchanged records are told by
// identity, so finding the difference costs as much as the change, not as the show.

/**
 * The new value itself; the changed fields of a record; or the changed records of a list by their ids, with the ids in
 * their new order when that is another than new ones at the end. JSON keeps it as it is.
 */
export type Change =
  | { value: unknown }
  | { fields: Record<string, Change>; without?: string[] }
  | { records: [id: string, change: Change][]; without?: string[]; order?: string[] };

/** What one window tells the others of a show that they have already: some fields whole, or what changed. */
export interface ShowUpdate {
  showPatch?: object;
  rigDrawings?: unknown;
  showChange?: { change: Change };
}

type Fields = Record<string, unknown>;

/**
 * The same change in steps of limited size, to be applied one after the other: a whole show takes seconds to cross to
 * another thread, and the page has lamps to move meanwhile.
 */
export function* splitChange(change: Change, size = 5000): Generator<Change> {
  if (!isLarger(change, size)) {
    yield change;
  } else if ('fields' in change) {
    const { fields, ...rest } = change;
    for (const [key, inner] of Object.entries(fields)) {
      for (const step of splitChange(inner, size)) yield { fields: define({}, key, step) };
    }
    if (rest.without) yield { fields: {}, ...rest };
  } else if ('records' in change) {
    const { records, ...rest } = change;
    for (const [id, inner] of records) for (const step of splitChange(inner, size)) yield { records: [[id, step]] };
    if (rest.without || rest.order) yield { records: [], ...rest };
  } else {
    const empty = Array.isArray(change.value) ? [] : {};
    const filling = findChange(empty, change.value);
    if (!filling || 'value' in filling) {
      yield change;
    } else {
      yield { value: empty };
      yield* splitChange(filling, size);
    }
  }
}

/** True when a value is made of more parts than that; stops counting there. */
function isLarger(value: unknown, size: number): boolean {
  let count = 0;
  const waiting = [value];
  while (waiting.length > 0 && count <= size) {
    const next = waiting.pop();
    if (typeof next !== 'object' || next === null) continue;
    const parts = Object.values(next);
    count += parts.length;
    for (const part of parts) waiting.push(part);
  }
  return count > size;
}

/** Nothing when both are equal. */
export function findChange(from: unknown, to: unknown): Change | undefined {
  if (Object.is(from, to)) return undefined;
  if (isFields(from) && isFields(to)) return changeOfFields(from, to);
  const before = recordsById(from);
  const after = recordsById(to);
  return before && after ? changeOfList(before, after) : { value: to };
}

/** A new value with the change in it. What did not change is the very same object as before. */
export function applyChange(to: unknown, change: Change): unknown {
  if ('value' in change) return change.value;
  if ('fields' in change) {
    const result = copyFields(to);
    for (const [key, inner] of Object.entries(change.fields)) define(result, key, applyChange(own(result, key), inner));
    for (const key of change.without ?? []) delete result[key];
    return result;
  }
  const records = recordsById(to) ?? new Map<string, Fields>();
  for (const [id, inner] of change.records) {
    // What another window has removed meanwhile does not come back as a part of itself.
    if (records.has(id) || 'value' in inner) records.set(id, applyChange(records.get(id), inner) as Fields);
  }
  for (const id of change.without ?? []) records.delete(id);
  if (!change.order) return [...records.values()];
  // Another window may have added records that this order does not know yet: they stay, at the end.
  const known = change.order.filter((id) => records.has(id));
  return [...new Set([...known, ...records.keys()])].map((id) => records.get(id));
}

export function applyShowUpdate(show: object, { showPatch, rigDrawings, showChange }: ShowUpdate): object {
  const patched = { ...show, ...showPatch, ...(rigDrawings === undefined ? {} : { rigDrawings }) };
  return showChange ? (applyChange(patched, showChange.change) as object) : patched;
}

function changeOfFields(from: Fields, to: Fields): Change | undefined {
  const fields: Record<string, Change> = {};
  for (const [key, value] of Object.entries(to)) {
    const change = value === undefined ? undefined : findChange(own(from, key), value);
    if (change) define(fields, key, change);
  }
  const without = Object.keys(from).filter((key) => from[key] !== undefined && own(to, key) === undefined);
  if (without.length > 0) return { fields, without };
  return Object.keys(fields).length > 0 ? { fields } : undefined;
}

function changeOfList(from: Map<string, Fields>, to: Map<string, Fields>): Change | undefined {
  const records: [string, Change][] = [];
  for (const [id, record] of to) {
    const change = findChange(from.get(id), record);
    if (change) records.push([id, change]);
  }
  const without = [...from.keys()].filter((id) => !to.has(id));
  const order = [...to.keys()];
  const kept = [...from.keys()].filter((id) => to.has(id));
  const expected = [...kept, ...order.filter((id) => !from.has(id))];
  const isMoved = order.some((id, index) => id !== expected[index]);
  if (records.length === 0 && without.length === 0 && !isMoved) return undefined;
  return { records, ...(without.length > 0 && { without }), ...(isMoved && { order }) };
}

/** Maps without a prototype stay such maps. */
function copyFields(value: unknown): Fields {
  if (!isFields(value)) return {};
  return Object.getPrototypeOf(value) === null ? Object.assign(Object.create(null), value) : { ...value };
}

function isFields(value: unknown): value is Fields {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

/** Nothing for a list in which ids are missing or repeated: such a list changes as a whole. */
function recordsById(list: unknown): Map<string, Fields> | undefined {
  if (!Array.isArray(list)) return undefined;
  const records = new Map<string, Fields>();
  for (const record of list) {
    if (!isFields(record) || typeof record.id !== 'string' || records.has(record.id)) return undefined;
    records.set(record.id, record);
  }
  return records;
}

function own(record: Fields, key: string): unknown {
  return Object.hasOwn(record, key) ? record[key] : undefined;
}

/** Keys come from files: "__proto__" must become a field like any other. */
function define<T>(record: Record<string, T>, key: string, value: T): Record<string, T> {
  return Object.defineProperty(record, key, { value, enumerable: true, configurable: true, writable: true });
}
