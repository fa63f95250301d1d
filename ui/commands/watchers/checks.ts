import { cueListTimecodeStep } from '../../../domain/cues/clock';
import type { ShowCue } from '../../../domain/cues/records';
import { showCuePosition } from '../../../domain/cues/show-cue-timeline';
import { applyShowCuePosition, showCueNeedsSync } from '../../../domain/cues/show-cues';
import { followsAutomatically, isFollowMoveDue } from '../../../domain/cues/step-times';
import { advanceCueList, jumpToCueListStep } from '../../../domain/cues/transport';
import type { Show } from '../../../domain/show/records';
import type { ShowRecipe } from '../../app/show-changes';

/** A look at the running show at a steady pace, for as long as there is something to look for. */
export interface Check {
  name: string;
  /** Milliseconds from one look to the next. */
  period: number;
  isNeeded(show: Show): boolean;
  /** What has to change at this moment, if anything. */
  look(show: Show, now: number): ShowRecipe | undefined;
}

/** So long a timecode from outside may be silent. */
const timecodeLoss = 750;

/** Only the primary window looks; the others hear what came of it. */
export const checks: readonly Check[] = [
  {
    name: 'cue lists follow by themselves',
    period: 100,
    isNeeded: ({ cueLists }) =>
      cueLists.some(({ active, paused, steps, currentStepIndex }) => {
        const step = steps[currentStepIndex];
        return active && !paused && step !== undefined && followsAutomatically(step);
      }),
    look({ cueLists }, now) {
      if (!cueLists.some((cueList) => isFollowMoveDue(cueList, now))) return undefined;
      return (show) => {
        for (const cueList of show.cueLists) if (isFollowMoveDue(cueList, now)) advanceCueList(cueList, 1, now);
      };
    },
  },
  {
    name: 'cue lists follow their timecode',
    period: 80,
    isNeeded: ({ cueLists }) =>
      cueLists.some(
        ({ active, paused, mode, timecodeRunning, showCuePlayback }) =>
          active && !paused && mode === 'timecode' && timecodeRunning && !showCuePlayback,
      ),
    look({ cueLists }, now) {
      const isElsewhere = (cueList: Show['cueLists'][number]) => {
        const step = cueListTimecodeStep(cueList, now);
        return step !== undefined && step !== cueList.currentStepIndex;
      };
      if (!cueLists.some(isElsewhere)) return undefined;
      return (show) => {
        for (const cueList of show.cueLists) {
          const step = cueListTimecodeStep(cueList, now);
          if (step !== undefined && step !== cueList.currentStepIndex) jumpToCueListStep(cueList, step, now);
        }
      };
    },
  },
  {
    name: 'show cues follow their timecode',
    period: 30,
    isNeeded: ({ showCues }) => showCues.some(runsOnTimecode),
    look(show, now) {
      const moved = show.showCues.filter((showCue) => runsOnTimecode(showCue) && isDue(show, showCue, now));
      if (moved.length === 0) return undefined;
      const ids = new Set(moved.map(({ id }) => id));
      return (draft) => {
        for (const showCue of draft.showCues) {
          if (!ids.has(showCue.id)) continue;
          if (showCue.timecodeSource !== 'internal') stopPlayedLists(draft, showCue);
          else applyShowCuePosition(draft, showCue, showCuePosition(showCue, now), now);
        }
      };
    },
  },
];

function runsOnTimecode({ running, playbackMode }: ShowCue): boolean {
  return running && playbackMode === 'timecode';
}

function isDue(show: Show, showCue: ShowCue, now: number): boolean {
  if (showCue.timecodeSource === 'internal') return showCueNeedsSync(show, showCue, now);
  const isLost = showCue.lastReceivedAt !== undefined && now - showCue.lastReceivedAt > timecodeLoss;
  return isLost && show.cueLists.some(({ showCuePlayback }) => isPlaying(showCuePlayback, showCue));
}

function isPlaying(clock: Show['cueLists'][number]['showCuePlayback'], { id }: ShowCue): boolean {
  return clock?.showCueId === id && clock.running;
}

/** The timecode has gone: everything stands still until it comes back. */
function stopPlayedLists({ cueLists }: Show, showCue: ShowCue): void {
  for (const cueList of cueLists) {
    const clock = cueList.showCuePlayback;
    if (clock?.showCueId !== showCue.id) continue;
    clock.running = false;
    cueList.timecodeRunning = false;
    cueList.paused = true;
  }
}
