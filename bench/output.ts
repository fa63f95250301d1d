// Light on the wire: 64 universes at 40 frames a second, 32 of them to Art-Net nodes, 16 as Art-Net broadcast and 16 as
// sACN multicast, all over the loopback interface, beside a busy page that saves a show of 100 MB every minute.
// `npm run bench -- output 600` runs for ten minutes.

import { fork } from 'node:child_process';
import { createSocket } from 'node:dgram';
import { once } from 'node:events';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo, Socket } from 'node:net';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { isMainThread, parentPort, Worker, workerData } from 'node:worker_threads';
import { WebSocket, WebSocketServer } from 'ws';
import { type DmxFrameAnswer, FRAME_CHANNEL, FrameMessageWriter } from '../domain/output/frame-message';
import type { OutputRoute } from '../domain/output/records';
import { serialiseShow } from '../domain/show/serialise';
import { requests } from '../host/bridge/channels';
import { DocumentThread } from '../host/documents/document-thread';
import { startHost } from '../host/host';
import { LightProcess } from '../host/output/light-process';
import { systemSockets } from '../host/output/system-sockets';
import { serveConnection } from '../host/shell/connection';
import { FakeDesktop } from '../host/shell/fake-desktop';
import { JsonBytes } from '../host/shell/json-bytes';
import { Assembler, type Message, frames as wireFrames } from '../host/shell/wire';
import { createTouringShow } from './touring-show';

const period = 25;
const universes = Array.from({ length: 64 }, (_, index) => index + 1);
const nodeAddress = (universe: number) => `127.0.1.${universe}`;
const sacnGroup = (universe: number) => `239.255.0.${universe}`;
const kindOf = (universe: number) => (universe <= 32 ? 'node' : universe <= 48 ? 'broadcast' : 'sacn');

/** The same clock in every process. */
const now = () => Number(process.hrtime.bigint()) / 1e6;

const [role = '', ...values] = process.argv.slice(2);
// The helpers end with the measurement, however that ends.
process.once('disconnect', () => process.exit());
if (!isMainThread) await playNodes(workerData);
else if (role === 'host') await runHost();
else if (role === 'worker') await runWorker(Number(values[0]), Number(values[1]));
else if (role === 'page') await runPage(Number(values[0]));
else await measure(Number(role || 60));

async function measure(seconds: number): Promise<void> {
  const ticks = Math.round((seconds * 1000) / period);
  const arrivals = new Float64Array(new SharedArrayBuffer(ticks * universes.length * 8));

  const host = startRole('host');
  const [port] = (await once(host, 'message')) as [number];
  const of = (kind: string) => universes.filter((universe) => kindOf(universe) === kind);
  const nodes = of('node').map(nodeAddress);
  // Real nodes don't wait for each other.
  for (const sockets of [
    nodes.slice(0, 16).map((address) => ({ port: 6454, address })),
    nodes.slice(16).map((address) => ({ port: 6454, address })),
    [{ port: 6454, address: '0.0.0.0' }],
    [{ port: 5568, address: '0.0.0.0', groups: of('sacn').map(sacnGroup) }],
    // Where there is no network of its own, everything comes here.
    [6454, 5568].map((port) => ({ port, address: '127.0.0.1' })),
  ]) {
    await once(new Worker(fileURLToPath(import.meta.url), { workerData: { arrivals, sockets } }), 'message');
  }

  const page = startRole('page', String(port));
  await once(page, 'message');
  const worker = startRole('worker', String(port), String(ticks));
  const [start] = (await once(worker, 'message')) as [number];
  const usedBefore = processorTime(host.pid);
  await pause(start + seconds * 1000 - now());
  const cpu = (processorTime(host.pid) - usedBefore) / seconds / 10;
  await pause(500);
  for (const helper of [page, worker, host]) helper.disconnect();

  const dueAt = (place: number) => start + Math.floor(place / universes.length) * period;
  const late = arrivals.map((time, place) => (time ? time - dueAt(place) : Number.NaN)).sort();
  const arrived = arrivals.filter((time) => time > 0).length;
  const at = (share: number) => late[Math.min(arrived - 1, Math.floor(arrived * share))] ?? Number.NaN;
  const figures: [string, number, string][] = [
    ['frames.sent', arrivals.length, ''],
    ['frames.lost', arrivals.length - arrived, ''],
    ['late.median', at(0.5), 'ms'],
    ['late.p99', at(0.99), 'ms'],
    ['late.max', at(1), 'ms'],
    ['host.cpu', cpu, '%'],
  ];
  for (const [name, value, unit] of figures) {
    console.log(`${name} ${value.toFixed(unit ? 3 : 0)} ${unit}`.trim());
  }
  process.exit();
}

interface Nodes {
  arrivals: Float64Array;
  sockets: { port: number; address: string; groups?: string[] }[];
}

async function playNodes({ arrivals, sockets }: Nodes): Promise<void> {
  for (const { port, address, groups = [] } of sockets) {
    const socket = createSocket({ type: 'udp4', reuseAddr: true });
    socket.on('message', (packet) => {
      if (packet.length < 530) return;
      // The first channels of a frame say which one it is.
      const tick = packet.readUInt32LE(packet.length - 512);
      const place = tick * universes.length + packet.readUInt16LE(packet.length - 508) - 1;
      arrivals[place] ||= now();
    });
    socket.bind(port, address);
    await once(socket, 'listening');
    for (const group of groups) socket.addMembership(group, '127.0.0.1');
  }
  parentPort?.postMessage('ready');
}

