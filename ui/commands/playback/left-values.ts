import type { App } from '../../app/app';
import { perApp } from '../../app/per-app';

/** By target and attribute, as cues and the programmer have them. */
type Values = Readonly<Record<string, Readonly<Record<string, { value: number }>>>>;

const lastLeft = perApp(() => new Map<string, { value: number; since: number }>());

const nameOf = (targetId: string, key: string) => `${key} of ${targetId}`;

/** What a hand lets go of, or a look on a fader brings, stays in the lamps until something else sets it. */
export function noteLeftValues(app: App, values: Values): void {
  const left = lastLeft(app);
  for (const [id, inner] of Object.entries(values)) {
    for (const [key, { value }] of Object.entries(inner)) {
      const name = nameOf(id, key);
      if (left.get(name)?.value !== value) left.set(name, { value, since: app.clock.now() });
    }
  }
}

/** Since when that has been the same. 0 where only cue lists have set it. */
export function leftSince(app: App, targetId: string, key: string): number {
  return lastLeft(app).get(nameOf(targetId, key))?.since ?? 0;
}
