// The sheets of everything that gives values.

import { ownValue } from '../../core/maps';
import type { Cue, CueList, CueValues } from '../../cues/records';
import type { ProgrammerValues } from '../../programmer/records';
import type { Show } from '../../show/records';
import { isColourMixKey } from '../attributes';
import { cueColumns } from '../cue-columns';
import { resolvePaletteValue } from '../palette-values';
import { programmerColumns } from '../programmer-columns';
import { colour, findTarget, intensity, litByColour, nameOfSlot, type Plan } from './plan';
import { arrived, type Sheet, SheetBuilder, sheetIndex, TimingList } from './sheet';
import { forEachColumnTarget, type TrackedSlots, Tracker } from './tracker';

/** Below this a lamp counts as dark. */
export const darkLimit = 0.01;

/** The values of a dark target's lamps, which must have faded out before its gate opens. */
export interface DarkGate {
  gate: number;
  /** Places in the step's sheet. */
  lamps: readonly number[];
}

export interface PresetSheet extends Sheet {
  /** The sheet of the step that plays meanwhile. */
  step: Sheet;
  darkGates: readonly DarkGate[];
}

export class SheetMaker {
  readonly tracker: Tracker;
  private readonly builder: SheetBuilder;

  constructor(private readonly plan: Plan) {
    this.tracker = new Tracker(plan);
    this.builder = new SheetBuilder(plan);
  }

  /** A cue on a playback comes from home, with its fade-in. */
  cue(show: Show, cue: Cue): Sheet {
    const { start } = this.plan;
    const { timing, timings: stored } = cueColumns(cue.values);
    const timings = new TimingList();
    this.forEachValue(show, cue.values, (slot, goal, preset, entry, targetId) => {
      const own = stored[(timing[entry] as number) - 1];
      const place = timings.place(cue, undefined, ownValue(cue.fixtureTimings, targetId), own, false);
      this.builder.add(slot, start[slot] as number, goal, place, preset);
    });
    return this.builder.finish(timings.timings);
  }

  /** A cue that something refers to stands there at once. */
  referencedCue(show: Show, values: CueValues): Sheet {
    this.forEachValue(show, values, (slot, goal, preset) => this.builder.add(slot, goal, goal, 0, preset));
    return this.builder.finish(arrived);
  }

  referencedStep(show: Show, cueList: CueList, stepIndex: number): Sheet {
    const tracked = this.tracker.track(cueList, stepIndex);
    for (let slot = 0; slot < this.plan.size; slot++) {
      if ((tracked.origin[slot] as number) < 0) continue;
      const { value, preset } = this.trackedValue(show, cueList, tracked, slot);
      this.builder.add(slot, value, value, 0, preset);
    }
    return this.builder.finish(arrived);
  }

  /** From what the list showed (or, unknown, from the step before) to what tracks into the step. */
  step(show: Show, cueList: CueList, stepIndex: number, shown: Float64Array | undefined): Sheet {
    const { plan, builder } = this;
    const { byKind, coloursFrom, start } = plan;
    const previous = shown ? undefined : this.tracker.track(cueList, stepIndex - 1);
    const tracked = this.tracker.track(cueList, stepIndex);
    const step = cueList.steps[stepIndex] as CueList['steps'][number];
    const { fixtureTimings } = step.cue;
    const hasFixtureTimings = Object.keys(fixtureTimings).length > 0;
    const timings = new TimingList();
    for (let place = 0; place < byKind.length; place++) {
      const slot = byKind[place] as number;
      const origin = tracked.origin[slot] as number;
      if (origin < 0) continue;
      const { value: to, preset, timing } = this.trackedValue(show, cueList, tracked, slot);
      let from = start[slot] as number;
      if (shown) {
        const before = shown[slot] as number;
        if (!Number.isNaN(before)) from = before;
      } else if (previous && (previous.origin[slot] as number) >= 0) {
        from = this.trackedValue(show, cueList, previous, slot).value;
      }
      const fixtureTiming = hasFixtureTimings ? ownValue(fixtureTimings, nameOfSlot(plan, slot).targetId) : undefined;
      const fadesOut = place < coloursFrom && to < from;
      builder.add(slot, from, to, timings.place(step.cue, step, fixtureTiming, timing, fadesOut), preset);
    }
    return builder.finish(timings.timings);
  }

  /** Positions and colours of the next step, for targets that are dark or fade to it. */
  presets(show: Show, cueList: CueList, stepIndex: number, nextIndex: number, current: Sheet): PresetSheet {
    const { plan, builder } = this;
    const present = this.tracker.track(cueList, stepIndex);
    const coming = this.tracker.track(cueList, nextIndex);
    const places = sheetIndex(current, plan);
    const darkGates: DarkGate[] = [];
    // Gate 0 is always open.
    let gateCount = 1;
    for (const [fixture, type] of plan.types.entries()) {
      const base = plan.base[fixture] as number;
      for (const { unit, slots } of type.units) {
        const lamps = this.fadingLamps(cueList, present, current, places, base, slots);
        if (!lamps) continue;
        if (unit.litByColour) {
          const isGiven = (key: string) => (present.origin[base + (slots.get(key) ?? 0)] as number) >= 0;
          const given = [...slots.keys()].filter(isGiven);
          if (given.some(isColourMixKey) && !given.includes('dimmer')) continue;
        }
        let gate = 0;
        for (const offset of slots.values()) {
          const slot = base + offset;
          const flag = plan.flags[slot] as number;
          if ((coming.origin[slot] as number) < 0 || flag & intensity) continue;
          if (flag & litByColour && flag & colour) continue;
          if (gate === 0 && lamps.length > 0) {
            gate = gateCount++;
            darkGates.push({ gate, lamps });
          }
          const { value, preset } = this.trackedValue(show, cueList, coming, slot);
          builder.add(slot, value, value, 0, preset, gate);
        }
      }
    }
    return { ...builder.finish(arrived, gateCount), step: current, darkGates };
  }

