import type { Server } from 'node:http';
import { messageOf } from '../../../domain/core/text';
import { answer } from '../api/messages';
import { closeServer, createPublicServer } from '../http';
import type { PhoneDesk } from './desk';
import { connectPhone, disconnectPhone, watchForSilence } from './phones';
import { serve } from './routes';
import { tellStatus } from './status';

/** The port on which phones reach the desk. */
export function createListener(desk: PhoneDesk) {
  let server: Server | null = null;
  let listensOn = 0;
  let stopWatching: (() => void) | undefined;

  async function start(): Promise<void> {
    if (server) return;
    const starting = createPublicServer(desk.strangers, (request, response) => {
      response.on('error', () => {});
      serve(desk, request, response).catch((reason) => {
        if (!response.headersSent) answer(response, 500, { ok: false, error: messageOf(reason) });
      });
    });
    starting.on('upgrade', (request, socket, head) => connectPhone(desk, request, socket, head));
    const { port } = desk.settings;
    await desk.listen(starting, port, '0.0.0.0');
    starting.on('error', (reason) => {
      desk.error = messageOf(reason);
      desk.running = false;
      tellStatus(desk);
    });
    server = starting;
    listensOn = port;
    desk.running = true;
    desk.error = '';
    stopWatching = watchForSilence(desk);
  }

  async function stopServer(): Promise<void> {
    stopWatching?.();
    for (const phone of [...desk.phones.values()]) disconnectPhone(desk, phone);
    const stopping = server;
    server = null;
    desk.running = false;
    if (stopping) await closeServer(stopping);
  }

  async function followSettings(): Promise<void> {
    const { enabled, port } = desk.settings;
    if (!enabled || (server && listensOn !== port)) await stopServer();
    if (enabled) await start();
  }

  return { followSettings, stopServer };
}
