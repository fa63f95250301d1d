import type { Clock } from '../../../app/clock';

const STEP_MS = 1000 / 30;

/**
 * Runs something that moves thirty times a second, until a step answers that it is over. It goes on while the window is
 * minimised: the lights are not in the window. Answers with the way to stop it.
 */
export function keepMoving(clock: Clock, step: () => boolean): () => void {
  let due = clock.monotonic();
  let cancel = () => {};
  let stopped = false;
  const wait = (now: number) => {
    // Timers come late; the next one makes up for it, unless the page was busy for long.
    due = Math.max(due + STEP_MS, now + STEP_MS / 2);
    cancel = clock.after(due - now, frame);
  };
  const frame = () => {
    const now = clock.monotonic();
    if (!step() && !stopped) wait(now);
  };
  wait(due);
  return () => {
    stopped = true;
    cancel();
  };
}

/** The same, with the first step at once. Each is told how many seconds have gone by. */
export function runFrames(clock: Clock, step: (seconds: number) => boolean): () => void {
  const startedAt = clock.monotonic();
  const next = () => step((clock.monotonic() - startedAt) / 1000);
  return next() ? () => {} : keepMoving(clock, next);
}
