import type { App } from './app';
import type { Setting } from './storage/formats';
import { writeText } from './storage/page-storage';
import { settings } from './storage/settings';
import { type Store, watch } from './store';

/** Writes each setting when it changes, and once at the start, so that what is stored has today's form. */
export function keepSettings(app: App): () => void {
  const stops = Object.entries(settings).flatMap(([name, rows]) => {
    const store = app[name as keyof typeof settings] as Store<object>;
    return Object.entries<Setting<unknown>>(rows).map(([field, { key, write }]) => {
      const save = (value: unknown) => void writeText(app.storage, key, write(value));
      const read = (state: object) => state[field as keyof object];
      save(read(store.getState()));
      return watch(store, read, save);
    });
  });
  return () => {
    for (const stop of stops) stop();
  };
}
