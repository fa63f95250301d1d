import { besideWay, leadingLeft } from '../leading';
import type { EffectWrites } from './effect-plan';
import type { HeldSlots } from './held-slots';
import { held, nobody } from './labels';
import type { EngineMemory } from './memory';
import { limit } from './merge-lists';
import { holds, type Plan } from './plan';

/** Leads lit heads over when these effects have begun or ended. */
export function leadHeads(plan: Plan, memory: EngineMemory, turned: readonly EffectWrites[], time: number): void {
  const { leading, value, source } = memory;
  if (turned.length > 0) {
    leading.beside = findBeside(plan, memory, turned);
    leading.at = time;
  }
  const left = leadingLeft(leading, time);
  const { beside } = leading;
  if (!beside) return;
  for (const slot of plan.positions) {
    const by = beside[slot] as number;
    if (Number.isNaN(by)) continue;
    value[slot] = limit((value[slot] as number) + by * left);
    if (source[slot] === nobody) source[slot] = held;
  }
}

/** How far lit heads stand beside their way. */
function findBeside(plan: Plan, memory: EngineMemory, turned: readonly EffectWrites[]): Float64Array {
  const { value, positions } = memory;
  const led = memory.leading.beside;
  const { shown, base, light } = memory.held as HeldSlots;
  const beside = new Float64Array(plan.size).fill(Number.NaN);
  const isTurned = new Uint8Array(plan.size);
  for (const { slot } of turned) for (const each of slot) isTurned[each] = 1;
  for (const [at, slot] of plan.positions.entries()) {
    const isLed =
      isTurned[slot] || isTurned[plan.parent[slot] as number] || (led && !Number.isNaN(led[slot] as number));
    if (!isLed || !light[plan.fixtureOf[slot] as number] || !((plan.flags[slot] as number) & holds)) continue;
    const place = positions[at] as number;
    const known = (last: number) => (Number.isNaN(last) ? place : last);
    beside[slot] = besideWay(value[slot] as number, place, known(shown[slot] as number), known(base[slot] as number));
  }
  return beside;
}
