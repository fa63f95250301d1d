import { layeredTiming } from '../cues/cue-timing';
import type { Cue, CueList } from '../records/cues';
import type { Playback, RuntimeLevels } from '../records/playback';
import type { Show } from '../records/show';
import { showIndex } from '../show/show-index';
import { longestFadeIn } from './fade-times';
import { followReferences } from './gather/references';
import { playbackCue, playbackCueList, playbackLevel } from './playbacks';
import { trackedCueListEffects, trackedPixelMapperLook } from './tracking';

/** What makes the light change by itself, without anybody touching a control. */
export interface Movement {
  moves: boolean;
  /** Effects want more pictures a second while they follow the music. */
  effectsRun: boolean;
}

/** Seconds for which the light of a song may be late after its page has loaded anew. It takes as long to catch up. */
export const longestGap = 10;

/** The same after any other change: lit heads go over from a movement that has ended. */
export const changeSettling = 1;

/**
 * So many seconds after a level has moved the engine may still have something to settle: lit lamps go from a cue that has
 * come down to what remains, in its fade-out or that of its executor.
 */
export function levelSettling(show: Show): number {
  let longest = Math.max(0, ...show.executors.map(({ fadeOut }) => fadeOut));
  for (const playback of show.playbacks) {
    const cue = playbackCue(show, playback);
    const timing = cue && layeredTiming(cue, undefined, undefined, undefined);
    if (timing) longest = Math.max(longest, timing.delayOutTime + timing.fadeOutTime);
  }
  return 1 + longest;
}

/** `time` is in milliseconds since 1970. */
export function findMovement(show: Show, runtimeLevels: RuntimeLevels, time: number): Movement {
  const raised = show.playbacks.filter((playback) => playbackLevel(playback, runtimeLevels) > 0);
  const looks = playedLooks(show, raised);
  const effectsRun =
    show.effects.some(({ enabled }) => enabled) ||
    looks.some(hasEffects) ||
    show.cueLists.some((list) => (list.active && hasEffects(currentCue(list))) || keepsEffects(list));
  const moves =
    effectsRun ||
    show.pixelMapper.enabled ||
    looks.some(({ pixelMapper }) => pixelMapper !== undefined) ||
    raised.some((playback) => playback.pixelMapperPaletteId || isFadingIn(show, playback, time)) ||
    show.cueLists.some((list) => list.active || isFadingOut(list, time) || keepsPixels(list)) ||
    show.masters.some(({ colourTransition }) => colourTransition !== undefined);
  return { moves, effectsRun };
}

/** Whether a song or timecode leads light here, which has to stay in time with the music. */
export function followsMusic({ cueLists, showCues }: Show): boolean {
  return (
    showCues.some(({ running }) => running) ||
    cueLists.some(({ mode, timecodeRunning }) => mode === 'timecode' && timecodeRunning)
  );
}

/** What can move by itself in a look. */
type Moving = Partial<Pick<Cue, 'effects' | 'pixelMapper'>>;

/** What these playbacks show, also through the playbacks that a cue brings with it. */
function playedLooks(show: Show, playbacks: readonly Playback[]): Moving[] {
  const looks: Moving[] = [];
  for (const playback of playbacks) {
    const list = playbackCueList(show, playback);
    const cue = playbackCue(show, playback) ?? (list && currentCue(list));
    if (!cue) continue;
    looks.push(cue);
    followReferences(show, cue.playbackReferences ?? [], 1, [playback.id], (referred) => {
      const { cueList, stepIndex } = referred;
      looks.push({
        pixelMapper: showIndex(show).pixelMapperPalettesById.get(referred.playback.pixelMapperPaletteId ?? ''),
      });
      if (referred.cue) looks.push(referred.cue);
      if (!cueList) return;
      const effects = trackedCueListEffects(cueList, stepIndex).map(({ effect }) => effect);
      looks.push({ effects, pixelMapper: trackedPixelMapperLook(cueList, stepIndex)?.pixelMapper });
    });
  }
  return looks;
}

function currentCue({ steps, currentStepIndex }: CueList): Cue | undefined {
  return steps[Math.min(currentStepIndex, steps.length - 1)]?.cue;
}

function hasEffects(look: Moving | undefined): boolean {
  return look?.effects?.some(({ enabled }) => enabled) ?? false;
}

/** A preserved look goes on moving. */
function keepsEffects(list: CueList): boolean {
  const { releaseState } = list;
  if (list.active || releaseState?.behaviour !== 'preserve') return false;
  return trackedCueListEffects(list, releaseState.stepIndex).some(({ effect }) => effect.enabled);
}

function keepsPixels(list: CueList): boolean {
  const { active, releaseState } = list;
  return !active && releaseState?.behaviour === 'preserve' && !!trackedPixelMapperLook(list, releaseState.stepIndex);
}

function isFadingOut({ releaseState }: CueList, time: number): boolean {
  return releaseState?.behaviour === 'timed' && time < releaseState.startedAt + releaseState.duration * 1000;
}

function isFadingIn(show: Show, playback: Playback, time: number): boolean {
  const cue = playbackCue(show, playback);
  return cue !== undefined && time < playback.activatedAt + longestFadeIn(cue) * 1000;
}
