import { createHash } from 'node:crypto';
import type { Duplex } from 'node:stream';

/** The same for every server: with it the client tells that it speaks with one of them. */
const GUID = '258EAFA5-E914-47DA-95CA-C5AB0DC85B11';

const websocketAccept = (key: string) =>
  createHash('sha1')
    .update(key + GUID)
    .digest('base64');

export function acceptUpgrade(socket: Duplex, key: string): void {
  const lines = [
    'HTTP/1.1 101 Switching Protocols',
    'Upgrade: websocket',
    'Connection: Upgrade',
    `Sec-WebSocket-Accept: ${websocketAccept(key)}`,
  ];
  socket.write(`${lines.join('\r\n')}\r\n\r\n`);
}

export function refuseUpgrade(socket: Duplex, status: string): void {
  socket.end(`HTTP/1.1 ${status}\r\n\r\n`, () => socket.destroy());
}
