import { once } from 'node:events';
import { createServer, type RequestListener, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Strangers } from './strangers';

/** Strangers who only connect, or send a byte now and then, soon make room for others. */
const LIMITS = {
  headersTimeout: 10_000,
  requestTimeout: 30_000,
  connectionsCheckingInterval: 2000,
  // A tablet that has left the network without a word keeps no stream open.
  keepAlive: true,
  keepAliveInitialDelay: 30_000,
};

const MOST_CONNECTIONS = 256;

/** For a network in which anybody may knock. */
export function createPublicServer(strangers: Strangers, receive: RequestListener): Server {
  const server = createServer(LIMITS, receive);
  server.maxConnections = MOST_CONNECTIONS;
  server.on('connection', (socket) => strangers.meet(socket));
  return server;
}

/** Answers with the port that it got. */
export type Listen = (server: Server, port: number, host: string) => Promise<number>;

export const listenOn: Listen = async (server, port, host) => {
  await once(server.listen(port, host), 'listening');
  return (server.address() as AddressInfo).port;
};

/** Cuts off who is still there. */
export function closeServer(server: Server): Promise<void> {
  return new Promise((resolve) => {
    server.close(() => resolve());
    server.closeAllConnections();
  });
}

/** Nothing that is a path when the target makes no sense. */
export function pathOf(target = ''): string {
  try {
    return new URL(target, 'http://127.0.0.1').pathname;
  } catch {
    return '';
  }
}
