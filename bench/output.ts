// Light on the wire: 64 universes at 40 frames a second, 32 of them to Art-Net nodes, 16 as Art-Net broadcast and 16 as
// sACN multicast, all over the loopback interface, beside a busy page that saves a show of 100 MB every minute.
// `npm run bench -- output 600` runs for ten minutes.

import { fork } from 'node:child_process';
import { createSocket } from 'node:dgram';
import { once } from 'node:events';
import { existsSync, mkdtempSync, readFileSync, rmSync, statSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo, Socket } from 'node:net';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { WebSocket, WebSocketServer } from 'ws';
import { type DmxFrameAnswer, FrameMessageWriter } from '../domain/output/frame-message';
import type { OutputRoute } from '../domain/records/output';
import { serialiseShow } from '../domain/show-file/serialise';
import { requests } from '../host/bridge/channels';
import { DocumentThread } from '../host/documents/document-thread';
import { startHost } from '../host/host';
import { LightProcess } from '../host/output/light-process';
import { systemSockets } from '../host/output/system-sockets';
import { serveConnection } from '../host/shell/connection';
import { FakeDesktop } from '../host/shell/fake-desktop';
import { JsonBytes } from '../host/shell/json-bytes';
import { Assembler, frames as wireFrames } from '../host/shell/wire';
import { mark, now, period, placeOf, universes } from './output-frames';
import { createTouringShow } from './touring-show';

const nodeAddress = (universe: number) => `127.0.1.${universe}`;
const sacnGroup = (universe: number) => `239.255.0.${universe}`;
const kindOf = (universe: number) => (universe <= 32 ? 'node' : universe <= 48 ? 'broadcast' : 'sacn');

const [role = '', ...values] = process.argv.slice(2);
// The helpers end with the measurement, however that ends.
process.once('disconnect', () => process.exit());
if (role === 'host') await runHost(values[0] ?? '');
else if (role === 'worker') await runWorker(Number(values[0]), Number(values[1]));
else if (role === 'page') await runPage(Number(values[0]), values[1] ?? '');
else await measure(Number(role || 60));

async function measure(seconds: number): Promise<void> {
  const ticks = Math.round((seconds * 1000) / period);
  const frames = ticks * universes.length;
  const arrived = new Uint8Array(frames);
  const listen = async (port: number, address: string, groups: string[] = []) => {
    const socket = createSocket({ type: 'udp4', reuseAddr: true });
    socket.on('message', (packet) => {
      arrived[placeOf(packet)] = 1;
    });
    socket.bind(port, address);
    await once(socket, 'listening');
    for (const group of groups) socket.addMembership(group, '127.0.0.1');
  };
  const of = (kind: string) => universes.filter((universe) => kindOf(universe) === kind);
  await listen(5568, '0.0.0.0', of('sacn').map(sacnGroup));
  // Where there is no network of its own, everything comes here.
  await listen(5568, '127.0.0.1');

  const folder = mkdtempSync(join(tmpdir(), 'kestrane-bench-'));
  process.on('exit', () => rmSync(folder, { recursive: true, force: true }));
  const notes = join(folder, 'notes');
  process.env.KESTRANE_BENCH_NOTES = notes;
  process.env.KESTRANE_BENCH_FRAMES = String(frames);
  const host = startRole('host', folder);
  const [port] = (await once(host, 'message')) as [number];
  for (const address of ['0.0.0.0', '127.0.0.1', ...of('node').map(nodeAddress)]) await listen(6454, address);

  const page = startRole('page', String(port), folder);
  await once(page, 'message');
  const worker = startRole('worker', String(port), String(ticks));
  const [start] = (await once(worker, 'message')) as [number];
  const usedBefore = processorTime(host.pid);
  await pause(start + seconds * 1000 - now());
  const cpu = (processorTime(host.pid) - usedBefore) / seconds / 10;
  await pause(500);
  for (const helper of [page, worker, host]) helper.disconnect();
  while (!existsSync(notes) || statSync(notes).size < frames * 8) await pause(50);

  const left = new Float64Array(new Uint8Array(readFileSync(notes)).buffer);
  const dueAt = (place: number) => start + Math.floor(place / universes.length) * period;
  const late = left.map((time, place) => (time > 0 ? time - dueAt(place) : Number.POSITIVE_INFINITY)).sort();
  const at = (share: number) => late[Math.min(frames - 1, Math.floor(frames * share))] ?? Number.NaN;
  const figures: [string, number, string][] = [
    ['frames.sent', frames, ''],
    ['frames.lost', arrived.filter((mark) => mark === 0).length, ''],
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
async function runHost(userData: string): Promise<void> {
  const desktop = new FakeDesktop();
  const light = new LightProcess(fileURLToPath(new URL('./output-light-worker.js', import.meta.url)));
  await startHost({
    userData,
    site: '/nowhere',
    remotePage: '/nowhere',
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

async function connect(port: number, place: string): Promise<WebSocket> {
  const socket = new WebSocket(`ws://127.0.0.1:${port}/${place}`, { perMessageDeflate: false });
  await once(socket, 'open');
  return socket;
}

/** A busy page with the show of a tour, which is saved again and again. */
async function runPage(port: number, folder: string): Promise<void> {
  const show = serialiseShow(createTouringShow({ cues: 200, fixturesPerCue: 800, mediaBytes: 40_000_000 }));
  const host = await connect(port, 'host');
  const answers = new Assembler(() => null);
  process.send?.('ready');
  for (let id = 1; ; id++) {
    await stayBusy(id === 1 ? 5000 : 55_000);
    const body = [JsonBytes.of(show), join(folder, 'show.json')];
    for (const frame of wireFrames({ id, channel: requests.saveShow.channel, body })) host.send(frame);
    const [answer] = (await once(host, 'message')) as [Buffer];
    const message = answers.take(answer.toString());
    if (!(message?.body as { ok?: boolean } | undefined)?.ok) console.error('The show was not saved:', message);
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
  const light = await connect(port, 'light');
  light.on('message', (data: Buffer) => {
    const [error] = (JSON.parse(data.toString()) as DmxFrameAnswer).errors;
    if (error) console.error(error);
  });
  const writer = new FrameMessageWriter();
  const routes = Object.fromEntries(universes.map((universe) => [universe, [routeFor(universe)]]));
  const frames = universes.map((universe) => ({ universe, channels: new Uint8Array(512).fill(universe) }));
  const send = (tick: number) => {
    for (const { universe, channels } of frames) mark(channels, tick, universe);
    light.send(writer.write(frames, routes));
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
