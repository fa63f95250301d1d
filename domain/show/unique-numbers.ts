/** Hands out whole numbers from 1, each once: the wanted one, or the next above it that is free. */
export class UniqueNumbers {
  /** From a taken number on towards the next free one, so that many equal wishes cost no search through them all. */
  private readonly following = new Map<number, number>();

  take(wanted: number): number {
    let free = Math.min(Math.max(1, wanted), Number.MAX_SAFE_INTEGER);
    const passed: number[] = [];
    for (let next = this.following.get(free); next !== undefined; next = this.following.get(free)) {
      passed.push(free);
      free = next;
    }
    const following = free < Number.MAX_SAFE_INTEGER ? free + 1 : 1;
    for (const number of passed) this.following.set(number, following);
    this.following.set(free, following);
    return free;
  }
}
