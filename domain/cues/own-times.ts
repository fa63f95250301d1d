// Times that a fixture, or one of its values, has for itself in a cue.

import { copyRecord, createRecord, ownValue } from '../core/maps';
import type { Cue, ValueTiming } from '../records/cues';
import { followTimeIn } from './cue-timing';

/** What is undefined afterwards goes by the cue. */
export function withTimes(timing: ValueTiming = {}, changes: ValueTiming): ValueTiming {
  const { delayTime, delayOutTime } = timing;
  const delayOut = 'delayTime' in changes && {
    delayOutTime: followTimeIn(delayOutTime, delayTime, changes.delayTime),
  };
  const all = { ...timing, ...delayOut, ...changes };
  return Object.fromEntries(Object.entries(all).filter(([, each]) => each !== undefined));
}

export function withFixtureTiming(cue: Cue, targetId: string, timing: ValueTiming): Cue {
  const fixtureTimings = copyRecord(cue.fixtureTimings);
  fixtureTimings[targetId] = withTimes(ownValue(cue.fixtureTimings, targetId), timing);
  return { ...cue, fixtureTimings };
}

/** The very same cue when it does not hold the value. */
export function withValueTiming(cue: Cue, targetId: string, attribute: string, timing: ValueTiming): Cue {
  const entries = ownValue(cue.values, targetId);
  const value = ownValue(entries, attribute);
  if (!entries || !value) return cue;
  const changed = copyRecord(entries);
  changed[attribute] = { ...value, timing: withTimes(value.timing, timing) };
  return { ...cue, values: createRecord([...Object.entries(cue.values), [targetId, changed]]) };
}
