import { Immer } from 'immer';

// Freezing would walk through every new record of a show, pictures and all.
const immer = new Immer({ autoFreeze: false });

/**
 * A new record in which only what the recipe touched is new; the record itself when it touched nothing. The recipe
 * changes its draft as if it were its own. What it answers is ignored.
 */
export function produce<T extends object>(record: T, recipe: (draft: T) => unknown): T {
  return immer.produce(record, (draft) => {
    recipe(draft as T);
  });
}
