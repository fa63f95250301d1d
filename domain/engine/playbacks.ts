import type { Cue, CueList, FaderMode } from '../records/cues';
import type { Executor, Playback, RuntimeLevels } from '../records/playback';
import type { Show } from '../records/show';
import { byId, showIndex } from '../show/show-index';
import type { EffectOrder } from './attributes';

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
