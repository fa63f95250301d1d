import { messageOf } from '../../../domain/core/text';
import { connect } from './connection';

interface Request {
  id?: number;
  channel: string;
  args: unknown[];
}

export interface PortStart {
  address: string;
  port: MessagePort;
}

/** A small worker that keeps a connection of its own to the host, so that a busy page can't hold it up. */
export default function portWorker(): void {
  const start = ({ data: { address, port } }: MessageEvent<PortStart>) => {
    const connection = connect(address);
    port.onmessage = async ({ data: { id, channel, args } }: MessageEvent<Request>) => {
      if (id === undefined) return connection.notify(channel, args);
      try {
        port.postMessage({ id, result: await connection.invoke(channel, args) });
      } catch (error) {
        port.postMessage({ id, error: messageOf(error) });
      }
    };
  };
  addEventListener('message', start, { once: true });
}
