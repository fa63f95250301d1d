import { isWhole, type TrackedFrom } from '../gather/effect-runs';
import type { EffectPlan, EffectWrites } from './effect-plan';
import type { PlayedEffect } from './effect-stage';
import type { Tracker } from './tracker';

/** What later steps of a list leave of an effect, worked out when it tracks into a look and not in every frame. */
interface KnownRest extends Pick<TrackedFrom, 'originStepIndex' | 'stepIndex'> {
  steps: TrackedFrom['cueList']['steps'];
  /** 0 for each write that a later step has taken over, else 1. Absent while that leaves all of it. */
  rest?: Float64Array | undefined;
}

const known = new WeakMap<EffectWrites, KnownRest[]>();

/** Looks of one effect that are worth remembering: more are never on their way at once. */
const mostKnown = 8;

function restOf(writes: EffectWrites, { cueList, originStepIndex, stepIndex }: TrackedFrom, tracker: Tracker) {
  const { steps } = cueList;
  const all = known.get(writes) ?? [];
  for (const each of all) {
    if (each.steps === steps && each.stepIndex === stepIndex && each.originStepIndex === originStepIndex) {
      return each.rest;
    }
  }
  const rest = findRest(writes, tracker.track(cueList, stepIndex).origin, originStepIndex);
  known.set(writes, [{ steps, stepIndex, originStepIndex, rest }, ...all.slice(0, mostKnown - 1)]);
  return rest;
}

/** What an effect drives, and what later steps leave of that. */
export interface DrivenSlots {
  slot: Int32Array;
  rest?: Float64Array | undefined;
  look: string | undefined;
  isWhole: boolean;
}

export function drivenSlots(run: PlayedEffect, { writes }: EffectPlan, tracker: Tracker): DrivenSlots {
  const { shares, look } = run;
  const tracked = shares?.at(-1)?.tracked;
  return { slot: writes.slot, rest: tracked && restOf(writes, tracked, tracker), look, isWhole: isWhole(run) };
}

function findRest(
  { count, slot, fixtureSlot, outputSlot, outputFixtureSlot, givesWay }: EffectWrites,
  origin: Int16Array,
  since: number,
): Float64Array | undefined {
  let rest: Float64Array | undefined;
  // A cell without a value of its own has its fixture's.
  const setBy = (own: Int32Array, whole: Int32Array, place: number) => {
    const from = origin[own[place] as number] ?? -1;
    return from < 0 ? (origin[whole[place] as number] ?? -1) : from;
  };
  for (let place = 0; place < count; place++) {
    const from = Math.max(setBy(slot, fixtureSlot, place), setBy(outputSlot, outputFixtureSlot, place));
    if (givesWay[place] === 0 || from <= since) continue;
    rest ??= new Float64Array(count).fill(1);
    rest[place] = 0;
  }
  return rest;
}

/** How much of each write is there, 0..1, and how much of that belongs to the present look. */
export interface WriteShares {
  arrived: Float64Array;
  present: Float64Array;
}

let room: WriteShares = { arrived: new Float64Array(1024), present: new Float64Array(1024) };

/** Nothing where all of it is there. */
export function writeShares(
  { shares }: PlayedEffect,
  { writes }: EffectPlan,
  tracker: Tracker,
): WriteShares | undefined {
  const [first] = shares ?? [];
  if (!shares || !first) return undefined;
  const restOfFirst = first.tracked && restOf(writes, first.tracked, tracker);
  if (shares.length === 1 && first.level === 1) {
    return restOfFirst && { arrived: restOfFirst, present: restOfFirst };
  }
  const { count } = writes;
  if (room.arrived.length < count)
    room = { arrived: new Float64Array(2 * count), present: new Float64Array(2 * count) };
  const { arrived, present } = room;
  arrived.fill(0, 0, count);
  for (const { level, tracked } of shares) {
    const rest = tracked && restOf(writes, tracked, tracker);
    for (let place = 0; place < count; place++) {
      const share = rest ? level * (rest[place] as number) : level;
      present[place] = share;
      arrived[place] = (arrived[place] as number) + share;
    }
  }
  return room;
}
