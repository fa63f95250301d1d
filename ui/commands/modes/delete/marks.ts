import { currentStepIndex } from '../../../../domain/cues/cue-timing';
import { fixtureDisplayLabel } from '../../../../domain/patch/fixture-types';
import { executorPlayback, executorTitle } from '../../../../domain/playback/executors';
import type { Show } from '../../../../domain/records/show';
import type { App } from '../../../app/app';
import { type ItemKind, type ModesState, noDeleteMarks } from '../../../app/stores/modes';
import type { ShowState } from '../../../app/stores/show';
import { resetGlobalMode } from '../global-modes';
import { type Item, itemKinds } from '../item-kinds';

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

/** What the marked items are called. */
export function markedNames({ show, savedLayouts }: ShowState, marks: ModesState['deleteMarks']): string[] {
  return Object.entries(itemKinds).flatMap(([kind, { list }]) => {
    const ids = new Set(marks[kind as ItemKind]);
    const items = ids.size > 0 ? (list?.(show, savedLayouts) ?? []) : [];
    return items.filter(({ id }) => ids.has(id)).flatMap(nameOf);
  });
}

/** What becomes of light on stage: nothing is left of a whole list that could fade out. */
export function describeLostLight({ cueLists }: Show, marks: ModesState['deleteMarks']): string {
  const running = cueLists.filter(({ active }) => active);
  if (running.some(({ id }) => marks['cue-list'].includes(id))) return 'A running cue goes dark at once. ';
  const steps = running.map((cueList) => `${cueList.id}:${cueList.steps[currentStepIndex(cueList)]?.id}`);
  return steps.some((step) => marks['cue-list-step'].includes(step)) ? 'The cue on stage fades out. ' : '';
}

/** What the executors are called that will have nothing to play. */
export function emptiedExecutors(show: Show, marks: ModesState['deleteMarks']): string[] {
  return show.executors.flatMap((executor) => {
    const playback = executorPlayback(show, executor);
    if (!playback || marks.executor.includes(executor.id)) return [];
    const { id, pageId, assignedType, assignedId = '' } = playback;
    const isEmptied =
      marks.playback.includes(id) ||
      marks['playback-page'].includes(pageId) ||
      (assignedType === 'cue-list' && marks['cue-list'].includes(assignedId));
    return isEmptied ? executorTitle(show, executor) : [];
  });
}

function nameOf({ name, label, model, mode, fixtureNumber }: Item): string | [] {
  if (name && fixtureNumber !== undefined) return fixtureDisplayLabel({ fixtureNumber, name });
  return name || label || [model, mode].filter(Boolean).join(' ') || [];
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
