import type { App } from '../../app/app';
import { perApp } from '../../app/per-app';

const told = perApp(() => new Set<string>());

/** What somebody has to know of a cue, a master or lamps, the first time only: of several, while one is new. */
export function tellOnce(
  app: App,
  subject: string | readonly string[],
  look: () => string | undefined,
): string | undefined {
  const subjects = [subject].flat();
  const known = told(app);
  const words = subjects.every((each) => known.has(each)) ? undefined : look();
  if (words !== undefined) for (const each of subjects) known.add(each);
  return words;
}

/** Says it as well. False when nothing was said. */
export function sayOnce(app: App, subject: string, look: () => string | undefined): boolean {
  const words = tellOnce(app, subject, look);
  if (words !== undefined) app.status.say(words);
  return words !== undefined;
}
