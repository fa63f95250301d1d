import type { LevelChannel } from '../../domain/playback/levels';
import type { App } from './app';
import { perApp } from './per-app';

/** What moves by itself in this window. Each entry is the function that stops it. */
interface Motion {
  /** Running fades by channel. */
  fades: Map<string, () => void>;
  /** Timed flashes that are up, by playback. */
  holds: Map<string, () => void>;
  /** Moved faders whose level the show does not have yet, by playback. */
  commits: Map<string, () => void>;
  /** Playbacks whose fader on the screen is in the hand. */
  touched: Set<string>;
}

export const motionOf = perApp<Motion>(() => ({
  fades: new Map(),
  holds: new Map(),
  commits: new Map(),
  touched: new Set(),
}));

export const channelKey = (playbackId: string, channel: LevelChannel) => `${playbackId}:${channel}`;

/** Stops one entry. Whatever it was on the way to does not happen. */
export function stop(running: Map<string, () => void>, key: string): void {
  const cancel = running.get(key);
  running.delete(key);
  cancel?.();
}

/** Everything that would still change the levels of a playback. */
export function stopMotion(app: App, playbackId: string): void {
  const { fades, holds, commits } = motionOf(app);
  stop(fades, channelKey(playbackId, 'fader'));
  stop(fades, channelKey(playbackId, 'flash'));
  stop(holds, playbackId);
  stop(commits, playbackId);
}

export function stopAllMotion(app: App): void {
  const { fades, holds, commits, touched } = motionOf(app);
  for (const running of [fades, holds, commits]) for (const key of [...running.keys()]) stop(running, key);
  touched.clear();
}
