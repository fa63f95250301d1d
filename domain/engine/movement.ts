import { effectiveValueTiming } from '../cues/cue-timing';
import type { Cue, CueList } from '../cues/records';
import type { Playback, RuntimeLevels } from '../playback/records';
import type { Show } from '../show/records';
import { byId } from '../show/show-index';
import { cueColumns } from './cue-columns';
import { playbackCue, playbackCueList, playbackLevel } from './playbacks';
import { trackedCueListEffects } from './tracking';

/** What makes the light change by itself, without anybody touching a control. */
export interface Movement {
  moves: boolean;
  /** Effects want more pictures a second while they follow the music. */
  effectsRun: boolean;
}

/** So many seconds after a level has moved the engine may still have something to settle. */
export const levelSettling = 1;

/** `time` is in milliseconds since 1970. */
export function findMovement(show: Show, runtimeLevels: RuntimeLevels, time: number): Movement {
  const raised = show.playbacks.filter((playback) => playbackLevel(playback, runtimeLevels) > 0);
  const cues = playedCues(show, raised);
  const effectsRun =
    show.effects.some(({ enabled }) => enabled) ||
    [...cues].some(hasEffects) ||
    show.cueLists.some((list) => (list.active && hasEffects(currentCue(list))) || keepsEffects(list));
  const moves =
    effectsRun ||
    show.pixelMapper.enabled ||
    [...cues].some((cue) => cue.pixelMapper !== undefined) ||
    raised.some((playback) => playback.pixelMapperPaletteId || isFadingIn(show, playback, time)) ||
    show.cueLists.some((list) => list.active || isFadingOut(list, time)) ||
    show.masters.some(({ colourTransition }) => colourTransition !== undefined);
  return { moves, effectsRun };
}

/** The cues that these playbacks show, also through the playbacks that a cue brings with it. */
function playedCues(show: Show, playbacks: readonly Playback[]): Set<Cue> {
  const cues = new Set<Cue>();
  const playbacksById = byId(show.playbacks);
  const waiting = [...playbacks];
  for (let playback = waiting.pop(); playback; playback = waiting.pop()) {
    const list = playbackCueList(show, playback);
    const cue = playbackCue(show, playback) ?? (list && currentCue(list));
    if (!cue || cues.has(cue)) continue;
    cues.add(cue);
    for (const { playbackId, level } of cue.playbackReferences ?? []) {
      const referred = playbacksById.get(playbackId);
      if (referred && level > 0) waiting.push(referred);
    }
  }
  return cues;
}

function currentCue({ steps, currentStepIndex }: CueList): Cue | undefined {
  return steps[Math.min(currentStepIndex, steps.length - 1)]?.cue;
}

function hasEffects(cue: Cue | undefined): boolean {
  return cue?.effects.some(({ enabled }) => enabled) ?? false;
}

/** A preserved look goes on moving. */
function keepsEffects(list: CueList): boolean {
  const { releaseState } = list;
  if (list.active || releaseState?.behaviour !== 'preserve') return false;
  return trackedCueListEffects(list, releaseState.stepIndex).some(({ effect }) => effect.enabled);
}

function isFadingOut({ releaseState }: CueList, time: number): boolean {
  return releaseState?.behaviour === 'timed' && time < releaseState.startedAt + releaseState.duration * 1000;
}

function isFadingIn(show: Show, playback: Playback, time: number): boolean {
  const cue = playbackCue(show, playback);
  return cue !== undefined && time < playback.activatedAt + longestFadeIn(cue) * 1000;
}

const fadeTimes = new WeakMap<Cue, number>();

/** Seconds from the moment a cue is raised until its last value has arrived. */
function longestFadeIn(cue: Cue): number {
  let longest = fadeTimes.get(cue);
  if (longest === undefined) {
    longest = 0;
    // The worker has the values as columns only.
    const { targets, ends, timing, timings } = cueColumns(cue.values);
    let entry = 0;
    for (const [place, targetId] of targets.entries()) {
      // Nearly all values of a large cue have no time of their own. Those of one target share theirs.
      let last: number | undefined;
      for (; entry < (ends[place] as number); entry++) {
        const next = timing[entry] as number;
        if (next === last) continue;
        last = next;
        const value = { timing: timings[next - 1] };
        const { delayTime, fadeTime } = effectiveValueTiming(cue, undefined, targetId, value);
        longest = Math.max(longest, delayTime + fadeTime);
      }
    }
    fadeTimes.set(cue, longest);
  }
  return longest;
}
