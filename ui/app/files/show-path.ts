import type { App } from '../app';
import { readText, writeText } from '../storage/page-storage';

const KEY = 'kestrane.currentShowPath';

/** The file of the last session. */
export function readLastShowPath(app: App): string | undefined {
  return readText(app.storage, KEY) || undefined;
}

/** Remembers the show's file for the next start, once it is known what this start goes on with. */
export function keepShowPath(app: App): () => void {
  let written: string | undefined;
  const write = () => {
    const { path } = app.show.getState();
    if (!app.window.getState().recoveryCheckDone || path === written) return;
    written = path;
    writeText(app.storage, KEY, path || null);
  };
  write();
  const stops = [app.window.subscribe(write), app.show.subscribe(write)];
  return () => {
    for (const stop of stops) stop();
  };
}
