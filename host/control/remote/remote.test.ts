import { once } from 'node:events';
import { mkdtemp, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { type AddressInfo, connect, type Socket } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { WebSocket } from 'ws';
import type { MavrinDevice } from '../../../domain/remote/devices';
import type { MavrinConfig, MavrinEvent } from '../../bridge/channels';
import { TestClock } from '../../output/testing';
import { RuntimeShutdown } from '../../runtime-shutdown';
import { FakeDesktop } from '../../shell/fake-desktop';
import type { ShellWindow } from '../../shell/types';
import type { Listen } from '../http';
import { createRemote } from './remote';

let userData: string;
let remote: ReturnType<typeof createRemote>;
let shutdown: RuntimeShutdown;
let clock: TestClock;
let events: MavrinEvent[];
let port: number;
/** Which ports were wanted. */
let wanted: number[];
let desktop: FakeDesktop;
const window = { send: (_: string, event: unknown) => events.push(event as MavrinEvent) } as unknown as ShellWindow;

const listen: Listen = async (server, asked) => {
  if (asked === 4444) throw new Error('The port is taken');
  wanted.push(asked);
  await once(server.listen(0, '127.0.0.1'), 'listening');
  port = (server.address() as AddressInfo).port;
  return port;
};

function create() {
  shutdown = new RuntimeShutdown();
  clock = new TestClock();
  remote = createRemote({
    userData,
    windows: { primary: () => window },
    shutdown,
    secureStorage: desktop.secureStorage,
    pageFolder: userData,
    readMedia: async (address) => ({ bytes: Buffer.from(address), type: address.endsWith('png') ? 'image/png' : '' }),
    listNetworkInterfaces: () => [],
    clock,
    listen,
  });
}

beforeEach(async () => {
  userData = await mkdtemp(join(tmpdir(), 'kestrane-remote-'));
  events = [];
  wanted = [];
  desktop = new FakeDesktop();
  create();
});
afterEach(async () => {
  vi.useRealTimers();
  await shutdown.start();
  await rm(userData, { recursive: true, force: true });
});

const configure = (config: MavrinConfig = {}) =>
  remote.requests.configureMavrin.serve(window, { enabled: true, ...config });
const status = () => remote.requests.getMavrinStatus().status;
const show = (state: object, interfaceLocked = false) =>
  remote.requests.updateMavrinState(window, { interfaceLocked, json: Buffer.from(JSON.stringify(state)) });
const relayed = () => events.flatMap((event) => (event.type === 'command' ? event.message : []));

type Message = Record<string, unknown> & { type: string };

/** A phone whose WebSocket somebody else has written. */
class Phone {
  readonly messages: Message[] = [];
  readonly socket: WebSocket;

  constructor(page: string) {
    this.socket = new WebSocket(`ws://127.0.0.1:${port}/mavrin/ws${page && `?page=${page}`}`);
    this.socket.on('message', (data) => this.messages.push(JSON.parse(String(data))));
    this.socket.on('error', () => {});
  }

  /** The next message that hasn't been looked at. */
  next(): Promise<Message> {
    const take = () => {
      const message = this.messages.shift();
      if (!message) throw new Error('Nothing came');
      return message;
    };
    return vi.waitFor(take, { interval: 2 });
  }

  async ask(message: object): Promise<Message> {
    this.socket.send(JSON.stringify(message));
    return this.next();
  }

  async closed(): Promise<void> {
    if (this.socket.readyState !== WebSocket.CLOSED) await once(this.socket, 'close');
  }
}

async function open(page = ''): Promise<Phone> {
  const phone = new Phone(page);
  expect(await phone.next()).toMatchObject({ type: 'hello', state: null, server: { running: true } });
  return phone;
}

async function pair(permission?: string) {
  const phone = await open();
  const { pairingCode } = status();
  const waiting = await phone.ask({ type: 'pair.request', pairingCode: Number(pairingCode), deviceName: 'Ladder' });
  const answer = await remote.requests.approveMavrinDevice.serve(window, String(waiting.pendingDeviceId), permission);
  const accepted = await phone.next();
  return { phone, accepted, authToken: String(accepted.authToken), device: answer.ok ? answer.device : undefined };
}

describe('pairing', () => {
  it('lets a phone in when the operator says yes, once for each link', async () => {
    await configure();
    const before = status();
    const phone = await open();
    const token = new URL(before.url).searchParams.get('pair');
    const request = { type: 'pair.request', pairingToken: token, deviceName: 'x'.repeat(99) };
    expect(await phone.ask({ type: 'fixture.next' })).toMatchObject({
      message: 'Pair this device before controlling Kestrane.',
    });
    expect(await phone.ask({ ...request, pairingToken: '', pairingCode: '' })).toMatchObject({ type: 'pair.rejected' });
    await phone.ask(request);
    const { pendingDeviceId } = await phone.ask(request);
    expect(status().pendingDevices).toEqual([
      expect.objectContaining({ id: pendingDeviceId, name: 'x'.repeat(80), type: 'Mobile Browser' }),
    ]);
    expect(remote.requests.approveMavrinDevice.serve(window, 'nobody', undefined)).toMatchObject({
      ok: false,
      error: 'Pending Mavrin device not found',
    });

    show({ showName: 'Ünder' });
    remote.requests.approveMavrinDevice.serve(window, String(pendingDeviceId), 'view-only');
    const accepted = await phone.next();
    expect(accepted).toMatchObject({
      type: 'auth.accepted',
      device: { permission: 'view-only', connected: true },
      authToken: expect.stringMatching(/^[\w-]{32}$/),
      state: { showName: 'Ünder' },
      server: { connectedCount: 1, pendingDevices: [] },
    });
    expect(JSON.stringify(accepted.server)).not.toMatch(/pairingCode|shortUrl|authToken/);
    const after = status();
    expect(after.pairingCode).not.toBe(before.pairingCode);
    expect(await (await open()).ask(request)).toMatchObject({ type: 'pair.rejected' });
    expect(JSON.stringify(events)).not.toContain(accepted.authToken);
  });

  it('gives the pictures of lamps to paired phones alone', async () => {
    await configure();
    const { authToken, device } = await pair();
    const fetched = async (path: string, token: string) => {
      const answer = await fetch(`http://127.0.0.1:${port}${path}`, { headers: { cookie: `a=b; mavrin=${token}` } });
      return answer.ok ? answer.text() : answer.status;
    };
    expect(await fetched('/library/gobo.png', authToken)).toBe('/library/gobo.png');
    expect(await fetched('/library/lamp.gdtf', authToken)).toBe(404);
    expect(await fetched('/library/gobo.png', '')).toBe(404);
    await remote.requests.forgetMavrinDevice.serve(window, device?.id ?? '');
    expect(await fetched('/library/gobo.png', authToken)).toBe(404);
  });

  it('asks once about a phone that went dark while it waited, and about each of two alike', async () => {
    await configure();
    const request = { type: 'pair.request', pairingCode: status().pairingCode, deviceName: 'Ladder' };
    const dark = await open();
    await dark.ask(request);
    dark.socket.terminate();
    await dark.closed();
    const [back, twin] = [await open(), await open()];
    // The host may hear of the end a little later.
    await vi.waitFor(async () => {
      const waiting = [await back.ask(request), await twin.ask(request)];
      expect(status().pendingDevices.map(({ id }) => id)).toEqual(waiting.map((answer) => answer.pendingDeviceId));
      // Each says what the desk calls it.
      expect(waiting.map(({ deviceName }) => deviceName)).toEqual(['Ladder', 'Ladder 2']);
      expect(status().pendingDevices.map(({ name }) => name)).toEqual(['Ladder', 'Ladder 2']);
    });
  });

  it('refuses an old code, and every code while pairing is off', async () => {
    await configure({ requireApproval: false });
    const phone = await open();
    const { pairingCode, tokenExpiresAt } = status();
    vi.useFakeTimers({ toFake: ['Date'], now: tokenExpiresAt + 1 });
    expect(await phone.ask({ type: 'pair.request', pairingCode })).toEqual({
      type: 'pair.rejected',
      message: 'Pairing token expired. Refresh Mavrin in Kestrane settings.',
    });
    const renewed = status().pairingCode;
    expect(renewed).not.toBe(pairingCode);
    await configure({ allowPairing: false });
    expect(await phone.ask({ type: 'pair.request', pairingCode: renewed })).toMatchObject({
      message: 'New Mavrin pairing is disabled.',
    });
    await configure({ requireApproval: false });
    expect(await phone.ask({ type: 'pair.request', pairingCode: renewed })).toMatchObject({ type: 'auth.accepted' });
    expect(phone.messages).toEqual([]);
  });

  it('takes no code after many wrong ones, until there is a new one', async () => {
    await configure({ requireApproval: false });
    const phone = await open();
    const { pairingCode, url } = status();
    const isIn = async (request: object) => (await phone.ask({ type: 'pair.request', ...request })).type;
    for (let guess = 0; guess < 20; guess += 1) await isIn({ pairingCode: 'wrong' });
    expect(await isIn({ pairingCode })).toBe('pair.rejected');
    expect(await isIn({ pairingToken: new URL(url).searchParams.get('pair') })).toBe('auth.accepted');
    expect(await isIn({ pairingCode: status().pairingCode })).toBe('auth.accepted');
  });

  it('knows its phones after a restart, with what each may do', async () => {
    await configure();
    const { authToken, device } = await pair('view-only');
    await vi.waitFor(async () => expect(await stored()).toContain(device?.id));
    expect(await stored()).not.toContain(authToken);
    expect((await stat(join(userData, 'mavrin-devices.json'))).mode & 0o777).toBe(0o600);
    await shutdown.start();
    create();
    await configure();
    const phone = await open();
    expect(await phone.ask({ type: 'auth.resume', authToken: '' })).toMatchObject({ type: 'auth.rejected' });
    expect(await phone.ask({ type: 'auth.resume', authToken })).toMatchObject({ device: { permission: 'view-only' } });
  });

  it('says which phones have to pair again where no keyring keeps their tokens', async () => {
    desktop.keyring = {
      read: () => Promise.reject(new Error('There is none')),
      write: () => {},
    };
    await configure();
    await pair();
    expect(status().pairedDevices).toMatchObject([{ connected: true }]);
    expect(status().pairedDevices[0]).not.toHaveProperty('mustPair');
    await shutdown.start();
    create();
    await configure();
    expect(status().pairedDevices).toMatchObject([{ connected: false, mustPair: true }]);
  });

  it('keeps a phone that is approved while an older list is on its way', async () => {
    await configure({ pairedDevices: [] });
    const { phone, device } = await pair();
    if (!device) throw new Error('It was not paired');
    await configure({ pairedDevices: [] });
    expect(status().pairedDevices).toHaveLength(1);
    await configure({ pairedDevices: [{ ...device, permission: 'view-only' }] });
    show({ showName: 'A' });
    expect(await phone.next()).toMatchObject({ type: 'state', state: { showName: 'A' } });
    expect(await phone.ask({ type: 'cue.go' })).toMatchObject({ type: 'error' });

    // Now the desk has had it: a list without it means that it goes.
    await configure({ pairedDevices: [] });
    show({ showName: 'B' });
    expect(await phone.ask({ type: 'state.request' })).toEqual({
      type: 'error',
      message: 'Pair this device before controlling Kestrane.',
    });
  });

  it('shows a forgotten phone nothing more', async () => {
    await configure();
    const { phone, authToken, device } = await pair();
    remote.requests.forgetMavrinDevice.serve(window, device?.id ?? '');
    show({ showName: 'Secret' });
    expect(await phone.next()).toEqual({
      type: 'auth.rejected',
      message: 'This Mavrin device was forgotten by Kestrane.',
    });
    await phone.closed();
    expect(phone.messages).toEqual([]);
    expect(await (await open()).ask({ type: 'auth.resume', authToken })).toMatchObject({ type: 'auth.rejected' });
    expect(remote.requests.forgetMavrinDevice.serve(window, 'nobody').ok).toBe(true);
  });
});

const stored = () => readFile(join(userData, 'mavrin-devices.json'), 'utf8');

describe('commands', () => {
  const locked = 'Kestrane is locked. Unlock the desktop interface to edit settings.';
  const denied = 'Permission denied for this Mavrin control.';
  it.each([
    ['view-only', false, 'hello', undefined],
    ['view-only', false, 'playback.level', denied],
    ['view-only', true, 'playback.level', denied],
    ['playback-only', true, 'cue.go', undefined],
    ['playback-only', false, 'showCue.open', undefined],
    ['playback-only', false, 'fixture.select', denied],
    ['playback-only', true, 'cue.jump', locked],
    ['programmer', false, 'fixture.break.patch', undefined],
    ['programmer', false, 'cellLayout.reset', denied],
    ['programmer', false, 'showCue.create', denied],
    ['programmer', false, '__proto__', denied],
    ['full-control', true, 'fixture.select', locked],
    ['nonsense', false, 'cellLayout.reset', undefined],
  ])('%s, locked %s: %s', async (permission, isLocked, type, error) => {
    await configure();
    const { phone } = await pair(permission);
    remote.requests.updateMavrinState(window, { interfaceLocked: isLocked, json: null });
    await phone.next();
    const message = { type, fixtureIds: ['a'] };
    const answer = await phone.ask(message);
    if (error) expect(answer).toEqual({ type: 'error', message: error });
    else expect(answer).toEqual({ type: 'command.accepted', commandType: type });
    expect(relayed()).toEqual(error ? [] : [message]);
  });

  it('runs nothing that a phone has pressed out of reach, and tells each page what it has heard', async () => {
    await configure();
    const { authToken } = await pair();
    // The clock of the phone is hours behind.
    const behind = clock.now() - 9e6;
    const resume = async (page: string, at: number) => {
      const phone = await open(page);
      const { heardUntil } = await phone.ask({ type: 'auth.resume', authToken, sentAt: behind + at });
      const go = (at: number) => phone.socket.send(JSON.stringify({ type: 'fixture.next', sentAt: behind + at }));
      return { phone, go, heardUntil: Number(heardUntil) - behind };
    };
    const first = await resume('a', 0);
    const other = await resume('b', 0);
    // It presses four times, and has no network after the first.
    first.go(10);
    await first.phone.next();
    await clock.advance(3000);
    for (const at of [500, 1000, 2500]) first.go(at);
    await first.phone.closed();
    expect(relayed()).toHaveLength(1);

    const second = await resume('a', 3000);
    expect(second.heardUntil).toBe(10);
    // The answer may not have reached it. What it has sent before it asks again doesn't run any more.
    const third = await resume('a', 3000);
    second.go(3000);
    await second.phone.closed();
    expect(third.heardUntil).toBe(10);
    expect(relayed()).toHaveLength(1);
    other.go(3000);
    await vi.waitFor(() => expect(relayed()).toHaveLength(2));
    // Nobody knows what a page did before the desk was started.
    expect((await resume('c', 3000)).heardUntil).toBe(3000);
  });

  it('lets go of a flash whose phone is gone or has fallen silent', async () => {
    await configure();
    const { phone, authToken } = await pair();
    const press = (playbackId: string, value: number) => phone.ask({ type: 'playback.flash', playbackId, value });
    await press('a', 1);
    await press('a', 0);
    await press('b', 1);
    phone.socket.terminate();
    await vi.waitFor(() => expect(relayed()).toHaveLength(4));
    expect(relayed().at(-1)).toEqual({ type: 'playback.flash', playbackId: 'b', value: 0 });

    // This one answers no more.
    const silent = await raw();
    silent.write(masked(JSON.stringify({ type: 'auth.resume', authToken })));
    silent.write(masked(JSON.stringify({ type: 'playback.flash', playbackId: 'c', value: 1 })));
    await vi.waitFor(() => expect(relayed()).toHaveLength(5));
    await clock.advance(10_000);
    await vi.waitFor(() => expect(relayed().at(-1)).toEqual({ type: 'playback.flash', playbackId: 'c', value: 0 }));
  });
});

describe('a flash that the desk takes away from under the finger', () => {
  it.each([
    ['may only look', (device: MavrinDevice): MavrinDevice[] => [{ ...device, permission: 'view-only' }]],
    ['is no longer paired', () => []],
  ])('ends when the phone %s', async (_, change) => {
    await configure({ pairedDevices: [] });
    const { phone, device } = await pair();
    if (!device) throw new Error('It was not paired');
    await configure({ pairedDevices: [device] });
    await phone.ask({ type: 'playback.flash', playbackId: 'a', value: 1 });
    await configure({ pairedDevices: change(device) });
    expect(relayed()).toEqual([1, 0].map((value) => ({ type: 'playback.flash', playbackId: 'a', value })));
  });
});

/** A line on which anything can be said. */
async function raw(): Promise<Socket> {
  const socket = connect(port, '127.0.0.1');
  socket.on('error', () => {});
  socket.write('GET /mavrin/ws HTTP/1.1\r\nConnection: Upgrade\r\nUpgrade: websocket\r\nSec-WebSocket-Key: a\r\n\r\n');
  await once(socket, 'readable');
  return socket;
}

function masked(text: string): Buffer {
  const payload = Buffer.from(text);
  const key = [1, 2, 3, 4];
  const bytes = payload.map((byte, index) => byte ^ (key[index % 4] as number));
  return Buffer.concat([Buffer.from([0x81, 0x80 | 126, payload.length >> 8, payload.length & 255, ...key]), bytes]);
}

const everythingFrom = async (socket: Socket) => {
  let text = '';
  socket.on('data', (bytes) => {
    text += bytes;
  });
  await once(socket, 'close');
  return text;
};

describe('the line', () => {
  it('reads frames of every size in pieces of every size', async () => {
    await configure();
    const { phone } = await pair();
    const sent = [1, 200, 70_000].map((size) => ({ type: 'macro.run', macroId: 'ü'.repeat(size) }));
    for (const message of sent) phone.socket.send(JSON.stringify(message));
    phone.socket.ping('still there?');
    await once(phone.socket, 'pong');
    await vi.waitFor(() => expect(relayed()).toEqual(sent));

    const socket = await raw();
    const hello = masked(JSON.stringify({ type: 'auth.resume', authToken: 'x'.repeat(200) }));
    for (const byte of hello) {
      socket.write(Buffer.from([byte]));
      await new Promise(setImmediate);
    }
    // The close frame ends the line.
    socket.write(Buffer.from([0x88, 0x80, 0, 0, 0, 0]));
    expect((await everythingFrom(socket)).match(/auth.rejected/g)).toHaveLength(1);
  });

  it.each([
    ['a length beyond all numbers', [0x81, 0xff, 255, 255, 255, 255, 255, 255, 255, 255]],
    ['more than a megabyte', [0x81, 0xff, 0, 0, 0, 0, 0, 0x10, 0, 1]],
  ])('refuses %s and closes', async (_, bytes) => {
    await configure();
    const socket = await raw();
    socket.write(Buffer.from(bytes));
    expect(await everythingFrom(socket)).toContain('"WebSocket frame is too large"');
  });

  it('has room for a phone however many strangers hold a line', async () => {
    await configure();
    const { phone, authToken } = await pair();
    const strangers = await Promise.all(Array.from({ length: 300 }, raw));
    expect(await (await open()).ask({ type: 'auth.resume', authToken })).toMatchObject({ type: 'auth.accepted' });
    expect(await phone.ask({ type: 'cue.go' })).toMatchObject({ type: 'command.accepted' });
    for (const socket of strangers) socket.destroy();
  });

  it.each([
    ['pings', [0x89, 0]],
    ['texts', [0x81, 2, 0x5b, 0x5d]],
  ])('is cut when a stranger keeps the desk busy with %s', async (_, frame) => {
    await configure();
    const socket = await raw();
    socket.write(Buffer.alloc(10_000 * frame.length, Buffer.from(frame)));
    expect(await everythingFrom(socket)).toContain('hello');
  });

  it('answers what is no JSON, and drops what is no message', async () => {
    await configure();
    const phone = await open();
    for (const text of ['null', '[]', '{"type":5}', '{"type":']) phone.socket.send(text);
    expect(await phone.next()).toMatchObject({ type: 'error', message: expect.stringContaining('JSON') });
    expect(await phone.ask({ type: 'state.request' })).toMatchObject({ message: expect.stringContaining('Pair') });
    // To read this would hold everything up.
    phone.socket.send('['.repeat(1_000_000));
    expect(await phone.next()).toMatchObject({ message: expect.stringContaining('Pair') });
  });

  it('keeps only the newest picture for a phone that does not read', async () => {
    await configure();
    const { phone, authToken } = await pair();
    phone.socket.terminate();
    const socket = await raw();
    socket.pause();
    socket.write(masked(JSON.stringify({ type: 'auth.resume', authToken })));
    await vi.waitFor(() => expect(status().connectedCount).toBe(1));
    show({ showName: 'first', filling: 'x'.repeat(12_000_000) });
    for (let count = 0; count < 50; count++) show({ showName: `stale ${count}` });
    show({ showName: 'last' });
    let text = '';
    socket.on('data', (bytes) => {
      text += bytes;
    });
    socket.resume();
    // It says that it has the first one.
    await vi.waitFor(() => expect(text.includes('"first"') && text.length > 12_000_000).toBe(true), 5000);
    socket.write(Buffer.from([0x8a, 0x81, 0, 0, 0, 0, '1'.charCodeAt(0)]));
    await vi.waitFor(() => expect(text.includes('"last"')).toBe(true), 5000);
    expect(text.match(/"showName":"[^"]*"/g)).toEqual(['"showName":"first"', '"showName":"last"']);
  });
});

it('drops a phone that asks and asks, and never reads', async () => {
  await configure();
  const { phone, authToken } = await pair();
  const gone = (times: number) =>
    vi.waitFor(() => expect(events.filter(({ type }) => type === 'device-disconnected')).toHaveLength(times), 5000);
  phone.socket.terminate();
  await gone(1);
  show({ showName: 'x'.repeat(1_000_000) });
  const socket = await raw();
  socket.pause();
  const resume = masked(JSON.stringify({ type: 'auth.resume', authToken }));
  for (let count = 0; count < 100; count++) socket.write(resume);
  await gone(2);
});

it('calls a phone gone only when it is on no other line', async () => {
  await configure();
  const { phone, authToken } = await pair();
  const again = await open();
  await again.ask({ type: 'auth.resume', authToken });
  const gone = () => events.filter(({ type }) => type === 'device-disconnected').length;
  const told = events.length;
  phone.socket.terminate();
  await vi.waitFor(() => expect(events.length).toBeGreaterThan(told));
  expect(gone()).toBe(0);
  again.socket.terminate();
  await vi.waitFor(() => expect(gone()).toBe(1));
});

describe('the listener', () => {
  it('serves the page, its files and its state', async () => {
    await writeFile(join(userData, 'index.html'), '<p>%APPLICATION_NAME%</p>');
    await writeFile(join(userData, 'mavrin.css'), 'p{}');
    await configure();
    const get = async (path: string) => {
      const response = await fetch(`http://127.0.0.1:${port}${path}`, { redirect: 'manual' });
      return [
        response.status,
        response.headers.get('content-type') ?? response.headers.get('location'),
        await response.text(),
      ];
    };
    expect(await get('/mavrin?pair=x')).toEqual([200, 'text/html; charset=utf-8', '<p>Kestrane</p>']);
    expect(await get('/mavrin/')).toEqual(await get('/mavrin'));
    expect(await get('/mavrin/mavrin.css')).toEqual([200, 'text/css; charset=utf-8', 'p{}']);
    expect(await get('/mavrin/icon.png')).toMatchObject([404, {}, '{"ok":false,"error":"Mavrin icon not found"}']);
    expect(await get('/p?pair=a%20b')).toEqual([302, '/mavrin?pair=a%20b', '']);
    expect(await get('/p')).toEqual([302, '/mavrin', '']);
    expect(await get('/mavrin/../mavrin-devices.json')).toMatchObject([404, {}, expect.stringContaining('not found')]);
    const [, , answer] = await get('/mavrin/status');
    expect(JSON.parse(String(answer))).toMatchObject({ ok: true, status: { running: true, address: '127.0.0.1' } });
    expect(answer).not.toContain(status().pairingCode);
    const other = new WebSocket(`ws://127.0.0.1:${port}/other`);
    expect(String(await once(other, 'error'))).toContain('404');
  });

  it('keeps its phones on the same port only, and says why it can not listen', async () => {
    await configure({ port: 80 });
    const { phone } = await pair();
    await configure({ port: 1024 });
    expect(phone.socket.readyState).toBe(WebSocket.OPEN);
    await configure({ port: 'x' as never });
    await phone.closed();
    expect(wanted).toEqual([1024, 31888]);
    expect(await configure({ port: 4444 })).toMatchObject({
      ok: false,
      error: 'The port is taken',
      status: { running: false, enabled: true, error: 'The port is taken' },
    });
    expect(await configure({ enabled: false })).toMatchObject({ ok: true, status: { running: false, error: '' } });
  });
});
