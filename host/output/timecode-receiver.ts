import type { ReceivedTimecodeFrame } from '../../domain/audio/timecode';
import { ARTNET_PORT, parseArtTimeCodePacket } from './artnet';
import { type OpenUdpSocket, openUdpSocket } from './udp-socket';

interface ReceiverOptions {
  port?: number;
  address?: string;
  openSocket?: OpenUdpSocket;
  onError?(error: unknown): void;
  /** Gets what comes to the Art-Net port and is no timecode: the answers of nodes are among it. */
  onOtherPacket?(packet: Buffer): void;
}

/** Listens for Art-Net timecode until it is closed. */
export function createArtTimeCodeReceiver(
  onFrame: (frame: ReceivedTimecodeFrame) => void,
  options: ReceiverOptions = {},
): { close(): void } {
  const { port = ARTNET_PORT, address, openSocket = openUdpSocket, onOtherPacket } = options;
  let closed = false;
  const fail = (error: unknown) => {
    if (!closed) options.onError?.(error);
  };
  const opened = openSocket({
    port,
    address,
    shared: true,
    onError: fail,
    onPacket(packet, senderAddress) {
      if (closed) return;
      const frame = parseArtTimeCodePacket(packet);
      if (frame) onFrame({ ...frame, senderAddress });
      else onOtherPacket?.(packet);
    },
  });
  opened.catch(fail);
  return {
    close() {
      if (closed) return;
      closed = true;
      opened.then((socket) => socket.close()).catch(() => {});
    },
  };
}
