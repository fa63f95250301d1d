import type { SongBeats } from '../../../domain/audio/song-beats';
import type { AudioAsset } from '../../../domain/records/audio';
import type { App } from '../../app/app';
import { perApp } from '../../app/per-app';
import { createStore } from '../../app/store';
import { decodeSong } from '../../shared/page/songs';
import { songAddress } from './song-files';

/** Seconds. A longer piece would take more memory than a page has: it plays, but nobody draws it. */
const LONGEST = 1800;

/** Reading a song keeps the browser busy for seconds. Whoever has just chosen it wants to hear it first. */
const HEARD_FIRST_MS = 500;

/** The peaks of a song, or why there are none. */
export type SongWave = Uint8Array | 'reading' | 'too long' | 'unreadable';

/** By `songKey`. They last as long as the window, and are no part of the show. */
export const songWaves = perApp(() => createStore<Readonly<Record<string, SongWave>>>(() => ({})));

export const songKey = ({ path, name, size, duration }: AudioAsset) => [path, name, size, duration].join('|');

/** Draws the wave of a song that has none yet. A file that was missing may be back. */
export function drawSong(app: App, asset: AudioAsset): void {
  const { [songKey(asset)]: wave } = songWaves(app).getState();
  if (!wave || wave === 'unreadable') void readSong(app, asset, false);
}

/** Draws the wave and answers with the beats, where there are any. */
export async function readSong(app: App, asset: AudioAsset, findsBeats: boolean): Promise<SongBeats | undefined> {
  const key = songKey(asset);
  const show = (wave: SongWave) => songWaves(app).setState({ [key]: wave });
  const { [key]: before } = songWaves(app).getState();
  if ((asset.duration ?? 0) > LONGEST) {
    show('too long');
    return undefined;
  }
  if (!(before instanceof Uint8Array)) show('reading');
  await new Promise<void>((resolve) => app.clock.after(HEARD_FIRST_MS, resolve));
  const worker = app.startWorker?.('song-reader');
  try {
    const address = await songAddress(app, asset);
    if (!worker || !address) throw new Error('There is nothing to read');
    const { channels, sampleRate } = await decodeSong(address);
    return await new Promise((resolve, reject) => {
      worker.addEventListener('error', () => reject(new Error('The song could not be read')));
      worker.addEventListener('message', ({ data: { peaks, beats } }) => {
        if (peaks) show(peaks);
        if (beats !== undefined || !findsBeats) resolve(beats ?? undefined);
      });
      const buffers = channels.map(({ buffer }) => buffer);
      worker.postMessage({ channels, sampleRate, findsBeats }, buffers);
    });
  } catch {
    if (!(songWaves(app).getState()[key] instanceof Uint8Array)) show('unreadable');
    return undefined;
  } finally {
    worker?.terminate();
  }
}
