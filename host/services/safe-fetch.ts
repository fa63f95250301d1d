/*
 * Sends HTTP and HTTPS requests with Node's own modules and returns an object shaped like the
 * standard `Response`, its body already read. `safeFetch` joins the time limit and the caller's
 * signal into one abort signal, `follow` sends request after request while there are redirects,
 * and `receive` unpacks and counts the final answer. The one signal goes along on every hop, so
 * the time limit covers redirects and body together. Answers whose body is not wanted are
 * destroyed, which frees their connections.
 */
import http from 'node:http';
import https from 'node:https';
import { Writable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { createGunzip, createInflate } from 'node:zlib';
import { joinBytes } from '../../domain/core/bytes';

export interface FetchOptions {
  method?: string;
  headers?: Record<string, string>;
  body?: string | Uint8Array;
  signal?: AbortSignal;
  /** Some redirects repeat the body, also at another origin: a request with a secret in its body must choose `error`. */
  redirect?: 'follow' | 'error' | 'manual';
  /** After so many milliseconds the whole answer must have arrived. */
  timeLimit?: number;
  /** The most bytes that the answer may have, unpacked. */
  sizeLimit?: number;
  /** Takes the body of a successful answer piece by piece, for what is too large to be kept in memory. */
  receive?(piece: Uint8Array): void | Promise<void>;
}

/** What the host uses of the standard `Response`. */
type HttpResponse = Pick<
  Response,
  'status' | 'ok' | 'headers' | 'url' | 'redirected' | 'text' | 'json' | 'arrayBuffer'
>;

export type HttpClient = (address: string, options?: FetchOptions) => Promise<HttpResponse>;

const TIME_LIMIT = 120_000;
const SIZE_LIMIT = 128 * 1024 * 1024;
const MAX_REDIRECTS = 20;
const REDIRECTS = new Set([301, 302, 303, 307, 308]);
const WITHOUT_BODY = new Set([204, 205, 304]);
/**
 * Removed when a redirect changes the origin, and not put back if a later one returns to the
 * first.
 */
const SECRET_HEADERS = ['authorization', 'cookie', 'proxy-authorization'];

/**
 * The host's one way to services outside. It answers once everything has arrived, so that the limits and the caller's
 * signal hold to the last byte.
 */
export async function safeFetch(address: string, options: FetchOptions = {}): Promise<HttpResponse> {
  const { signal, timeLimit = TIME_LIMIT } = options;
  const abort = new AbortController();
  // Kept in a constant so that `finally` can remove this very function. A long-lived signal would
  // otherwise gather a listener for each request.
  const pass = () => abort.abort(signal?.reason);
  const timer = setTimeout(() => abort.abort(new Error('The server took too long to answer.')), timeLimit);
  signal?.addEventListener('abort', pass);
  // A signal that was aborted earlier does not fire its event again.
  if (signal?.aborted) pass();
  try {
    return await follow(new URL(address), options, abort.signal);
  } catch (error) {
    // An abort surfaces as some error of the request or a stream. Its reason is thrown instead, so
    // the caller gets its own error or the one about the time limit.
    throw abort.signal.aborted ? abort.signal.reason : error;
  } finally {
    clearTimeout(timer);
    signal?.removeEventListener('abort', pass);
  }
}

async function follow(start: URL, options: FetchOptions, signal: AbortSignal): Promise<HttpResponse> {
  let url = start;
  let { method = 'GET', body } = options;
  const headers = new Headers(options.headers);
  // Set after the caller's headers so that it wins: `receive` can undo only these two codings.
  headers.set('accept-encoding', 'gzip, deflate');

  for (let followed = 0; ; followed++) {
    // `agent: false` gives the request a connection of its own, so destroying an answer disturbs
    // no other request.
    const answer = await send(url, { method, headers: Object.fromEntries(headers), signal, agent: false }, body);
    const status = answer.statusCode ?? 0;
    const { location } = answer.headers;
    const isRedirect = REDIRECTS.has(status);
    if (isRedirect && options.redirect === 'error') {
      answer.destroy();
      throw new Error('HTTP redirects are not allowed for this request.');
    }
    if (!isRedirect || !location || options.redirect === 'manual') {
      return receive(answer, method, options, { url: url.href, redirected: followed > 0 });
    }

    answer.destroy();
    // `followed` is 20 here after 21 requests: the first and 20 redirects.
    if (followed === MAX_REDIRECTS) throw new Error('Too many HTTP redirects.');
    // Relative locations are resolved against the current address, not the first one.
    const next = new URL(location, url);
    if (url.protocol === 'https:' && next.protocol !== 'https:') throw new Error('Refused an insecure HTTPS redirect.');
    // The origin consists of protocol, host and port, so a change of port alone also costs the
    // secrets.
    if (next.origin !== url.origin) for (const name of SECRET_HEADERS) headers.delete(name);
    // 303 turns anything but HEAD into GET, 301 and 302 do so with POST alone, and 307 and 308
    // repeat the request. The headers about the dropped body must go too, or a stale length would
    // announce bytes that do not come.
    if ((status === 303 && method !== 'HEAD') || ((status === 301 || status === 302) && method === 'POST')) {
      method = 'GET';
      body = undefined;
      headers.delete('content-type');
      headers.delete('content-length');
    }
    url = next;
  }
}

function send(url: URL, options: https.RequestOptions, body: FetchOptions['body']): Promise<http.IncomingMessage> {
  return new Promise((resolve, reject) => {
    const request = (url.protocol === 'https:' ? https : http).request(url, options);
    request.on('error', reject);
    request.on('response', (answer) => {
      // Node throws an `error` event that has no listener, and an answer can fail before or after
      // its body is read.
      answer.on('error', () => {}); // whoever reads the body hears of it
      resolve(answer);
    });
    request.end(body);
  });
}

async function receive(
  answer: http.IncomingMessage,
  method: string,
  { sizeLimit = SIZE_LIMIT, receive: take }: FetchOptions,
  place: { url: string; redirected: boolean },
): Promise<HttpResponse> {
  const status = answer.statusCode ?? 0;
  const ok = status >= 200 && status < 300;
  const headers = new Headers();
  // `rawHeaders` alternates names and values. Appending keeps each value of a repeated header,
  // such as two `Set-Cookie` lines.
  for (let index = 0; index < answer.rawHeaders.length; index += 2) {
    headers.append(answer.rawHeaders[index] ?? '', answer.rawHeaders[index + 1] ?? '');
  }
  const codings = (headers.get('content-encoding') ?? '')
    .split(',')
    .map((coding) => coding.trim().toLowerCase())
    .filter((coding) => coding !== '' && coding !== 'identity');
  if (codings.some((coding) => coding !== 'gzip' && coding !== 'deflate')) {
    answer.destroy();
    throw new Error(
      'Refused unsupported response compression (Brotli is disabled for CVE-2026-111497). Configure the server to use gzip, deflate or identity.',
    );
  }

  const pieces: Uint8Array[] = [];
  let size = 0;
  if (method === 'HEAD' || WITHOUT_BODY.has(status)) {
    answer.destroy();
  } else {
    // Undone in the reverse of the order applied: `deflate, gzip` goes through gunzip and then
    // inflate.
    const decoders = codings.reverse().map((coding) => (coding === 'gzip' ? createGunzip() : createInflate()));
    // Sees unpacked bytes and counts them before they are kept or handed on. The body of an
    // unsuccessful answer is kept even if the caller gave `receive`, so its text can still be
    // read; after a successful one handed on that way, `text()` is empty.
    const keep = async (piece: Uint8Array) => {
      size += piece.length;
      if (size > sizeLimit) throw new Error('The server sent more than Kestrane accepts.');
      if (ok && take) await take(piece);
      else pieces.push(piece);
    };
    // `done` waits for `keep`, so a slow `receive` holds the connection back, and an error from it
    // ends the pipeline.
    const end = new Writable({ write: (piece, _, done) => void keep(piece).then(() => done(), done) });
    await pipeline([answer, ...decoders, end]).catch((error) => {
      throw clearer(error);
    });
    // Both describe the packed body, which the caller does not get.
    if (codings.length > 0) for (const name of ['content-encoding', 'content-length']) headers.delete(name);
  }

  const bytes = joinBytes(pieces);
  const text = () => new TextDecoder().decode(bytes);
  return {
    ...place,
    status,
    ok,
    headers,
    text: async () => text(),
    json: async () => JSON.parse(text()),
    arrayBuffer: async () => bytes.buffer,
  };
}

/**
 * Codes of zlib errors begin with `Z_`. Anything not recognised, such as the error about the size
 * limit, passes through unchanged.
 */
function clearer(error: NodeJS.ErrnoException): Error {
  if (error.code?.startsWith('Z_')) return new Error('The server sent damaged data.', { cause: error });
  if (error.code === 'ECONNRESET' || error.code === 'ERR_STREAM_PREMATURE_CLOSE') {
    return new Error('The connection ended in the middle of the answer.', { cause: error });
  }
  return error;
}
