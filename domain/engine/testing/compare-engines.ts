/*
 * Feeds the same random frames to the plain and the fast calculation and stops at the first frame
 * where their results or their effect phases differ. Live output and blind preview are two
 * streams, each with its own memory for both engines, which carries over from frame to frame.
 */
import { createRecord } from '../../core/maps';
import { OutputEngine } from '../fast/engine';
import { EngineMemory } from '../fast/memory';
import { calculatePlainly, copyPlainStores, createPlainStores } from '../plain/calculate';
import { findDifference } from './difference';
import { RandomShow } from './random-show';

/** Runs a random show through both engines. Says in which frame they differ first, and how. */
export function compareEngines(seed: number, frames: number): string | undefined {
  const random = new RandomShow(seed);
  const engine = new OutputEngine();
  let live = { plain: createPlainStores(), fast: new EngineMemory() };
  let preview = { plain: createPlainStores(), fast: new EngineMemory() };
  let wasBlind = false;
  let showId = random.show.id;
  for (let frame = 0; frame < frames; frame++) {
    random.next();
    const { show, programmer, levels, time, options } = random;
    // Memory of one show must not leak into the next. With `wasBlind` reset, a new show that
    // starts blind copies its preview from the emptied live stream.
    if (show.id !== showId) {
      live = { plain: createPlainStores(), fast: new EngineMemory() };
      preview = { plain: createPlainStores(), fast: new EngineMemory() };
      showId = show.id;
      wasBlind = false;
    }
    // Copied only on entering blind, before the live stream calculates this frame; after that the
    // preview goes its own way.
    if (programmer.blind && !wasBlind) preview = { plain: copyPlainStores(live.plain), fast: live.fast.copy() };
    wasBlind = programmer.blind;
    const streams = programmer.blind ? [live, preview] : [live];
    for (const stream of streams) {
      const previewBlind = stream === preview;
      const own = { ...options, previewBlind };
      const plain = calculatePlainly(show, programmer, levels, time, { ...own, ...stream.plain });
      const fast = engine.calculate(show, programmer, levels, time, own, stream.fast);
      const difference =
        findDifference(plain, fast) ?? phaseDifference(stream.plain.effectSpeedPhaseState, stream.fast);
      if (difference) return `show ${seed}, frame ${frame}${previewBlind ? ', blind' : ''}: ${difference}`;
    }
  }
  return undefined;
}

function phaseDifference(
  plain: ReturnType<typeof createPlainStores>['effectSpeedPhaseState'],
  fast: EngineMemory,
): string | undefined {
  const phases = createRecord<number>();
  for (const { key, targets, phase, seenAt } of fast.phases.sets.values()) {
    for (const [row, target] of targets.entries()) {
      // Rows not seen at the last time are left over from earlier frames and do not count.
      if (seenAt[row] === fast.phases.lastTime) phases[`${key}:${target}`] = phase[row] as number;
    }
  }
  // Keys of both sides are needed, so that a phase which only one engine has shows up as a number
  // against undefined. Equality is exact, without tolerance.
  for (const key of new Set([...plain.keys(), ...Object.keys(phases)])) {
    const expected = plain.get(key)?.phase;
    if (expected !== phases[key]) return `phase ${key}: ${expected} is ${phases[key]}`;
  }
  return undefined;
}
