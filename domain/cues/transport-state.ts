import { mapUnchanged } from '../core/identity';
import type { AudioTimeline } from '../records/audio';
import type { CueList } from '../records/cues';

/** What a cue list says about where it stands. Everything else is what an operator has written. */
const transportFields = [
  'currentStepIndex',
  'nextStepIndex',
  'active',
  'paused',
  'stepStartedAt',
  'stepStarts',
  'completedLoops',
  'timecodeOffset',
  'timecodeStartedAt',
  'timecodePausedAt',
  'timecodeRunning',
  'manualTimecodeStep',
  'timecodeLastReceivedAt',
  'playedByHand',
  'showCueDirectOutput',
  'showCuePlayback',
  'releaseState',
] as const satisfies readonly (keyof CueList)[];

/** The list as it is written, standing where the other one stands. It stays where it is when it lacks that step. */
function standLike(cueList: CueList, other: CueList): CueList {
  const find = (index: number | undefined) => {
    const id = index === undefined ? undefined : other.steps[index]?.id;
    return id === undefined ? -1 : cueList.steps.findIndex((step) => step.id === id);
  };
  const current = find(other.currentStepIndex);
  const next = find(other.nextStepIndex);
  const released = find(other.releaseState?.stepIndex);
  const isPlaying = other.active || other.releaseState !== undefined;
  if (isPlaying && (other.active ? current : released) < 0) return cueList;
  const standing = Object.fromEntries(transportFields.map((field) => [field, other[field]]));
  return {
    ...cueList,
    ...standing,
    ...(cueList.audioTimeline && { audioTimeline: withView(cueList.audioTimeline, other.audioTimeline) }),
    currentStepIndex: Math.max(0, current),
    nextStepIndex: next < 0 ? undefined : next,
    releaseState: other.releaseState && { ...other.releaseState, stepIndex: Math.max(0, released) },
  };
}

/** Whether a timeline is open, and whether its song is heard, is no edit that could be undone. */
function withView(timeline: AudioTimeline, other: AudioTimeline | undefined): AudioTimeline {
  if (!other) return timeline;
  const { expanded, muted } = other.settings;
  if (expanded === timeline.settings.expanded && muted === timeline.settings.muted) return timeline;
  return { ...timeline, settings: { ...timeline.settings, expanded, muted } };
}

export function standLikeAll(cueLists: CueList[], others: ReadonlyMap<string, CueList>): CueList[] {
  return mapUnchanged(cueLists, (cueList) => {
    const other = others.get(cueList.id);
    return other ? standLike(cueList, other) : cueList;
  });
}
