import type { LevelChannel } from '../../domain/playback/levels';
import type { App } from './app';
import { perApp } from './per-app';

/** So long a window goes on saying what it took: a message can be late, or get lost. */
const TELLING_MS = 2000;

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
  /** When this window last set out to move a channel, by channel. */
  taken: Map<string, TakenChannel>;
}

/** Of all windows, the one that took a channel last moves it. */
export interface TakenChannel {
  playbackId: string;
  channel: LevelChannel;
  /** By the clock of all windows. */
  at: number;
}

export const motionOf = perApp<Motion>(() => ({
  fades: new Map(),
  holds: new Map(),
  commits: new Map(),
  touched: new Set(),
  taken: new Map(),
}));

export const channelKey = (playbackId: string, channel: LevelChannel) => `${playbackId}:${channel}`;

/** Stops one entry. Whatever it was on the way to does not happen. */
export function stop(running: Map<string, () => void>, key: string): void {
  const cancel = running.get(key);
  running.delete(key);
  cancel?.();
}

/** To be called before a channel is moved: a fade that runs on it ends, here and in other windows. */
export function takeChannel(app: App, playbackId: string, channel: LevelChannel): void {
  const { fades, taken } = motionOf(app);
  const key = channelKey(playbackId, channel);
  stop(fades, key);
  taken.set(key, { playbackId, channel, at: app.clock.now() });
}

/** What the other windows may not have heard of yet. */
export function lastTaken(app: App): TakenChannel[] {
  const since = app.clock.now() - TELLING_MS;
  return [...motionOf(app).taken.values()].filter(({ at }) => at >= since);
}

/**
 * Another window has taken these channels. Answers with those that it took from this one, and those that this one has taken
 * since.
 */
export function settleChannels(app: App, channels: readonly TakenChannel[]) {
  const { fades, holds, commits, taken } = motionOf(app);
  const takenAt = ({ playbackId, channel }: TakenChannel) => taken.get(channelKey(playbackId, channel))?.at;
  const lost = channels.filter((channel) => (takenAt(channel) ?? channel.at) < channel.at);
  const kept = channels.filter((channel) => (takenAt(channel) ?? channel.at) > channel.at);
  for (const { playbackId, channel } of lost) {
    const key = channelKey(playbackId, channel);
    taken.delete(key);
    stop(fades, key);
    stop(channel === 'fader' ? commits : holds, playbackId);
  }
  return { lost, kept };
}

/** Everything that would still change the levels of a playback. */
export function stopMotion(app: App, playbackId: string): void {
  const { holds, commits } = motionOf(app);
  takeChannel(app, playbackId, 'fader');
  takeChannel(app, playbackId, 'flash');
  stop(holds, playbackId);
  stop(commits, playbackId);
}

export function stopAllMotion(app: App): void {
  const { fades, holds, commits, touched, taken } = motionOf(app);
  for (const running of [fades, holds, commits]) for (const key of [...running.keys()]) stop(running, key);
  touched.clear();
  taken.clear();
}
