import type { Cue, CueList, FaderMode } from '../records/cues';
import type { Executor, Playback, RuntimeLevels } from '../records/playback';
import type { Show } from '../records/show';
import { byId, showIndex } from '../show/show-index';
import type { EffectOrder } from './attributes';
import { isDimming } from './effect-outputs';

/** 0..100: the fader or the flash, whichever is higher; live levels go before stored ones. */
export function playbackLevel(playback: Playback, runtimeLevels: RuntimeLevels): number {
  const live = Object.hasOwn(runtimeLevels, playback.id) ? runtimeLevels[playback.id] : undefined;
  return Math.max(live?.fader ?? playback.level ?? 0, live?.flash ?? playback.flashLevel ?? 0);
}

/** The executor that has brought it up. */
export function raisingExecutor(
  { executors }: Pick<Show, 'executors'>,
  { faderExecutorId, flashExecutorId }: Playback,
): Executor | undefined {
  return byId(executors).get(faderExecutorId ?? flashExecutorId ?? '');
}

export function playbackCue(show: Show, playback: Playback): Cue | undefined {
  if (playback.assignedType !== 'cue' || !playback.assignedId) return undefined;
  return showIndex(show).cuesById.get(playback.assignedId);
}

export function isCueListPlayback(playback: Playback): boolean {
  return playback.assignedType === 'cue-list' && Boolean(playback.assignedId);
}

export function playbackCueList(show: Show, playback: Playback): CueList | undefined {
  if (!isCueListPlayback(playback)) return undefined;
  return showIndex(show).cueListsById.get(playback.assignedId as string);
}

/** A playback and its cue list fade to the fader when either does. */
export function eitherFades(first: FaderMode | undefined, second: FaderMode | undefined): FaderMode {
  return first === 'fade-to-fader' || second === 'fade-to-fader' ? 'fade-to-fader' : 'normal';
}

export const crossfades = (show: Show, playback: Playback): boolean =>
  eitherFades(playback.faderMode, playbackCueList(show, playback)?.faderMode) === 'fade-to-fader';

/**
 * Whether a look stays as it is while its fader is up, whatever GO comes: that changes what lies below it. A chase that
 * replaces keeps its colours so, and any look that also fades to its fader keeps heads and beams as well.
 */
export function staysWhole({ colourMode, faderMode }: Playback, cue: Cue | undefined): boolean {
  return colourMode === 'replace' && (faderMode === 'fade-to-fader' || (cue?.effects.some(isDimming) ?? false));
}

/**
 * The place of a value among others, on their scale of milliseconds: its own time, or right beneath a look that stays
 * whole and came up at `raised`, before the GO that brought the value.
 */
export function placeBeneath(raised: number, place: number, value: Times): number {
  return value.raisedAt < raised && raised < value.activatedAt ? Math.min(place, raised - 0.5) : place;
}

/**
 * Whether the GO that brought a value came after `later`, which had taken the lamp from a look that came up at `raised`.
 * That no longer shows there, so it has nothing to keep.
 */
export function isTakenBefore(raised: number, later: Times, value: Times): boolean {
  return raised < later.raisedAt && later.activatedAt < value.activatedAt;
}

interface Times {
  activatedAt: number;
  raisedAt: number;
}

/** Lists that play by themselves: no playback holds them, or a show cue sends them straight to the output. */
export function freeCueLists(show: Show): CueList[] {
  const held = new Set<string | undefined>();
  for (const playback of show.playbacks) if (isCueListPlayback(playback)) held.add(playback.assignedId);
  return show.cueLists.filter((cueList) => !held.has(cueList.id) || cueList.showCueDirectOutput);
}

/** A look that replaces colours lies over the effects of others. */
export function effectOrder({ playbacks }: Show, look: string): EffectOrder {
  const isOn = (each: Playback) => each.id === look || (isCueListPlayback(each) && each.assignedId === look);
  return playbacks.some((each) => each.colourMode === 'replace' && isOn(each)) ? 'over' : 'beneath';
}
