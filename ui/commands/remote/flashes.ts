import { parseStoredJson } from '../../../domain/layout/grids';
import type { App } from '../../app/app';
import { readText, writeText } from '../../app/storage/page-storage';
import { watch } from '../../app/store';
import { setPlaybackFlash } from '../playback/flashes';
import { currentLevel, findPlayback } from '../playback/levels';

// The show keeps the level of a flash, and a window that closes, loads anew or crashes doesn't hear a phone let go of it.
// So this computer remembers what phones have flashed, and the window that serves them next puts it out.

const KEY = 'kestrane.mavrin.flashes';

function readFlashes(app: App): string[] {
  const stored = parseStoredJson(readText(app.storage, KEY));
  return Array.isArray(stored) ? stored.filter((id) => typeof id === 'string') : [];
}

export function noteFlash(app: App, playbackId: string): void {
  const noted = readFlashes(app);
  if (noted.includes(playbackId) || !findPlayback(app, playbackId)) return;
  const ofThisShow = noted.filter((id) => findPlayback(app, id));
  writeText(app.storage, KEY, JSON.stringify([...ofThisShow, playbackId]));
}

/** As soon as this window has its show. */
export function endLostFlashes(app: App): () => void {
  const end = () => {
    for (const id of readFlashes(app)) {
      const playback = findPlayback(app, id);
      if (playback && currentLevel(app, playback, 'flash') > 0) setPlaybackFlash(app, id, 0);
    }
    writeText(app.storage, KEY, null);
  };
  const hasShow = () => app.window.getState().sharedStateReady && app.window.getState().recoveryCheckDone;
  if (hasShow()) end();
  return watch(app.window, hasShow, (isThere) => isThere && end());
}
