import { seededRandom } from '../core/order';

/** Choices that are the same for the same seed. */
export class Random {
  /** 0 up to 1. */
  readonly next: () => number;

  constructor(seed: number) {
    this.next = seededRandom(String(seed));
  }

  chance(probability: number): boolean {
    return this.next() < probability;
  }

  below(count: number): number {
    return Math.floor(this.next() * count);
  }

  between(low: number, high: number): number {
    return low + this.next() * (high - low);
  }

  pick<T>(list: readonly T[]): T {
    return list[this.below(list.length)] as T;
  }

  some<T>(list: readonly T[], probability: number): T[] {
    return list.filter(() => this.chance(probability));
  }

  /** Often one of the places where something changes. */
  percent(): number {
    return this.pick([0, 0, 100, 100, 50, Math.round(this.next() * 100), this.next() * 100]);
  }
}
