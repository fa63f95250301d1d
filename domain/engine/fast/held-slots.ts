import { held, inherited, nobody } from './labels';
import { holds, type Plan } from './plan';
import { writtenPlace } from './writer';

/** The values that stay when nothing drives an attribute any more. */
export class HeldSlots {
  /** Where each attribute rests, or where a movement last took it. */
  private rest: Float64Array;
  /** For movements, where the attribute rested before. */
  private beneath: Float64Array;
  /** 1 where only an effect or the pixel mapper drives. Its output must not become its own next base. */
  private moving: Uint8Array;
  private hasMovements = false;
  private picture?: Float64Array;

  constructor(private readonly plan: Plan) {
    this.rest = new Float64Array(plan.size).fill(Number.NaN);
    this.beneath = new Float64Array(plan.size).fill(Number.NaN);
    this.moving = new Uint8Array(plan.size);
  }

  /** Keeps what a calculation showed. `given` tells what came from layers, and not from movements alone. */
  store(value: Float64Array, source: Int32Array, given: Int32Array): void {
    this.picture = undefined;
    this.hasMovements = false;
    const { plan, rest, moving } = this;
    for (let slot = 0; slot < plan.size; slot++) {
      if ((plan.flags[slot] as number) & holds) this.keep(slot, value, source, given);
    }
    for (const group of plan.shared) {
      const written = writtenPlace(group, source);
      for (let place = 0; place < group.length; place++) {
        if (place === written) continue;
        const slot = group[place] as number;
        rest[slot] = Number.NaN;
        this.beneath[slot] = Number.NaN;
        moving[slot] = 0;
      }
    }
  }

  private keep(slot: number, value: Float64Array, source: Int32Array, given: Int32Array): void {
    const by = source[slot] as number;
    if (by <= held) {
      this.moving[slot] = 0;
      return;
    }
    const giver = by & inherited ? (this.plan.parent[slot] as number) : slot;
    const isMovement = given[giver] === nobody;
    if (isMovement && this.moving[slot] === 0) this.beneath[slot] = this.rest[slot] as number;
    this.rest[slot] = value[slot] as number;
    this.moving[slot] = isMovement ? 1 : 0;
    this.hasMovements ||= isMovement;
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
      moved.moving[slot] = moving[slot] === 1 ? 1 : 0;
      if ((plan.flags[slot] as number) & holds) continue;
      moved.rest[slot] = Number.NaN;
      moved.beneath[slot] = Number.NaN;
    }
    return moved;
  }
}
