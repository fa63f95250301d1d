import type { AudioAsset } from '../../../domain/audio/records';
import { dataUrlToBytes } from '../../../domain/core/bytes';
import type { App } from '../../app/app';
import { perApp } from '../../app/per-app';

const FORGET_MISSING_MS = 5000;

/** By the path of a file, or by the text of one that is in the show. One that is missing is looked for again after a while. */
const addresses = perApp(() => new Map<string, Promise<string | undefined>>());

/**
 * Where the browser finds a song; nothing, and a word about it, when the file is missing. The browser keeps it as a file:
 * to read it out of a long text would hold the page each time.
 */
export function songAddress(app: App, asset: AudioAsset): Promise<string | undefined> {
  const text = textOf(asset);
  const key = text || asset.path || '';
  const known = addresses(app).get(key);
  if (known) return known;
  const found = (text ? keepAsFile(text) : readFile(app, key)).catch(() => undefined);
  addresses(app).set(key, found);
  void found.then((address) => {
    if (address) return;
    sayMissing(app, asset);
    app.clock.after(FORGET_MISSING_MS, () => addresses(app).delete(key));
  });
  return found;
}

/** A song that was just read needs no second reading. Answers with its address. */
export function keepSong(app: App, asset: AudioAsset, dataUrl: string): Promise<string> {
  const kept = keepAsFile(dataUrl);
  addresses(app).set(textOf(asset) || asset.path || '', kept);
  return kept;
}

const textOf = ({ runtimeDataUrl, dataUrl }: AudioAsset) => runtimeDataUrl || dataUrl;

export function sayMissing(app: App, { name, path }: AudioAsset): void {
  app.status.say(`Audio file is missing: ${name || path || 'unknown'}`);
}

/** Not with `fetch`: it would read the whole text as an address first. */
async function keepAsFile(dataUrl: string): Promise<string> {
  const type = dataUrl.slice('data:'.length, dataUrl.indexOf(';'));
  return URL.createObjectURL(new Blob([dataUrlToBytes(dataUrl)], { type }));
}

async function readFile(app: App, path: string): Promise<string | undefined> {
  const reply = path ? await app.bridge?.loadAudioAsset(path) : undefined;
  return reply?.ok ? keepAsFile(reply.dataUrl) : undefined;
}
