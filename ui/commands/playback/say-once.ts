import type { App } from '../../app/app';
import { perApp } from '../../app/per-app';

/** By subject, when it was said. */
const told = perApp(() => new Map<string, number>());

/**
 * What somebody has to know of a cue, a master or lamps, the first time only: of several, while one is new. With a time in
 * milliseconds it is new again after that.
 */
export function tellOnce(
  app: App,
  subject: string | readonly string[],
  look: () => string | undefined,
  isNewAfter = Number.POSITIVE_INFINITY,
): string | undefined {
  const subjects = [subject].flat();
  const known = told(app);
  const now = app.clock.now();
  const isKnown = (each: string) => now - (known.get(each) ?? Number.NEGATIVE_INFINITY) < isNewAfter;
  const words = subjects.every(isKnown) ? undefined : look();
  if (words !== undefined) for (const each of subjects) known.set(each, now);
  return words;
}

/** Says it as well. False when nothing was said. */
export function sayOnce(app: App, subject: string, look: () => string | undefined): boolean {
  const words = tellOnce(app, subject, look);
  if (words !== undefined) app.status.say(words);
  return words !== undefined;
}
