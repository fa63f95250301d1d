import { useEffect } from 'react';
import type { CueList } from '../../../domain/records/cues';
import { byId } from '../../../domain/show/show-index';
import type { App } from '../../app/app';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';

export function selectCueList(app: App, selectedCueListId: string | null): void {
  const { moveSource } = app.modes.getState();
  if (moveSource?.kind === 'cue-list-step') app.modes.setState({ moveSource: null });
  app.playback.setState({ selectedCueListId });
}

/** The selected cue list. Until somebody has chosen one, as after a power cut, Go belongs to what is on stage. */
export function useShownCueList(): CueList | undefined {
  const app = useApp();
  const cueLists = useSlice(app.show, ({ show }) => show.cueLists);
  const selectedId = useSlice(app.playback, (state) => state.selectedCueListId);
  return byId(cueLists).get(selectedId ?? '') ?? latestRunning(cueLists) ?? cueLists[0];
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
    if (id !== selectedId) selectCueList(app, id);
  }, [app, id, selectedId]);
  return shown;
}
