import { useEffect } from 'react';
import type { CueList } from '../../../domain/records/cues';
import type { Show } from '../../../domain/records/show';
import { byId } from '../../../domain/show/show-index';
import type { App } from '../../app/app';
import { useApp } from '../../app/context';
import { readText, writeText } from '../../app/storage/page-storage';
import { useSlice } from '../../app/store';

const KEY = 'kestrane.selectedCueList';

/** The choice of a hand. The next start begins with it. */
export function selectCueList(app: App, cueListId: string): void {
  // Other shows have lists of the same id.
  writeText(app.storage, KEY, `${app.show.getState().show.id} ${cueListId}`);
  showCueList(app, cueListId);
}

function showCueList(app: App, selectedCueListId: string | null): void {
  const { moveSource } = app.modes.getState();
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

/**
 * The selected cue list. After a start, as after a power cut, it is the one that was chosen before; but Go belongs to what is
 * on stage, if that is not.
 */
export function findShownList(
  app: App,
  { id, cueLists }: Pick<Show, 'id' | 'cueLists'>,
  selectedId: string | null,
): CueList | undefined {
  const known = byId(cueLists);
  const selected = known.get(selectedId ?? '');
  if (selected) return selected;
  const stored = readText(app.storage, KEY) ?? '';
  const before = stored.startsWith(`${id} `) ? known.get(stored.slice(id.length + 1)) : undefined;
  return (before?.active ? before : (latestRunning(cueLists) ?? before)) ?? cueLists[0];
}

function latestRunning(cueLists: readonly CueList[]): CueList | undefined {
  const startOf = ({ stepStartedAt = 0 }: CueList) => stepStartedAt;
  return cueLists.filter(({ active }) => active).sort((a, b) => startOf(b) - startOf(a))[0];
}

/** Everybody is told which list is shown. */
export function useReportedCueList(): CueList | undefined {
  const app = useApp();
  const shown = useShownCueList();
  const id = shown?.id ?? null;
  const selectedId = useSlice(app.playback, (state) => state.selectedCueListId);
  useEffect(() => {
    if (id !== selectedId) showCueList(app, id);
  }, [app, id, selectedId]);
  return shown;
}
