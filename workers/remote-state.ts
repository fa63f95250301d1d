import { messageOf } from '../domain/core/text';
import type { RemoteStateOrder } from '../domain/remote/state/orders';
import { RemoteStateWriter } from '../domain/remote/state/state-writer';

const writer = new RemoteStateWriter();

/** The picture of a large show has megabytes: it never passes through the page. */
let host: MessagePort | undefined;
let channel = '';
let lastId = 0;

const done = (error?: string) => postMessage({ error });

addEventListener(
  'message',
  ({ data, ports }: MessageEvent<RemoteStateOrder | { type: 'connect'; channel: string }>) => {
    if (data.type === 'connect') {
      host = ports[0];
      channel = data.channel;
      if (host) host.onmessage = ({ data: answer }: MessageEvent<{ error?: string }>) => done(answer.error);
      return;
    }
    try {
      const state = writer.write(data);
      host?.postMessage({ id: ++lastId, channel, args: [state] }, [state.json.buffer]);
    } catch (error) {
      done(messageOf(error));
    }
  },
);
