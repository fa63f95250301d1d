import type { LevelsMessage, OutputEngineRequest } from '../domain/engine/wire/messages';
import { OutputWorkerHost } from '../domain/engine/wire/output-worker';
import { warmUpEngine } from '../domain/engine/wire/warm-up';
import type { UniverseBytes } from '../domain/output/sender';
import type { SendFramesMessage } from '../domain/output/sender-messages';

warmUpEngine();
const host = new OutputWorkerHost();

/** The way to the worker that puts light on the wire: it does not pass through the page. */
let sender: MessagePort | undefined;

const send = (frames: UniverseBytes | undefined) => frames && sender?.postMessage(frames, [frames.channels.buffer]);

type Message = OutputEngineRequest | LevelsMessage | SendFramesMessage;

addEventListener('message', ({ data, ports }: MessageEvent<Message>) => {
  if (data.type === 'send-frames') {
    sender = ports[0];
    return;
  }
  if (data.type === 'levels') {
    send(host.calculateAhead(data));
    return;
  }
  const { reply, transfer } = host.answer(data);
  if (sender) send(host.copyFrames(reply));
  postMessage(reply, { transfer });
});
