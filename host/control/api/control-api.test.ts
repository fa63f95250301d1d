import { once } from 'node:events';
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import http from 'node:http';
import { type AddressInfo, connect } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { ControlApiActionRequest, ControlApiSettings } from '../../bridge/channels';
import { TestClock } from '../../output/testing';
import { RuntimeShutdown } from '../../runtime-shutdown';
import { FakeDesktop } from '../../shell/fake-desktop';
import type { ShellWindow } from '../../shell/types';
import { startTestHost } from '../../testing';
import type { Listen } from '../http';
import { createControlApi } from './control-api';
import { tokenHash } from './server';

let userData: string;
let api: ReturnType<typeof createControlApi>;
let shutdown: RuntimeShutdown;
let address: string;
let token: string;
let asked: ControlApiActionRequest[];
/** Where the server was to listen. */
let places: string[];
let primary: ShellWindow | null;
/** What the page answers to an action; nothing while it still works. */
let perform: (request: ControlApiActionRequest) => unknown;
let sharedState: { encode: () => Promise<Uint8Array[]>; encodeMacros(): Promise<Uint8Array[]>; onChange(): void };

/** Any free port, whichever is asked for. */
const listen: Listen = async (server, port, host) => {
  places.push(`${host}:${port}`);
  await once(server.listen(0, '127.0.0.1'), 'listening');
  address = `http://127.0.0.1:${(server.address() as AddressInfo).port}/api/v1`;
  return port;
};

function create(options: Partial<Parameters<typeof createControlApi>[0]> = {}) {
  shutdown = new RuntimeShutdown();
  api = createControlApi({ userData, windows: { primary: () => primary }, sharedState, shutdown, listen, ...options });
}

async function configure(settings: ControlApiSettings) {
  const answer = await api.requests.configureControlApi.serve(primary as ShellWindow, settings);
  token = answer.token ?? token;
  return answer;
}

beforeEach(async () => {
  userData = await mkdtemp(join(tmpdir(), 'kestrane-control-'));
  asked = [];
  places = [];
  perform = () => ({ ok: true });
  const send = (_: string, request: unknown) => {
    asked.push(request as ControlApiActionRequest);
    const result = perform(request as ControlApiActionRequest);
    if (result) complete((request as ControlApiActionRequest).requestId, result);
  };
  primary = { closed: false, send } as unknown as ShellWindow;
  sharedState = {
    encode: vi.fn(async () => [Buffer.from('{"show":'), Buffer.from('{"id":"s"}}')]),
    encodeMacros: async () => [Buffer.from('[{"id":"m"}]')],
    onChange() {},
  };
  create();
});
afterEach(async () => {
  await shutdown.start();
  await rm(userData, { recursive: true, force: true });
});

const complete = (id: string, result: unknown) =>
  api.requests.completeControlApiAction(primary as ShellWindow, id, result);

async function call(line: string, body?: string, headers: Record<string, string> = {}) {
  const [method, path] = line.split(' ');
  const authorization = `Bearer ${token}`;
  const response = await fetch(address + path, { method, body, headers: { authorization, ...headers } });
  return [response.status, await response.json()];
}

