import { current, isDraft } from 'immer';

/**
 * The plain record behind one that is being changed. Reading thousands of entries through the proxies of a change takes
 * seconds; so look things up here, and write to the record itself.
 */
export function snapshot<T>(record: T): T {
  return isDraft(record) ? (current(record as object) as T) : record;
}
