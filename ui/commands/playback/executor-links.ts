import type { LevelChannel } from '../../../domain/playback/levels';
import type { Executor } from '../../../domain/records/playback';
import { byId } from '../../../domain/show/show-index';
import type { App } from '../../app/app';
import { updateShowRuntime } from '../../app/show-changes';
import { findPlayback } from './levels';

const fields = { fader: 'faderExecutorId', flash: 'flashExecutorId' } as const;

/**
 * Notes in the show, where every window sees it, which executor has brought a channel up. At 0, or without an executor, it
 * belongs to nobody.
 */
export function linkPlaybackExecutor(
  app: App,
  playbackId: string,
  channel: LevelChannel,
  value: number,
  executorId?: string,
): void {
  const holder = value > 0 ? executorId : undefined;
  const field = fields[channel];
  const playback = findPlayback(app, playbackId);
  if (!playback || playback[field] === holder) return;
  updateShowRuntime(app, ({ playbacks }) => {
    const changed = playbacks.find(({ id }) => id === playbackId);
    if (changed) changed[field] = holder;
  });
}

interface ExecutorLink {
  executor: Executor;
  playbackId: string;
  channel: LevelChannel;
}

/** What executors have brought up. */
export function executorLinks(app: App): ExecutorLink[] {
  const { playbacks, executors } = app.show.getState().show;
  return playbacks.flatMap((playback) =>
    (['fader', 'flash'] as const).flatMap((channel) => {
      const executor = byId(executors).get(playback[fields[channel]] ?? '');
      return executor ? { executor, playbackId: playback.id, channel } : [];
    }),
  );
}
