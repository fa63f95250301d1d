import { Assembler, frames, type Message } from '../wire';

export type Connection = ReturnType<typeof connect>;

/** One connection of a page or worker to the host. It comes back by itself when the browser's network process fails. */
export function connect(address: string) {
  const waiting = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>();
  const listeners = new Map<string, Set<(payload: unknown) => void>>();
  let lastId = 0;
  let unsent: Message[] = [];
  let socket = open();

  function open() {
    const decoder = new TextDecoder();
    const assembler = new Assembler((bytes) => JSON.parse(decoder.decode(bytes)));
    const opened = new WebSocket(address);
    opened.binaryType = 'arraybuffer';
    opened.onopen = () => {
      for (const message of unsent) send(message);
      unsent = [];
    };
    opened.onmessage = ({ data }) => {
      const message = assembler.take(typeof data === 'string' ? data : new Uint8Array(data));
      if (message) receive(message);
    };
    opened.onclose = () => {
      for (const { reject } of waiting.values()) reject(new Error('The connection to the host was interrupted'));
      waiting.clear();
      unsent = [];
      setTimeout(() => {
        socket = open();
      }, 100);
    };
    return opened;
  }

  function send(message: Message) {
    if (socket.readyState === WebSocket.OPEN) for (const frame of frames(message)) socket.send(frame);
    else unsent.push(message);
  }

  function receive({ id, channel, body, error }: Message) {
    if (channel !== undefined) {
      for (const listener of [...(listeners.get(channel) ?? [])]) listener(body);
      return;
    }
    const caller = waiting.get(id ?? 0);
    waiting.delete(id ?? 0);
    if (error === undefined) caller?.resolve(body);
    else caller?.reject(new Error(error));
  }

  return {
    invoke(channel: string, args: unknown[]): Promise<unknown> {
      const id = ++lastId;
      return new Promise((resolve, reject) => {
        waiting.set(id, { resolve, reject });
        send({ id, channel, body: args });
      });
    },
    notify(channel: string, args: unknown[]) {
      send({ channel, body: args });
    },
    on(channel: string, listener: (payload: unknown) => void): () => void {
      const own = (payload: unknown) => listener(payload);
      const set = listeners.get(channel) ?? new Set();
      listeners.set(channel, set.add(own));
      return () => void set.delete(own);
    },
  };
}
