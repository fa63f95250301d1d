import { memoised } from '../core/identity';
import { copyRecord } from '../core/maps';
import { clampPercent } from '../core/numbers';
import { sharedChannels } from '../fixtures/shared-channels';
import type { CueValues } from '../records/cues';
import type { Attribute } from '../records/fixture-types';
import type { ProgrammerSource, ProgrammerValue, ProgrammerValues } from '../records/programmer';
import type { Show } from '../records/show';
import { targetAttributes } from '../show/show-index';

// Value maps are never changed in place: undo keeps the old ones. One call copies the map once, however much it sets.

export interface ValueChange {
  /** A fixture or one of its cells. */
  fixtureId: string;
  attribute: string;
  value: number;
  source?: ProgrammerSource;
}

/** On one channel only one attribute can play: the last one set. The others that the target holds go. */
export function setValues(
  show: Show,
  values: ProgrammerValues,
  changes: readonly ValueChange[],
  now: number,
): ProgrammerValues {
  const edit = new ValueEdit(values);
  for (const { fixtureId, attribute, value, source = 'manual' } of changes) {
    const target = edit.target(fixtureId);
    for (const rival of channelRivals(targetAttributes(show, fixtureId), attribute)) delete target[rival];
    target[attribute] = { value: clampPercent(value), source, updatedAt: now };
  }
  return edit.values;
}

/** A copy of a value map in which only the targets that are asked for are copies too. */
export class ValueEdit {
  readonly values: ProgrammerValues;
  private readonly copied = new Set<string>();

  constructor(values: ProgrammerValues) {
    this.values = copyRecord(values);
  }

  /** The target's own record, to be changed. */
  target(targetId: string): Record<string, ProgrammerValue> {
    if (!this.copied.has(targetId)) {
      this.copied.add(targetId);
      this.values[targetId] = copyRecord(this.values[targetId]);
    }
    return this.values[targetId] as Record<string, ProgrammerValue>;
  }

  /** Takes out one value, and the target with its last one. */
  remove(targetId: string, key: string): void {
    const target = this.target(targetId);
    delete target[key];
    if (Object.keys(target).length > 0) return;
    delete this.values[targetId];
    this.copied.delete(targetId);
  }
}

const rivalsOf = memoised((attributes: readonly Attribute[]) => {
  const shared = sharedChannels(attributes).filter((group) => group.length > 1);
  return new Map(
    shared.flatMap((group) => {
      const keys = group.map((attribute) => attribute.key);
      return keys.map((own) => [own, keys.filter((other) => other !== own)] as const);
    }),
  );
});

/** The other attributes on the channel of this one. */
const channelRivals = (attributes: readonly Attribute[], key: string) => rivalsOf(attributes).get(key) ?? [];

/** True when another attribute is on the same channel, in any of these units. */
export const sharesChannel = (units: readonly { attributes: readonly Attribute[] }[], key: string) =>
  units.some(({ attributes }) => channelRivals(attributes, key).length > 0);

/** Takes stored values over as they are. What the programmer holds on the same channels goes, or the light would not change. */
export function includeValues(show: Show, values: ProgrammerValues, stored: CueValues, now: number): ProgrammerValues {
  const edit = new ValueEdit(values);
  for (const [targetId, entries] of Object.entries(stored)) {
    const target = edit.target(targetId);
    removeRivals(show, targetId, target, entries);
    for (const [key, { value }] of Object.entries(entries)) {
      target[key] = { value: clampPercent(value), source: 'include', updatedAt: now };
    }
  }
  return edit.values;
}

/** Makes room on the channels of attributes that come in together; among themselves they stay as they were stored. */
export function removeRivals(
  show: Show,
  targetId: string,
  target: Record<string, unknown>,
  incoming: Readonly<Record<string, unknown>>,
): void {
  const attributes = targetAttributes(show, targetId);
  for (const key of Object.keys(incoming)) {
    for (const rival of channelRivals(attributes, key)) if (!Object.hasOwn(incoming, rival)) delete target[rival];
  }
}
