import type { App } from '../app/app';
import { recordUndoHistory } from '../app/history';
import { perApp } from '../app/per-app';
import { type ShowRecipe, updateShow } from '../app/show-changes';

/** So long after its last change a level has come to rest. */
const REST_MS = 750;

const lastMoves = perApp(() => new Map<string, number>());

/** True for the first change of a level after a rest. The others of its way belong to the same step to undo. */
export function beginsMove(app: App, label: string): boolean {
  const moves = lastMoves(app);
  const now = app.clock.monotonic();
  const rested = now - (moves.get(label) ?? Number.NEGATIVE_INFINITY) >= REST_MS;
  moves.set(label, now);
  return rested;
}

/** For a level that somebody moves from afar: its way is one step to undo, however long it takes. */
export function moveLevel(app: App, label: string, recipe: ShowRecipe): void {
  if (beginsMove(app, label)) recordUndoHistory(app, label, { always: true });
  updateShow(app, recipe, undefined, { history: false });
}
