/*
 * Runs `safeFetch` against two real HTTP servers on the loopback address and checks both what
 * comes back and what was sent. The two servers record their requests in the shared `seen` list
 * and answer through the shared `serve` function, which a test replaces before it fetches. A
 * request for `/end` bypasses `serve` and echoes its method and body, so a redirect there shows
 * what the client made of the original request. The tests have to run one after another, because
 * they share this state.
 */
import { once } from 'node:events';
import http from 'node:http';
import https from 'node:https';
import type { AddressInfo } from 'node:net';
import { deflateSync, gzipSync } from 'node:zlib';
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest';
import { type FetchOptions, safeFetch } from './safe-fetch';

// Two servers on this computer: what leaves the first for the second has changed its origin.

type Serve = (request: http.IncomingMessage, response: http.ServerResponse, body: string) => void;

const servers: http.Server[] = [];
let here: string;
let elsewhere: string;
/**
 * `place` is the server's name with the path, such as `here/start`. Both servers add to this one
 * list, so `seen[1]` is the request after the first redirect, whichever server it went to.
 */
let seen: { place: string; method?: string; headers: http.IncomingHttpHeaders; body: string }[] = [];
let serve: Serve;

async function startServer(place: string): Promise<string> {
  const server = http.createServer(async (request, response) => {
    let body = '';
    for await (const piece of request) body += piece;
    seen.push({ place: place + request.url, method: request.method, headers: request.headers, body });
    // A POST with the body `x=1` is echoed as `POST x=1`. Without a body the trailing space is
    // trimmed and the method alone is left.
    if (request.url === '/end') response.end(`${request.method} ${body}`.trim());
    else serve(request, response, body);
  });
  servers.push(server);
  // Port 0 lets the system pick a free port, so the number can be read only once the server
  // listens.
  await once(server.listen(0, '127.0.0.1'), 'listening');
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
}

beforeAll(async () => {
  here = await startServer('here');
  elsewhere = await startServer('elsewhere');
});
afterAll(() => {
  // `close` alone would wait for connections that are still open, and some answers here are left
  // unfinished on purpose.
  for (const server of servers) server.close().closeAllConnections();
});

/**
 * Empties the record and installs the answer before the request leaves, so that indexes and counts
 * start at the test's own `/start`.
 */
function fetchWith(serveIt: Serve, options?: FetchOptions) {
  seen = [];
  serve = serveIt;
  return safeFetch(`${here}/start`, options);
}

const answerWith =
  (status: number, headers: http.OutgoingHttpHeaders = {}, body: string | Uint8Array = ''): Serve =>
  (_, response) =>
    response.writeHead(status, headers).end(body);

describe('redirects', () => {
  const post = { method: 'POST', body: 'x=1', headers: { 'Content-Type': 'text/plain' } };

  // The expected text is the echo of `/end`. POST becomes GET without a body after 301 and 302,
  // and PUT does after 303, while 307 and 308 repeat both method and body. DELETE survives a 302,
  // since that status rewrites POST alone.
  it.each<[number, FetchOptions, string]>([
    [301, post, 'GET'],
    [302, post, 'GET'],
    [303, { ...post, method: 'PUT' }, 'GET'],
    [307, post, 'POST x=1'],
    [308, post, 'POST x=1'],
    [302, { method: 'DELETE' }, 'DELETE'],
  ])('follows %i after %o with "%s"', async (status, options, expected) => {
    const response = await fetchWith(answerWith(status, { location: '/end' }), options);
    expect(await response.text()).toBe(expected);
    expect([response.redirected, response.url]).toEqual([true, `${here}/end`]);
    // The content type has to go when the body that it describes goes. The DELETE row sent none to
    // begin with.
    expect(seen[1]?.headers['content-type']).toBe(expected.includes('x=1') ? 'text/plain' : undefined);
  });

  it('takes no secret to another origin, and a port makes one', async () => {
    const headers = { Authorization: 'Bearer secret', cookie: 'a=b', 'Proxy-Authorization': 'Basic x', 'x-other': '1' };
    // The servers share a host and differ in the port alone, which is enough for another origin.
    // The relative `/end` is the counterpart: there the secrets must survive, so dropping them
    // after every redirect would fail as well.
    for (const [location, kept] of [
      ['/end', 'Bearer secret'],
      [`${elsewhere}/end`, undefined],
    ] as const) {
      await fetchWith(answerWith(302, { location }), { headers });
      expect(seen).toHaveLength(2);
      expect(seen[1]?.headers.authorization).toBe(kept);
      expect(seen[1]?.headers['x-other']).toBe('1');
      const text = JSON.stringify(seen[1]?.headers);
      expect(text.includes('a=b') || text.includes('Basic x')).toBe(kept !== undefined);
    }
  });

  it('never follows one out of an encrypted connection', async () => {
    // The client takes the connection for HTTPS, while this replacement sends the same call to the
    // plain server, so no certificate is needed. The protocol check under test looks at the URL,
    // which still says `https:`.
    const request = vi
      .spyOn(https, 'request')
      .mockImplementation(((url: URL, options: http.RequestOptions) =>
        http.request(url.href.replace('https:', 'http:'), options)) as typeof https.request);
    const secure = here.replace('http:', 'https:');
    serve = answerWith(302, { location: `${here}/end` });
    await expect(safeFetch(`${secure}/start`)).rejects.toThrow('Refused an insecure HTTPS redirect.');
    // A relative location inherits the protocol of the current address, so this redirect stays
    // encrypted and is followed.
    serve = answerWith(302, { location: '/end' });
    expect((await safeFetch(`${secure}/start`)).url).toBe(`${secure}/end`);
    request.mockRestore();
  });

  it('gives up after 20', async () => {
    // Redirects without end: `start` is not a number, so the fallback 1 is used, then `/1` leads
    // to `/2` and so on.
    const again: Serve = (request, response) =>
      response.writeHead(302, { location: `${Number(request.url?.slice(1)) + 1 || 1}` }).end();
    await expect(fetchWith(again)).rejects.toThrow('Too many HTTP redirects.');
    // The first request and 20 followed redirects make 21. The last one, for `/20`, is answered
    // with the redirect that is refused.
    expect(seen).toHaveLength(21);
  });

  it('leaves them to the caller, or refuses them, when asked to', async () => {
    const redirect = answerWith(302, { location: '/end' });
    const response = await fetchWith(redirect, { redirect: 'manual' });
    expect([response.status, response.redirected, response.headers.get('location')]).toEqual([302, false, '/end']);
    await expect(fetchWith(redirect, { redirect: 'error' })).rejects.toThrow(
      'HTTP redirects are not allowed for this request.',
    );
    // Without a location there is nowhere to go, so the 302 itself is the answer.
    expect((await fetchWith(answerWith(302))).status).toBe(302);
  });
});

