import { DmxSender, type UniverseBytes } from '../domain/output/sender';
import type { SenderMessage, SenderReport } from '../domain/output/sender-messages';
import { connectToLight, type SendFrames, sendThroughHost } from './light-connection';

// The page is no place for the sending timer: a busy desk would make its frames late. This worker gets them from the
// output engine and has a way of its own to the lamps.

let send: SendFrames = () => Promise.reject(new Error('Connecting to the output'));

const report = (message: SenderReport) => postMessage(message);

const sender = new DmxSender(
  (message) => send(message),
  {
    now: () => performance.now(),
    after(milliseconds, run) {
      const timer = setTimeout(run, milliseconds);
      return () => clearTimeout(timer);
    },
  },
  (status, errors) => report({ type: 'status', status, errors }),
);

let pulse: ReturnType<typeof setInterval> | undefined;

addEventListener('message', ({ data }: MessageEvent<SenderMessage<MessagePort>>) => {
  if (data.type === 'connect') {
    send =
      typeof data.host === 'string' ? connectToLight(data.host, () => sender.startAgain()) : sendThroughHost(data.host);
    data.engine.onmessage = ({ data: frames }: MessageEvent<UniverseBytes>) => sender.take(frames);
  } else if (data.type === 'frames') sender.take(data.frames);
  else if (data.type === 'settings') sender.configure(data.settings);
  else {
    clearInterval(pulse);
    pulse = data.period > 0 ? setInterval(() => report({ type: 'pulse' }), data.period) : undefined;
  }
});
