/*
 * Tests OSC from the stored settings to the messages in a window, and the network announcement by
 * itself. Most tests go through `start`, which writes the settings file, opens two windows and
 * sends requests as the pages would. There the sockets are real, so results are awaited by
 * polling. The announcement test drives `createOscServer` directly with a simulated clock and UDP
 * network, because it has to pass minutes.
 */
import { createSocket, type Socket } from 'node:dgram';
import { once } from 'node:events';
import { mkdtemp, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { decode } from 'dns-packet';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { NetworkInterface } from '../../../domain/records/output';
import { type OscMapping, type OscSettings, type OscStatus, requests } from '../../bridge/channels';
import { createRequestHandler, type NoticeHandlers } from '../../bridge/requests';
import { TestClock, TestNetwork } from '../../output/testing';
import { openUdpSocket } from '../../output/udp-socket';
import { RuntimeShutdown } from '../../runtime-shutdown';
import { FakeDesktop } from '../../shell/fake-desktop';
import { startTestHost } from '../../testing';
import { passesCheck } from '../../windows/content';
import { Windows } from '../../windows/windows';
import { makeAnnouncement } from './announcement';
import { createOsc } from './osc';
import { createOscServer } from './osc-server';

let userData: string;
let shutdown: RuntimeShutdown;
/**
 * Plays the device that sends OSC; its port must come back as the sender's.
 */
let controller: Socket;

beforeEach(async () => {
  userData = await mkdtemp(join(tmpdir(), 'kestrane-osc-'));
  shutdown = new RuntimeShutdown();
  controller = createSocket('udp4').bind(0, '127.0.0.1');
  await once(controller, 'listening');
});
afterEach(async () => {
  // Comes before the directory is removed, so that the services have ended by then. A test may
  // have started the shutdown itself, so this can be the second call.
  await shutdown.start();
  controller.close();
  await rm(userData, { recursive: true, force: true });
});

type Answer = { ok: boolean; status: OscStatus; error?: string };

/** The server as the pages of two windows see it, on real sockets. */
async function start(stored: OscSettings) {
  // Must be there before `createOsc` is given the directory.
  await writeFile(join(userData, 'osc.json'), JSON.stringify(stored));
  const desktop = new FakeDesktop();
  const windows = new Windows(desktop, { startsFullscreen: () => false, debug: false, holdsBack: () => false });
  const osc = createOsc({ userData, windows, shutdown, openSocket: openUdpSocket });
  const handle = createRequestHandler(osc.requests, {} as NoticeHandlers, {
    passes: (sender, check) => passesCheck(windows, sender, check),
    isShuttingDown: () => shutdown.started,
  });
  // The first window becomes the primary one; the second stands for the others, which may ask but
  // not change.
  const first = await windows.create();
  const second = await windows.create();
  // Doesn't wait for the sockets to open: tests that need them wait with `running`.
  osc.start();
  // Asked from the second window, which shows that the status is open to windows that are not
  // primary.
  const status = async () => ((await handle(second, requests.getOscStatus.channel, [])) as Answer).status;
  return {
    second,
    status,
    configure: async (config: OscSettings, window = first) =>
      (await handle(window, requests.configureOsc.channel, [config])) as Answer,
    setMappings: (mappings: unknown, window = first) => handle(window, requests.setOscMappings.channel, [mappings]),
    received: () => desktop.windows.get(first.id)?.received('osc:message'),
    receivedElsewhere: () => desktop.windows.get(second.id)?.received('osc:message'),
    // Waits for the query URL, which appears last. With OSCQuery switched off this would run into
    // its timeout.
    running: () => vi.waitUntil(async () => (await status()).oscQueryUrl && status()),
    // The port comes from the status, as the settings may have said 0.
    send: async (packet: string) => controller.send(packet, (await status()).port, '127.0.0.1'),
  };
}

/** A port on which somebody else answers until it is let go. */
async function takePort() {
  // Holds a TCP port, the kind that the query service needs. `letGo` resolves when the port is
  // free again.
  const server = createServer().listen(0, '127.0.0.1');
  await once(server, 'listening');
  const { port } = server.address() as { port: number };
  return { port, letGo: () => new Promise((resolve) => server.close(resolve)) };
}

/**
 * Port 0 lets the system choose, so these tests don't depend on particular ports being free.
 */
const anyPorts = { enabled: true, port: 0, queryPort: 0 };

it('hands messages to the primary window, and names what it could not read', async () => {
  const { running, send, status, received, receivedElsewhere } = await start(anyPorts);
  expect(await running()).toMatchObject({ running: true, host: '127.0.0.1', lanEnabled: false, error: '' });
  // OSC strings end with a zero byte and are filled up to a multiple of four: `/go` takes four
  // bytes, `,T` four more. T and F are true and false by themselves, with no data after them.
  await send('/go\0,T\0\0');
  // Stands between two good packets to show that an unreadable one doesn't stop those that follow.
  await send('/go\0,b\0\0');
  await send('/go\0,F\0\0');
  await vi.waitUntil(() => received()?.length === 2);
  const sender = { remoteAddress: '127.0.0.1', remotePort: controller.address().port };
  expect(received()).toEqual([
    { address: '/go', args: [true], ...sender },
    { address: '/go', args: [false], ...sender },
  ]);
  expect(receivedElsewhere()).toEqual([]);
  // The good packet that came afterwards has not cleared the error.
  expect((await status()).error).toBe('Unsupported OSC type tag b');
});

it('starts with the host', async () => {
  // Names no port, so the default of 9000 must be free on the computer that runs this.
  await writeFile(join(userData, 'osc.json'), JSON.stringify({ enabled: true, oscQueryEnabled: false }));
  const desktop = new FakeDesktop();
  const host = await startTestHost(userData, desktop);
  const answer = await desktop.request('window-1', requests.getOscStatus.channel);
  expect(answer).toMatchObject({ ok: true, status: { running: true, port: 9000 } });
  await host.end();
});

it('is set up by the primary window, in a file that only its owner can read', async () => {
  const { configure, setMappings, second, status } = await start({ port: 9100, queryPort: 9200 });
  const stored = async () => JSON.parse(await readFile(join(userData, 'osc.json'), 'utf8'));
  // Port 0 from a window comes back as 9000, and 80 is raised to 1024, the lowest that is
  // accepted.
  expect(await configure({ port: 0, queryPort: 80, oscQueryEnabled: false })).toMatchObject({
    ok: true,
    status: { running: false, port: 9000, queryPort: 1024 },
  });
  // An empty change still writes the file, and keeps what was set before: `oscQueryEnabled` stays
  // false, although its default is true.
  await configure({});
  expect(await stored()).toEqual({
    enabled: false,
    port: 9000,
    queryPort: 1024,
    lanEnabled: false,
    oscQueryEnabled: false,
    oscQueryBroadcast: false,
  });
  // The mask leaves the permission bits and drops the file type. 0o600 is reading and writing for
  // the owner alone.
  expect((await stat(join(userData, 'osc.json'))).mode & 0o777).toBe(0o600);

  // The status is taken before the refused call, so equality also shows that the call changed
  // nothing.
  const refusal = { ok: false, error: 'OSC is managed by the primary window', status: await status() };
  expect(await configure({ port: 9300 }, second)).toEqual(refusal);
  expect(await setMappings([], second)).toEqual({ ok: false });
  expect((await stored()).port).toBe(9000);
});

it('goes on without OSCQuery when its port is taken, and tries again when it is asked to', async () => {
  const taken = await takePort();
  const { configure, send, received, status } = await start({});
  // Messages come over UDP, where the same number is another port.
  const settings = { enabled: true, port: taken.port, queryPort: taken.port };
  // The first call opens the UDP socket and fails at the query port. The second finds the same
  // settings, keeps the socket and fails at that port again.
  for (let call = 0; call < 2; call++) {
    expect(await configure(settings)).toMatchObject({
      ok: false,
      error: expect.stringContaining(`Port ${taken.port} is used`),
      status: { running: true, oscQueryUrl: '', error: expect.stringContaining(`Port ${taken.port} is used`) },
    });
  }
  // A type tag string with a comma alone means a message without arguments. It arrives although
  // OSCQuery failed.
  await send('/go\0,\0\0\0');
  await vi.waitUntil(() => received()?.length === 1);

  await taken.letGo();
  const url = `http://127.0.0.1:${taken.port}`;
  // The same settings once more: now that the port is free, just the missing query service starts.
  expect(await configure(settings)).toMatchObject({ ok: true, status: { oscQueryUrl: url, error: '' } });

  // Another setting starts all of it anew, on the same ports.
  expect(await configure({ oscQueryBroadcast: true })).toMatchObject({ ok: true, status: { oscQueryUrl: url } });
  // Ends the services within the test, so that the URL can be seen to answer no longer.
  await shutdown.start();
  expect(await status()).toMatchObject({ running: false, oscQueryUrl: '' });
  await expect(fetch(url)).rejects.toThrow();
});

it('describes the addresses of the mappings to other programs', async () => {
  const { setMappings, running } = await start(anyPorts);
  const { oscQueryUrl, port } = await running();
  // One address with two levels, one with a range of its own but no target, and one named like a
  // special property of JavaScript objects.
  const mappings: OscMapping[] = [
    { address: '/x/y', targetId: 'master:grand' },
    { address: '/x_y', targetId: '', inputMin: -1, inputMax: 0 },
    { address: '/__proto__', targetId: 'master:blackout' },
  ];
  // The three additions are dropped: no record, an address without a leading slash, and an address
  // that is no string.
  await setMappings([...mappings, null, { address: 'level' }, { address: 7 }]);

  // Gives the JSON of a good answer, else the status with the text, so that refusals can be
  // compared too.
  const ask = async (path: string, method = 'GET'): Promise<unknown> => {
    const answer = await fetch(oscQueryUrl + path, { method });
    return answer.ok ? answer.json() : [answer.status, await answer.text()];
  };
  // What one address should look like. Its value is the least of its range.
  const member = (path: string, description: string, least: number, most: number) => ({
    FULL_PATH: path,
    TYPE: 'f',
    ACCESS: 3,
    VALUE: [least],
    RANGE: [{ MIN: least, MAX: most }],
    DESCRIPTION: description,
  });
  const namespace = (await ask('/oscquery')) as { FULL_PATH: string; CONTENTS: object };
  expect(namespace.FULL_PATH).toBe('/');
  // Compared as entries because `__proto__` in an object literal would set the prototype instead
  // of a key. `/x/y` is left out, `/x_y` is described by its address for want of a target, and the
  // range is 0 to 1 where the mapping gives none.
  expect(Object.entries(namespace.CONTENTS)).toEqual([
    ['x_y', member('/x_y', '/x_y', -1, 0)],
    ['__proto__', member('/__proto__', 'master:blackout', 0, 1)],
  ]);
  expect(await ask('/?HOST_INFO')).toEqual({
    NAME: 'Kestrane',
    OSC_IP: '127.0.0.1',
    OSC_PORT: port,
    OSC_TRANSPORT: 'UDP',
    EXTENSIONS: { ACCESS: true, VALUE: true, RANGE: true, TYPE: true },
  });
  expect(await ask('/', 'POST')).toEqual([404, '']);
  expect(await ask('/x/y')).toEqual([404, '']);
});

it('announces OSCQuery every minute, to a network that it listens to', async () => {
  // Replaces the UDP sockets only; the query service is not given it and opens a port of its own.
  const network = new TestNetwork();
  const clock = new TestClock();
  // The loopback entry comes first, so the announced address shows that it was passed over.
  const interfaces = [{ address: '127.0.0.1', loopback: true }, { address: '10.0.0.5' }] as NetworkInterface[];
  const server = createOscServer(() => {}, { openSocket: network.open, clock, listInterfaces: () => interfaces });
  shutdown.add(server.stop);
  await server.configure({ ...anyPorts, oscQueryBroadcast: true });
  await clock.advance(60_000);
  // Broadcasting is on, but without the LAN the server listens to this computer alone and
  // announces nothing.
  expect(network.packets).toEqual([]);

  // Changing `lanEnabled` restarts the server, and the first announcement goes out during this
  // call.
  const { status } = await server.configure({ ...anyPorts, oscQueryBroadcast: true, lanEnabled: true });
  expect(status.host).toBe('0.0.0.0');
  network.deliver = () => {
    throw new Error('No way');
  };
  await clock.advance(60_000);
  // A failed announcement shows in the status while the server goes on running.
  expect(server.status()).toMatchObject({ running: true, error: 'OSCQuery broadcast: No way' });
  network.deliver = () => {};
  await clock.advance(60_000);
  // Three were tried: at the start, after one minute and after two. The middle one failed, so two
  // are recorded, which also shows that a failure doesn't end the repetition.
  expect(network.packets.map(({ to }) => to)).toEqual(['224.0.0.251:5353', '224.0.0.251:5353']);

  // Has an accent, a space, a dot and too many letters. A dot left in place would split the name
  // into two DNS labels.
  const computer = `Désk 1.${'x'.repeat(60)}`;
  const packet = makeAnnouncement({ address: '10.0.0.5', oscPort: status.port, queryPort: status.queryPort, computer });
  // The three odd characters become hyphens, and the name is cut at 50: the 7 characters of
  // `D-sk-1-` and 43 times x.
  const host = `D-sk-1-${'x'.repeat(43)}.local`;
  const instance = 'Kestrane._oscjson._tcp.local';
  const record = { class: 'IN', ttl: 120, flush: false };
  // Read back with a separate DNS library, so the bytes are not judged by the code that wrote
  // them.
  expect(decode(packet)).toMatchObject({
    id: 0,
    type: 'response',
    flag_aa: true,
    questions: [],
    answers: [
      { ...record, type: 'PTR', name: '_oscjson._tcp.local', data: instance },
      {
        ...record,
        type: 'SRV',
        name: instance,
        data: { priority: 0, weight: 0, port: status.queryPort, target: host },
      },
      { ...record, type: 'TXT', name: instance, data: [Buffer.from(`oscport=${status.port}`)] },
      { ...record, type: 'A', name: host, data: '10.0.0.5' },
    ],
  });
  expect(decode(network.packets[0]?.bytes ?? packet).answers?.at(-1)).toMatchObject({ type: 'A', data: '10.0.0.5' });

  await server.stop();
  // Two more announcements would fall into this time. The count stays at two, and no UDP socket is
  // left open.
  await clock.advance(120_000);
  expect([network.packets.length, network.openSockets()]).toEqual([2, 0]);
});
