/** A device that hangs must not keep the application open. What it holds ends with the process. */
const LONGEST_STOP_MS = 5000;

/** The one-time release of sockets, ports and helper programs. Whoever opens one adds its end here. */
export class RuntimeShutdown {
  private readonly first: { warning: string; stop: () => unknown }[] = [];
  private readonly tasks: (() => unknown)[] = [];
  private run: Promise<void> | null = null;

  /** Stopped at once, before anything is waited for. */
  addImmediate(warning: string, stop: () => unknown): void {
    this.first.push({ warning, stop });
  }

  /** Stopped together with the others, and waited for. */
  add(stop: () => unknown): void {
    this.tasks.push(stop);
  }

  get started(): boolean {
    return this.run !== null;
  }

  /** Never fails, never runs twice, and always ends. */
  start(): Promise<void> {
    this.run ??= this.stopAll();
    return this.run;
  }

  private async stopAll(): Promise<void> {
    for (const { warning, stop } of this.first) {
      attempt(stop).catch((error) => console.warn(warning, error));
    }
    const late = new Promise<void>((resolve) => setTimeout(resolve, LONGEST_STOP_MS).unref());
    const outcomes = await Promise.race([Promise.allSettled(this.tasks.map(attempt)), late]);
    if (!outcomes) console.warn('Runtime shutdown task failed:', 'one of them does not end');
    for (const outcome of outcomes ?? []) {
      if (outcome.status === 'rejected') console.warn('Runtime shutdown task failed:', outcome.reason);
    }
  }
}

async function attempt(stop: () => unknown): Promise<void> {
  await stop();
}
