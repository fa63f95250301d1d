// Where the clock of a cue list stands. Instants are milliseconds since 1970, positions seconds.

import { isFiniteNumber } from '../core/numbers';
import { finiteOr, oneOf } from '../core/read';
import type { CueList, CueListStep, ShowCuePlayback, TimecodeSource } from '../records/cues';
import { timecodeSources } from './choices';

/** The time within a song. With timecode from outside it moves only when a frame sets it anew. */
export function anchoredClockTime(clock: ShowCuePlayback, now: number): number {
  if (!clock.running || clock.source !== 'internal') return clock.localTime;
  return clock.localTime + Math.max(0, now - clock.anchoredAt) / 1000;
}

export function cueListTimecodePosition(cueList: CueList, now: number): number {
  if (cueList.showCuePlayback) return anchoredClockTime(cueList.showCuePlayback, now);
  const { timecodePausedAt, timecodeOffset, timecodeStartedAt } = cueList;
  const base = Math.max(0, finiteOr(timecodePausedAt, timecodeOffset ?? 0));
  if (!cueList.timecodeRunning || !hasInternalClock(cueList)) return base;
  return base + Math.max(0, now - finiteOr(timecodeStartedAt, now)) / 1000;
}

/** Whether the desk's own clock leads the list at this moment. */
export function hasInternalClock(cueList: CueList): boolean {
  return cueList.playedByHand === true || !isOnOutsideTimecode(cueList);
}

/** Whether the list belongs to timecode from outside, also while somebody plays it by hand. */
export function isOnOutsideTimecode({ timecodeSource = 'internal' }: CueList): boolean {
  return timecodeSource !== 'internal';
}

/** Timecode from outside lets go of the list until it starts anew. */
export function playByHand(cueList: CueList): void {
  if (hasInternalClock(cueList)) return;
  cueList.playedByHand = true;
  cueList.timecodeStartedAt = undefined;
}

/** A step that follows timecode without a start of its own runs from the beginning. */
export function stepTimecodeStart(step: CueListStep): number | undefined {
  if (isFiniteNumber(step.timecodeStart)) return step.timecodeStart;
  return step.followMode === 'timecode' ? 0 : undefined;
}

/** The step that the running clock has reached: the last one in the list that has begun, not the one begun last. */
export function cueListTimecodeStep(cueList: CueList, now: number): number | undefined {
  return timecodeStepAt(cueList, cueListTimecodePosition(cueList, now));
}

/** The same for a position that comes from elsewhere, such as the music of the list. */
export function timecodeStepAt(cueList: CueList, seconds: number): number | undefined {
  if (cueList.mode !== 'timecode' || cueList.paused || cueList.showCuePlayback) return undefined;
  if (!cueList.timecodeRunning || cueList.manualTimecodeStep) return undefined;
  const index = reachedStepIndex(cueList, seconds);
  return index < 0 ? undefined : index;
}

/** -1 before all of them. */
export function reachedStepIndex({ steps }: CueList, seconds: number): number {
  return steps.findLastIndex((step) => (stepTimecodeStart(step) ?? Number.POSITIVE_INFINITY) <= seconds);
}

/**
 * Where a new cue for a time in the song goes: behind the one that plays there, so that it tracks no look that the list has for
 * after the song.
 */
export function placeInSong(cueList: CueList, seconds: number): number {
  const reached = reachedStepIndex(cueList, seconds);
  if (reached >= 0) return reached + 1;
  const first = cueList.steps.findIndex((step) => stepTimecodeStart(step) !== undefined);
  return first < 0 ? cueList.steps.length : first;
}

/** Stops the list's own clock where it stands. */
export function pauseCueListTimecode(cueList: CueList, now: number): void {
  if (!hasInternalClock(cueList)) return;
  cueList.timecodePausedAt = cueListTimecodePosition(cueList, now);
  cueList.timecodeRunning = false;
  cueList.timecodeStartedAt = undefined;
}

/** Starts the list's own clock where it stands, and lets it choose the steps again. */
export function startCueListTimecode(cueList: CueList, now: number): void {
  if (!hasInternalClock(cueList)) return;
  cueList.timecodePausedAt = cueListTimecodePosition(cueList, now);
  cueList.timecodeStartedAt = now;
  cueList.timecodeRunning = true;
  cueList.manualTimecodeStep = undefined;
}

/** Older shows name Art-Net's source after both protocols. */
export function normaliseTimecodeSource(value: unknown): TimecodeSource {
  if (value === 'artnet-sacn') return 'artnet';
  return oneOf(timecodeSources, value, 'internal');
}
