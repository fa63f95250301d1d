import { storeButtonImage, waitForImage } from '../../../domain/button-drawings/drawings';
import { clampTenths } from '../../../domain/core/numbers';
import { upsertExecutor } from '../../../domain/playback/executors';
import type { ButtonImage } from '../../../domain/records/button-drawings';
import type { Executor } from '../../../domain/records/playback';
import type { App } from '../../app/app';
import { updateShow } from '../../app/show-changes';
import { resetGlobalMode } from '../modes/global-modes';

/** The longest time that an executor can take, in seconds. */
export const longestExecutorTime = 60;

export type ExecutorTime = 'fadeIn' | 'fadeOut' | 'timedDuration';

export type ExecutorDraft = Pick<
  Executor,
  'name' | 'number' | 'playbackId' | 'action' | 'clearOtherExecutors' | ExecutorTime
> &
  ButtonImage;

/** Opens the editor of an executor, which begins with it where the slot is free. */
export function editExecutor(app: App, number: number): void {
  const find = () => app.show.getState().show.executors.find((executor) => executor.number === number);
  resetGlobalMode(app);
  if (!find()) {
    updateShow(app, (show) => upsertExecutor(show, number, {}, app.clock.now()), `Create executor ${number}`);
    app.status.say(`Created executor ${number}`);
  }
  const executor = find();
  if (executor) app.dialogs.setState({ itemEditor: { kind: 'executor', id: executor.id } });
}

/** Stores what the editor of an executor has made of it, or says what is wrong. */
export function saveExecutor(app: App, id: string, draft: ExecutorDraft): string | undefined {
  const { name, number, playbackId, action, clearOtherExecutors } = draft;
  const { executors, playbacks } = app.show.getState().show;
  if (draft.isImageBusy) return waitForImage;
  if (!name.trim()) return 'Name cannot be empty';
  if (executors.some((other) => other.id !== id && other.number === number)) {
    return `Executor slot ${number} is already used`;
  }
  if (playbackId && !playbacks.some((playback) => playback.id === playbackId)) return 'Choose a valid playback';
  const seconds = (field: ExecutorTime) => clampTenths(draft[field], longestExecutorTime);
  const times = { fadeIn: seconds('fadeIn'), fadeOut: seconds('fadeOut'), timedDuration: seconds('timedDuration') };
  const fields = { name: name.trim(), number, playbackId, action, clearOtherExecutors, ...times };
  updateShow(
    app,
    (show) => {
      const executor = show.executors.find((candidate) => candidate.id === id);
      if (!executor) return;
      Object.assign(executor, fields, { updatedAt: app.clock.now() });
      storeButtonImage(show, executor, draft);
    },
    `Edit executor ${number}`,
  );
  app.status.say(`Updated executor ${number}`);
  return undefined;
}
