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

/** The step to which timecode took each cue list last, by the id of the list. */
export type TimecodeJumps = Map<string, string>;

/**
 * Takes show cues and cue lists to a frame of timecode from outside, which the clocks with these ids have received. Between
 * two steps the operator may take a list elsewhere: only the next step, or timecode after a silence, takes it back.
 */
export function driveCueListsFromTimecode(
  show: ShowCueStage,
  { source, totalSeconds, frameRate }: ExternalTimecode,
  clockIds: readonly string[],
  jumps: TimecodeJumps,
  now: number,
): void {
  applyExternalTimecode(show, source, totalSeconds, frameRate, now);
  for (const cueList of show.cueLists) {
    if (!followsClock(cueList, source, clockIds) || isCueListDrivenByShowCue(show, cueList.id)) continue;
    const { manualTimecodeStep } = cueList;
    follow(cueList, totalSeconds, frameRate, jumps, now);
    // A GO has brought its cue before its time.
    if (waitsForClock(cueList, now)) cueList.manualTimecodeStep = manualTimecodeStep;
  }
}

export function followsClock(cueList: CueList, source: TimecodeSource, clockIds: readonly string[]): boolean {
  const { timecodeSource, timecodeClockId } = cueList;
  return timecodeSource === source && (!timecodeClockId || clockIds.includes(timecodeClockId));
}

const waitsForClock = (cueList: CueList, now: number) => cueList.active && !activeCueListState(cueList, now / 1000);

function follow(cueList: CueList, time: number, frameRate: FrameRate, jumps: TimecodeJumps, now: number): void {
  const wasSilent = now - (cueList.timecodeLastReceivedAt ?? Number.NEGATIVE_INFINITY) > TIMECODE_LOSS;
  // Also by another clock, which it had until now.
  const wasLit = !cueList.manualTimecodeStep && activeCueListState(cueList, now / 1000) !== undefined;
  const position = Math.max(0, time - (cueList.audioTimeline?.timecodeOffset ?? 0));
  cueList.timecodePausedAt = position;
  cueList.timecodeFrameRate = frameRate;
  cueList.timecodeRunning = true;
  cueList.paused = false;
  cueList.manualTimecodeStep = undefined;
  cueList.timecodeLastReceivedAt = now;
  const reached = timecodeStepAt(cueList, position);
  const step = reached === undefined ? undefined : cueList.steps[reached];
  if (reached === undefined || !step) {
    // Its song has gone back to before the first cue.
    const hasLeft = jumps.delete(cueList.id) || wasLit;
    if (hasLeft && waitsForClock(cueList, now)) releaseOnClock(cueList, now);
    return;
  }
  const isThere = cueList.active && cueList.currentStepIndex === reached;
  if (wasSilent ? !isThere : jumps.get(cueList.id) !== step.id) {
    jumpToCueListStep(cueList, reached, now);
    // The timecode and its song go on without the light.
    if (step.release)
      Object.assign(cueList, { currentStepIndex: reached, timecodePausedAt: position, timecodeRunning: true });
  }
  jumps.set(cueList.id, step.id);
}
