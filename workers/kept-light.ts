import type { Handover } from '../domain/engine/fast/handover';
import { inLightStore, readLastLight } from '../ui/app/storage/last-light';

// The light goes on after its page has loaded anew or has crashed, and in a window that opens later.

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
  await inLightStore('readwrite', (store) => store.put(kept, KEY)).catch((error) => {
    console.warn('Could not keep the light for the next page:', error);
  });
}

export async function keptLight(): Promise<Handover | undefined> {
  const reading = inLightStore<Kept | undefined>('readonly', (store) => store.get(KEY)).catch(() => undefined);
  const [kept, last] = await Promise.all([reading, readLastLight()]);
  if (!kept || Math.abs(Date.now() - kept.date) > KEPT_FOR_MS) return undefined;
  return { ...kept.light, endedAt: kept.light.endedAt ?? last?.time };
}
