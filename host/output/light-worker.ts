import type { Socket } from 'node:net';
import { constants, setPriority } from 'node:os';
import { type WebSocket, WebSocketServer } from 'ws';
import { keepRunning } from '../keep-running';
import { answerCall } from '../remote-calls';
import { APPLICATION_NAME } from '../settings/build';
import { createLight } from './light';
import type { LightMessage } from './light-process';
import { systemSockets } from './system-sockets';

// The process that drives the lamps.

process.title = `${APPLICATION_NAME} light`;
keepRunning();
try {
  setPriority(constants.priority.PRIORITY_HIGH);
} catch {
  // Linux and macOS allow it to few users.
}
// The host says when it is over, also after Ctrl+C in a terminal, and takes this process with it however it ends itself.
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => {});
process.on('disconnect', () => process.exit());
// A name that is being looked up would keep the process for many seconds, and with it the USB interfaces.
process.on('exit', () => process.kill(process.pid, 'SIGKILL'));

const [, , sourceId = ''] = process.argv;
const light = createLight({ ...systemSockets(), sourceId: Buffer.from(sourceId, 'hex') });
const server = new WebSocketServer({ noServer: true, perMessageDeflate: false });

process.on('message', async (message: LightMessage, socket?: Socket) => {
  if ('method' in message) return process.send?.(await answerCall(light, message));
  if (!socket) return; // The page has gone meanwhile.
  const { request, head } = message;
  server.handleUpgrade(request as never, socket, Buffer.from(head), serve);
});

/**
 * Takes the frames of the page's sending worker, and answers in the same order. Each message has the whole light: when
 * several have waited for this process, only the newest goes out.
 */
function serve(page: WebSocket): void {
  let answered: Promise<unknown> = Promise.resolve();
  let waiting: Buffer[] = [];
  const send = () => {
    const messages = waiting;
    waiting = [];
    const answer = Promise.resolve(light.sendFrameMessage(messages.at(-1) as Buffer));
    answered = answered.then(async () => {
      const text = JSON.stringify(await answer);
      for (const _ of messages) page.send(text);
    });
    answered.catch((error) => {
      console.error('Light that makes no sense ended the connection of a page:', error);
      page.terminate();
    });
  };
  page.on('error', () => {});
  page.on('message', (frames: Buffer) => {
    if (waiting.push(frames) === 1) setImmediate(send);
  });
}
