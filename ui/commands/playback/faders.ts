/*
 * Moves playback faders and keeps their two levels in step: the running one that the stage
 * follows, and the one stored in the show. A timed move stores its target at once and lets the
 * running level fade after it. A move by hand or by a controller sets the running level at once,
 * and the show gets it when the drag ends or the fader rests. Waiting commits and touched faders
 * are kept in motionOf(app) under the playback's id, so that a newer move can cancel an older one.
 * Coming up from 0 also starts a held cue list.
 */
import { clampPercent } from '../../../domain/core/numbers';
import { playbackCue, playbackLevel } from '../../../domain/engine/playbacks';
import { playbackAssignmentLabel } from '../../../domain/playback/contents';
import {
  heldCueList,
  isMasterPlayback,
  type LevelChannel,
  releaseHeldCueListAtZero,
  setStoredLevel,
  startHeldCueList,
  stopCueList,
} from '../../../domain/playback/levels';
import type { Playback } from '../../../domain/records/playback';
import type { Show } from '../../../domain/records/show';
import type { App } from '../../app/app';
import { motionOf, stop, takeChannel } from '../../app/motion';
import { noteRunningLevel } from '../../app/run-on';
import { updateShowRuntime } from '../../app/show-changes';
import { recordMacroAction } from '../actions/recording';
import { pauseAudioOfStoppedLists } from './audio';
import { noteRaisedList } from './cue-lists';
import { missingColour, noteDarkCue, noteMissingLamps } from './dark-cues';
import { linkPlaybackExecutor } from './executor-links';
import { fadePlaybackLevel } from './fades';
import { describeLitByHand } from './held-by-hand';
import { noteHeldLook } from './held-looks';
import { noteHiddenEffect } from './hidden-effects';
import { noteLeftValues } from './left-values';
import { currentLevel, findPlayback, setPlaybackRuntimeLevel } from './levels';
import { endMixedColour, noteMixedLook } from './mixed-colours';
import { sayLater } from './say-more';
import { renewTempo } from './tempo-line';
import { noteLitLamps, noteThrownLamps } from './thrown-lamps';

/** So long after its last move, the level of a controller's fader goes into the show. */
const COMMIT_MS = 180;

/** Seconds; the playback's own times where they are absent. */
export interface LevelTimes {
  /**
   * Taken when the target is at or above the current level, so a move to the same level uses it
   * too.
   */
  fadeIn?: number;
  fadeOut?: number;
  /** The executor that asks for it. */
  executorId?: string;
}

/** Changes a playback as it runs. */
export function changePlayback(
  app: App,
  playbackId: string,
  change: (playback: Playback, show: Show, now: number) => void,
): void {
  // Read once, so all times that a change writes are those of the call.
  const now = app.clock.now();
  updateShowRuntime(app, (show) => {
    const playback = show.playbacks.find(({ id }) => id === playbackId);
    if (playback) change(playback, show, now);
  });
}

/** The same of one that comes up: what the lamps then show of its list may not be what anybody expects. */
export function raisePlayback(
  app: App,
  playbackId: string,
  change: (playback: Playback, show: Show, now: number) => void,
): void {
  const playback = findPlayback(app, playbackId);
  if (!playback) return;
  const listOf = () => heldCueList(app.show.getState().show, playback);
  // Read before the change, which may start the list. Afterwards it could no longer be told
  // whether the list "started" or was playing already and just "is up".
  const before = listOf();
  changePlayback(app, playbackId, change);
  const cueList = listOf();
  const { show } = app.show.getState();
  noteLeftValues(app, playbackCue(show, playback)?.values ?? {});
  const name = playbackAssignmentLabel(show, playback);
  if (cueList?.active) noteRaisedList(app, cueList, `${name} ${before?.active ? 'is up' : 'started'}`);
}

/**
 * Counts stored and running levels of both channels, so a playback whose fader has arrived at 0
 * stays active while its flash is up or still fading. Nothing is written when the answer is the
 * same.
 */
export function refreshPlaybackActive(app: App, playbackId: string): void {
  const playback = findPlayback(app, playbackId);
  if (!playback) return;
  const { level, flashLevel = 0 } = playback;
  const active =
    Math.max(level, flashLevel, currentLevel(app, playback, 'fader'), currentLevel(app, playback, 'flash')) > 0;
  if (active === playback.active) return;
  changePlayback(app, playbackId, (changed) => {
    changed.active = active;
  });
}

