import type { Clock } from '../../../app/clock';

const STEP_MS = 1000 / 30;

/**
 * Runs something that moves, at once and then thirty times a second, until a step answers that it is over. It goes on
 * while the window is minimised: the lights are not in the window. Answers with the way to stop it.
 */
export function runFrames(clock: Clock, step: (seconds: number) => boolean): () => void {
  const startedAt = clock.monotonic();
  let due = startedAt;
  let cancel: (() => void) | undefined;
  let stopped = false;
  const frame = () => {
    const now = clock.monotonic();
    if (step((now - startedAt) / 1000) || stopped) return;
    // Timers come late; the next one makes up for it, unless the page was busy for long.
    due = Math.max(due + STEP_MS, now + STEP_MS / 2);
    cancel = clock.after(due - now, frame);
  };
  frame();
  return () => {
    stopped = true;
    cancel?.();
  };
}
