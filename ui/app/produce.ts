import { Immer } from 'immer';
import type { Steps } from '../../domain/core/steps';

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

/** The same in steps. */
export function* produceInSteps<T extends object>(record: T, recipe: (draft: T) => Steps<unknown>): Steps<T> {
  const draft = immer.createDraft(record) as T;
  yield* recipe(draft);
  yield;
  const finished = immer.finishDraft(draft) as T;
  yield;
  return finished;
}
