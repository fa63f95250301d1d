import { resolvePaletteValue } from '../../../domain/engine/palette-values';
import type { App } from '../../app/app';
import { latestOutput } from '../../app/output/latest-output';
import { perApp } from '../../app/per-app';

/** By target and attribute, as cues and the programmer have them. */
type Values = Readonly<Record<string, Readonly<Record<string, { value: number; paletteId?: string }>>>>;

const lastLeft = perApp(() => new Map<string, { value: number; since: number }>());

const nameOf = (targetId: string, key: string) => `${key} of ${targetId}`;

/**
 * What a hand lets go of, or a look on a fader brings, stays in the lamps until something else sets it. It is new again when
 * a cue has taken it out meanwhile.
 */
export function noteLeftValues(app: App, values: Values): void {
  const left = lastLeft(app);
  const { show } = app.show.getState();
  const output = latestOutput(app);
  for (const [id, inner] of Object.entries(values)) {
    for (const [key, stored] of Object.entries(inner)) {
      const value = resolvePaletteValue(show, id, key, stored);
      const name = nameOf(id, key);
      const isThere =
        left.get(name)?.value === value && Math.abs((output.storableValue(id, key) ?? value) - value) <= 1;
      if (!isThere) left.set(name, { value, since: app.clock.now() });
    }
  }
}

/** Since when that has been the same. 0 where only cue lists have set it. */
export function leftSince(app: App, targetId: string, key: string): number {
  return lastLeft(app).get(nameOf(targetId, key))?.since ?? 0;
}
