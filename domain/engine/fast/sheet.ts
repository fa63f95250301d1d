import type { Cue, CueListStep, ValueTiming } from '../../cues/records';
import { type FullTiming, layeredTiming } from '../cue-timing';
import { colour, intensity, type Plan } from './plan';

/**
 * The values of one layer in columns, each on its way from one value to another: intensity first, then colours, then the
 * rest. Many values point at few timings, so a frame works out a handful of progresses and no more. A sheet never
 * changes once it is made.
 */
export interface Sheet {
  count: number;
  coloursFrom: number;
  othersFrom: number;
  slot: Int32Array;
  from: Float64Array;
  to: Float64Array;
  /** Index into `timings`, and into the progresses of whoever plays the sheet. */
  timing: Uint32Array;
  /** 1 for values that came from a palette. */
  preset: Uint8Array;
  timings: readonly SheetTiming[];
  /** For values that come and go one by one: the gate that each stands behind. */
  gate?: Uint32Array;
  gateCount: number;
  /** Who gave each value, where that differs from value to value. */
  label?: Int32Array;
}

export interface SheetTiming {
  timing?: FullTiming;
  fadesOut: boolean;
}

/** Values that have arrived. */
export const arrived: readonly SheetTiming[] = [{ fadesOut: false }];

/** Collects values in any order and lays them out by kind. */
export class SheetBuilder {
  private count = 0;
  private slot: Int32Array;
  private from: Float64Array;
  private to: Float64Array;
  private timing: Uint32Array;
  private preset: Uint8Array;
  private gate: Uint32Array;
  private label: Int32Array;

  /** There is never more than one value for a slot. */
  constructor(private readonly plan: Plan) {
    const { size } = plan;
    this.slot = new Int32Array(size);
    this.from = new Float64Array(size);
    this.to = new Float64Array(size);
    this.timing = new Uint32Array(size);
    this.preset = new Uint8Array(size);
    this.gate = new Uint32Array(size);
    this.label = new Int32Array(size);
  }

  get isEmpty(): boolean {
    return this.count === 0;
  }

  add(slot: number, from: number, to: number, timing: number, preset: number, gate = 0, label = 0): void {
    const place = this.count++;
    this.slot[place] = slot;
    this.from[place] = from;
    this.to[place] = to;
    this.timing[place] = timing;
    this.preset[place] = preset;
    this.gate[place] = gate;
    this.label[place] = label;
  }

  /** Makes the sheet and starts over. */
  finish(timings: readonly SheetTiming[], gateCount = 0, isLabelled = false): Sheet {
    const { flags } = this.plan;
    const { count, slot, from, to, timing, preset, gate, label } = this;
    let intensities = 0;
    let colours = 0;
    for (let place = 0; place < count; place++) {
      const flag = flags[slot[place] as number] as number;
      if (flag & intensity) intensities++;
      else if (flag & colour) colours++;
    }
    const sheet: Sheet = {
      count,
      coloursFrom: intensities,
      othersFrom: intensities + colours,
      slot: new Int32Array(count),
      from: new Float64Array(count),
      to: new Float64Array(count),
      timing: new Uint32Array(count),
      preset: new Uint8Array(count),
      timings,
      gate: gateCount > 0 ? new Uint32Array(count) : undefined,
      gateCount,
      label: isLabelled ? new Int32Array(count) : undefined,
    };
    const next = [0, sheet.coloursFrom, sheet.othersFrom];
    for (let place = 0; place < count; place++) {
      const flag = flags[slot[place] as number] as number;
      const kind = flag & intensity ? 0 : flag & colour ? 1 : 2;
      const at = next[kind] as number;
      next[kind] = at + 1;
      sheet.slot[at] = slot[place] as number;
      sheet.from[at] = from[place] as number;
      sheet.to[at] = to[place] as number;
      sheet.timing[at] = timing[place] as number;
      sheet.preset[at] = preset[place] as number;
      if (sheet.gate) sheet.gate[at] = gate[place] as number;
      if (sheet.label) sheet.label[at] = label[place] as number;
    }
    this.count = 0;
    return sheet;
  }
}

const entryOfSlot = new WeakMap<Sheet, Int32Array>();

/** For each slot its place in the sheet, or -1. */
export function sheetIndex(sheet: Sheet, plan: Plan): Int32Array {
  let index = entryOfSlot.get(sheet);
  if (!index) {
    index = new Int32Array(plan.size).fill(-1);
    for (let place = 0; place < sheet.count; place++) index[sheet.slot[place] as number] = place;
    entryOfSlot.set(sheet, index);
  }
  return index;
}

/** The distinct timings of a cue's values. */
export class TimingList {
  readonly timings: SheetTiming[] = [];
  private readonly places = new Map<string, number>();
  private last?: { cue: Cue; fixture?: ValueTiming; value?: ValueTiming; fadesOut: boolean; place: number };

  place(
    cue: Cue,
    step: CueListStep | undefined,
    fixture: ValueTiming | undefined,
    value: ValueTiming | undefined,
    fadesOut: boolean,
  ): number {
    const { last } = this;
    const isLast = last?.cue === cue && last.fixture === fixture && last.value === value && last.fadesOut === fadesOut;
    if (isLast) return last.place;
    const timing = layeredTiming(cue, step, fixture, value);
    const text = fadesOut
      ? `out ${timing.delayOutTime} ${timing.fadeOutTime} ${timing.curve}`
      : `${timing.delayTime} ${timing.fadeTime} ${timing.curve}`;
    let place = this.places.get(text);
    if (place === undefined) {
      place = this.timings.push({ timing, fadesOut }) - 1;
      this.places.set(text, place);
    }
    this.last = { cue, fixture, value, fadesOut, place };
    return place;
  }
}
