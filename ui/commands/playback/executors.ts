import { playbackAssignmentLabel } from '../../../domain/playback/contents';
import { executorPlayback } from '../../../domain/playback/executors';
import type { Executor, Playback } from '../../../domain/records/playback';
import type { App } from '../../app/app';
import { markForDelete } from '../modes/delete/marks';
import { recordCueToExecutor } from '../programmer/record/cue';
import { editExecutor } from './edit-executor';
import { executorLinks } from './executor-links';
import { setPlaybackFader } from './faders';
import { holdPlaybackFlash, setPlaybackFlash, timedFlashPlayback } from './flashes';
import { currentLevel, findPlayback, isFaderOnItsWay } from './levels';
import { describeMixedLook } from './mixed-colours';
import { runMacroOf } from './press';
import { sayMore } from './say-more';

// An executor is a key that plays a playback in its own way and in its own time.

function findExecutor(app: App, number: number): Executor | undefined {
  return app.show.getState().show.executors.find((executor) => executor.number === number);
}

/** A press on an executor. One that flashes plays only while it is held. */
export function fireExecutor(app: App, number: number): void {
  if (app.modes.getState().globalMode !== 'none') {
    pressInMode(app, number);
    return;
  }
  const executor = findExecutor(app, number);
  if (!executor?.playbackId) {
    app.status.say('Executor is empty');
    return;
  }
  const playback = findPlayback(app, executor.playbackId);
  if (!playback) {
    app.status.say('Executor playback is missing');
    return;
  }
  const { id: executorId, action, fadeIn, fadeOut, timedDuration: duration } = executor;
  // One that flashes has run it when it was pressed down.
  if (playback.assignedType === 'macro' && action === 'flash') return;
  if (runMacroOf(app, playback)) return;
  if (action === 'timed-flash') {
    clearOtherExecutors(app, executor);
    timedFlashPlayback(app, playback.id, { fadeIn, fadeOut, duration, executorId });
  } else if (action === 'toggle') {
    const level = isFaderOnItsWay(app, playback.id) ? playback.level : currentLevel(app, playback, 'fader');
    const isOff = level <= 0;
    if (isOff) clearOtherExecutors(app, executor);
    app.status.say(describeToggle(app, playback, isOff, fadeOut));
    setPlaybackFader(app, playback.id, isOff ? 100 : 0, { fadeIn, fadeOut, executorId });
    if (isOff && playback.assignedType === 'cue') sayMore(app, () => describeMixedLook(app, playback.id));
  }
}

/** Whoever records, edits or deletes doesn't mean to change the stage: no mode fires an executor. */
function pressInMode(app: App, number: number): void {
  const executor = findExecutor(app, number);
  switch (app.modes.getState().globalMode) {
    case 'record':
      recordCueToExecutor(app, number);
      break;
    case 'edit':
      editExecutor(app, number);
      break;
    case 'delete':
      if (executor && executorPlayback(app.show.getState().show, executor))
        markForDelete(app, 'executor', [executor.id]);
      else app.status.say('Executor is empty');
      break;
    default:
      app.status.say('Move mode: an executor is moved by its slot number, in Edit');
  }
}

/** A key in another panel than the faders can take a whole show off the stage. */
function describeToggle(app: App, playback: Playback, isRaised: boolean, fadeOut: number): string {
  const name = playbackAssignmentLabel(app.show.getState().show, playback);
  const fader = `Playback ${playback.handleNumber}`;
  if (isRaised) return `${name} is up`;
  return fadeOut > 0 ? `${name} fades out: ${fader} goes to 0%` : `${name} is off: ${fader} is at 0%`;
}

/** A flash executor is pressed, with the strength of the press, or let go at 0. */
export function pressFlashExecutor(app: App, number: number, level: number): void {
  const executor = findExecutor(app, number);
  if (!executor?.playbackId || executor.action !== 'flash') return;
  const { id: executorId, playbackId, fadeIn, fadeOut } = executor;
  if (level > 0) {
    if (app.modes.getState().globalMode !== 'none') return;
    const playback = findPlayback(app, playbackId);
    if (!playback || runMacroOf(app, playback)) return;
    clearOtherExecutors(app, executor);
  } else {
    // Whoever took the flash over keeps it. A mode that came on meanwhile does not keep the light on.
    if (findPlayback(app, playbackId)?.flashExecutorId !== executorId) return;
  }
  holdPlaybackFlash(app, playbackId, level, { fadeIn, fadeOut, executorId });
}

/** Fades out what other executors have brought up. What was raised by hand stays. */
export function clearOtherExecutors(app: App, executor: Executor): void {
  if (!executor.clearOtherExecutors) return;
  for (const { executor: other, playbackId, channel } of executorLinks(app)) {
    if (other.id === executor.id || playbackId === executor.playbackId) continue;
    const fade = channel === 'fader' ? setPlaybackFader : setPlaybackFlash;
    fade(app, playbackId, 0, { fadeOut: other.fadeOut });
  }
}
