import { effectStartKey } from '../effects/phases';
import type { EffectInstance } from '../records/effects';
import type { EffectRun } from './gather/effect-runs';
import type { Leading } from './records';

// Effects swing heads around their place. Where one begins or ends, lit heads are led over instead of leaping.

/** Seconds. */
export const leadingTime = 0.5;

export const newLeading = (): Leading<never> => ({ effects: [], at: 0 });

/** The effects that have begun or ended since the last picture, or have got another size or another place. */
export function turnedEffects(leading: Leading<unknown>, runs: readonly EffectRun<unknown>[]): EffectInstance[] {
  const before = leading.effects;
  const now = runs.filter(({ level, falling, leaves }) => level > 0 && !falling && !leaves).map(({ effect }) => effect);
  leading.effects = now;
  const isSame = (a: EffectInstance, b: EffectInstance | undefined) =>
    a.id === b?.id &&
    effectStartKey(a) === effectStartKey(b) &&
    // A hand turns the size in small steps. Led anew with each of them, heads would stand still.
    (leading.beside !== undefined || a.parameters.size === b.parameters.size);
  // So it is in nearly every picture, and there may be hundreds of effects.
  if (now.length === before.length && now.every((each, place) => isSame(each, before[place]))) return [];
  const stayed = before.filter((each) => now.some((other) => isSame(each, other)));
  const stay = now.filter((each) => before.some((other) => isSame(each, other)));
  return [
    ...before.filter((each) => !stayed.includes(each)),
    ...now.filter((each) => !stay.includes(each)),
    // Of several on the same head the last one moves it.
    ...stay.filter((each, place) => !isSame(each, stayed[place])),
  ];
}

/**
 * How far a head stands beside its new way, in percent: it was `shown` around `rested`, and `place` is what the look alone
 * gives now. A look that has just come begins where the head was seen, any other one goes on beneath the movement.
 */
export function besideWay(now: number, place: number, shown: number, rested: number): number {
  const swung = Math.abs(place - shown) < Math.abs(place - rested) ? 0 : shown - rested;
  return place + swung - now;
}

/** How much of the way is left, 1..0. */
export function leadingLeft(leading: Leading<unknown>, time: number): number {
  const left = Math.min(1, 1 - (time - leading.at) / leadingTime);
  if (left > 0) return left;
  leading.beside = undefined;
  return 0;
}
