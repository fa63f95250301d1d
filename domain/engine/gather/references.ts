import { type CueListStepState, clampCueListStepIndex, effectiveValueTiming } from '../../cues/cue-timing';
import type { Cue, CueList, PlaybackReference } from '../../records/cues';
import type { Playback } from '../../records/playback';
import type { Show } from '../../records/show';
import { showIndex } from '../../show/show-index';
import { fadingState, followFade } from '../fading-step';
import { playbackCue, playbackCueList } from '../playbacks';
import type { CueListFade, ShownReference } from '../records';
import { trackedPlaybackReferences } from '../tracking';

/** The references of a cue list on their way from the last look to the present step's. */
export function fadedPlaybackReferences(
  state: CueListStepState,
  fade: CueListFade<unknown> | undefined,
): ShownReference[] {
  const { cueList, stepIndex } = state;
  const before: readonly ShownReference[] = fade?.start
    ? fade.start.references
    : trackedPlaybackReferences(cueList, stepIndex - 1);
  const now = trackedPlaybackReferences(cueList, stepIndex);
  if (before.length === 0 && now.length === 0) return [];
  const pairs = new Map<string, { from?: ShownReference; to?: PlaybackReference }>();
  for (const reference of before) pairs.set(reference.playbackId, { from: reference });
  for (const reference of now) {
    pairs.set(reference.playbackId, { from: pairs.get(reference.playbackId)?.from, to: reference });
  }
  const { step, elapsedMs } = fadingState(state, fade);
  const timing = effectiveValueTiming(step.cue, step, '', {});
  const references: ShownReference[] = [];
  for (const { from, to } of pairs.values()) {
    const old = from?.level ?? 0;
    const goal = to?.level ?? 0;
    const { arrived, fade: left } = followFade(from?.fade ?? { timing, fadesOut: goal < old }, elapsedMs);
    const level = old + (goal - old) * arrived;
    const reference = (to ?? from) as PlaybackReference;
    if (level > 0 || to) references.push({ ...reference, level, fade: left });
  }
  return references;
}

/** What a reference leads to: a playback with its cue, or with a step of its cue list. */
export interface ReferencedPlayback {
  playback: Playback;
  /** 0..1, all levels on the way multiplied. */
  level: number;
  cue?: Cue;
  cueList?: CueList;
  stepIndex: number;
}

/**
 * Follows references down through the playbacks that refer to others in turn, each playback before what it refers to.
 * `chain` names those already visited above, so that a circle ends.
 */
export function followReferences(
  show: Show,
  references: readonly PlaybackReference[],
  parentLevel: number,
  chain: readonly string[],
  visit: (found: ReferencedPlayback) => void,
): void {
  for (const reference of references) {
    const playback = showIndex(show).playbacksById.get(reference.playbackId);
    if (!playback || chain.includes(playback.id)) continue;
    const level = parentLevel * (Math.max(0, Math.min(100, reference.level)) / 100);
    if (!(level > 0)) continue;
    const below = [...chain, playback.id];
    const cue = playbackCue(show, playback);
    const cueList = playbackCueList(show, playback);
    if (cue) {
      visit({ playback, level, cue, stepIndex: 0 });
      followReferences(show, cue.playbackReferences ?? [], level, below, visit);
    } else if (cueList && cueList.steps.length > 0) {
      const named = cueList.steps.findIndex((step) => step.id === reference.cueListStepId);
      const stepIndex = clampCueListStepIndex(cueList, named < 0 ? cueList.currentStepIndex : named);
      visit({ playback, level, cueList, stepIndex });
      followReferences(show, trackedPlaybackReferences(cueList, stepIndex), level, below, visit);
    } else {
      visit({ playback, level, stepIndex: 0 });
    }
  }
}
