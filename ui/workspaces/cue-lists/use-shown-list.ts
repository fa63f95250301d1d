/*
 * Settles which cue list is shown and keeps the selection in the playback state in step with it.
 * The list is worked out from the show and the selected id, and its id is written back where the
 * two differ. A choice by hand goes through the same write, but is kept for later as well.
 */
import { useEffect } from 'react';
import type { CueList } from '../../../domain/records/cues';
import type { App } from '../../app/app';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { findShownList, keepShownList } from '../../commands/playback/shown-list';

/** The choice of a hand. */
export function selectCueList(app: App, cueListId: string): void {
  keepShownList(app, cueListId);
  showCueList(app, cueListId);
}

function showCueList(app: App, selectedCueListId: string | null): void {
  const { moveSource } = app.modes.getState();
  // A cue step picked up to be moved is put down when the list changes; other kinds of move stay.
  if (moveSource?.kind === 'cue-list-step') app.modes.setState({ moveSource: null });
  app.playback.setState({ selectedCueListId });
}

export function useShownCueList(): CueList | undefined {
  const app = useApp();
  const id = useSlice(app.show, ({ show }) => show.id);
  const cueLists = useSlice(app.show, ({ show }) => show.cueLists);
  const selectedId = useSlice(app.playback, (state) => state.selectedCueListId);
  return findShownList(app, { id, cueLists }, selectedId);
}

/** Everybody is told which list is shown. */
export function useReportedCueList(): CueList | undefined {
  const app = useApp();
  const shown = useShownCueList();
  const id = shown?.id ?? null;
  const selectedId = useSlice(app.playback, (state) => state.selectedCueListId);
  useEffect(() => {
    // The write changes selectedId and so runs the effect again; the comparison ends this once
    // both agree.
    if (id !== selectedId) showCueList(app, id);
  }, [app, id, selectedId]);
  return shown;
}
