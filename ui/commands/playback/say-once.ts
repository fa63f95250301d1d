import type { App } from '../../app/app';
import { perApp } from '../../app/per-app';

const told = perApp(() => new Set<string>());

/** What somebody has to know of a cue or a master, the first time only. */
export function tellOnce(app: App, subject: string, look: () => string | undefined): string | undefined {
  const words = told(app).has(subject) ? undefined : look();
  if (words !== undefined) told(app).add(subject);
  return words;
}

/** Says it as well. False when nothing was said. */
export function sayOnce(app: App, subject: string, look: () => string | undefined): boolean {
  const words = tellOnce(app, subject, look);
  if (words !== undefined) app.status.say(words);
  return words !== undefined;
}
