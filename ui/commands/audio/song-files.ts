import { dataUrlToBytes } from '../../../domain/core/bytes';
import type { AudioAsset } from '../../../domain/records/audio';
import type { Show } from '../../../domain/records/show';
import type { App } from '../../app/app';
import { perApp } from '../../app/per-app';
import { updateShowRuntime } from '../../app/show-changes';
import { fetchSong } from '../../shared/page/songs';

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
    markMissing(app, asset, !address);
    if (address) return;
    sayMissing(app, asset);
    app.clock.after(FORGET_MISSING_MS, () => addresses(app).delete(key));
  });
  return found;
}

/** A song that was just chosen needs no second search. Answers with its address, or nothing when it can't be read. */
export function keepSong(
  app: App,
  asset: AudioAsset,
  content: { dataUrl: string } | { address: string },
): Promise<string | undefined> {
  const key = textOf(asset) || asset.path || '';
  const kept = 'dataUrl' in content ? keepAsFile(content.dataUrl) : fetchSong(content.address);
  const found = kept.catch(() => {
    addresses(app).delete(key);
    return undefined;
  });
  addresses(app).set(key, found);
  markMissing(app, asset, false);
  return found;
}

const textOf = ({ runtimeDataUrl, dataUrl }: AudioAsset) => runtimeDataUrl || dataUrl;

export function sayMissing(app: App, { name, path }: AudioAsset): void {
  app.status.say(`Audio file is missing: ${name || path || 'unknown'}`);
}

/** Phones show it too. */
function markMissing(app: App, { path }: AudioAsset, isMissing: boolean): void {
  const wronglyMarked = ({ cueLists }: Show) =>
    cueLists
      .flatMap(({ audioTimeline }): AudioAsset[] => (audioTimeline?.asset ? [audioTimeline.asset] : []))
      .filter((asset) => asset.path === path && (asset.missing ?? false) !== isMissing);
  if (!path || wronglyMarked(app.show.getState().show).length === 0) return;
  updateShowRuntime(app, (show) => {
    for (const asset of wronglyMarked(show)) asset.missing = isMissing;
  });
}

/** Not with `fetch`: it would read the whole text as an address first. */
async function keepAsFile(dataUrl: string): Promise<string> {
  const type = dataUrl.slice('data:'.length, dataUrl.indexOf(';'));
  return URL.createObjectURL(new Blob([dataUrlToBytes(dataUrl)], { type }));
}

/** The browser keeps a copy: the music plays on when its disk is pulled out. */
async function readFile(app: App, path: string): Promise<string | undefined> {
  if (!path) return undefined;
  // A tablet's host can only give it as text.
  const offer = await app.bridge?.offerAudioAsset?.(path);
  if (offer) return offer.ok ? fetchSong(offer.address) : undefined;
  const reply = await app.bridge?.loadAudioAsset(path);
  return reply?.ok ? keepAsFile(reply.dataUrl) : undefined;
}
