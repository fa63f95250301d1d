import { Worker } from 'node:worker_threads';
import type { DocumentStore } from './document-store';

/** The store's methods, answered by its thread. Bytes given to it are handed over: the caller's own become empty. */
export type Documents = Pick<DocumentStore, keyof DocumentStore>;

export interface Call {
  id: number;
  method: keyof DocumentStore;
  args: unknown[];
}

export interface Answer {
  id: number;
  result?: unknown;
  error?: string;
}

/**
 * Parsing and hashing a large show takes longer than the gap between two frames of light, so the host's main thread
 * leaves it to this one. When the thread dies, the calls it had fail and the next call starts another.
 */
export class DocumentThread {
  private worker: Worker | null = null;
  private nextId = 1;
  private readonly waiting = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>();
  readonly documents: Documents;

  constructor(
    private readonly entry: URL,
    private readonly userData: string,
  ) {
    this.documents = new Proxy({} as Documents, {
      get: (_, method) => (method === 'then' ? undefined : this.method(method as keyof DocumentStore)),
    });
  }

  /** Lets it finish what it has, for some seconds at most. */
  async close(): Promise<void> {
    const latest = Date.now() + 5000;
    while (this.waiting.size > 0 && Date.now() < latest) await new Promise((resolve) => setTimeout(resolve, 10));
    await this.worker?.terminate();
  }

  private method(method: keyof DocumentStore) {
    return (...args: unknown[]) =>
      new Promise((resolve, reject) => {
        const id = this.nextId++;
        this.waiting.set(id, { resolve, reject });
        this.worker ??= this.start();
        this.worker.postMessage({ id, method, args } satisfies Call, ownMemory(args));
      });
  }

  private start(): Worker {
    const worker = new Worker(this.entry, {
      workerData: { userData: this.userData },
      // A show of a few hundred megabytes is several times that while it is parsed.
      resourceLimits: { maxOldGenerationSizeMb: 8192 },
    });
    worker.on('message', ({ id, result, error }: Answer) => {
      const call = this.waiting.get(id);
      this.waiting.delete(id);
      if (error === undefined) call?.resolve(result);
      else call?.reject(new Error(error));
    });
    worker.on('error', (error) => console.error('The document thread failed:', error));
    worker.on('exit', () => {
      if (this.worker !== worker) return;
      this.worker = null;
      for (const call of this.waiting.values()) call.reject(new Error('The document could not be processed'));
      this.waiting.clear();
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
