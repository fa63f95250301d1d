import type { LevelChannel } from '../../../domain/playback/levels';
import type { Show } from '../../../domain/show/records';
import type { App } from '../../app/app';
import { channelKey } from '../../app/motion';
import { updateShowRuntime } from '../../app/show-changes';
import type { ExecutorLink } from '../../app/stores/playback';
import { findPlayback } from './levels';

const fields = { fader: 'faderExecutorId', flash: 'flashExecutorId' } as const;

/** Notes which executor has brought a channel up. At 0, or without an executor, it belongs to nobody. */
export function linkPlaybackExecutor(
  app: App,
  playbackId: string,
  channel: LevelChannel,
  value: number,
  { executorId, fadeOut = 0 }: { executorId?: string; fadeOut?: number } = {},
): void {
  const holder = value > 0 ? executorId : undefined;
  const key = channelKey(playbackId, channel);
  const { executorLinks } = app.playback.getState();
  if (holder) {
    const link = { executorId: holder, playbackId, channel, fadeOut };
    app.playback.setState({ executorLinks: { ...executorLinks, [key]: link } });
  } else if (Object.hasOwn(executorLinks, key)) {
    const { [key]: _, ...others } = executorLinks;
    app.playback.setState({ executorLinks: others });
  }

  const field = fields[channel];
  const playback = findPlayback(app, playbackId);
  if (!playback || playback[field] === holder) return;
  updateShowRuntime(app, ({ playbacks }) => {
    const changed = playbacks.find(({ id }) => id === playbackId);
    if (changed) changed[field] = holder;
  });
}

/** The links as the show has kept them. */
export function storedExecutorLinks({ playbacks, executors }: Show): Record<string, ExecutorLink> {
  const links: [string, ExecutorLink][] = [];
  for (const playback of playbacks) {
    for (const channel of ['fader', 'flash'] as const) {
      const level = channel === 'fader' ? playback.level : (playback.flashLevel ?? 0);
      const executor = executors.find(({ id }) => id === playback[fields[channel]]);
      if (executor?.playbackId !== playback.id || level <= 0) continue;
      const link = { executorId: executor.id, playbackId: playback.id, channel, fadeOut: executor.fadeOut };
      links.push([channelKey(playback.id, channel), link]);
    }
  }
  return Object.fromEntries(links);
}
