import { once } from 'node:events';
import type { AddressInfo } from 'node:net';
import { expect, test } from 'vitest';
import { WebSocket, WebSocketServer } from 'ws';
import { serveConnection } from './connection';
import { frames } from './wire';

test('a large show on its way leaves time for everything else', async () => {
  const server = new WebSocketServer({ port: 0, host: '127.0.0.1', perMessageDeflate: false });
  await once(server, 'listening');
  let turns = 0;
  const arrived = new Promise((resolve) => {
    server.on('connection', (socket) => serveConnection(socket, async () => resolve(turns)));
  });
  const page = new WebSocket(`ws://127.0.0.1:${(server.address() as AddressInfo).port}`);
  await once(page, 'open');

  const pieces = [...frames({ channel: 'save', body: [new Uint8Array(16 * 1024 * 1024)] })];
  for (const piece of pieces) page.send(piece);
  const count = () => {
    turns += 1;
    if (page.readyState === page.OPEN) setImmediate(count);
  };
  count();
  // One for each piece, in which a frame of light can leave.
  expect(await arrived).toBeGreaterThan(pieces.length - 3);
  page.terminate();
  server.close();
});