describe('what programs ask for', () => {
  beforeEach(() => configure({ enabled: true }));

  it.each([
    ['GET /runs', undefined, 200, 'macro.runs.list', {}],
    ['POST /actions/output.blackout.set:execute', '{"value":true}', 200, 'output.blackout.set', { value: true }],
    ['POST /actions/a%2Fb:execute', '{"input":{"value":1},"x":2}', 200, 'a/b', { value: 1 }],
    ['POST /actions/50%:execute', undefined, 200, '50%', {}],
    ['POST /macros', '{"name":"M"}', 201, 'macro.create', { macro: { name: 'M' } }],
    ['POST /macros/m:run', '{"arguments":{"level":5}}', 202, 'macro.run', { macroId: 'm', arguments: { level: 5 } }],
    ['POST /macros/m:run', '{"level":5}', 202, 'macro.run', { macroId: 'm', arguments: { level: 5 } }],
    ['PATCH /macros/m', '{"name":"N"}', 200, 'macro.update', { macroId: 'm', patch: { name: 'N' } }],
    ['DELETE /macros/m', undefined, 200, 'macro.delete', { macroId: 'm' }],
    ['POST /runs/r:cancel', undefined, 200, 'macro.cancel', { runId: 'r' }],
  ])('%s (%s)', async (line, body, status, actionId, input) => {
    expect(await call(line, body)).toEqual([status, { ok: true }]);
    expect(asked).toEqual([expect.objectContaining({ actionId, input, remoteAddress: '127.0.0.1' })]);
    expect(asked[0]?.scopes).toHaveLength(6);
  });

  it('reads what the desk knows', async () => {
    api.requests.setControlApiCatalog(primary as ShellWindow, [{ id: 'a' }]);
    expect(await call('GET /actions')).toEqual([200, { ok: true, actions: [{ id: 'a' }] }]);
    expect(await call('GET /state')).toEqual([200, { ok: true, state: { show: { id: 's' } } }]);
    expect(await call('GET /macros')).toEqual([200, { ok: true, macros: [{ id: 'm' }] }]);
  });

  const noToken = 'A valid Kestrane API bearer token is required';
  it.each([
    ['GET /state', 'Bearer wrong', undefined, 401, noToken],
    ['GET /no-such-route', '', undefined, 401, noToken],
    ['GET /state', 'Basic TOKEN', undefined, 401, noToken],
    ['GET /', 'bearer  TOKEN', undefined, 404, 'Kestrane API route not found'],
    ['GET /macros/m', 'Bearer TOKEN', undefined, 404, 'Kestrane API route not found'],
    ['POST /macros', 'Bearer TOKEN', '[]', 400, 'Request body must be a JSON object'],
    ['POST /macros', 'Bearer TOKEN', '{"a":', 400, expect.stringContaining('JSON')],
    ['POST /macros', 'Bearer TOKEN', `"${'x'.repeat(1024 * 1024)}"`, 400, 'Request body exceeds 1 MB'],
  ])('refuses %s with "%s"', async (line, authorization, body, status, error) => {
    const answer = await call(line, body, { authorization: authorization.replace('TOKEN', token) });
    expect(answer).toEqual([status, { ok: false, error }]);
    expect(asked).toEqual([]);
  });

  it('has room for a program however many strangers hold a line', async () => {
    const { hostname, port } = new URL(address);
    const strangers = Array.from({ length: 300 }, () => connect(Number(port), hostname).on('error', () => {}));
    await Promise.all(strangers.map((socket) => once(socket, 'connect')));
    expect(await call('GET /runs')).toEqual([200, { ok: true }]);
    for (const socket of strangers) socket.destroy();
  });

  it('gives each program its own answer, also when two use the same request id', async () => {
    perform = () => undefined;
    const calls = ['a', 'b'].map((id) => call(`POST /actions/${id}:execute`, '{}', { 'x-request-id': '1' }));
    await vi.waitFor(() => expect(asked).toHaveLength(2));
    expect(asked.some(({ requestId }) => requestId === '1')).toBe(true);
    for (const { requestId, actionId } of asked) complete(requestId, { ok: true, actionId });
    expect(await Promise.all(calls)).toEqual(['a', 'b'].map((actionId) => [200, { ok: true, actionId }]));
    expect(complete('1', {})).toEqual({ ok: false });
  });

  it('tells why an action was refused', async () => {
    perform = () => ({ ok: false, error: 'Unlock the interface' });
    expect(await call('GET /runs')).toEqual([400, { ok: false, error: 'Unlock the interface' }]);
    perform = () => ({ ok: false });
    expect(await call('GET /runs')).toEqual([400, { ok: false, error: 'Kestrane action failed' }]);
    primary = null;
    expect(await call('GET /runs')).toEqual([400, { ok: false, error: "Kestrane's primary window is not available" }]);
  });
});

it('waits no longer than a macro can run', async () => {
  const clock = new TestClock();
  create({ clock });
  await configure({ enabled: true });
  perform = () => undefined;
  const answer = call('GET /runs');
  await vi.waitFor(() => expect(asked).toHaveLength(1));
  await clock.advance(310_000);
  expect(await answer).toEqual([400, { ok: false, error: 'Kestrane action timed out' }]);
});

