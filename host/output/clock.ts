/** Time for whatever waits, repeats or measures. Tests pass one that they move by hand. */
export interface Clock {
  /** Milliseconds that never go back. */
  now(): number;
  /** Answers with the way to cancel it. Waiting does not keep the host alive. */
  after(milliseconds: number, run: () => void): () => void;
}

export const systemClock: Clock = {
  now: () => performance.now(),
  after(milliseconds, run) {
    const timer = setTimeout(run, milliseconds).unref();
    return () => clearTimeout(timer);
  },
};

export function wait(clock: Clock, milliseconds: number): Promise<void> {
  return new Promise((resolve) => clock.after(milliseconds, resolve));
}
