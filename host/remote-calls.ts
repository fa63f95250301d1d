import { messageOf } from '../domain/core/text';

/** A call of a method of an object that lives in another thread or process. */
export interface Call {
  id: number;
  method: string;
  args: unknown[];
}

export interface Answer {
  id: number;
  result?: unknown;
  error?: string;
}

/** The calling side. */
export class RemoteCalls<Remote extends object> {
  private nextId = 1;
  private readonly waiting = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>();
  /** The methods of the object over there. */
  readonly remote: Remote;

  constructor(post: (call: Call) => void) {
    const call =
      (method: string) =>
      (...args: unknown[]) =>
        new Promise((resolve, reject) => {
          const id = this.nextId++;
          this.waiting.set(id, { resolve, reject });
          post({ id, method, args });
        });
    this.remote = new Proxy({} as Remote, {
      get: (_, method) => (typeof method === 'symbol' || method === 'then' ? undefined : call(method)),
    });
  }

  get areWaiting(): boolean {
    return this.waiting.size > 0;
  }

  receive({ id, result, error }: Answer): void {
    const caller = this.waiting.get(id);
    this.waiting.delete(id);
    if (error === undefined) caller?.resolve(result);
    else caller?.reject(new Error(error));
  }

  /** Nobody is there any more to answer. */
  fail(reason: string): void {
    for (const { reject } of this.waiting.values()) reject(new Error(reason));
    this.waiting.clear();
  }
}

/** The side that has the object. */
export async function answerCall(object: object, { id, method, args }: Call, explain = messageOf): Promise<Answer> {
  try {
    const run = (object as Record<string, (...args: unknown[]) => unknown>)[method];
    return { id, result: await run?.apply(object, args) };
  } catch (error) {
    return { id, error: explain(error) };
  }
}
