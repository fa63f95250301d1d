import { once } from 'node:events';
import type { Server } from 'node:http';
import type { AddressInfo } from 'node:net';

/** Strangers who only connect, or send a byte now and then, soon make room for others. */
export const HTTP_LIMITS = {
  headersTimeout: 10_000,
  requestTimeout: 30_000,
  connectionsCheckingInterval: 2000,
  // A tablet that has left the network without a word keeps no stream open.
  keepAlive: true,
  keepAliveInitialDelay: 30_000,
};

export const MOST_CONNECTIONS = 256;

/** Answers with the port that it got. */
export type Listen = (server: Server, port: number, host: string) => Promise<number>;

export const listenOn: Listen = async (server, port, host) => {
  await once(server.listen(port, host), 'listening');
  return (server.address() as AddressInfo).port;
};

/** Nothing that is a path when the target makes no sense. */
export function pathOf(target = ''): string {
  try {
    return new URL(target, 'http://127.0.0.1').pathname;
  } catch {
    return '';
  }
}
