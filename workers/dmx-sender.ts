import { type DmxFrameAnswer, FRAME_CHANNEL } from '../domain/output/frame-message';
import { DmxSender, type UniverseBytes } from '../domain/output/sender';
import type { SenderMessage, SenderReport } from '../domain/output/sender-messages';

// The page is no place for the sending timer: a busy desk would make its frames late. This worker gets them from the
// output engine and has a way of its own to the host.

interface HostReply {
  id: number;
  result?: DmxFrameAnswer;
  error?: string;
}

const waiting = new Map<number, { resolve(answer: DmxFrameAnswer): void; reject(error: Error): void }>();
let host: MessagePort | undefined;
let lastId = 0;

const report = (message: SenderReport) => postMessage(message);

const sender = new DmxSender(
  (message) =>
    new Promise((resolve, reject) => {
      lastId += 1;
      waiting.set(lastId, { resolve, reject });
      host?.postMessage({ id: lastId, channel: FRAME_CHANNEL, args: [message] }, [message.buffer]);
    }),
  {
    now: () => performance.now(),
    after(milliseconds, run) {
      const timer = setTimeout(run, milliseconds);
      return () => clearTimeout(timer);
    },
  },
  (status, errors) => report({ type: 'status', status, errors }),
);

function receive({ data: { id, result, error } }: MessageEvent<HostReply>): void {
  const caller = waiting.get(id);
  waiting.delete(id);
  if (result) caller?.resolve(result);
  else caller?.reject(new Error(error ?? 'The host did not answer'));
}

let pulse: ReturnType<typeof setInterval> | undefined;

addEventListener('message', ({ data }: MessageEvent<SenderMessage<MessagePort>>) => {
  if (data.type === 'connect') {
    host = data.host;
    host.onmessage = receive;
    data.engine.onmessage = ({ data: frames }: MessageEvent<UniverseBytes>) => sender.take(frames);
  } else if (data.type === 'frames') sender.take(data.frames);
  else if (data.type === 'settings') sender.configure(data.settings);
  else {
    clearInterval(pulse);
    pulse = data.period > 0 ? setInterval(() => report({ type: 'pulse' }), data.period) : undefined;
  }
});
