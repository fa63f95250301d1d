/*
 * Drives the flash channel of a playback: set to a level, held by a key, or timed to rise, wait
 * and fall. Every way up can leave a note of the window that holds it, and endFlash clears that
 * note once the channel is back at 0. The pending end of a timed flash sits in the shared `holds`
 * map, so a newer command has to stop it before it moves the channel. Notes of windows that are
 * gone are worked off by endLostFlashes.
 */
import { clampPercent, roundToTenth } from '../../../domain/core/numbers';
import { playbackLevel } from '../../../domain/engine/playbacks';
import { playbackAssignmentLabel } from '../../../domain/playback/contents';
import { isPlaybackAssigned } from '../../../domain/playback/handles';
import { startHeldCueList } from '../../../domain/playback/levels';
import type { App } from '../../app/app';
import { followLostWindows } from '../../app/lost-windows';
import { motionOf, stop } from '../../app/motion';
import { recordMacroAction } from '../actions/recording';
import { linkPlaybackExecutor } from './executor-links';
import { changePlayback, type LevelTimes, raisePlayback, refreshPlaybackActive, sendChannel } from './faders';
import { fadePlaybackLevel } from './fades';
import { forgetHeldFlash, noteHeldFlash, readHeldFlashes } from './held-flashes';
import { currentLevel, findPlayback } from './levels';

/** Takes the flash channel to a level, where it stays. */
export function setPlaybackFlash(app: App, playbackId: string, value: number, times: LevelTimes = {}): void {
  const playback = findPlayback(app, playbackId);
  if (!playback) return;
  linkPlaybackExecutor(app, playbackId, 'flash', value, times.executorId);
  // A timed flash may still wait here for its end, which would later fade out the level that is
  // set now.
  stop(motionOf(app).holds, playbackId);
  sendChannel(app, playback, 'flash', value, times, () => endFlash(app, playbackId));
  recordMacroAction(app, 'playback.flash.set', { playbackId, value: { mode: 'absolute', value: clampPercent(value) } });
}

function endFlash(app: App, playbackId: string): void {
  refreshPlaybackActive(app, playbackId);
  const playback = findPlayback(app, playbackId);
  // A channel that came to rest above 0 is still held, so its note and its executor link stay as
  // they are.
  if (playback && currentLevel(app, playback, 'flash') > 0) return;
  forgetHeldFlash(app, playbackId);
  linkPlaybackExecutor(app, playbackId, 'flash', 0);
}

/** A key that flashes while it is held, here or on a phone that this window serves. At 0 it is let go. */
export function holdPlaybackFlash(app: App, playbackId: string, level: number, times?: LevelTimes): void {
  if (level > 0) noteHeldFlash(app, playbackId);
  setPlaybackFlash(app, playbackId, level, times);
}

/** Puts out what windows held that are gone. */
export function endLostFlashes(app: App): () => void {
  return followLostWindows(app, (isLost) => {
    for (const { windowId, playbackId } of readHeldFlashes(app)) {
      if (!isLost(windowId)) continue;
      const playback = findPlayback(app, playbackId);
      // A lit flash is put out, and its note goes when that has ended. With no playback or no
      // light left setPlaybackFlash would have nothing to end, so the note is dropped directly.
      if (playback && currentLevel(app, playback, 'flash') > 0) setPlaybackFlash(app, playbackId, 0);
      else forgetHeldFlash(app, playbackId);
    }
  });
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
  linkPlaybackExecutor(app, playbackId, 'flash', 100, executorId);
  stop(holds, playbackId);
  const up = fadeIn ?? playback.timedFlashFadeIn;
  const hold = duration ?? playback.timedFlashDuration;
  const down = fadeOut ?? playback.timedFlashFadeOut;
  // Read before the fade begins: it picks the way to start the playback and whether the status
  // line speaks.
  const isUp = playbackLevel(playback, app.playback.getState().levels) > 0;
  const start = isUp ? changePlayback : raisePlayback;
  start(app, playbackId, (changed, show, now) => {
    changed.active = true;
    changed.activatedAt = now;
    startHeldCueList(show, changed, now);
  });
  // A list that comes up has said more.
  if (isPlaybackAssigned(playback) && (isUp || playback.assignedType !== 'cue-list')) {
    const name = playbackAssignmentLabel(app.show.getState().show, playback);
    app.status.say(`${name} flashes for ${roundToTenth(up + hold)} s`);
  }
  noteHeldFlash(app, playbackId);
  fadePlaybackLevel(app, playbackId, 'flash', 100, up);
  const end = () => {
    holds.delete(playbackId);
    fadePlaybackLevel(app, playbackId, 'flash', 0, down, () => endFlash(app, playbackId));
  };
  // The wait counts from the start of the rise: 0.5 s up and 2 s at full give 2500 ms, then the
  // way down begins.
  holds.set(playbackId, app.clock.after((up + hold) * 1000, end));
}
