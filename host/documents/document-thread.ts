import { Worker } from 'node:worker_threads';
import { type Answer, RemoteCalls } from '../remote-calls';
import type { DocumentStore } from './document-store';

/** The store's methods, answered by its thread. Bytes given to it are handed over: the caller's own become empty. */
export type Documents = Pick<DocumentStore, keyof DocumentStore>;

const LEAST_BETWEEN_LOSSES = 60_000;

/**
 * Parsing and hashing a large show takes longer than the gap between two frames of light, so the host's main thread
 * leaves it to this one. When the thread dies, the calls it had fail and the next call starts another.
 */
export class DocumentThread {
  private worker: Worker | null = null;
  private readonly calls = new RemoteCalls<Documents>((call) => {
    this.worker ??= this.start();
    this.worker.postMessage(call, ownMemory(call.args));
  });
  readonly documents = this.calls.remote;
  /** Called when the thread has died, but not again and again for a show that kills it. */
  onLost = () => {};
  private lostAt = Number.NEGATIVE_INFINITY;

  constructor(
    private readonly entry: URL,
    private readonly userData: string,
  ) {}

  /** Lets it finish what it has, for some seconds at most. */
  async close(): Promise<void> {
    const latest = Date.now() + 5000;
    while (this.calls.areWaiting && Date.now() < latest) await new Promise((resolve) => setTimeout(resolve, 10));
    const { worker } = this;
    this.worker = null;
    await worker?.terminate();
  }

  private start(): Worker {
    const worker = new Worker(this.entry, {
      workerData: { userData: this.userData },
      // A show of a few hundred megabytes is several times that while it is parsed.
      resourceLimits: { maxOldGenerationSizeMb: 8192 },
    });
    worker.on('message', (answer: Answer) => this.calls.receive(answer));
    worker.on('error', (error) => console.error('The document thread failed:', error));
    worker.on('exit', () => {
      if (this.worker !== worker) return;
      this.worker = null;
      this.calls.fail('The document could not be processed');
      const now = performance.now();
      if (now - this.lostAt > LEAST_BETWEEN_LOSSES) this.onLost();
      this.lostAt = now;
    });
    return worker;
  }
}

/** What can move to the other thread instead of being copied. */
export function ownMemory(values: unknown[]): ArrayBuffer[] {
  const buffers = values.flat().flatMap((value) => {
    if (!(value instanceof Uint8Array) || !(value.buffer instanceof ArrayBuffer)) return [];
    return value.byteLength === value.buffer.byteLength ? [value.buffer] : [];
  });
  return [...new Set(buffers)];
}