describe('compression', () => {
  const text = 'light '.repeat(1000);
  // The header names the codings in the order in which they were applied: `deflate, gzip` was
  // deflated first and must be gunzipped first. The other rows cover `identity`, which changes
  // nothing, and a name with a capital.
  it.each<[string, Uint8Array]>([
    ['gzip, identity', gzipSync(text)],
    ['Deflate', deflateSync(text)],
    ['deflate, gzip', gzipSync(deflateSync(text))],
  ])('unpacks %s', async (coding, body) => {
    const response = await fetchWith(answerWith(200, { 'content-encoding': coding }, body), {
      headers: { 'Accept-Encoding': 'br' },
    });
    expect(await response.text()).toBe(text);
    expect([response.headers.has('content-encoding'), response.headers.has('content-length')]).toEqual([false, false]);
    // The caller's `br` is overwritten, because the server may be offered only what the client can
    // unpack.
    expect(seen[0]?.headers['accept-encoding']).toBe('gzip, deflate');
  });

  // One unknown name is enough to refuse `gzip, br`. The five million zero bytes pack into a few
  // kilobytes, so the last row passes only if the limit counts unpacked bytes.
  it.each<[string, Serve, FetchOptions, string]>([
    ['an unknown coding', answerWith(200, { 'content-encoding': 'gzip, br' }, 'x'), {}, 'Refused unsupported response'],
    ['damaged data', answerWith(200, { 'content-encoding': 'gzip' }, 'no gzip'), {}, 'The server sent damaged data.'],
    [
      'a small body that unpacks to a huge one',
      answerWith(200, { 'content-encoding': 'gzip' }, gzipSync(Buffer.alloc(5_000_000))),
      { sizeLimit: 1_000_000 },
      'The server sent more than Kestrane accepts.',
    ],
  ])('refuses %s', async (_, answer, options, message) => {
    await expect(fetchWith(answer, options)).rejects.toThrow(message);
  });
});

describe('a bad server', () => {
  const headersOnly: Serve = (_, response) => void response.writeHead(200).write('a');
  const endless: Serve = (_, response) => {
    const timer = setInterval(() => response.write('more'), 5);
    // Without this the timer would go on writing after the client has left, into the tests that
    // follow.
    response.on('close', () => clearInterval(timer));
  };

  // The endless answer keeps sending, so the time limit must cover the whole answer and not the
  // pause between two pieces. With a limit of 20, five pieces of 4 bytes still fit and the sixth
  // makes 24. The last row promises 9 bytes and closes after one.
  it.each<[string, Serve, FetchOptions, string]>([
    ['says nothing', () => {}, { timeLimit: 50 }, 'The server took too long to answer.'],
    ['stops in the middle', headersOnly, { timeLimit: 50 }, 'The server took too long to answer.'],
    ['never ends', endless, { timeLimit: 100 }, 'The server took too long to answer.'],
    ['sends too much', endless, { sizeLimit: 20 }, 'The server sent more than Kestrane accepts.'],
    [
      'hangs up',
      (_, response) => response.writeHead(200, { 'content-length': 9 }).write('a', () => response.destroy()),
      {},
      'The connection ended in the middle of the answer.',
    ],
  ])('that %s is given up with a clear error', async (_, answer, options, message) => {
    await expect(fetchWith(answer, options)).rejects.toThrow(message);
  });

  it('is left when the caller aborts', async () => {
    const abort = new AbortController();
    const answer = fetchWith(headersOnly, { signal: abort.signal });
    setTimeout(() => abort.abort(new Error('Enough')), 20);
    await expect(answer).rejects.toThrow('Enough');
    // This signal is aborted before the call and fires no further event, so its state has to be
    // checked at the start.
    await expect(fetchWith(headersOnly, { signal: abort.signal })).rejects.toThrow('Enough');
  });
});

it('keeps repeated headers, and no body where there is none', async () => {
  const response = await fetchWith(answerWith(200, { 'set-cookie': ['a=1', 'b=2'] }, '{"a":"ü"}'));
  expect(response.headers.getSetCookie()).toEqual(['a=1', 'b=2']);
  expect([response.ok, await response.json()]).toEqual([true, { a: 'ü' }]);
  // The length describes the body that a GET would get. An answer to HEAD has none, so the text is
  // empty in spite of it.
  expect(await (await fetchWith(answerWith(200, { 'content-length': 5 }), { method: 'HEAD' })).text()).toBe('');
  expect((await fetchWith(answerWith(204))).status).toBe(204);
});
