import { inSlices, type Steps } from '../../domain/core/steps';

/** Time as the page sees it. Tests pass one that they move by hand. */
export interface Clock {
  /** Milliseconds since 1970. */
  now(): number;
  /** Milliseconds that never go back. */
  monotonic(): number;
  /** Each of these answers with the way to cancel it. */
  after(milliseconds: number, run: () => void): () => void;
  every(milliseconds: number, run: () => void): () => void;
  frame(run: (timestamp: number) => void): () => void;
  /** Long work, with turns for everybody else in between. */
  inSlices<Result>(steps: Steps<Result>): Promise<Result>;
}

export const pageClock: Clock = {
  now: () => Date.now(),
  monotonic: () => performance.now(),
  after(milliseconds, run) {
    const timer = setTimeout(run, milliseconds);
    return () => clearTimeout(timer);
  },
  every(milliseconds, run) {
    const timer = setInterval(run, milliseconds);
    return () => clearInterval(timer);
  },
  frame(run) {
    const request = requestAnimationFrame(run);
    return () => cancelAnimationFrame(request);
  },
  inSlices,
};
