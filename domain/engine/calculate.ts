import type { EngineResult } from '../records/light';
import type { RuntimeLevels } from '../records/playback';
import type { Programmer } from '../records/programmer';
import type { Show } from '../records/show';
import { OutputEngine } from './fast/engine';
import { EngineMemory } from './fast/memory';
import { calculatePlainly } from './plain/calculate';
import type { EngineOptions } from './records';

const engine = new OutputEngine();

/**
 * The output that a show, a programmer and live levels give at one moment (in seconds). Callers that bring stores of
 * their own have them kept up to date, at the plain engine's pace; without them nothing is remembered.
 */
export function calculateDmxFrames(
  show: Show,
  programmer: Programmer,
  runtimeLevels: RuntimeLevels = {},
  time: number,
  options: EngineOptions = {},
): EngineResult {
  const bringsStores = options.ltpValues || options.ltpPlaybackState || options.effectSpeedPhaseState;
  return bringsStores
    ? calculatePlainly(show, programmer, runtimeLevels, time, options)
    : engine.calculate(show, programmer, runtimeLevels, time, options, new EngineMemory());
}
