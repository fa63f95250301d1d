import { storeOf } from './database';

/** What a page leaves behind for the next one, which goes on with its light. */
export const inLightStore = storeOf('kestrane-light', 'light');

const KEY = 'moment';

/** How far the light of a show had come while it moved. */
export interface LastLight {
  showId: string;
  /** Seconds by the clock of all windows. */
  time: number;
}

export async function keepLastLight(last: LastLight | undefined): Promise<void> {
  await inLightStore('readwrite', (store) => store.put(last, KEY)).catch(() => {});
}

/** Nothing when that light rested. */
export function readLastLight(): Promise<LastLight | undefined> {
  return inLightStore<LastLight | undefined>('readonly', (store) => store.get(KEY)).catch(() => undefined);
}
