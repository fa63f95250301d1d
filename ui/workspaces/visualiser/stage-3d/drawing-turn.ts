/**
 * Where a processor does the work of a graphics card, a page that shows a picture waits for whatever else is being drawn.
 * So the views of all windows draw one after the other, in the order in which they ask.
 */
export class DrawingTurn {
  private state: 'none' | 'asked' | 'come' | 'taken' = 'none';
  private leave = () => {};

  /** `come` is called when it is this view's turn. */
  constructor(private readonly come: () => void) {}

  /** Answers whether a picture may be drawn now, once for each turn. Who is refused is called. */
  take(): boolean {
    if (this.state === 'come') {
      this.state = 'taken';
      return true;
    }
    if (this.state === 'taken') this.end();
    if (this.state === 'none') this.ask();
    return false;
  }

  /** To be called by whoever draws nothing more, or has no time for it: all others wait. */
  end(): void {
    this.state = 'none';
    this.leave();
    this.leave = () => {};
  }

  private ask(): void {
    const given = new AbortController();
    const ended = new Promise<void>((resolve) => {
      this.leave = () => {
        given.abort();
        resolve();
      };
    });
    this.state = 'asked';
    const begin = () => {
      // It may have been given back while it was on its way.
      if (given.signal.aborted) return;
      this.state = 'come';
      this.come();
      return ended;
    };
    const { locks } = navigator as { locks?: LockManager };
    if (locks) locks.request('kestrane-stage-drawing', { signal: given.signal }, begin).catch(() => undefined);
    // A page from another computer may have none, and then draws whenever it likes.
    else void begin();
  }
}
