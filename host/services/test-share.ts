/*
 * Serves a login, a list and a file download over loopback HTTP, with a cookie session between
 * them. Every request is read to its end and noted in `visits`; then `serve` takes over if it is
 * set, else the URL decides. Login adds to `sessions`, and the other paths answer 401 unless both
 * cookies of the login come back.
 */
import { once } from 'node:events';
import http from 'node:http';
import type { AddressInfo } from 'node:net';

// For tests: the online library on this computer, with one user and 10,000 revisions.

export type Serve = (request: http.IncomingMessage, response: http.ServerResponse) => void;

/**
 * Login compares the raw body with the JSON text of this object, so key order, spacing and the
 * escaped quotes must match too.
 */
export const USER = { user: 'lamp', password: 'pässword "1"' };
export const LIST = Array.from({ length: 10_000 }, (_, index) => ({
  rid: index + 1,
  fixture: `Spot ${index}`,
  manufacturer: 'Big Lamp Co',
  uuid: `uuid-${index}`,
  modes: [{ name: 'Mode 1', dmxfootprint: 16 }],
}));

export const json =
  (body: unknown, status = 200, headers: http.OutgoingHttpHeaders = {}): Serve =>
  (_, response) =>
    response
      .writeHead(status, { 'Content-Type': 'application/json; charset=utf-8', ...headers })
      .end(typeof body === 'string' ? body : JSON.stringify(body));

export class TestShare {
  visits: string[] = [];
  readonly sessions = new Set<string>();
  /** Answers in place of the library. */
  serve: Serve | undefined;
  private readonly server = http.createServer((request, response) => this.answer(request, response));

  /** Every revision is this file. */
  constructor(public file: Uint8Array) {}

  async start(): Promise<this> {
    await once(this.server.listen(0, '127.0.0.1'), 'listening');
    return this;
  }

  get address(): string {
    return `http://127.0.0.1:${(this.server.address() as AddressInfo).port}/api/`;
  }

  close(): void {
    this.server.close().closeAllConnections();
  }

  private async answer(request: http.IncomingMessage, response: http.ServerResponse): Promise<unknown> {
    let text = '';
    for await (const piece of request) text += piece;
    this.visits.push(`${request.method} ${request.url}`);
    // The body has been consumed by now, so a replacement can't read it again.
    if (this.serve) return this.serve(request, response);
    if (request.url === '/api/login.php') {
      if (text !== JSON.stringify(USER))
        return json({ result: false, error: 'Wrong password' }, 401)(request, response);
      // Numbered by the size of the set: the first login gets `session=1`, the next `session=2`.
      // Taking an entry out of `sessions` ends that login.
      const session = `session=${this.sessions.size + 1}`;
      this.sessions.add(session);
      // One header for two cookies, as some proxies write it.
      const cookies = `${session}; Expires=Wed, 21 Oct 2099 07:28:00 GMT; Path=/, place=a=b; HttpOnly`;
      return json({ result: true, notice: 'Welcome.' }, 200, { 'Set-Cookie': cookies })(request, response);
    }
    // Order counts: session first, then place. The value `a=b` holds an equals sign itself and
    // must return uncut.
    const [session = '', place] = (request.headers.cookie ?? '').split('; ');
    if (!this.sessions.has(session) || place !== 'place=a=b') {
      return json({ result: false, error: 'Your session has ended' }, 401)(request, response);
    }
    if (request.url === '/api/getList.php') {
      // Sends 10,001 entries, the first of them without a `rid`.
      return json({ result: true, timestamp: 7, list: [{ fixture: 'Without an id' }, ...LIST] })(request, response);
    }
    return response.writeHead(200, { 'Content-Type': 'application/octet-stream' }).end(this.file);
  }
}
