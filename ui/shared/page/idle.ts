/** What WebKit's pages get, which can't tell when they are idle. */
const WITHOUT_IDLE = { wait: 50, spare: 10 };

/** Runs as soon as the page has nothing else to do, at the latest after so many milliseconds. Answers with the way to cancel it. */
export function whenIdle(run: (idle: Pick<IdleDeadline, 'timeRemaining'>) => void, timeout?: number): () => void {
  if ('requestIdleCallback' in globalThis) {
    const request = requestIdleCallback(run, { timeout });
    return () => cancelIdleCallback(request);
  }
  const timer = setTimeout(() => {
    const start = performance.now();
    run({ timeRemaining: () => Math.max(0, WITHOUT_IDLE.spare - (performance.now() - start)) });
  }, WITHOUT_IDLE.wait);
  return () => clearTimeout(timer);
}
