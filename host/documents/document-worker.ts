import { parentPort, workerData } from 'node:worker_threads';
import { isRecord } from '../../domain/core/maps';
import { explain } from '../files';
import { DocumentStore } from './document-store';
import { type Answer, type Call, ownMemory } from './document-thread';

const store = new DocumentStore(workerData.userData);

parentPort?.on('message', async ({ id, method, args }: Call) => {
  const answer: Answer = { id };
  try {
    const run = store[method] as (...args: unknown[]) => Promise<unknown>;
    answer.result = await run.apply(store, args);
  } catch (error) {
    answer.error = explain(error);
  }
  const { result } = answer;
  parentPort?.postMessage(answer, ownMemory(isRecord(result) ? Object.values(result) : []));
});
