import { createServer } from 'node:http';
import { finiteOr, textOr } from '../../../domain/core/read';
import type { OscMapping } from '../../bridge/channels';
import { APPLICATION_NAME } from '../../settings/build';
import { closeServer, listenOn } from '../http';

interface QueryServiceOptions {
  port: number;
  address: string;
  hostInfo(): object;
  namespace(): object;
  /** Of the running service. */
  onError(error: Error): void;
}

export interface QueryService {
  port: number;
  close(): Promise<void>;
}

/** Tells other programs over HTTP which addresses they can send to. Rejects when the port is taken. */
export async function startQueryService(options: QueryServiceOptions): Promise<QueryService> {
  const server = createServer((request, response) => {
    const [path, query] = (request.url ?? '').split('?');
    if (request.method !== 'GET' || (path !== '/' && path !== '/oscquery')) {
      response.writeHead(404, { 'content-length': 0 }).end();
      return;
    }
    const asksForHost = new URLSearchParams(query).has('HOST_INFO');
    const body = JSON.stringify(asksForHost ? options.hostInfo() : options.namespace());
    response
      .writeHead(200, {
        'content-type': 'application/json; charset=utf-8',
        'cache-control': 'no-store',
        'content-length': Buffer.byteLength(body),
      })
      .end(body);
  });
  const port = await listenOn(server, options.port, options.address);
  server.on('error', options.onError);
  return { port, close: () => closeServer(server) };
}

export function describeHost(address: string, port: number) {
  return {
    NAME: APPLICATION_NAME,
    OSC_IP: address,
    OSC_PORT: port,
    OSC_TRANSPORT: 'UDP',
    EXTENSIONS: { ACCESS: true, VALUE: true, RANGE: true, TYPE: true },
  };
}

/** All addresses stand side by side, whatever their paths. */
export function describeNamespace(mappings: readonly OscMapping[]) {
  const members = mappings.map(({ address, targetId, inputMin, inputMax }) => {
    const least = finiteOr(inputMin, 0);
    const member = {
      FULL_PATH: address,
      TYPE: 'f',
      ACCESS: 3,
      VALUE: [least],
      RANGE: [{ MIN: least, MAX: finiteOr(inputMax, 1) }],
      DESCRIPTION: textOr(targetId, address),
    };
    return [address.slice(1).replaceAll('/', '_'), member];
  });
  return { FULL_PATH: '/', CONTENTS: Object.fromEntries(members) };
}
