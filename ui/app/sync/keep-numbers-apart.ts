import type { App } from '../app';
import { updateShow } from '../show-changes';
import { isPrimary } from '../window-context';

const lists = [
  ['fixtures', 'fixtureNumber'],
  ['groups', 'number'],
  ['palettes', 'number'],
  // A show with two of the same number can't be saved.
  ['macros', 'number'],
] as const;

interface Numbered {
  id: string;
  /** Palettes of each type count for themselves. */
  type?: string;
  number?: number;
  fixtureNumber?: number;
}

/**
 * Two windows can record into the same free place at the same moment, and then only one of both would be seen there. The
 * one that the primary window hears of later moves on to the next free place.
 */
export function keepNumbersApart(app: App): () => void {
  return app.show.subscribe(({ show, lastChange }, { show: before }) => {
    if (lastChange !== 'received' || show.id !== before.id || !isPrimary(app)) return;
    for (const [list, field] of lists) {
      const moves = show[list] === before[list] ? undefined : findMoves(show[list], before[list], field);
      if (!moves?.size) continue;
      const move = (records: Numbered[]) => {
        for (const record of records) record[field] = moves.get(record.id) ?? record[field];
      };
      updateShow(app, (draft) => move(draft[list]), 'Move to a free place', { history: false });
    }
  });
}

/** The free numbers for those new records whose own is taken. */
function findMoves(
  records: readonly Numbered[],
  before: readonly Numbered[],
  field: 'number' | 'fixtureNumber',
): Map<string, number> {
  const old = new Set(before.map(({ id }) => id));
  const place = ({ type }: Numbered, number: number) => `${type} ${number}`;
  const taken = new Set(records.filter(({ id }) => old.has(id)).map((record) => place(record, record[field] ?? 1)));
  const moves = new Map<string, number>();
  for (const record of records) {
    if (old.has(record.id)) continue;
    const wanted = record[field] ?? 1;
    let free = wanted;
    while (taken.has(place(record, free))) free += 1;
    taken.add(place(record, free));
    if (free !== wanted) moves.set(record.id, free);
  }
  return moves;
}
