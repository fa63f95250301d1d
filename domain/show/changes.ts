// What differs between two versions of a show, small enough to send for every GO. Unchanged records are told by
// identity, so finding the difference costs as much as the change, not as the show.

/**
 * The new value itself; the changed fields of a record; or the changed records of a list by their ids, with the ids in
 * their new order when that changed. JSON keeps it as it is.
 */
export type Change =
  | { value: unknown }
  | { fields: Record<string, Change>; without?: string[] }
  | { records: [id: string, change: Change][]; order?: string[] };

/** What one window tells the others of a show that they have already: some fields whole, or what changed. */
export interface ShowUpdate {
  showPatch?: object;
  rigDrawings?: unknown;
  showChange?: { change: Change };
}

type Fields = Record<string, unknown>;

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
    const result = { ...(isFields(to) ? to : {}) };
    for (const [key, inner] of Object.entries(change.fields)) define(result, key, applyChange(own(result, key), inner));
    for (const key of change.without ?? []) delete result[key];
    return result;
  }
  const records = recordsById(to) ?? new Map<string, Fields>();
  for (const [id, inner] of change.records) records.set(id, applyChange(records.get(id), inner) as Fields);
  if (!change.order) return [...records.values()];
  const ordered = new Map(change.order.map((id) => [id, records.get(id)]));
  return [...ordered.values()].filter((record) => record !== undefined);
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
  const order = [...to.keys()];
  const before = [...from.keys()];
  if (order.length !== before.length || order.some((id, index) => id !== before[index])) return { records, order };
  return records.length > 0 ? { records } : undefined;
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
function define(record: Fields, key: string, value: unknown): void {
  Object.defineProperty(record, key, { value, enumerable: true, configurable: true, writable: true });
}
