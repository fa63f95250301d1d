import type { App } from '../../app/app';
import { perApp } from '../../app/per-app';

/** Milliseconds after which the lamps have begun to follow a key. */
export const FOLLOWS_MS = 500;

const waiting = perApp(() => ({ cancel() {} }));

/**
 * Adds to what a key has just said what the lamps show of it, unless something else has been said meanwhile. That goes
 * before a hint with which the key ended.
 */
export function sayMore(app: App, look: () => string | undefined, hint?: string): void {
  const said = app.status.store.getState().text;
  const wait = waiting(app);
  wait.cancel();
  wait.cancel = app.clock.after(FOLLOWS_MS, () => {
    const more = app.status.store.getState().text === said ? look() : undefined;
    if (more === undefined) return;
    app.status.say(hint ? `${said.slice(0, -hint.length)}${more}. ${hint}` : `${said}. ${more}`);
  });
}