/** Takes the fader to a level in its fade time. */
export function setPlaybackFader(app: App, playbackId: string, value: number, times: LevelTimes = {}): void {
  const playback = findPlayback(app, playbackId);
  if (!playback) return;
  // A controller move that still waits for its commit would otherwise write its old level over
  // this one up to 180 ms later.
  stop(motionOf(app).commits, playbackId);
  linkPlaybackExecutor(app, playbackId, 'fader', value, times.executorId);
  sendChannel(app, playback, 'fader', value, times, () => {
    refreshPlaybackActive(app, playbackId);
    // Runs on arrival, so the list keeps playing through the fade out. The value is clamped first,
    // which lets one below 0 count as 0.
    if (clampPercent(value) === 0) releaseCueListAtFaderZero(app, playbackId);
    else noteHiddenEffect(app, playbackId);
  });
}

/** The stored level goes ahead at once, and the output follows in its time. */
export function sendChannel(
  app: App,
  playback: Playback,
  channel: LevelChannel,
  value: number,
  { fadeIn = playback[`${channel}FadeIn`], fadeOut = playback[`${channel}FadeOut`] }: LevelTimes,
  onDone: () => void,
): void {
  const { id } = playback;
  const target = clampPercent(value);
  const current = currentLevel(app, playback, channel);
  // Has to be asked before anything is written: afterwards the playback would no longer stand at 0
  // and would not count as coming up.
  const isRaised = target > 0 && playbackLevel(playback, app.playback.getState().levels) === 0;
  // Holds the running level where it is before the stored one jumps ahead. In a fade from 20 to
  // 90.3 the stage begins at 20 although the show says 90.3 already.
  setPlaybackRuntimeLevel(app, id, channel, current);
  noteRunningLevel(app, id, channel === 'fader' ? { level: target } : { flashLevel: target });
  const store = isRaised ? raisePlayback : changePlayback;
  store(app, id, (changed, show, now) => setStoredLevel(show, changed, channel, target, current, now));
  // The direction chooses the time: from 75 to 100 takes fadeIn, from 75 to 0 takes fadeOut.
  fadePlaybackLevel(app, id, channel, target, target >= current ? fadeIn : fadeOut, onDone);
}

function releaseCueListAtFaderZero(app: App, playbackId: string): void {
  const playback = findPlayback(app, playbackId);
  if (!playback?.releaseCueListOnFaderZero) return;
  const { levels } = app.playback.getState();
  changePlayback(app, playbackId, (changed, show, now) => releaseHeldCueListAtZero(show, changed, levels, now));
}

/** A fader that a controller, a macro or a remote moves. The show gets its level when it has come to rest. */
export function movePlaybackFader(app: App, playbackId: string, value: number): void {
  const playback = findPlayback(app, playbackId);
  if (!playback) return;
  // A waiting commit means the fader moved less than 180 ms ago. So a master is touched by the
  // first move of a run and not by the many that follow. From 0 it needs no touch here, because
  // bringUp sets the same fields.
  const isResting = !motionOf(app).commits.has(playbackId);
  if (isMasterPlayback(playback) && currentLevel(app, playback, 'fader') > 0 && isResting) touch(app, playbackId);
  applyPlaybackFaderLevel(app, playbackId, value);
  scheduleFaderCommit(app, playbackId, value);
  recordFaderMove(app, playbackId, value);
}

function recordFaderMove(app: App, playbackId: string, value: number): void {
  recordMacroAction(app, 'playback.level.set', { playbackId, value: { mode: 'absolute', value: clampPercent(value) } });
}

/** A master follows the fader that was touched last. */
function touch(app: App, playbackId: string): void {
  changePlayback(app, playbackId, (playback, _, now) => {
    playback.active = true;
    playback.activatedAt = now;
  });
}

/** Puts the fader to a level at once. What the show has stored stays until the level is committed. */
export function applyPlaybackFaderLevel(app: App, playbackId: string, value: number): void {
  const playback = findPlayback(app, playbackId);
  if (!playback) return;
  // A value of 0 clears the stored executor whatever the new level is. The fader now belongs to
  // the hand, and an executor that clears others will leave it alone.
  linkPlaybackExecutor(app, playbackId, 'fader', 0);
  takeChannel(app, playbackId, 'fader');
  // Read before the new level replaces it. A step from 0 to 30 brings the playback up and starts
  // its list, one from 30 to 60 does not.
  const before = currentLevel(app, playback, 'fader');
  setPlaybackRuntimeLevel(app, playbackId, 'fader', value);
  noteMissingLamps(app, playback);
  if (before === 0 && clampPercent(value) > 0) bringUp(app, playback);
  if (playbackLevel(playback, app.playback.getState().levels) === 0) endMixedColour(app, playback);
  renewTempo(app, playback.assignedId);
}

