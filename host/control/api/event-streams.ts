import type { ServerResponse } from 'node:http';
import { writeInTurns } from './messages';

/** A desk has some tablets and a show computer beside it. */
const MOST_STREAMS = 32;

interface Client {
  /** What it gets when it has read what it is being sent. */
  next?: Uint8Array[] | undefined;
  isReading: boolean;
}

/**
 * The clients that follow what happens. Each has one frame waiting at most: who reads slowly misses what came between,
 * and nothing piles up here.
 */
export class EventStreams {
  private readonly clients = new Map<ServerResponse, Client>();

  get areOpen(): boolean {
    return this.clients.size > 0;
  }

  get areFull(): boolean {
    return this.clients.size >= MOST_STREAMS;
  }

  add(response: ServerResponse): void {
    response.writeHead(200, {
      'content-type': 'text/event-stream; charset=utf-8',
      'cache-control': 'no-cache, no-transform',
      connection: 'keep-alive',
      'x-accel-buffering': 'no',
    });
    response.write('event: ready\ndata: {"ok":true}\n\n');
    this.clients.set(response, { isReading: false });
    response.on('close', () => this.clients.delete(response));
  }

  /** The payload is JSON on one line, in pieces. */
  event(name: string, payload: Uint8Array[]): void {
    const frame = [Buffer.from(`event: ${name}\ndata: `), ...payload, Buffer.from('\n\n')];
    for (const [response, client] of this.clients) {
      client.next = frame;
      if (!client.isReading) void serve(response, client);
    }
  }

  /** What a slow client has not read yet, it does not get. */
  end(): void {
    for (const [response, { isReading }] of this.clients) {
      if (isReading) response.destroy();
      else response.end();
    }
    this.clients.clear();
  }
}

async function serve(response: ServerResponse, client: Client): Promise<void> {
  client.isReading = true;
  while (client.next) {
    const frame = client.next;
    client.next = undefined;
    await writeInTurns(response, frame);
  }
  client.isReading = false;
}
