import { createRecord } from '../core/maps';
import type { Standing } from '../records/light';
import type { Programmer, ProgrammerValues } from '../records/programmer';
import { ValueEdit } from './values';

// What leaves the programmer stays as the lamps show it, unless the light hears where it has gone instead.

export interface Released {
  targetId: string;
  key: string;
  value: number;
}

/** In place of a value: it stands at home again, as if nobody had ever set it. */
export const unset = -1;

/** So many milliseconds later even a busy window has shown it. */
const longestWait = 1000;

export function noteReleased(
  released: ProgrammerValues | undefined,
  left: readonly Released[],
  now: number,
): ProgrammerValues | undefined {
  if (left.length === 0) return released;
  const noted = new ValueEdit(createRecord());
  for (const [targetId, entries] of Object.entries(released ?? {})) {
    for (const [key, value] of Object.entries(entries)) {
      if (value.updatedAt > now - longestWait) noted.target(targetId)[key] = value;
    }
  }
  for (const { targetId, key, value } of left) {
    noted.target(targetId)[key] = { value, source: 'palette', updatedAt: now };
  }
  return noted.values;
}

/**
 * The programmer as undo brings it back. What only the undone steps have set, whose values were `hands`, goes back to where
 * it stood before them.
 */
export function takeBack(
  programmer: Programmer,
  { released }: Programmer,
  hands: readonly ProgrammerValues[],
  standing: Standing,
  now: number,
): Programmer {
  const { values } = programmer;
  const left = hands.flatMap((hand) =>
    Object.entries(hand).flatMap(([targetId, entries]) => {
      const kept = values[targetId];
      if (entries === kept) return [];
      return Object.keys(entries).flatMap((key) => (kept?.[key] ? [] : standing(targetId, key)));
    }),
  );
  return { ...programmer, released: noteReleased(released, left, now) };
}