/**
 * Marks the playback active while its stored level may still be 0, since the level follows with
 * the commit.
 */
function bringUp(app: App, playback: Playback): void {
  noteLitLamps(app, playback);
  raisePlayback(app, playback.id, (changed, show, now) => {
    changed.active = true;
    changed.activatedAt = now;
    startHeldCueList(show, changed, now);
  });
  const missing = missingColour(app, playback);
  if (missing) app.status.say(`${playback.label} ${missing}`);
}

function scheduleFaderCommit(app: App, playbackId: string, value: number): void {
  const { commits } = motionOf(app);
  // Each move replaces the waiting commit, so of 30 and 60 in quick succession just 60 is stored.
  stop(commits, playbackId);
  const commit = () => {
    // Removed first, as an entry in this map is what makes the fader count as moving.
    commits.delete(playbackId);
    commitPlaybackFaderLevel(app, playbackId, value);
    if (clampPercent(value) === 0) noteLoweredLook(app, playbackId);
    noteLook(app, playbackId);
  };
  commits.set(playbackId, app.clock.after(COMMIT_MS, commit));
}

/** A hand has taken the fader on the screen. */
export function beginFaderDrag(app: App, playbackId: string): void {
  const { touched } = motionOf(app);
  const playback = findPlayback(app, playbackId);
  // Repeated calls during one drag do nothing, so a master is touched once for each grip.
  if (!playback || touched.has(playbackId)) return;
  touched.add(playbackId);
  if (isMasterPlayback(playback)) touch(app, playbackId);
}

/** The hand has let go. */
export function endFaderDrag(app: App, playbackId: string, value: number): void {
  const { touched, commits } = motionOf(app);
  // Without a begun drag there is nothing to store. This also forgets the touch, so the next drag
  // can begin.
  if (!touched.delete(playbackId)) return;
  stop(commits, playbackId);
  // A drag that ends on the stored level has changed nothing and is left out of a macro being
  // recorded.
  if (commitPlaybackFaderLevel(app, playbackId, value)) recordFaderMove(app, playbackId, value);
  const playback = findPlayback(app, playbackId);
  if (value === 0) noteLoweredLook(app, playbackId);
  if (value === 0 || playback?.assignedType !== 'cue') return;
  noteDarkCue(app, playback);
  noteLook(app, playbackId);
}

/** What nobody expects of a look that has come up: one thing at a time. */
function noteLook(app: App, playbackId: string): void {
  // The order is the priority, as the search ends with the first note that reports something.
  const notes = [noteHiddenEffect, noteThrownLamps, noteHeldLook, noteMixedLook];
  notes.some((note) => note(app, playbackId));
}

/** Who has recorded a look and not pressed Clear sees its lamps stay on. */
function noteLoweredLook(app: App, playbackId: string): void {
  const { show } = app.show.getState();
  const playback = findPlayback(app, playbackId);
  if (!playback) return;
  const look = playbackCue(show, playback);
  // A playback with a single look is judged by that cue, one with a list by the cues of all its
  // steps.
  const cues = look ? [look] : heldCueList(show, playback)?.steps.map(({ cue }) => cue);
  if (cues) sayLater(app, () => describeLitByHand(app, cues));
}

/** Writes the level into the show. False when the show has it already. */
export function commitPlaybackFaderLevel(app: App, playbackId: string, value: number): boolean {
  const before = app.show.getState().show;
  const playback = findPlayback(app, playbackId);
  if (!playback) return false;
  const level = clampPercent(value);
  const stopsList = level === 0 && playback.releaseCueListOnFaderZero && playback.assignedType === 'cue-list';
  // At 0 a stored flash keeps the playback active, unless this commit stops the list.
  const active = !stopsList && (level > 0 || (playback.flashLevel ?? 0) > 0);
  noteRunningLevel(app, playbackId, { level });
  // Comparing the level alone would not do. A fader raised and lowered again within 180 ms still
  // has 0 stored but is marked active, and that mark has to go.
  if (playback.level === level && playback.active === active) return false;
  changePlayback(app, playbackId, (changed, show, now) => {
    changed.level = level;
    changed.active = active;
    const cueList = stopsList && heldCueList(show, changed);
    if (cueList) stopCueList(cueList, now);
  });
  // Compares with the show from before the change, so it has to come after it.
  pauseAudioOfStoppedLists(app, before);
  return true;
}
