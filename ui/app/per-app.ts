import type { App } from './app';

/** What a subject remembers beside the stores, made when it is first needed. Each window has its own. */
export function perApp<Value>(make: (app: App) => Value): (app: App) => Value {
  const known = new WeakMap<App, { value: Value }>();
  return (app) => {
    let entry = known.get(app);
    if (!entry) {
      entry = { value: make(app) };
      known.set(app, entry);
    }
    return entry.value;
  };
}
