const MOST_IN_A_MINUTE = 3;
const REST = 10_000;

/** What dies comes back at once; what dies again and again rests before it does: memory may be short. */
export class Deaths {
  private times: number[] = [];

  /** Counts one more, and answers the milliseconds until the return. */
  restAfterOneMore(): number {
    const now = performance.now();
    this.times = [...this.times.filter((time) => now - time < 60_000), now];
    return this.times.length > MOST_IN_A_MINUTE ? REST : 0;
  }
}
