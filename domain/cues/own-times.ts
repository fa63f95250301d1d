// Times that a fixture, or one of its values, has for itself in a cue.

import { copyRecord, createRecord, ownValue } from '../core/maps';
import type { Cue, ValueTiming } from '../records/cues';

export function withFixtureTiming(cue: Cue, targetId: string, timing: ValueTiming): Cue {
  const fixtureTimings = copyRecord(cue.fixtureTimings);
  fixtureTimings[targetId] = { ...ownValue(cue.fixtureTimings, targetId), ...timing };
  return { ...cue, fixtureTimings };
}

/** The very same cue when it does not hold the value. */
export function withValueTiming(cue: Cue, targetId: string, attribute: string, timing: ValueTiming): Cue {
  const entries = ownValue(cue.values, targetId);
  const value = ownValue(entries, attribute);
  if (!entries || !value) return cue;
  const changed = copyRecord(entries);
  changed[attribute] = { ...value, timing: { ...value.timing, ...timing } };
  return { ...cue, values: createRecord([...Object.entries(cue.values), [targetId, changed]]) };
}
