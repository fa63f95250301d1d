import type { Handover } from '../domain/engine/fast/handover';
import { storeOf } from '../ui/app/storage/database';

// The light goes on after its page has loaded anew or has crashed, and in a window that opens later.

const inStore = storeOf('kestrane-light', 'light');
const KEY = 'last';

/** After so long nobody waits for it any more, and the lamps may stand elsewhere. */
const KEPT_FOR_MS = 10 * 60_000;

interface Kept {
  date: number;
  light: Handover;
}

export async function keepLight(light: Handover | undefined): Promise<void> {
  if (!light) return;
  const kept: Kept = { date: Date.now(), light };
  await inStore('readwrite', (store) => store.put(kept, KEY)).catch((error) => {
    console.warn('Could not keep the light for the next page:', error);
  });
}

export async function keptLight(): Promise<Handover | undefined> {
  const kept = await inStore<Kept | undefined>('readonly', (store) => store.get(KEY)).catch(() => undefined);
  return kept && Math.abs(Date.now() - kept.date) < KEPT_FOR_MS ? kept.light : undefined;
}
