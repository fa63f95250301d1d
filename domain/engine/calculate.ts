import type { RuntimeLevels } from '../playback/records';
import type { Programmer } from '../programmer/records';
import type { Show } from '../show/records';
import { calculatePlainly } from './plain/calculate';
import type { EngineOptions, EngineResult } from './records';

/**
 * The output that a show, a programmer and live levels give at one moment (in seconds). Callers that bring stores of
 * their own have them kept up to date; without them nothing is remembered.
 */
export function calculateDmxFrames(
  show: Show,
  programmer: Programmer,
  runtimeLevels: RuntimeLevels = {},
  time = Date.now() / 1000,
  options: EngineOptions = {},
): EngineResult {
  return calculatePlainly(show, programmer, runtimeLevels, time, options);
}
