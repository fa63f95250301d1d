/*
 * Carries out delete mode: it turns the marks in the modes store into one change of the show and
 * then puts the rest of the window in order. `deleteMarkedItems` decides when, at once or after
 * the animation, and `deleteNow` does the work. Fixture types go first because some may have to
 * stay, and what is left of the marks then drives the removal, the undo label, the window and the
 * message. The show from before the change is kept for the steps that come after it.
 */
import { snapshot } from '../../../../domain/core/snapshot';
import { isUseOf, listTypeUses } from '../../../../domain/patch/uses';
import { stopAbandonedCueLists } from '../../../../domain/playback/abandoned-lists';
import type { Personality } from '../../../../domain/records/fixture-types';
import type { Show } from '../../../../domain/records/show';
import { byId } from '../../../../domain/show/show-index';
import type { App } from '../../../app/app';
import { ask } from '../../../app/ask';
import { updateShow } from '../../../app/show-changes';
import { markLibraryPersonalitiesDeleted } from '../../../app/storage/fixture-library-cache';
import type { ItemKind, ModesState } from '../../../app/stores/modes';
import { pauseAudioOfStoppedLists } from '../../playback/audio';
import { noteChangedLamps } from '../../playback/changed-lamps';
import { markCount, resetGlobalMode } from '../global-modes';
import { itemKinds } from '../item-kinds';
import { settleWindow } from './settle-window';

/** What the operator sees of the items before they are gone. */
const ANIMATION_MS = 240;

type Marks = ModesState['deleteMarks'];

/** Deletes everything that is marked, after the short moment in which it disappears. */
export function deleteMarkedItems(app: App, immediate = false): void {
  if (markCount(app) === 0) {
    app.status.say('Delete mode: select at least one item');
  } else if (immediate || globalThis.matchMedia?.('(prefers-reduced-motion: reduce)').matches) {
    deleteNow(app);
  } else if (!app.modes.getState().deleteAnimation) {
    // While `deleteAnimation` is set another call does nothing, so a second confirmation cannot
    // start a second timer.
    app.modes.setState({ deleteConfirmationOpen: false, deleteAnimation: true });
    app.clock.after(ANIMATION_MS, () => {
      app.modes.setState({ deleteAnimation: false });
      // Whoever cancels in that moment keeps everything.
      if (markCount(app) > 0) deleteNow(app);
    });
  }
}

function deleteNow(app: App): void {
  const { show } = app.show.getState();
  const marks = app.modes.getState().deleteMarks;
  // Marking every page refuses the whole delete, before the library or the show is touched; the
  // marks stay and only the confirmation closes.
  if (show.playbackPages.every((page) => marks['playback-page'].includes(page.id))) {
    app.modes.setState({ deleteConfirmationOpen: false });
    app.status.say('A show must contain at least one playback page');
    return;
  }
  const kept = deleteFixtureTypes(app, show, marks);
  const deleted: Marks = {
    ...marks,
    personality: marks.personality.filter((id) => !kept.some((type) => type.id === id)),
  };
  const now = app.clock.now();
  // Kinds run in the order of `itemKinds`, and those with nothing marked are left out, so their
  // rows are not called.
  const parts = Object.entries(itemKinds)
    .map(([kind, row]) => ({ row, ids: new Set(deleted[kind as ItemKind]) }))
    .filter(({ ids }) => ids.size > 0);
  updateShow(
    app,
    (draft) => {
      // Taken before the rows run, since they may empty the very handles that tell which lists
      // were held.
      const handles = snapshot(draft.playbacks);
      for (const { row, ids } of parts) row.remove?.(draft, ids, now);
      stopAbandonedCueLists(draft, handles, now);
    },
    deleteLabel(deleted),
    // Fixture types leave the library, which has no undo.
    { history: Object.entries(deleted).some(([kind, ids]) => kind !== 'personality' && ids.length > 0) },
  );
  for (const { row, ids } of parts) row.forget?.(app, ids);
  settleWindow(app, deleted, show);
  pauseAudioOfStoppedLists(app, show);
  resetGlobalMode(app);
  report(app, deleted, kept, deleted['cue-list-step'].length > 0 ? noteChangedLamps(app, show) : '');
}

/**
 * One group and two fixtures give `Delete 3 items`; a single kind takes its own name, and the
 * plural s comes only when the count is not 1.
 */
function deleteLabel(deleted: Marks): string {
  const [[kind, ids] = ['item', []], ...others] = Object.entries(deleted).filter(([, marked]) => marked.length > 0);
  const count = [ids, ...others.map(([, marked]) => marked)].flat().length;
  const what = others.length > 0 ? 'item' : (itemKinds[kind as ItemKind]?.editor ?? kind.replaceAll('-', ' '));
  return count === 1 ? `Delete ${what}` : `Delete ${count} ${what}s`;
}

/** Types that patched fixtures use stay, and those that come back with Put Back. Answers with them. */
function deleteFixtureTypes(app: App, show: Show, marks: Marks): Personality[] {
  const { fixtureLibrary } = app.show.getState();
  const known = byId([...show.personalities, ...fixtureLibrary]);
  // An id that neither the show nor the library knows yields an empty array and drops out here.
  const marked = marks.personality.flatMap((id) => known.get(id) ?? []);
  if (marked.length === 0) return [];
  const uses = listTypeUses(show);
  const deleted = new Set(marked.filter((type) => !uses.some((use) => isUseOf(use, type))));
  if (deleted.size > 0) {
    markLibraryPersonalitiesDeleted(app.storage, [...deleted], fixtureLibrary);
    app.show.setState({ fixtureLibrary: fixtureLibrary.filter((type) => !deleted.has(type)) });
  }
  return marked.filter((type) => !deleted.has(type));
}

function report(app: App, deleted: Marks, kept: readonly Personality[], note: string): void {
  // Counts marked ids, not what goes along with them. With one type deleted and one in use the
  // message says that 1 item was deleted and then names the other; with none deleted only the
  // reason is said.
  const count = Object.values(deleted).reduce((sum, ids) => sum + ids.length, 0);
  const cueLists = deleted['cue-list'].length;
  const done = `Deleted or cleared ${count} item(s)`;
  if (kept.length > 0) {
    const names = kept.map(({ manufacturer, model, mode }) => `${manufacturer} ${model} ${mode}`).join(', ');
    const types = kept.length > 1 ? 'types are' : 'type is';
    const reason = `Could not delete ${names}; the fixture ${types} used by the current patch or a temporary fixture exchange.`;
    const message = count > 0 ? `${done}. ${reason}` : reason;
    app.status.say(message);
    ask(app, { title: 'Not everything was deleted', text: message, action: 'OK', isNotice: true });
  } else if (cueLists === count) {
    app.status.say(cueLists === 1 ? 'Deleted cue stack' : `Deleted ${cueLists} cue stacks`);
  } else {
    app.status.say(done + note);
  }
}
