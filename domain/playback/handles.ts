import { mapUnchanged, memoised } from '../core/identity';
import type { Playback } from '../records/playback';

export function isPlaybackAssigned(playback: Playback): boolean {
  return playback.assignedType !== 'empty' || Boolean(playback.pixelMapperPaletteId);
}

/** The handles that a page shows: its own, and those that are locked to all pages. */
export function playbackPageHandles(handles: readonly Playback[], pageId: string): Playback[] {
  return handles
    .filter((handle) => handle.pageId === pageId || handle.locked)
    .sort((a, b) => a.handleNumber - b.handleNumber);
}

/**
 * Exchanges the places of two handles. "replace" also empties the target. False when there is nothing to move, or
 * nowhere to move it.
 */
export function swapPlaybackHandles(
  handles: readonly Playback[],
  sourceId: string,
  targetId: string,
  mode: 'swap' | 'replace',
): boolean {
  const source = handles.find((handle) => handle.id === sourceId);
  const target = handles.find((handle) => handle.id === targetId);
  if (!source || !target || source === target || !isPlaybackAssigned(source)) return false;
  const { pageId, handleNumber } = source;
  Object.assign(source, { pageId: target.pageId, handleNumber: target.handleNumber });
  Object.assign(target, { pageId, handleNumber });
  if (mode === 'replace') {
    emptyHandle(target);
    target.locked = false;
  }
  if (!isPlaybackAssigned(target)) target.label = `Handle ${target.handleNumber}`;
  return true;
}

/** What a handle says that plays nothing. No executor holds it any more. */
export const dark = {
  level: 0,
  flashLevel: 0,
  active: false,
  faderExecutorId: undefined,
  flashExecutorId: undefined,
};

/**
 * Nobody holds a key of a show that was just opened, and no fader is on its way down, whatever was so when it was stored. A
 * handle that still counted as up would come up in its old place, beneath the looks that were raised after it.
 */
export function restHandles(handles: Playback[]): Playback[] {
  return mapUnchanged(handles, (handle) =>
    handle.flashLevel || (handle.active && handle.level === 0)
      ? { ...handle, flashLevel: 0, flashExecutorId: undefined, active: handle.level > 0 }
      : handle,
  );
}

/** The handles that hold a cue list go down with it. Changes the handles. */
export function darkenCueListHandles(handles: readonly Playback[], cueListId: string): void {
  for (const handle of handles) {
    if (handle.assignedType === 'cue-list' && handle.assignedId === cueListId) Object.assign(handle, dark);
  }
}

/** Takes everything off a handle; it keeps its place. Changes the handle. */
export function emptyHandle(handle: Playback): void {
  handle.label = `Handle ${handle.handleNumber}`;
  handle.assignedType = 'empty';
  handle.assignedId = undefined;
  handle.pixelMapperPaletteId = undefined;
  handle.masterMin = undefined;
  handle.masterMax = undefined;
  handle.colour = '#6bb7ff';
  Object.assign(handle, dark);
}

const byPlace = memoised(
  (handles: readonly Playback[]) =>
    new Map(handles.map((handle) => [`${handle.handleNumber} ${handle.pageId}`, handle] as const)),
);

const lockedByNumber = memoised(
  (handles: readonly Playback[]) =>
    new Map(
      handles
        .filter((handle) => handle.locked && isPlaybackAssigned(handle))
        .map((handle) => [handle.handleNumber, handle] as const),
    ),
);

/** What a page has at a handle. Where it has nothing, that is the one locked to all pages. */
export function playbackAtHandle(
  handles: readonly Playback[],
  pageId: string,
  handleNumber: number,
): Playback | undefined {
  const own = byPlace(handles).get(`${handleNumber} ${pageId}`);
  return own && isPlaybackAssigned(own) ? own : (lockedByNumber(handles).get(handleNumber) ?? own);
}
