import type { Socket } from 'node:net';
import { WebSocketServer } from 'ws';
import { FRAME_CHANNEL } from '../../domain/output/frame-message';
import { keepRunning } from '../keep-running';
import { answerCall } from '../remote-calls';
import { APPLICATION_NAME } from '../settings/build';
import { serveConnection } from '../shell/connection';
import { createLight } from './light';
import type { LightMessage } from './light-process';
import { systemSockets } from './system-sockets';

// The process that drives the lamps.

process.title = `${APPLICATION_NAME} light`;
keepRunning();
// The host says when it is over, also after Ctrl+C in a terminal, and takes this process with it however it ends itself.
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => {});
process.on('disconnect', () => process.exit());

const light = createLight(systemSockets());
const server = new WebSocketServer({ noServer: true, perMessageDeflate: false });

process.on('message', async (message: LightMessage, socket?: Socket) => {
  if ('method' in message) return process.send?.(await answerCall(light, message));
  if (!socket) return; // The page has gone meanwhile.
  const { request, head } = message;
  server.handleUpgrade(request as never, socket, Buffer.from(head), (page) => {
    serveConnection(page, async (channel, [frames]) => {
      if (channel !== FRAME_CHANNEL || !(frames instanceof Uint8Array)) throw new Error('Only light may come here');
      return light.sendFrameMessage(frames);
    });
  });
});