describe('following the state', () => {
  beforeEach(() => configure({ enabled: true }));

  function follow(): Promise<http.IncomingMessage> {
    const headers = { authorization: `Bearer ${token}` };
    return new Promise((resolve, reject) => {
      http.get(`${address}/events`, { headers, agent: false }, resolve).on('error', reject);
    });
  }

  it('gives a slow client only the latest, and writes nothing for nobody', async () => {
    sharedState.onChange();
    expect(sharedState.encode).not.toHaveBeenCalled();

    const client = await follow();
    const ballast = Buffer.alloc(16 * 1024 * 1024, 'x');
    for (let version = 1; version <= 5; version++) {
      sharedState.encode = vi.fn(async () => [Buffer.from(`{"version":${version},"x":"`), ballast, Buffer.from('"}')]);
      sharedState.onChange();
      await vi.waitFor(() => expect(sharedState.encode).toHaveBeenCalled());
    }
    const expected = [
      'event: ready\ndata: {"ok":true}\n\n',
      `event: state.changed\ndata: {"version":1,"x":"${ballast}"}\n\n`,
      `event: state.changed\ndata: {"version":5,"x":"${ballast}"}\n\n`,
    ].join('');
    const pieces: Buffer[] = [];
    let size = 0;
    for await (const piece of client) {
      pieces.push(piece);
      size += piece.length;
      if (size >= expected.length) break;
    }
    expect(Buffer.concat(pieces).toString() === expected).toBe(true);
  });

  it('refuses the thousandth client', async () => {
    const clients = await Promise.all(Array.from({ length: 100 }, follow));
    const accepted = clients.filter(({ statusCode }) => statusCode === 200);
    expect([accepted.length, new Set(clients.map(({ statusCode }) => statusCode))]).toEqual([32, new Set([200, 503])]);
    accepted[0]?.destroy();
    await vi.waitFor(async () => expect((await follow()).statusCode).toBe(200));
  });

  it.each<[string, ControlApiSettings]>([
    ['the token', { rotateToken: true }],
    ['the scopes', { scopes: ['playback:control'] }],
  ])('ends when %s no longer counts', async (_, change) => {
    const client = await follow();
    const ended = once(client.resume(), 'end');
    const oldToken = token;
    await configure(change);
    await ended;
    const [status] = await call('GET /state', undefined, { authorization: `Bearer ${oldToken}` });
    expect(status).toBe(change.rotateToken ? 401 : 403);
    for (const path of change.scopes ? ['/state', '/macros', '/events'] : []) {
      expect(await call(`GET ${path}`)).toEqual([403, { ok: false, error: 'This route requires state:read' }]);
    }
  });
});

describe('settings', () => {
  const stored = async () => JSON.parse(await readFile(join(userData, 'control-api.json'), 'utf8'));

  it('shows a token once and stores its hash', async () => {
    const first = await configure({ enabled: true, port: 80 });
    expect(first).toMatchObject({ ok: true, token: expect.stringMatching(/^[\w-]{43}$/) });
    expect(await stored()).toMatchObject({ enabled: true, port: 1024, tokenHash: tokenHash(token) });
    expect((await configure({ port: 70_000, lanEnabled: true })).token).toBeUndefined();
    expect(places).toEqual(['127.0.0.1:1024', '0.0.0.0:65535']);
    const { status } = api.requests.getControlApiStatus();
    expect(status).toMatchObject({ running: true, hasToken: true, url: 'http://localhost:65535/api/v1' });
    const health = await fetch(`${address}/health`, { method: 'POST' });
    expect(await health.json()).toEqual({ ok: true, status });
    await configure({ enabled: false });
    await expect(fetch(`${address}/health`)).rejects.toThrow();
  });

  it('gives the new token also when the port is taken', async () => {
    create({ listen: () => Promise.reject(new Error('address already in use')) });
    const answer = await configure({ enabled: true });
    const error = 'address already in use';
    expect(answer).toMatchObject({ ok: false, error, token, status: { running: false, error } });
    expect(await stored()).toMatchObject({ tokenHash: tokenHash(token) });
  });
});

it('starts with the host, and knows the show with all its changes', async () => {
  token = 'secret';
  const settings = { enabled: true, port: 0, tokenHash: tokenHash(token) };
  await writeFile(join(userData, 'control-api.json'), JSON.stringify(settings));
  const desktop = new FakeDesktop();
  const host = await startTestHost(userData, desktop);
  await desktop.settle();
  await vi.waitFor(async () => {
    const { status } = (await desktop.request('window-1', 'control-api:get-status')) as { status: { url: string } };
    expect(status).toMatchObject({ running: true });
    address = status.url;
  });
  expect(await call('GET /state')).toEqual([200, { ok: true, state: null }]);

  const publish = (fields: object) => desktop.request('window-1', 'app-state:publish', { fields, showId: 's' });
  await publish({ show: { id: 's', name: 'A' }, globalFadeTime: 2 });
  const change = { fields: { name: { value: 'B' }, macros: { value: [{ id: 'm' }] } } };
  await publish({ showChange: { id: 's', change } });
  const macros = [{ id: 'm' }];
  const state = { show: { id: 's', name: 'B', macros }, globalFadeTime: 2 };
  expect(await call('GET /state')).toEqual([200, { ok: true, state }]);
  expect(await call('GET /macros')).toEqual([200, { ok: true, macros }]);
  await host.end();
  await expect(fetch(`${address}/health`)).rejects.toThrow();
});
