import { arraysEqual } from '../../../domain/core/identity';
import {
  type AttributeTargets,
  attributeLevels,
  carryAttributeValues,
  type Present,
} from '../../../domain/programmer/attribute-values';
import type { ValueChange } from '../../../domain/programmer/values';
import type { App } from '../../app/app';
import { latestOutput } from '../../app/output/latest-output';
import { perApp } from '../../app/per-app';
import { beginsMove } from '../level-moves';

/** What a hand finds now. While the programmer is blind, it sees the lamps of the preview. */
export const presentOf = (app: App): Present => ({
  show: app.show.getState().show,
  values: app.programmer.getState().live.values,
  light: latestOutput(app, { preview: true }),
});

interface Way {
  targetIds: readonly string[];
  /** Where they stood when the hand began, and where it has brought them. */
  starts: readonly number[];
  levels: readonly number[];
  /** The last value for the first of them, which may lie beyond its end. */
  value: number;
}

const ways = perApp(() => new Map<string, Way>());

/**
 * Moves an attribute of all by the same amount, so that the first gets to the value. Many lamps rest at an end, dark or
 * with their heads at a stop: who meets one waits there until the hand comes back, and holds nobody. A hand that can go
 * beyond the end of the first takes the others further, and tells from which value it comes.
 */
export function moveTogether(
  app: App,
  key: string,
  targets: readonly AttributeTargets[],
  value: number,
  from?: number,
): ValueChange[] {
  const present = presentOf(app);
  const levels = attributeLevels(present, targets);
  const targetIds = targets.flatMap((entry) => entry.targetIds);
  const last = ways(app).get(key);
  const isNew = beginsMove(app, `Together ${key}`) && from === undefined;
  const [first = value, ...others] = levels;
  const begin = from ?? first;
  const isSame = last && arraysEqual(last.targetIds, targetIds) && arraysEqual(last.levels, levels);
  const goesOn = !isNew && isSame && Math.abs(last.value - begin) < 1e-6;
  const starts = goesOn ? last.starts : [begin, ...others];
  const changes = carryAttributeValues(targets, starts, value);
  ways(app).set(key, { targetIds, starts, levels: changes.map((change) => change.value), value });
  return changes;
}
