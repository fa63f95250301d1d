import type { Show } from '../../../../domain/show/records';
import { baseFixtureId } from '../../../../domain/show/show-index';
import type { App } from '../../../app/app';
import { updateProgrammer } from '../../../app/programmer-changes';
import type { ModesState } from '../../../app/stores/modes';
import { takeStoredLevels } from '../../playback/levels';

/** Brings what the window remembers beside the show into line with a deletion. `before` is the show as it was. */
export function deleteFromWindow(app: App, marks: ModesState['deleteMarks'], before: Show): void {
  const { show } = app.show.getState();
  forgetFixtures(app, new Set(marks.fixture));
  forgetViews(app, new Set(marks.layout));
  settlePlaybacks(app, before, show);
  closeEditors(app, show);

  const { activePageId, selectedPlaybackId, selectedCueListId } = app.playback.getState();
  const has = (list: readonly { id: string }[], id: string | null) => list.some((item) => item.id === id);
  const isGone = marks.playback.includes(selectedPlaybackId ?? '') || !has(show.playbacks, selectedPlaybackId);
  app.playback.setState({
    activePageId: has(show.playbackPages, activePageId) ? activePageId : (show.playbackPages[0]?.id ?? activePageId),
    selectedPlaybackId: isGone ? null : selectedPlaybackId,
    selectedCueListId: has(show.cueLists, selectedCueListId) ? selectedCueListId : null,
  });
}

function forgetFixtures(app: App, ids: ReadonlySet<string>): void {
  const targets = Object.keys(app.programmer.getState().live.values).filter((id) => ids.has(baseFixtureId(id)));
  if (targets.length === 0) return;
  const forget = ({ values }: { values: Record<string, unknown> }) => {
    for (const id of targets) delete values[id];
  };
  updateProgrammer(app, forget, undefined, { history: false, undo: false });
}

function forgetViews(app: App, ids: ReadonlySet<string>): void {
  if (ids.size === 0) return;
  app.show.setState((state) => ({ savedLayouts: state.savedLayouts.filter((view) => !ids.has(view.id)) }));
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

function closeEditors(app: App, show: Show): void {
  const { itemEditor, cueStepEditor } = app.dialogs.getState();
  const lists = { playback: show.playbacks, 'output-device': show.outputDevices };
  const edited = itemEditor && lists[itemEditor.kind as keyof typeof lists];
  if (edited && !edited.some(({ id }) => id === itemEditor.id)) app.dialogs.setState({ itemEditor: null });
  const steps = show.cueLists.find(({ id }) => id === cueStepEditor?.cueListId)?.steps ?? [];
  if (cueStepEditor && !steps.some(({ id }) => id === cueStepEditor.stepId)) {
    app.dialogs.setState({ cueStepEditor: null });
  }
}
