import type { EmptyPages } from './empty-pages';
import type { BrowserWindow } from './window';

interface RelayRequest {
  id: number;
  /** Absent for the browser itself. */
  windowId?: string;
  method: string;
  params?: object;
}

export interface RelayAnswer {
  id: number;
  result?: unknown;
  error?: string;
}

/**
 * Lets the test that started this process play the operator. It speaks over the channel that it gave the process at its
 * birth, which nobody else can reach, and only when it also said so in the environment.
 */
export function relayTests(windows: () => BrowserWindow[], pages: EmptyPages): void {
  if (process.env.KESTRANE_TEST_RELAY !== '1' || !process.send) return;
  const send = async ({ windowId, method, params }: RelayRequest): Promise<unknown> => {
    if (method === 'windows') return windows().flatMap(({ id, ready }) => (ready ? id : []));
    if (windowId === undefined) return (await pages.running()).session.send(method, params);
    return windows()
      .find(({ id }) => id === windowId)
      ?.session.send(method, params);
  };
  // A test that was broken off leaves nothing running.
  process.once('disconnect', () => process.exit(1));
  process.on('message', (request: RelayRequest) => {
    const answer = (outcome: object) => process.connected && process.send?.({ id: request.id, ...outcome });
    send(request).then(
      (result) => answer({ result }),
      (error: Error) => answer({ error: error.message }),
    );
  });
}
