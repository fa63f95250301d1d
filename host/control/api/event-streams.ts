import type { ServerResponse } from 'node:http';

/** A desk has some tablets and a show computer beside it. */
const MOST_STREAMS = 32;

/**
 * The clients that follow what happens. Each has one frame waiting at most: who reads slowly misses what came between,
 * and nothing piles up here.
 */
export class EventStreams {
  private readonly waiting = new Map<ServerResponse, Uint8Array[] | null>();

  get areOpen(): boolean {
    return this.waiting.size > 0;
  }

  get areFull(): boolean {
    return this.waiting.size >= MOST_STREAMS;
  }

  add(client: ServerResponse): void {
    client.writeHead(200, {
      'content-type': 'text/event-stream; charset=utf-8',
      'cache-control': 'no-cache, no-transform',
      connection: 'keep-alive',
      'x-accel-buffering': 'no',
    });
    client.write('event: ready\ndata: {"ok":true}\n\n');
    this.waiting.set(client, null);
    client.on('close', () => this.waiting.delete(client));
    client.on('drain', () => {
      const frame = this.waiting.get(client);
      if (!frame || client.writableNeedDrain) return;
      this.waiting.set(client, null);
      write(client, frame);
    });
  }

  /** The payload is JSON on one line, in pieces. */
  event(name: string, payload: Uint8Array[]): void {
    const frame = [Buffer.from(`event: ${name}\ndata: `), ...payload, Buffer.from('\n\n')];
    for (const [client, waiting] of this.waiting) {
      if (waiting || client.writableNeedDrain) this.waiting.set(client, frame);
      else write(client, frame);
    }
  }

  /** What a slow client has not read yet, it does not get. */
  end(): void {
    for (const client of this.waiting.keys()) {
      if (client.writableNeedDrain) client.destroy();
      else client.end();
    }
    this.waiting.clear();
  }
}

function write(client: ServerResponse, frame: Uint8Array[]): void {
  client.cork();
  for (const piece of frame) client.write(piece);
  client.uncork();
}
