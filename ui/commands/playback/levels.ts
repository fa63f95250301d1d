import { ownValue } from '../../../domain/core/maps';
import { clampPercent } from '../../../domain/core/numbers';
import { type LevelChannel, liveLevels } from '../../../domain/playback/levels';
import type { Playback } from '../../../domain/records/playback';
import { byId } from '../../../domain/show/show-index';
import type { App } from '../../app/app';
import { channelKey, motionOf, stopMotion } from '../../app/motion';

// The live levels of this moment. They change many times a second, so they are no part of the show, which only knows where
// each fader was put last. The output takes them in place of the stored ones.

export function findPlayback(app: App, playbackId: string): Playback | undefined {
  return byId(app.show.getState().show.playbacks).get(playbackId);
}

/** The live level of one channel, else the stored one. */
export function currentLevel(app: App, playback: Playback, channel: LevelChannel): number {
  return liveLevels(playback, app.playback.getState().levels)[channel];
}

/** A key that is pressed while the fader is on its way goes on from where that leads: the stored level. */
export function isFaderOnItsWay(app: App, playbackId: string): boolean {
  return motionOf(app).fades.has(channelKey(playbackId, 'fader'));
}

export function setPlaybackRuntimeLevel(app: App, playbackId: string, channel: LevelChannel, value: number): void {
  const playback = findPlayback(app, playbackId);
  const { levels } = app.playback.getState();
  const level = clampPercent(value);
  if (!playback || ownValue(levels, playbackId)?.[channel] === level) return;
  app.playback.setState({
    levels: { ...levels, [playbackId]: { ...liveLevels(playback, levels), [channel]: level } },
  });
}

/**
 * Brings the live levels of playbacks to the stored ones that a change has just set, and ends whatever was still moving
 * them. Without that a fader that was ever moved would go on giving its old level.
 */
export function takeStoredLevels(app: App, playbackIds: Iterable<string>): void {
  for (const id of playbackIds) {
    stopMotion(app, id);
    const playback = findPlayback(app, id);
    if (!playback) continue;
    setPlaybackRuntimeLevel(app, id, 'fader', playback.level);
    setPlaybackRuntimeLevel(app, id, 'flash', playback.flashLevel ?? 0);
  }
}
