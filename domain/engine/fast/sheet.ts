import { layeredTiming } from '../../cues/cue-timing';
import type { Turn } from '../../gdtf/shutters';
import type { Cue, CueListStep, ValueTiming } from '../../records/cues';
import type { FadeTiming } from '../records';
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

export type SheetTiming = (FadeTiming | { timing?: undefined; fadesOut: boolean }) & {
  /** Its values have nothing between them. See `turnProgress`. */
  turn?: Turn;
};

/** Values that have arrived. */
export const arrived: readonly SheetTiming[] = [{ fadesOut: false }];

/** Collects values in any order and lays them out by kind. Those that come in the plan's order by kind cost the least. */
export class SheetBuilder {
  private count = 0;
  /** How many there are of each kind. */
  private readonly counts = [0, 0, 0];
  private lastKind = 0;
  private isSorted = true;
  private readonly slot: Int32Array;
  private readonly from: Float64Array;
  private readonly to: Float64Array;
  private readonly timing: Uint32Array;
  private readonly preset: Uint8Array;
  private readonly gate: Uint32Array;
  private readonly label: Int32Array;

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

  add(slot: number, from: number, to: number, timing: number, preset: number, gate = 0, label = 0): void {
    const place = this.count++;
    const kind = this.kindOf(slot);
    this.counts[kind] = (this.counts[kind] as number) + 1;
    if (kind < this.lastKind) this.isSorted = false;
    this.lastKind = kind;
    this.slot[place] = slot;
    this.from[place] = from;
    this.to[place] = to;
    this.timing[place] = timing;
    this.preset[place] = preset;
    this.gate[place] = gate;
    this.label[place] = label;
  }

  private kindOf(slot: number): number {
    const flag = this.plan.flags[slot] as number;
    return flag & intensity ? 0 : flag & colour ? 1 : 2;
  }

  /** Makes the sheet and starts over. */
  finish(timings: readonly SheetTiming[], gateCount = 0, isLabelled = false): Sheet {
    const { count } = this;
    const [intensities = 0, colours = 0] = this.counts;
    const order = this.isSorted ? undefined : this.orderByKind();
    const column = <T extends Int32Array | Float64Array | Uint32Array | Uint8Array>(from: T): T => {
      const made = from.slice(0, count) as T;
      if (order) for (let place = 0; place < count; place++) made[place] = from[order[place] as number] as number;
      return made;
    };
    const sheet: Sheet = {
      count,
      coloursFrom: intensities,
      othersFrom: intensities + colours,
      slot: column(this.slot),
      from: column(this.from),
      to: column(this.to),
      timing: column(this.timing),
      preset: column(this.preset),
      timings,
      gate: gateCount > 0 ? column(this.gate) : undefined,
      gateCount,
      label: isLabelled ? column(this.label) : undefined,
    };
    this.count = 0;
    this.counts.fill(0);
    this.lastKind = 0;
    this.isSorted = true;
    return sheet;
  }

  private orderByKind(): Int32Array {
    const order = new Int32Array(this.count);
    const [intensities = 0, colours = 0] = this.counts;
    const next = [0, intensities, intensities + colours];
    for (let place = 0; place < this.count; place++) {
      const kind = this.kindOf(this.slot[place] as number);
      const at = next[kind] as number;
      next[kind] = at + 1;
      order[at] = place;
    }
    return order;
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
  readonly timings: SheetTiming[];
  private readonly places = new Map<string, number>();
  private readonly turns: Record<Turn, number[]> = { first: [], last: [] };
  private last?: { cue: Cue; fixture?: ValueTiming; value?: ValueTiming; fadesOut: boolean; place: number };

  /** Fades that go on keep their places. */
  constructor(running: readonly FadeTiming[] = []) {
    this.timings = [...running];
  }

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

  /** The same timing for values that have nothing between them. */
  placeForTurn(place: number, turn: Turn): number {
    this.turns[turn][place] ??= this.timings.push({ ...this.timings[place], turn } as SheetTiming) - 1;
    return this.turns[turn][place];
  }
}