function startRole(...args: string[]) {
  return fork(fileURLToPath(import.meta.url), args);
}

/** Milliseconds that the processor has worked for a process and those that it started. */
function processorTime(pid: number | undefined): number {
  const stat = readFileSync(`/proc/${pid}/stat`, 'latin1').split(') ')[1]?.split(' ') ?? [];
  const children = readFileSync(`/proc/${pid}/task/${pid}/children`, 'latin1').trim().split(' ').filter(Boolean);
  const own = (Number(stat[11]) + Number(stat[12])) * 10;
  return children.reduce((sum, child) => sum + processorTime(Number(child)), own);
}

/** The host as it is, but for its windows. */
async function runHost(): Promise<void> {
  const userData = mkdtempSync(join(tmpdir(), 'kestrane-bench-'));
  process.on('exit', () => rmSync(userData, { recursive: true }));
  const desktop = new FakeDesktop();
  const light = new LightProcess(resolve('build/host/light-worker.js'));
  await startHost({
    userData,
    site: '/nowhere',
    headless: true,
    startShell: desktop.startShell,
    documents: new DocumentThread(pathToFileURL(resolve('build/host/document-worker.js')), userData).documents,
    light: light.light,
    connectLight: (connection) => light.connect(connection),
    openSocket: systemSockets().openSocket,
    exit: () => process.exit(),
  });
  const [window] = desktop.windows.values();
  const { start } = desktop;
  if (!window || !start) throw new Error('The host has no window');

  const server = createServer();
  const sockets = new WebSocketServer({ noServer: true, perMessageDeflate: false, maxPayload: 2 ** 28 });
  server.on('upgrade', (request, socket: Socket, head) => {
    const { method, url, headers } = request;
    if (url === '/light') start.connectLight(window, { request: { method, url, headers }, head, socket });
    else {
      sockets.handleUpgrade(request, socket, head, (page) =>
        serveConnection(page, (channel, args) => start.handle(window, channel, args)),
      );
    }
  });
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  process.send?.((server.address() as AddressInfo).port);
}

async function connect(port: number, place: string, receive: (message: Message) => void) {
  const socket = new WebSocket(`ws://127.0.0.1:${port}/${place}`, { perMessageDeflate: false });
  await once(socket, 'open');
  const answers = new Assembler((bytes) => new JsonBytes(bytes).parse());
  socket.on('message', (data: Buffer, isBinary) => {
    const message = answers.take(isBinary ? data : data.toString());
    if (message) receive(message);
  });
  return (message: Message) => {
    for (const frame of wireFrames(message)) socket.send(frame);
  };
}

/** A busy page with the show of a tour, which is saved again and again. */
async function runPage(port: number): Promise<void> {
  const show = serialiseShow(createTouringShow({ cues: 200, fixturesPerCue: 800, mediaBytes: 40_000_000 }));
  const path = join(tmpdir(), `kestrane-bench-${process.pid}.json`);
  process.on('exit', () => rmSync(path, { force: true }));
  let saved = () => {};
  const ask = await connect(port, 'host', ({ body, error }) => {
    if (!(body as { ok?: boolean } | undefined)?.ok) console.error('The show was not saved:', error ?? body);
    saved();
  });
  process.send?.('ready');
  for (let id = 1; ; id++) {
    await stayBusy(id === 1 ? 5000 : 55_000);
    const answered = new Promise<void>((resolve) => {
      saved = resolve;
    });
    ask({ id, channel: requests.saveShow.channel, body: [JsonBytes.of(show), path] });
    await answered;
  }
}

/** Half of the time. */
async function stayBusy(milliseconds: number): Promise<void> {
  const end = now() + milliseconds;
  while (now() < end) {
    const until = now() + 8;
    while (now() < until);
    await pause(8);
  }
}

/** What the page's sending worker does, with frames that say when they were due. */
async function runWorker(port: number, ticks: number): Promise<void> {
  const ask = await connect(port, 'light', ({ body, error }) => {
    const { errors = [] } = (body ?? {}) as Partial<DmxFrameAnswer>;
    if (error || errors.length > 0) console.error(error ?? errors[0]);
  });
  const writer = new FrameMessageWriter();
  const routes = Object.fromEntries(universes.map((universe) => [universe, [routeFor(universe)]]));
  const frames = universes.map((universe) => ({ universe, channels: new Uint8Array(512).fill(universe) }));
  const send = (tick: number) => {
    for (const { universe, channels } of frames) {
      const view = new DataView(channels.buffer);
      view.setUint32(0, tick, true);
      view.setUint16(4, universe, true);
    }
    ask({ id: tick + 1, channel: FRAME_CHANNEL, body: [writer.write(frames, routes)] });
  };

  const start = now() + 1000;
  process.send?.(start);
  for (let tick = 0; tick < ticks; tick++) {
    await pause(Math.max(0, start + tick * period - now()));
    send(tick);
  }
}

function routeFor(universe: number): OutputRoute {
  const kind = kindOf(universe);
  return {
    id: `route-${universe}`,
    name: `Route ${universe}`,
    protocol: kind === 'sacn' ? 'sacn' : 'artnet',
    enabled: true,
    targetHost: kind === 'node' ? nodeAddress(universe) : undefined,
    networkInterface: 'default',
    universe,
    net: 0,
    subnet: 0,
    broadcast: kind === 'broadcast',
    multicast: kind === 'sacn',
    priority: 100,
    state: 'active',
  };
}
