import { clampPercent } from '../../../domain/core/numbers';
import { setStoredLevel, startHeldCueList } from '../../../domain/playback/levels';
import type { App } from '../../app/app';
import { motionOf, stop } from '../../app/motion';
import { noteRunningLevel } from '../../app/run-on';
import { recordMacroAction } from '../actions/recording';
import { linkPlaybackExecutor } from './executor-links';
import { changePlayback, type LevelTimes, refreshPlaybackActive } from './faders';
import { fadePlaybackLevel } from './fades';
import { currentLevel, findPlayback, setPlaybackRuntimeLevel } from './levels';

/** Takes the flash channel to a level: 100 when its key is pressed, 0 when it is let go. */
export function setPlaybackFlash(
  app: App,
  playbackId: string,
  value: number,
  { fadeIn, fadeOut, executorId }: LevelTimes = {},
): void {
  const playback = findPlayback(app, playbackId);
  if (!playback) return;
  linkPlaybackExecutor(app, playbackId, 'flash', value, { executorId, fadeOut });
  stop(motionOf(app).holds, playbackId);
  const target = clampPercent(value);
  const current = currentLevel(app, playback, 'flash');
  const seconds = target >= current ? (fadeIn ?? playback.flashFadeIn) : (fadeOut ?? playback.flashFadeOut);
  setPlaybackRuntimeLevel(app, playbackId, 'flash', current, { preservePixelMapperPhase: false });
  noteRunningLevel(app, playbackId, { flashLevel: target });
  changePlayback(app, playbackId, (changed, show, now) => setStoredLevel(show, changed, 'flash', target, current, now));
  fadePlaybackLevel(app, playbackId, 'flash', target, seconds, () => refreshPlaybackActive(app, playbackId));
  recordMacroAction(app, 'playback.flash.set', { playbackId, value: { mode: 'absolute', value: target } });
}

interface TimedFlashTimes extends LevelTimes {
  /** Seconds at full. */
  duration?: number;
}

/** Up, hold, and down again by itself. */
export function timedFlashPlayback(
  app: App,
  playbackId: string,
  { fadeIn, duration, fadeOut, executorId }: TimedFlashTimes = {},
): void {
  const playback = findPlayback(app, playbackId);
  if (!playback) return;
  const { holds } = motionOf(app);
  linkPlaybackExecutor(app, playbackId, 'flash', 100, { executorId, fadeOut });
  stop(holds, playbackId);
  const up = fadeIn ?? playback.timedFlashFadeIn;
  const hold = duration ?? playback.timedFlashDuration;
  const down = fadeOut ?? playback.timedFlashFadeOut;
  changePlayback(app, playbackId, (changed, show, now) => {
    changed.active = true;
    changed.activatedAt = now;
    startHeldCueList(show, changed, now);
  });
  fadePlaybackLevel(app, playbackId, 'flash', 100, up);
  const end = () => {
    holds.delete(playbackId);
    fadePlaybackLevel(app, playbackId, 'flash', 0, down, () => refreshPlaybackActive(app, playbackId));
  };
  holds.set(playbackId, app.clock.after((up + hold) * 1000, end));
}
