import type { App } from '../../../app/app';
import { type ItemKind, noDeleteMarks } from '../../../app/stores/modes';
import { resetGlobalMode } from '../global-modes';

/**
 * A press on items in Delete mode. With Latch it adds them to the batch, or takes them out when all of them are in it;
 * without, it asks about them at once. A step of a cue list is named "<cue list id>:<step id>".
 */
export function markForDelete(app: App, kind: ItemKind, ids: readonly string[]): void {
  const given = [...new Set(ids)].filter(Boolean);
  if (given.length === 0) return;
  const { latch, deleteMarks, deleteAnimation } = app.modes.getState();
  // What was confirmed is just disappearing: nothing may join it unasked.
  if (deleteAnimation) return;
  if (!latch) {
    app.modes.setState({ deleteMarks: { ...noDeleteMarks(), [kind]: given }, deleteConfirmationOpen: true });
    return;
  }
  const marked = deleteMarks[kind];
  const marks = given.every((id) => marked.includes(id))
    ? marked.filter((id) => !given.includes(id))
    : [...new Set([...marked, ...given])];
  app.modes.setState({ deleteMarks: { ...deleteMarks, [kind]: marks } });
}

/** The question was closed without a yes. A batch stays as it is. */
export function cancelDeleteConfirmation(app: App): void {
  if (app.modes.getState().latch) {
    app.modes.setState({ deleteConfirmationOpen: false });
    return;
  }
  resetGlobalMode(app);
  app.status.say('Delete cancelled');
}
