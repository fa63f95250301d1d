import type { OutputEngineRequest } from '../domain/engine/wire/messages';
import { OutputWorkerHost } from '../domain/engine/wire/output-worker';
import { warmUpEngine } from '../domain/engine/wire/warm-up';

warmUpEngine();
const host = new OutputWorkerHost();

addEventListener('message', ({ data }: MessageEvent<OutputEngineRequest>) => {
  if (data.type !== 'calculate') return;
  const { reply, transfer } = host.answer(data);
  postMessage(reply, { transfer });
});
