import { clampPercent } from '../../../domain/core/numbers';
import type { LevelChannel } from '../../../domain/playback/levels';
import type { App } from '../../app/app';
import { channelKey, motionOf, takeChannel } from '../../app/motion';
import { currentLevel, findPlayback, setPlaybackRuntimeLevel } from './levels';

const FIRST_MS = 1000 / 60;
const STEP_MS = 1000 / 30;

/**
 * Takes a channel to a level. Of several fades of one channel only the last one goes on, and only that one ends with
 * `onDone`. It runs on a timer: a minimised window draws nothing, but its lights have to fade.
 */
export function fadePlaybackLevel(
  app: App,
  playbackId: string,
  channel: LevelChannel,
  target: number,
  seconds: number,
  onDone: () => void = () => {},
): void {
  const { fades } = motionOf(app);
  const key = channelKey(playbackId, channel);
  takeChannel(app, playbackId, channel);
  const playback = findPlayback(app, playbackId);
  if (!playback) return;

  const from = currentLevel(app, playback, channel);
  const to = clampPercent(target);
  const duration = seconds * 1000;
  const startedAt = app.clock.monotonic();
  let cancelTimer = () => {};
  let due = startedAt + FIRST_MS;
  const cancel = () => cancelTimer();

  const step = () => {
    const now = app.clock.monotonic();
    const progress = Math.min(1, (now - startedAt) / duration);
    if (progress < 1) {
      // Timers come late; the next one makes up for it, unless the page was busy for long.
      due = Math.max(due + STEP_MS, now + STEP_MS / 2);
      cancelTimer = app.clock.after(due - now, step);
    }
    setPlaybackRuntimeLevel(app, playbackId, channel, progress < 1 ? from + (to - from) * progress : to);
    if (progress < 1 || fades.get(key) !== cancel) return;
    fades.delete(key);
    onDone();
  };
  if (!(duration > 0) || from === to) {
    setPlaybackRuntimeLevel(app, playbackId, channel, to);
    onDone();
    return;
  }
  fades.set(key, cancel);
  cancelTimer = app.clock.after(FIRST_MS, step);
}
