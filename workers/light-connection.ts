import { type DmxFrameAnswer, FRAME_CHANNEL } from '../domain/output/frame-message';

/** Hands over the frames of one tick; the answer says what became of them. */
export type SendFrames = (message: Uint8Array<ArrayBuffer>) => Promise<DmxFrameAnswer>;

interface Waiting {
  resolve(answer: DmxFrameAnswer): void;
  reject(error: Error): void;
}

/**
 * Straight to the process that drives the lamps. It answers in the order in which it was asked, and may start anew:
 * `onOpen` hears of each connection.
 */
export function connectToLight(address: string, onOpen: () => void): SendFrames {
  let waiting: Waiting[] = [];
  let socket = open();

  function open(): WebSocket {
    const opened = new WebSocket(address);
    // A process that dies before it has answered leaves the connection open and silent.
    const late = setTimeout(() => opened.close(), 1000);
    opened.onopen = () => {
      clearTimeout(late);
      onOpen();
    };
    opened.onmessage = ({ data }) => waiting.shift()?.resolve(JSON.parse(data));
    opened.onclose = () => {
      for (const { reject } of waiting) reject(new Error('The connection to the output was interrupted'));
      waiting = [];
      setTimeout(() => {
        socket = open();
      }, 100);
    };
    return opened;
  }

  return (message) =>
    new Promise((resolve, reject) => {
      if (socket.readyState !== WebSocket.OPEN) return reject(new Error('Connecting to the output'));
      waiting.push({ resolve, reject });
      socket.send(message);
    });
}

interface HostReply {
  id: number;
  result?: DmxFrameAnswer;
  error?: string;
}

/** Through a host that drives the lamps itself. */
export function sendThroughHost(host: MessagePort): SendFrames {
  const waiting = new Map<number, Waiting>();
  let lastId = 0;
  host.onmessage = ({ data: { id, result, error } }: MessageEvent<HostReply>) => {
    const caller = waiting.get(id);
    waiting.delete(id);
    if (result) caller?.resolve(result);
    else caller?.reject(new Error(error ?? 'The host did not answer'));
  };
  return (message) =>
    new Promise((resolve, reject) => {
      lastId += 1;
      waiting.set(lastId, { resolve, reject });
      host.postMessage({ id: lastId, channel: FRAME_CHANNEL, args: [message] }, [message.buffer]);
    });
}
