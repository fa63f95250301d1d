// Light on the wire: 64 universes at 40 frames a second, 32 of them to Art-Net nodes, 16 as Art-Net broadcast and 16 as
// sACN multicast, all over the loopback interface. Three processes: the page's sending worker, the host, and the nodes.
// `npm run bench -- output 600` runs for ten minutes.

import { fork } from 'node:child_process';
import { createSocket } from 'node:dgram';
import { once } from 'node:events';
import type { AddressInfo } from 'node:net';
import { setTimeout as pause } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { WebSocket, WebSocketServer } from 'ws';
import { type DmxFrameAnswer, FRAME_CHANNEL, FrameMessageWriter } from '../domain/output/frame-message';
import type { OutputRoute } from '../domain/output/records';
import { createRequestHandler, type NoticeHandlers } from '../host/bridge/requests';
import { createOutput, systemSockets } from '../host/output/output';
import { RuntimeShutdown } from '../host/runtime-shutdown';
import { serveConnection } from '../host/shell/connection';
import { FakeDesktop } from '../host/shell/fake-desktop';
import { Assembler, frames as wireFrames } from '../host/shell/wire';
import { Windows } from '../host/windows/windows';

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
if (role === 'host') await runHost();
else if (role === 'worker') await runWorker(Number(values[0]), Number(values[1]));
else await measure(Number(role || 20));

async function measure(seconds: number): Promise<void> {
  const ticks = Math.round((seconds * 1000) / period);
  const seen = universes.map(() => new Uint8Array(ticks));
  const late = new Float32Array(ticks * universes.length);
  let arrived = 0;
  let start = Number.POSITIVE_INFINITY;

  // The first channels of a frame say when it was due.
  const receive = (packet: Buffer) => {
    if (packet.length < 530) return;
    const tick = packet.readUInt32LE(packet.length - 512);
    const marks = seen[packet.readUInt16LE(packet.length - 508) - 1];
    if (marks?.[tick] !== 0) return;
    marks[tick] = 1;
    late[arrived++] = now() - (start + tick * period);
  };
  const listen = async (port: number, address: string, groups: string[] = []) => {
    const socket = createSocket({ type: 'udp4', reuseAddr: true });
    socket.on('message', receive).bind(port, address);
    await once(socket, 'listening');
    for (const group of groups) socket.addMembership(group, '127.0.0.1');
  };
  const of = (kind: string) => universes.filter((universe) => kindOf(universe) === kind);
  await listen(5568, '0.0.0.0', of('sacn').map(sacnGroup));
  // Where there is no network of its own, everything comes here.
  await listen(5568, '127.0.0.1');

  const host = startRole('host');
  const [port] = (await once(host, 'message')) as [number];
  for (const address of ['0.0.0.0', '127.0.0.1', ...of('node').map(nodeAddress)]) await listen(6454, address);

  const worker = startRole('worker', String(port), String(ticks));
  [start] = (await once(worker, 'message')) as [number];
  await pause(start + seconds * 1000 - now());
  host.send('stop');
  const [cpu] = (await once(host, 'message')) as [number];
  await pause(500);
  host.kill();
  worker.kill();

  const sorted = late.subarray(0, arrived).sort();
  const at = (share: number) => sorted[Math.min(arrived - 1, Math.floor(arrived * share))] ?? Number.NaN;
  const figures: [string, number, string][] = [
    ['frames.sent', ticks * universes.length, ''],
    ['frames.lost', ticks * universes.length - arrived, ''],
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

/** The host as it is, but for its windows. */
async function runHost(): Promise<void> {
  const desktop = new FakeDesktop();
  const shutdown = new RuntimeShutdown();
  const windows = new Windows(desktop, { startsFullscreen: () => false, debug: false, holdsBack: () => false });
  const output = createOutput({ ...systemSockets(), shell: desktop, windows, shutdown });
  const handle = createRequestHandler(output.requests, {} as NoticeHandlers, {
    passes: (sender) => windows.isPrimary(sender),
    isShuttingDown: () => shutdown.started,
  });
  const window = await windows.create();
  output.start(window);

  const server = new WebSocketServer({ port: 0, host: '127.0.0.1', perMessageDeflate: false });
  server.on('connection', (socket) => {
    const begin = now();
    const usage = process.cpuUsage();
    serveConnection(socket, (channel, args) => handle(window, channel, args));
    process.once('message', () => {
      const { user, system } = process.cpuUsage(usage);
      process.send?.((user + system) / 10 / (now() - begin));
    });
  });
  await once(server, 'listening');
  process.send?.((server.address() as AddressInfo).port);
}

/** What the page's sending worker does, with frames that say when they were due. */
async function runWorker(port: number, ticks: number): Promise<void> {
  const socket = new WebSocket(`ws://127.0.0.1:${port}`, { perMessageDeflate: false });
  await once(socket, 'open');
  const answers = new Assembler(() => null);
  socket.on('message', (data: Buffer, isBinary) => {
    const { body, error } = answers.take(isBinary ? data : data.toString()) ?? {};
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
    const message = { id: tick + 1, channel: FRAME_CHANNEL, body: [writer.write(frames, routes)] };
    for (const frame of wireFrames(message)) socket.send(frame);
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
