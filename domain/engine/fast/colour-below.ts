import { memoised } from '../../core/identity';
import type { Arrangement } from './arrangement';
import { nobody } from './labels';
import type { EngineMemory } from './memory';
import type { Plan } from './plan';
import { valuesWithout } from './sheets';

const virtual = 1;
const behindDimmer = 2;

/** The colours that need a virtual dimmer. */
const virtualColours = memoised(({ size, virtualDimmers }: Plan): Uint8Array => {
  const found = new Uint8Array(size);
  for (const { colours, isBehindDimmer } of virtualDimmers) {
    for (const slot of colours) found[slot] = virtual | (isBehindDimmer ? behindDimmer : 0);
  }
  return found;
});

const knownBeside = new WeakMap<Arrangement, Float64Array>();

/** The colour out of which the first effect comes: on a lamp without a dimmer, a dimmer value alone is white. */
export function colourBelow(plan: Plan, memory: EngineMemory, slot: number): number {
  const { merged, arrangement, value, source } = memory;
  const whole = plan.parent[slot] as number;
  const kind = virtualColours(plan)[slot] as number;
  const isGiven = merged.source[slot] !== nobody || (whole >= 0 && merged.source[whole] !== nobody);
  const isKept = (kind & behindDimmer) !== 0 && source[slot] !== nobody;
  if (!(kind & virtual) || isGiven || isKept || !arrangement) return value[slot] as number;
  let beside = knownBeside.get(arrangement);
  if (!beside) {
    beside = valuesWithout(plan, (each) => merged.source[each] !== nobody);
    knownBeside.set(arrangement, beside);
  }
  return beside[slot] as number;
}
