import { held, inherited, nobody } from './labels';
import { holds, type Plan } from './plan';
import { writtenSlot } from './writer';

/** The values that stay when nothing drives an attribute any more. */
export class HeldSlots {
  /** Where each attribute rests, or where a movement last took it. */
  private rest: Float64Array;
  /** For movements, where the attribute rested before. */
  private beneath: Float64Array;
  /** 1 where only an effect or the pixel mapper drives. Its output must not become its own next base. */
  private moving: Uint8Array;
  private hasMovements = false;
  private spare: Float64Array;
  private free?: Int32Array;
  private picture?: Float64Array;

  constructor(private readonly plan: Plan) {
    this.rest = new Float64Array(plan.size).fill(Number.NaN);
    this.beneath = new Float64Array(plan.size).fill(Number.NaN);
    this.spare = new Float64Array(plan.size);
    this.moving = new Uint8Array(plan.size);
  }

  /**
   * Keeps what a calculation showed. `free` are the slots that no layer gives: all others are simply copied. `given` tells
   * what layers give, for cells that show what their fixture shows.
   */
  store(value: Float64Array, source: Int32Array, given: Int32Array, free: Int32Array): void {
    this.picture = undefined;
    if (free !== this.free) this.follow(free);
    const { plan, rest: last, spare: rest, beneath, moving } = this;
    const { parent, unheld } = plan;
    rest.set(value);
    for (let place = 0; place < unheld.length; place++) rest[unheld[place] as number] = Number.NaN;
    let hasMovements = false;
    for (let place = 0; place < free.length; place++) {
      const slot = free[place] as number;
      const by = source[slot] as number;
      if (by <= held) {
        rest[slot] = last[slot] as number;
        moving[slot] = 0;
        continue;
      }
      const isMovement = given[by & inherited ? (parent[slot] as number) : slot] === nobody;
      if (isMovement && moving[slot] === 0) beneath[slot] = last[slot] as number;
      moving[slot] = isMovement ? 1 : 0;
      hasMovements ||= isMovement;
    }
    this.rest = rest;
    this.spare = last;
    this.hasMovements = hasMovements;
    this.forgetUnwritten(source);
  }

  /** What a layer gives is no movement. */
  private follow(free: Int32Array): void {
    const { moving } = this;
    const before = moving.slice();
    moving.fill(0);
    for (const slot of free) moving[slot] = before[slot] as number;
    this.free = free;
  }

  /** Of the functions on one channel only the written one is held. */
  private forgetUnwritten(source: Int32Array): void {
    const { rest, beneath, moving } = this;
    const { ends, slot: slots } = this.plan.shared;
    let first = 0;
    for (let group = 0; group < ends.length; group++) {
      const end = ends[group] as number;
      const written = writtenSlot(slots, first, end, source);
      for (let place = first; place < end; place++) {
        const slot = slots[place] as number;
        if (slot === written) continue;
        rest[slot] = Number.NaN;
        beneath[slot] = Number.NaN;
        moving[slot] = 0;
      }
      first = end;
    }
  }

  /** Puts held values where nothing drives, neither the attribute itself nor the same one of the whole fixture. */
  apply(free: Int32Array, value: Float64Array, source: Int32Array): void {
    const { rest, beneath, moving } = this;
    const { parent } = this.plan;
    for (let place = 0; place < free.length; place++) {
      const slot = free[place] as number;
      const fixtureSlot = parent[slot] as number;
      if (fixtureSlot >= 0 && (source[fixtureSlot] as number) > held) continue;
      const base = (moving[slot] === 0 ? rest[slot] : beneath[slot]) as number;
      if (Number.isNaN(base)) continue;
      value[slot] = base;
      source[slot] = held;
    }
  }

  /** A movement that has just ended stays where it was. */
  restMovements(value: Float64Array, source: Int32Array): void {
    if (!this.hasMovements) return;
    for (let slot = 0; slot < this.plan.size; slot++) {
      if (this.moving[slot] === 0 || (source[slot] as number) > held) continue;
      value[slot] = this.rest[slot] as number;
      source[slot] = held;
    }
  }

  /** The picture that a playback finds when it comes up. It never changes, so everybody shares it. */
  capture(): Float64Array {
    this.picture ??= this.rest.slice();
    return this.picture;
  }

  copy(): HeldSlots {
    const copy = new HeldSlots(this.plan);
    copy.rest = this.rest.slice();
    copy.beneath = this.beneath.slice();
    copy.moving = this.moving.slice();
    copy.hasMovements = this.hasMovements;
    return copy;
  }

  /** The same values under another numbering. */
  renumber(plan: Plan, move: (values: Float64Array) => Float64Array): HeldSlots {
    const moved = new HeldSlots(plan);
    const moving = move(Float64Array.from(this.moving));
    moved.rest = move(this.rest);
    moved.beneath = move(this.beneath);
    moved.hasMovements = this.hasMovements;
    for (let slot = 0; slot < plan.size; slot++) {
      if ((plan.flags[slot] as number) & holds) moved.moving[slot] = moving[slot] === 1 ? 1 : 0;
      else {
        moved.rest[slot] = Number.NaN;
        moved.beneath[slot] = Number.NaN;
      }
    }
    return moved;
  }
}
