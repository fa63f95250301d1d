import { mapUnchanged, withFields } from '../core/identity';
import { createRecord } from '../core/maps';
import { cueListTimecodePosition, hasInternalClock, reachedStepIndex, stepTimecodeStart } from '../cues/clock';
import { currentStepIndex } from '../cues/cue-timing';
import { firstTimecodeStepIndex } from '../cues/transport';
import type { CueList } from '../records/cues';
import type { Show } from '../records/show';

/**
 * A show from a computer whose clock is fast has things that begin in the future, and would stand still until then: they
 * begin now instead. `now` is in milliseconds since 1970.
 */
export function withPastStarts(show: Show, now: number): Show {
  const seconds = now / 1000;
  return withFields(show, {
    cueLists: mapUnchanged(show.cueLists, (cueList) => cueListWithPastStarts(cueList, now)),
    playbacks: mapUnchanged(show.playbacks, (playback) => limited(playback, ['activatedAt'], now)),
    masters: mapUnchanged(show.masters, (master) => {
      const { colourTransition: transition } = master;
      const own = limited(master, ['activatedAt', 'updatedAt'], now);
      return transition ? withFields(own, { colourTransition: limited(transition, ['startedAt'], seconds) }) : own;
    }),
    effects: mapUnchanged(show.effects, (effect) =>
      limited(effect, ['startedAt', 'pausedAt', 'fadeInStartedAt', 'fadeOutStartedAt'], seconds),
    ),
    showCues: mapUnchanged(show.showCues, (showCue) => limited(showCue, ['startedAt', 'lastReceivedAt'], now)),
  });
}

/**
 * Whoever closed a show has ended its songs: they wait where they were, under the cue that stood. None is played by hand any
 * more. `lastLight` says in seconds when the lamps of a show stopped.
 */
export function withPausedSongs(show: Show, lastLight?: { showId: string; time: number }): Show {
  const end = lastLight?.showId === show.id ? lastLight.time * 1000 : undefined;
  return withFields(show, {
    cueLists: mapUnchanged(show.cueLists, (cueList) =>
      withFields(withPausedSong(cueList, end), { playedByHand: undefined }),
    ),
  });
}

function withPausedSong(cueList: CueList, end: number | undefined): CueList {
  const { mode, timecodeRunning, timecodeStartedAt = 0 } = cueList;
  if (mode !== 'timecode' || !timecodeRunning) return cueList;
  // Timecode from outside takes it further when it comes. That is new to it, even where the clock of the desk stood still.
  if (!hasInternalClock(cueList)) return { ...cueList, timecodeRunning: false, timecodeLastReceivedAt: undefined };
  return {
    ...cueList,
    paused: true,
    timecodeRunning: false,
    timecodeStartedAt: undefined,
    timecodePausedAt: lastPosition(cueList, timecodeStartedAt, end),
  };
}

function lastPosition(cueList: CueList, known: number, end = known): number {
  const index = currentStepIndex(cueList);
  // Only the first cue is ever on stage before its time, and waits for it.
  const isFirst = index === firstTimecodeStepIndex(cueList);
  const length = cueList.audioTimeline?.asset?.duration ?? Number.POSITIVE_INFINITY;
  const last = cueListTimecodePosition(cueList, end);
  const reached = reachedStepIndex(cueList, last);
  // The light may have gone on after the file was written.
  if (last < length && (reached === index || (reached < 0 && isFirst))) return last;
  const step = cueList.active && !isFirst ? cueList.steps[index] : undefined;
  return Math.max(cueListTimecodePosition(cueList, known), (step && stepTimecodeStart(step)) ?? 0);
}

function cueListWithPastStarts(cueList: CueList, now: number): CueList {
  const { releaseState, showCuePlayback, timecodeStartedAt = 0 } = cueList;
  // A step that waits for its time on the clock of the list begins as long after the clock as before.
  const isWaiting = cueList.timecodeRunning && !cueList.manualTimecodeStep && !showCuePlayback;
  const late = isWaiting ? Math.max(0, timecodeStartedAt - now) : 0;
  const waitingId = isWaiting ? cueList.steps[cueList.currentStepIndex]?.id : undefined;
  const changed = limited(cueList, ['timecodeStartedAt', 'timecodeLastReceivedAt'], now);
  return withFields(isWaiting ? changed : limited(changed, ['stepStartedAt'], now), {
    ...(late > 0 && cueList.stepStartedAt !== undefined && { stepStartedAt: cueList.stepStartedAt - late }),
    ...(cueList.stepStarts && { stepStarts: pastStepStarts(cueList.stepStarts, now, waitingId, late) }),
    ...(releaseState && { releaseState: limited(releaseState, ['startedAt'], now) }),
    ...(showCuePlayback && { showCuePlayback: limited(showCuePlayback, ['anchoredAt'], now) }),
  });
}

function pastStepStarts(
  starts: Record<string, number>,
  now: number,
  waitingId: string | undefined,
  late: number,
): Record<string, number> {
  const entries = Object.entries(starts);
  if (late === 0 && entries.every(([id, time]) => time <= now || id === waitingId)) return starts;
  return createRecord(entries.map(([id, time]) => [id, id === waitingId ? time - late : Math.min(time, now)]));
}

/** The record with none of these fields above the limit. */
function limited<T extends object>(record: T, fields: readonly (keyof T)[], limit: number): T {
  const changes: Partial<T> = {};
  for (const field of fields) if ((record[field] as number) > limit) changes[field] = limit as T[keyof T];
  return withFields(record, changes);
}
