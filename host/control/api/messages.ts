import type { IncomingMessage, OutgoingHttpHeaders, ServerResponse } from 'node:http';
import { isRecord } from '../../../domain/core/maps';
import type { Fields } from '../../../domain/core/read';

const LARGEST_BODY = 1024 * 1024;
/** Milliseconds that a client may let an answer lie. */
const READ_WITHIN = 30_000;

export async function readBody(request: IncomingMessage): Promise<Fields> {
  const pieces: Buffer[] = [];
  let size = 0;
  // The answer still needs the connection when this ends early.
  for await (const piece of request.iterator({ destroyOnReturn: false })) {
    size += piece.length;
    if (size > LARGEST_BODY) throw new Error('Request body exceeds 1 MB');
    pieces.push(piece);
  }
  if (size === 0) return {};
  const body: unknown = JSON.parse(Buffer.concat(pieces).toString());
  if (!isRecord(body)) throw new Error('Request body must be a JSON object');
  return body;
}

export function answer(response: ServerResponse, status: number, body: unknown, headers?: OutgoingHttpHeaders): void {
  answerJson(response, status, [Buffer.from(JSON.stringify(body ?? null))], headers);
}

/** The same with JSON that is written already, in pieces. */
export function answerJson(
  response: ServerResponse,
  status: number,
  json: Uint8Array[],
  headers?: OutgoingHttpHeaders,
): void {
  response.writeHead(status, {
    'content-type': 'application/json; charset=utf-8',
    'cache-control': 'no-store',
    'content-length': json.reduce((sum, { length }) => sum + length, 0),
    'x-content-type-options': 'nosniff',
    ...headers,
  });
  response.setTimeout(READ_WITHIN);
  void writeInTurns(response, json).then(() => response.end());
}

const PIECE = 256 * 1024;

/** A show has many megabytes, and controllers want to be heard in between. Ends early when the client has gone. */
export async function writeInTurns(response: ServerResponse, pieces: readonly Uint8Array[]): Promise<void> {
  for (const piece of pieces) {
    for (let start = 0; start < piece.length; start += PIECE) {
      if (response.destroyed) return;
      if (!response.write(piece.subarray(start, start + PIECE))) await canWrite(response);
      // A fast client is ready for more at once.
      await new Promise(setImmediate);
    }
  }
}

function canWrite(response: ServerResponse): Promise<void> {
  return new Promise((resolve) => {
    const goOn = () => {
      response.off('drain', goOn).off('close', goOn);
      resolve();
    };
    response.on('drain', goOn).on('close', goOn);
  });
}
