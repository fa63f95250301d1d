import type { Handover } from '../domain/engine/fast/handover';
import { storeOf } from '../ui/app/storage/database';

// The light goes on after its page has loaded anew or has crashed, and in a window that opens later.

const inStore = storeOf('kestrane-light', 'light');
const KEY = 'last';
const MOMENT_KEY = 'moment';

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

/** How far moving light has come: a page that crashes has no time to say it. */
export async function keepMoment(seconds: number | undefined): Promise<void> {
  await inStore('readwrite', (store) => store.put(seconds, MOMENT_KEY)).catch(() => {});
}

export async function keptLight(): Promise<Handover | undefined> {
  const read = <Value>(key: string) =>
    inStore<Value | undefined>('readonly', (store) => store.get(key)).catch(() => undefined);
  const [kept, moment] = await Promise.all([read<Kept>(KEY), read<number>(MOMENT_KEY)]);
  if (!kept || Math.abs(Date.now() - kept.date) > KEPT_FOR_MS) return undefined;
  return { ...kept.light, endedAt: kept.light.endedAt ?? moment };
}
