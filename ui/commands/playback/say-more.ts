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
  sayLater(app, () => {
    const more = look();
    const said = app.status.store.getState().text;
    if (more === undefined) return undefined;
    return hint ? `${said.slice(0, -hint.length)}${more}. ${hint}` : `${said}. ${more}`;
  });
}

/** What the lamps show of a control that says nothing itself. */
export function sayLater(app: App, look: () => string | undefined): void {
  const said = app.status.store.getState().text;
  const wait = waiting(app);
  wait.cancel();
  wait.cancel = app.clock.after(FOLLOWS_MS, () => {
    const words = app.status.store.getState().text === said ? look() : undefined;
    if (words !== undefined) app.status.say(words);
  });
}