  /** The lamps of a target that the step puts out but that may still glow; nothing when the step keeps one alight. */
  private fadingLamps(
    cueList: CueList,
    present: TrackedSlots,
    current: Sheet,
    places: Int32Array,
    base: number,
    slots: ReadonlyMap<string, number>,
  ): number[] | undefined {
    const lamps: number[] = [];
    for (const offset of slots.values()) {
      const slot = base + offset;
      const origin = present.origin[slot] as number;
      if (origin < 0 || !((this.plan.flags[slot] as number) & intensity)) continue;
      const { value } = cueColumns((cueList.steps[origin] as CueList['steps'][number]).cue.values);
      if ((value[present.entry[slot] as number] as number) > darkLimit) return undefined;
      const place = places[slot] as number;
      if ((current.from[place] as number) > darkLimit || (current.to[place] as number) > darkLimit) lamps.push(place);
    }
    return lamps;
  }

  /** From what the list showed (or, unknown, from its stored look) to home; a preserved look stays. */
  release(show: Show, cueList: CueList, shown: Float64Array | undefined, timed: boolean): Sheet {
    const { plan, builder } = this;
    const { start } = plan;
    const tracked = this.tracker.track(cueList, cueList.releaseState?.stepIndex ?? 0);
    const timings = new TimingList();
    // The first one is for values that the released step does not hold.
    timings.timings.push({ fadesOut: true });
    for (let slot = 0; slot < plan.size; slot++) {
      const origin = tracked.origin[slot] as number;
      const before = shown ? (shown[slot] as number) : Number.NaN;
      if (shown ? Number.isNaN(before) : origin < 0) continue;
      let from = before;
      let preset = 0;
      let place = 0;
      if (origin >= 0) {
        const stored = this.trackedValue(show, cueList, tracked, slot);
        const { cue } = cueList.steps[origin] as CueList['steps'][number];
        const fixtureTiming = ownValue(cue.fixtureTimings, nameOfSlot(plan, slot).targetId);
        place = timings.place(cue, undefined, fixtureTiming, stored.timing, true);
        preset = stored.preset;
        if (!shown) from = stored.value;
      }
      builder.add(slot, from, timed ? (start[slot] as number) : from, place, preset, place);
    }
    return builder.finish(timings.timings, timed ? timings.timings.length : 0);
  }

  /**
   * The programmer's values. Each has a time of its own; where others of its rank were activated in between (`cuts`,
   * ascending), it falls into several sheets. The time of any of its values stands for a whole sheet.
   */
  programmer(
    values: ProgrammerValues,
    cuts: readonly number[],
    labelOf: (source: string) => number,
  ): { sheet: Sheet; activatedAt: number }[] {
    const { plan, builder } = this;
    const { targets, ends, keys, key, value, updatedAt, sources, source } = programmerColumns(values);
    const labels = sources.map(labelOf);
    const partOf = (time: number) => {
      let cut = 0;
      while (cut < cuts.length && (cuts[cut] as number) < time) cut++;
      return 2 * cut + (cuts[cut] === time ? 1 : 0);
    };
    const parts = new Map<number, number>();
    for (const time of updatedAt) parts.set(partOf(time), time);
    return [...parts].map(([part, activatedAt]) => {
      let entry = 0;
      for (const [place, targetId] of targets.entries()) {
        const target = findTarget(plan, targetId);
        for (; entry < (ends[place] as number); entry++) {
          const slot = target?.slots.get(keys[key[entry] as number] as string);
          if (!target || slot === undefined || partOf(updatedAt[entry] as number) !== part) continue;
          const goal = value[entry] as number;
          builder.add(target.base + slot, goal, goal, 0, 0, 0, labels[source[entry] as number]);
        }
      }
      return { sheet: builder.finish(arrived, 0, true), activatedAt };
    });
  }

  private forEachValue(
    show: Show,
    values: CueValues,
    visit: (slot: number, value: number, preset: number, entry: number, targetId: string) => void,
  ): void {
    const { keys, key, value, palettes, palette } = cueColumns(values);
    forEachColumnTarget(this.plan, values, ({ base }, slots, from, to, targetId) => {
      for (let entry = from; entry < to; entry++) {
        const slot = slots[key[entry] as number] as number;
        if (slot < 0) continue;
        const paletteId = palettes[(palette[entry] as number) - 1];
        const stored = value[entry] as number;
        const goal = paletteId
          ? resolvePaletteValue(show, targetId, keys[key[entry] as number] as string, { value: stored, paletteId })
          : stored;
        visit(base + slot, goal, paletteId ? 1 : 0, entry, targetId);
      }
    });
  }

  private trackedValue(show: Show, cueList: CueList, { origin, entry }: TrackedSlots, slot: number) {
    const step = cueList.steps[origin[slot] as number] as CueList['steps'][number];
    const columns = cueColumns(step.cue.values);
    const place = entry[slot] as number;
    const stored = columns.value[place] as number;
    const timing = columns.timings[(columns.timing[place] as number) - 1];
    const paletteId = columns.palettes[(columns.palette[place] as number) - 1];
    if (!paletteId) return { value: stored, preset: 0, timing };
    const { targetId, key } = nameOfSlot(this.plan, slot);
    return { value: resolvePaletteValue(show, targetId, key, { value: stored, paletteId }), preset: 1, timing };
  }
}
