import { isRecord } from '../../../domain/core/maps';
import { parseStoredJson } from '../../../domain/layout/grids';
import type { App } from '../../app/app';
import { readText, writeText } from '../../app/storage/page-storage';

// The show keeps the level of a flash, and a window that closes, loads anew or crashes takes none back. So this computer
// remembers which window has to let go of what.

interface HeldFlash {
  windowId: string;
  playbackId: string;
}

const KEY = 'kestrane.heldFlashes';

export function readHeldFlashes(app: App): HeldFlash[] {
  const stored = parseStoredJson(readText(app.storage, KEY));
  const isFlash = (each: unknown): each is HeldFlash =>
    isRecord(each) && typeof each.windowId === 'string' && typeof each.playbackId === 'string';
  return Array.isArray(stored) ? stored.filter(isFlash) : [];
}

function writeHeldFlashes(app: App, flashes: readonly HeldFlash[]): void {
  writeText(app.storage, KEY, flashes.length > 0 ? JSON.stringify(flashes) : null);
}

export function noteHeldFlash(app: App, playbackId: string): void {
  const windowId = app.window.getState().context?.windowId ?? '';
  const held = readHeldFlashes(app);
  if (held.some((each) => each.windowId === windowId && each.playbackId === playbackId)) return;
  writeHeldFlashes(app, [...held, { windowId, playbackId }]);
}

/** It is dark again, whoever held it. */
export function forgetHeldFlash(app: App, playbackId: string): void {
  const held = readHeldFlashes(app);
  const others = held.filter((each) => each.playbackId !== playbackId);
  if (others.length < held.length) writeHeldFlashes(app, others);
}
