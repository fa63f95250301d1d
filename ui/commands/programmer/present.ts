import { arraysEqual } from '../../../domain/core/identity';
import {
  type AttributeTargets,
  attributeLevels,
  carryAttributeValues,
  type Present,
  shiftAttributeValues,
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
}

const ways = perApp(() => new Map<string, Way>());

/**
 * Moves an attribute of all by the same amount, so that the first gets to the value. Light is often dark or full: who
 * meets an end waits there until the hand comes back. Pan and tilt keep their picture, and end with the first that does.
 */
export function moveTogether(
  app: App,
  key: string,
  targets: readonly AttributeTargets[],
  value: number,
): ValueChange[] {
  const present = presentOf(app);
  if (key === 'pan' || key === 'tilt') return shiftAttributeValues(present, targets, value);
  const levels = attributeLevels(present, targets);
  const targetIds = targets.flatMap((entry) => entry.targetIds);
  const last = ways(app).get(key);
  const isNew = beginsMove(app, `Together ${key}`);
  const goesOn = !isNew && last && arraysEqual(last.targetIds, targetIds) && arraysEqual(last.levels, levels);
  const starts = goesOn ? last.starts : levels;
  const changes = carryAttributeValues(targets, starts, value);
  ways(app).set(key, { targetIds, starts, levels: changes.map((change) => change.value) });
  return changes;
}
