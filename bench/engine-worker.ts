// The output worker as a thread of Node.js.

import { parentPort } from 'node:worker_threads';
import type { OutputEngineRequest } from '../domain/engine-worker/messages';
import { OutputWorkerHost } from '../domain/engine-worker/output-worker';
import { warmUpEngine } from '../domain/engine-worker/warm-up';

// Done before the listener below exists: requests that arrive meanwhile wait in the port's queue,
// so the first answer comes from an engine already warmed up.
warmUpEngine();
const host = new OutputWorkerHost();

parentPort?.on('message', (request: OutputEngineRequest) => {
  const { reply, transfer } = host.answer(request);
  parentPort?.postMessage(reply, transfer);
});
