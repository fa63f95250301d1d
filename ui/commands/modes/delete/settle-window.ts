import type { Show } from '../../../../domain/records/show';
import type { App } from '../../../app/app';
import type { ModesState } from '../../../app/stores/modes';
import { takeStoredLevels } from '../../playback/levels';
import { itemKinds } from '../item-kinds';

/** After a deletion: what the window has chosen, opened and raised is there. `before` is the show as it was. */
export function settleWindow(app: App, marks: ModesState['deleteMarks'], before: Show): void {
  const { show } = app.show.getState();
  settlePlaybacks(app, before, show);
  closeEditors(app);

  const { activePageId, selectedPlaybackId, selectedCueListId } = app.playback.getState();
  const has = (list: readonly { id: string }[], id: string | null) => list.some((item) => item.id === id);
  const isGone = marks.playback.includes(selectedPlaybackId ?? '') || !has(show.playbacks, selectedPlaybackId);
  app.playback.setState({
    activePageId: has(show.playbackPages, activePageId) ? activePageId : (show.playbackPages[0]?.id ?? activePageId),
    selectedPlaybackId: isGone ? null : selectedPlaybackId,
    selectedCueListId: has(show.cueLists, selectedCueListId) ? selectedCueListId : null,
  });
}

function settlePlaybacks(app: App, before: Show, show: Show): void {
  const old = new Set(before.playbacks);
  const stopped = show.playbacks.filter((handle) => !old.has(handle) && !handle.active && handle.level === 0);
  takeStoredLevels(
    app,
    stopped.map((handle) => handle.id),
  );
  const left = new Set(show.playbacks.map((handle) => handle.id));
  const { levels } = app.playback.getState();
  if (Object.keys(levels).every((id) => left.has(id))) return;
  app.playback.setState({ levels: Object.fromEntries(Object.entries(levels).filter(([id]) => left.has(id))) });
}

function closeEditors(app: App): void {
  const { show, savedLayouts } = app.show.getState();
  const { itemEditor, cueStepEditor } = app.dialogs.getState();
  const items = itemEditor && itemKinds[itemEditor.kind].list?.(show, savedLayouts);
  if (items && !items.some(({ id }) => id === itemEditor.id)) app.dialogs.setState({ itemEditor: null });
  const steps = show.cueLists.find(({ id }) => id === cueStepEditor?.cueListId)?.steps ?? [];
  if (cueStepEditor && !steps.some(({ id }) => id === cueStepEditor.stepId)) {
    app.dialogs.setState({ cueStepEditor: null });
  }
}
