/** The part of a worker for files that is used here. */
export interface FileWorker<Request, Reply> {
  postMessage(message: Request, transfer?: Transferable[]): void;
  addEventListener(type: 'message', listener: (event: { data: Reply }) => void): void;
  addEventListener(type: 'error', listener: (event: { message?: string }) => void): void;
  terminate(): void;
}

/** Asks a worker that does one thing and then ends. `take` gets everything that it says. */
export async function answerOf<Reply, Answer>(
  worker: FileWorker<never, Reply>,
  failure: string,
  take: (reply: Reply, resolve: (answer: Answer) => void, reject: (error: Error) => void) => void,
  ask: () => unknown,
): Promise<Answer> {
  try {
    const answer = new Promise<Answer>((resolve, reject) => {
      worker.addEventListener('message', ({ data }) => take(data, resolve, reject));
      worker.addEventListener('error', ({ message }) => {
        console.warn('The worker for scene files has failed:', message);
        reject(new Error(failure));
      });
    });
    return (await Promise.all([answer, ask()]))[0];
  } finally {
    // It holds the whole file, unpacked.
    worker.terminate();
  }
}
