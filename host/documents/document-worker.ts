import { parentPort, workerData } from 'node:worker_threads';
import { isRecord } from '../../domain/core/maps';
import { explain } from '../files';
import { answerCall, type Call } from '../remote-calls';
import { DocumentStore } from './document-store';
import { ownMemory } from './document-thread';

const store = new DocumentStore(workerData.userData);

parentPort?.on('message', async (call: Call) => {
  const answer = await answerCall(store, call, explain);
  const { result } = answer;
  parentPort?.postMessage(answer, ownMemory(isRecord(result) ? Object.values(result) : []));
});
