// The colours of a look that comes or goes beneath the effects of another one, where little is seen of them.

import { groupBy } from '../core/maps';
import type { Show } from '../records/show';
import { colourBeneath, leastLeap, noColour } from './attributes';
import { type EffectRun, isWhole } from './gather/effect-runs';
import { effectOrder } from './playbacks';
import type { EffectsAbove, LastPicture, Turn } from './records';

/** The effects of others that a turn meets on lamps which showed `lit`. */
export function effectsAbove<Values>(
  show: Show,
  { by, bringsEffects }: Turn,
  runs: readonly EffectRun<Values>[],
  lit: Values,
  picture: LastPicture<Values>,
): EffectsAbove<Values>[] {
  // A look that replaces colours comes over all effects, out of what was seen.
  const isOver = bringsEffects && effectOrder(show, by) === 'over';
  const others = runs.filter(({ look, colourMode }) => look !== by && (isOver || colourMode === 'add'));
  return [...groupBy(others, ({ look = '' }) => look)].map(([look, effects]) => ({
    effects: picture.effectsOf(look),
    others: isOver || !effects.every(isWhole) ? lit : picture.givenBeside([look, by]),
  }));
}

/**
 * Out of what a colour travels there; undefined where it has no way to go. `given` is what its look gave, and gives now at
 * last. What lit lamps showed `before` has colours in it that go on with the effect, unless others give them as well.
 */
export function startUnderEffects<Values>(
  before: Values,
  given: readonly Values[],
  above: readonly EffectsAbove<Values>[],
  isFilter: boolean,
  read: (values: Values) => number | undefined,
): number | undefined {
  const over = above.find(({ effects }) => read(effects) !== undefined);
  const seen = read(before);
  if (!over || seen === undefined) return undefined;
  const [now, ...earlier] = given.map(read).toReversed();
  const own = earlier.find((value) => value !== undefined);
  if (now === undefined && own === undefined) return undefined;
  const nothing = noColour(isFilter);
  const isShared = read(over.others) !== undefined;
  const from = isShared ? seen : colourBeneath(own ?? nothing, seen, isFilter);
  return Math.abs((now ?? nothing) - from) > leastLeap ? from : undefined;
}
