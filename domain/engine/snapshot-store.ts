import type { OutputEngineResult } from './runtime';

/** One result of the output engine, as the window's views share it. */
export interface OutputSnapshot<Result = OutputEngineResult> {
  snapshot: Result;
  /** Milliseconds on a clock that never jumps. */
  publishedAt: number;
  /** 1 for the first one. */
  revision: number;
}

type Listener<Result> = (snapshot: OutputSnapshot<Result>) => void;

/** The display frames of the page. */
export interface DisplayFrames {
  request(callback: () => void): number;
  cancel(id: number): void;
}

/** Holds the latest result and tells everybody who draws it. */
export class OutputSnapshotStore<Result = OutputEngineResult> {
  private readonly listeners = new Set<Listener<Result>>();
  private current?: OutputSnapshot<Result>;
  private revision = 0;

  constructor(private readonly displayFrames: DisplayFrames = pageFrames) {}

  getSnapshot(): OutputSnapshot<Result> | undefined {
    return this.current;
  }

  publish(snapshot: Result, time = performance.now()): OutputSnapshot<Result> {
    this.revision++;
    const published = { snapshot, publishedAt: time, revision: this.revision };
    this.current = published;
    for (const listener of this.listeners) listener(published);
    return published;
  }

  subscribe(listener: Listener<Result>, emitCurrent = true): () => void {
    this.listeners.add(listener);
    if (emitCurrent && this.current) listener(this.current);
    return () => {
      this.listeners.delete(listener);
    };
  }

  /** Calls at most once for each display frame, with the newest snapshot. */
  subscribeAnimationFrame(listener: Listener<Result>): () => void {
    let latest: OutputSnapshot<Result> | undefined;
    let frame: number | undefined;
    const unsubscribe = this.subscribe((snapshot) => {
      latest = snapshot;
      frame ??= this.displayFrames.request(() => {
        const newest = latest;
        frame = undefined;
        latest = undefined;
        if (newest) listener(newest);
      });
    });
    return () => {
      unsubscribe();
      if (frame !== undefined) this.displayFrames.cancel(frame);
      frame = undefined;
      latest = undefined;
    };
  }
}

interface FrameFunctions {
  requestAnimationFrame(callback: () => void): number;
  cancelAnimationFrame(id: number): void;
}

const page = globalThis as unknown as FrameFunctions;
const pageFrames: DisplayFrames = {
  request: (callback) => page.requestAnimationFrame(callback),
  cancel: (id) => page.cancelAnimationFrame(id),
};

/** The one store of the window. */
export const sharedOutputSnapshotStore = new OutputSnapshotStore();
