import type { OutputEngineRequest } from '../domain/engine/wire/messages';
import { OutputWorkerHost } from '../domain/engine/wire/output-worker';
import { warmUpEngine } from '../domain/engine/wire/warm-up';
import type { SendFramesMessage } from '../domain/output/sender-messages';

warmUpEngine();
const host = new OutputWorkerHost();

/** The way to the worker that puts light on the wire: it does not pass through the page. */
let sender: MessagePort | undefined;

addEventListener('message', ({ data, ports }: MessageEvent<OutputEngineRequest | SendFramesMessage>) => {
  if (data.type === 'send-frames') {
    sender = ports[0];
    return;
  }
  const { reply, transfer } = host.answer(data);
  const frames = sender && host.copyFrames(reply);
  if (frames) sender?.postMessage(frames, [frames.channels.buffer]);
  postMessage(reply, { transfer });
});
