import type { App } from '../../app/app';
import { perApp } from '../../app/per-app';

const told = perApp(() => new Set<string>());

/** Says what somebody has to know of a cue or a master the first time only. False when nothing was said. */
export function sayOnce(app: App, subject: string, look: () => string | undefined): boolean {
  const words = told(app).has(subject) ? undefined : look();
  if (words === undefined) return false;
  told(app).add(subject);
  app.status.say(words);
  return true;
}
