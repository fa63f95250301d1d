import { effectCycleRate, effectPhaseKey, effectStartKey } from '../../effects/phases';
import type { EffectInstance } from '../../records/effects';
import type { EffectPlan } from './effect-plan';

/** The columns of a set of phases, one row for each target that one start of an effect has run on. */
interface PhaseColumns {
  speedScale: Float64Array;
  rate: Float64Array;
  offset: Float64Array;
  requested: Float64Array;
  phase: Float64Array;
  seenAt: Float64Array;
}

const columnNames = ['speedScale', 'rate', 'offset', 'requested', 'phase', 'seenAt'] as const;

export interface PhaseSet extends PhaseColumns {
  /** The text that the keys of its targets begin with. */
  key: string;
  targets: readonly string[];
  places: Map<string, number>;
  /** For each effect plan the rows of its targets. */
  rows: WeakMap<EffectPlan, Int32Array>;
}

type Offsets = Readonly<Record<string, number>>;

/**
 * Keeps the phases of running effects unbroken while speed masters move, as `continuousEffectPhase` does for single
 * targets. A row that a calculation does not refresh is forgotten.
 */
export class EffectPhases {
  readonly sets = new Map<string, PhaseSet>();
  /** The time of the last calculation. */
  lastTime = Number.NaN;

  /** The cycles to add for each target, in the order of the plan; the same array for every call. */
  update(
    effect: EffectInstance,
    plan: EffectPlan,
    speedScales: Float64Array | undefined,
    offsets: Offsets | undefined,
    time: number,
  ): Float64Array {
    const set = this.setFor(effect);
    const rows = rowsOf(set, plan);
    const elapsed = Math.max(0, (effect.pausedAt ?? time) - effect.startedAt);
    const result = roomFor(rows.length);
    let lastScale = Number.NaN;
    let rate = 0;
    for (let target = 0; target < rows.length; target++) {
      const row = rows[target] as number;
      const scale = speedScales ? (speedScales[plan.fixturePlace[target] as number] as number) : 1;
      if (scale !== lastScale) {
        rate = effectCycleRate(effect, scale);
        lastScale = scale;
      }
      const requested = offsets ? (offsets[effectPhaseKey(effect, set.targets[row] as string)] ?? 0) : 0;
      const seenAt = set.seenAt[row] as number;
      const isKnown = seenAt === this.lastTime || seenAt === time;
      let offset = isKnown ? (set.offset[row] as number) : 0;
      if (isKnown && set.speedScale[row] !== scale) {
        offset += elapsed * ((set.rate[row] as number) - rate) + (set.requested[row] as number) - requested;
      }
      set.speedScale[row] = scale;
      set.rate[row] = rate;
      set.offset[row] = offset;
      set.requested[row] = requested;
      set.phase[row] = elapsed * rate + requested + offset;
      set.seenAt[row] = time;
      result[target] = requested + offset;
    }
    return result;
  }

  /** Ends a calculation: sets that none of its effects used are dropped. */
  finish(time: number): void {
    this.lastTime = time;
    for (const [key, set] of this.sets) if (!set.seenAt.includes(time)) this.sets.delete(key);
  }

  /** The phases of all sets, one after the other; NaN for targets that no longer run. */
  write(phase: Float64Array, speedScale: Float64Array, time: number): void {
    let at = 0;
    for (const set of this.sets.values()) {
      for (let row = 0; row < set.targets.length; row++, at++) {
        phase[at] = set.seenAt[row] === time ? (set.phase[row] as number) : Number.NaN;
        speedScale[at] = set.speedScale[row] as number;
      }
    }
  }

  copy(): EffectPhases {
    const copy = new EffectPhases();
    copy.lastTime = this.lastTime;
    for (const [key, set] of this.sets) {
      const own = { ...set, places: new Map(set.places), rows: new WeakMap() };
      for (const name of columnNames) own[name] = set[name].slice();
      copy.sets.set(key, own);
    }
    return copy;
  }

  /** What another engine needs to go on from here. */
  handOver() {
    const sets = [...this.sets.values()].map(({ rows: _, ...set }) => set);
    return { lastTime: this.lastTime, sets };
  }

  /** Offsets that somebody has asked for are not known there, and stay all the same. */
  static takeOver({ lastTime, sets }: ReturnType<EffectPhases['handOver']>): EffectPhases {
    const phases = new EffectPhases();
    phases.lastTime = lastTime;
    for (const set of sets) {
      const offset = set.offset.map((own, row) => own + (set.requested[row] as number));
      phases.sets.set(set.key, { ...set, offset, requested: set.requested.map(() => 0), rows: new WeakMap() });
    }
    return phases;
  }

  private setFor(effect: EffectInstance): PhaseSet {
    const key = `${effect.id}:${effectStartKey(effect)}`;
    let set = this.sets.get(key);
    if (!set) {
      const empty = () => new Float64Array(0);
      const columns = { speedScale: empty(), rate: empty(), offset: empty(), requested: empty() };
      set = { key, targets: [], places: new Map(), rows: new WeakMap(), ...columns, phase: empty(), seenAt: empty() };
      this.sets.set(key, set);
    }
    return set;
  }
}

let room = new Float64Array(1024);

function roomFor(count: number): Float64Array {
  if (room.length < count) room = new Float64Array(count * 2);
  return room;
}

function rowsOf(set: PhaseSet, plan: EffectPlan): Int32Array {
  let rows = set.rows.get(plan);
  if (!rows) {
    const added = plan.targets.filter(({ id }) => !set.places.has(id)).map(({ id }) => id);
    for (const [place, id] of added.entries()) set.places.set(id, set.targets.length + place);
    // Results keep the list that they were made with.
    if (added.length > 0) set.targets = [...set.targets, ...added];
    for (const name of columnNames) {
      const grown = new Float64Array(set.targets.length).fill(Number.NaN);
      grown.set(set[name]);
      set[name] = grown;
    }
    rows = Int32Array.from(plan.targets, ({ id }) => set.places.get(id) as number);
    set.rows.set(plan, rows);
  }
  return rows;
}
