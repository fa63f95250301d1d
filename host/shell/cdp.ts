import type { ChildProcess } from 'node:child_process';
import type { Readable, Writable } from 'node:stream';

// The browser's own protocol over two inherited pipes: JSON messages, each ended by a 0 byte. A pipe has no address, so
// nobody else can drive the application.

interface Reply {
  id?: number;
  method?: string;
  params?: Record<string, unknown>;
  sessionId?: string;
  result?: unknown;
  error?: { message: string };
}

interface Waiting {
  method: string;
  sessionId: string | undefined;
  resolve(result: unknown): void;
  reject(error: Error): void;
}

export interface AttachedTarget {
  sessionId: string;
  targetInfo: { targetId: string; type: string; url: string };
}

/** What is sent to and heard from one page, or from the browser itself. */
export class Session {
  private readonly listeners = new Map<string, Set<(params: never) => void>>();

  constructor(
    private readonly cdp: Cdp,
    private readonly id?: string,
  ) {}

  send<Result = unknown>(method: string, params: object = {}): Promise<Result> {
    return this.cdp.request(method, params, this.id) as Promise<Result>;
  }

  on<Params>(method: string, listener: (params: Params) => void): () => void {
    const set = this.listeners.get(method) ?? new Set();
    this.listeners.set(method, set.add(listener));
    return () => void set.delete(listener);
  }

  once<Params>(method: string, matches: (params: Params) => boolean = () => true): Promise<Params> {
    return new Promise((resolve) => {
      const stop = this.on<Params>(method, (params) => {
        if (!matches(params)) return;
        stop();
        resolve(params);
      });
    });
  }

  emit(method: string, params: object) {
    for (const listener of [...(this.listeners.get(method) ?? [])]) (listener as (params: object) => void)(params);
  }
}

export class Cdp {
  readonly browser = new Session(this);
  private readonly sessions = new Map<string, Session>();
  private readonly waiting = new Map<number, Waiting>();
  private readonly input: Writable;
  private unfinished: Buffer[] = [];
  private lastId = 0;
  private ended = false;

  constructor(child: ChildProcess) {
    this.input = child.stdio[3] as Writable;
    this.input.on('error', () => {});
    (child.stdio[4] as Readable).on('data', (data: Buffer) => this.read(data)).on('error', () => {});
  }

  session(id: string): Session {
    const session = this.sessions.get(id) ?? new Session(this, id);
    this.sessions.set(id, session);
    return session;
  }

  request(method: string, params: object, sessionId?: string): Promise<unknown> {
    if (this.ended) return Promise.reject(new Error('The browser has ended'));
    const id = ++this.lastId;
    this.input.write(`${JSON.stringify({ id, method, params, sessionId })}\0`);
    return new Promise((resolve, reject) => this.waiting.set(id, { method, sessionId, resolve, reject }));
  }

  /** Lets go of everybody who still waits for an answer. */
  end() {
    this.ended = true;
    for (const waiting of this.waiting.values()) waiting.reject(new Error('The browser has ended'));
    this.waiting.clear();
  }

  private read(data: Buffer) {
    let start = 0;
    for (let end = data.indexOf(0); end >= 0; end = data.indexOf(0, start)) {
      const message = Buffer.concat([...this.unfinished, data.subarray(start, end)]);
      this.unfinished = [];
      start = end + 1;
      this.receive(JSON.parse(message.toString()));
    }
    if (start < data.length) this.unfinished.push(data.subarray(start));
  }

  private receive({ id, method, params, sessionId, result, error }: Reply) {
    if (id !== undefined) {
      const waiting = this.waiting.get(id);
      this.waiting.delete(id);
      if (error) waiting?.reject(new Error(`${waiting.method}: ${error.message}`));
      else waiting?.resolve(result);
      return;
    }
    if (!method) return;
    if (method === 'Target.detachedFromTarget') this.forget(String(params?.sessionId));
    const session = sessionId ? this.sessions.get(sessionId) : this.browser;
    session?.emit(method, params ?? {});
  }

  // A page that has gone answers nothing any more.
  private forget(sessionId: string) {
    this.sessions.delete(sessionId);
    for (const [id, waiting] of this.waiting) {
      if (waiting.sessionId !== sessionId) continue;
      this.waiting.delete(id);
      waiting.reject(new Error(`${waiting.method}: the page has gone`));
    }
  }
}
