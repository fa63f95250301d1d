import type { ReceivedTimecodeFrame } from '../audio/timecode';
import type { CueList, FrameRate, TimecodeSource } from '../records/cues';
import { timecodeStepAt } from './clock';
import { activeCueListState } from './cue-timing';
import { applyExternalTimecode, isCueListDrivenByShowCue, type ShowCueStage } from './show-cues';
import { jumpToCueListStep, releaseOnClock } from './transport';

/** Milliseconds for which timecode from outside may be silent. */
export const TIMECODE_LOSS = 750;

export interface ExternalTimecode extends Pick<ReceivedTimecodeFrame, 'frameRate'> {
  source: Exclude<TimecodeSource, 'internal'>;
  totalSeconds: number;
}

/** What timecode said last to each cue list, by the id of the list. */
export type HeardTimecode = Map<string, Heard>;

interface Heard {
  /** Seconds. */
  time: number;
  /** When it came there: timecode that stands still may be sent all the same. */
  at: number;
  /** The step to which it took the list. */
  stepId?: string;
}

/**
 * Takes show cues and cue lists to a frame of timecode from outside, which the clocks with these ids have received. Between
 * two steps the operator may take a list elsewhere: only the next step, or timecode after a silence, takes it back. A list that
 * is played by hand waits until its timecode starts anew.
 */
export function driveCueListsFromTimecode(
  show: ShowCueStage,
  { source, totalSeconds, frameRate }: ExternalTimecode,
  clockIds: readonly string[],
  heard: HeardTimecode,
  now: number,
): void {
  applyExternalTimecode(show, source, totalSeconds, frameRate, now);
  for (const cueList of show.cueLists) {
    if (!followsClock(cueList, source, clockIds)) continue;
    const last = heard.get(cueList.id);
    const latest = last?.time === totalSeconds ? last : { ...last, time: totalSeconds, at: now };
    heard.set(cueList.id, latest);
    if (isCueListDrivenByShowCue(show, cueList.id)) continue;
    if (cueList.playedByHand && !startsAnew(last, totalSeconds, now)) {
      cueList.timecodeLastReceivedAt = latest.at;
      continue;
    }
    const { manualTimecodeStep } = cueList;
    follow(cueList, latest, frameRate, now);
    // A GO has brought its cue before its time.
    if (waitsForClock(cueList, now)) cueList.manualTimecodeStep = manualTimecodeStep;
  }
}

export function followsClock(cueList: CueList, source: TimecodeSource, clockIds: readonly string[]): boolean {
  const { timecodeSource, timecodeClockId } = cueList;
  return timecodeSource === source && (!timecodeClockId || clockIds.includes(timecodeClockId));
}

/** Whether a list that is played by hand would go on with its timecode. */
export const runsPast = ({ playedByHand, timecodeLastReceivedAt = Number.NEGATIVE_INFINITY }: CueList, now: number) =>
  playedByHand === true && now - timecodeLastReceivedAt <= TIMECODE_LOSS;

/** The next frame takes the list along. */
export function returnToTimecode(cueList: CueList): void {
  Object.assign(cueList, { playedByHand: undefined, timecodeLastReceivedAt: undefined, paused: false });
}

/** After a silence, or with a jump. */
function startsAnew(last: Heard | undefined, time: number, now: number): boolean {
  if (!last || time === last.time) return !last;
  const passed = now - last.at;
  return passed > TIMECODE_LOSS || Math.abs((time - last.time) * 1000 - passed) > TIMECODE_LOSS;
}

const waitsForClock = (cueList: CueList, now: number) => cueList.active && !activeCueListState(cueList, now / 1000);

function follow(cueList: CueList, heard: Heard, frameRate: FrameRate, now: number): void {
  const wasSilent = now - (cueList.timecodeLastReceivedAt ?? Number.NEGATIVE_INFINITY) > TIMECODE_LOSS;
  const isNew = wasSilent || cueList.playedByHand === true;
  // By its song, also on another clock, which it had until now. What a GO has lit stays until the next cue.
  const wasLit = !cueList.manualTimecodeStep && activeCueListState(cueList, now / 1000) !== undefined;
  const position = Math.max(0, heard.time - (cueList.audioTimeline?.timecodeOffset ?? 0));
  cueList.timecodePausedAt = position;
  cueList.timecodeFrameRate = frameRate;
  cueList.timecodeRunning = true;
  cueList.paused = false;
  cueList.manualTimecodeStep = undefined;
  cueList.timecodeLastReceivedAt = now;
  cueList.playedByHand = undefined;
  const reached = timecodeStepAt(cueList, position);
  const step = reached === undefined ? undefined : cueList.steps[reached];
  if (reached === undefined || !step) {
    heard.stepId = undefined;
    // Its song has gone back to before the first cue.
    if (wasLit && waitsForClock(cueList, now)) releaseOnClock(cueList, now);
    return;
  }
  const isThere = cueList.active && cueList.currentStepIndex === reached;
  if (isNew ? !isThere : heard.stepId !== step.id) {
    jumpToCueListStep(cueList, reached, now);
    // The timecode and its song go on without the light.
    if (step.release)
      Object.assign(cueList, { currentStepIndex: reached, timecodePausedAt: position, timecodeRunning: true });
  }
  heard.stepId = step.id;
}
