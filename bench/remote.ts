// Ten phones on the desk: 500 fixtures on 20 universes, with an effect over all of them. One more phone presses a flash,
// and what it does is looked for on the wire. The last phone has a line of 50 Mbit/s.

import { type ChildProcess, execFileSync, fork } from 'node:child_process';
import { createSocket } from 'node:dgram';
import { once } from 'node:events';
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { WebSocket } from 'ws';
import { createCueFromProgrammer } from '../domain/cues/factories';
import { normaliseEffectInstance } from '../domain/effects/instance';
import type { Show } from '../domain/records/show';
import { MAVRIN_SOCKET_PATH } from '../domain/remote/messages';
import { normaliseShow } from '../domain/show-file/normalise';
import { end, evaluate, folder, openShow, press, send, start, until } from './application';
import { createTouringShow } from './touring-show';

const PHONES = 10;
const UNIVERSES = 20;
const SECONDS = 20;
const PRESSES = 100;
/** The flashed lamp has a universe to itself. */
const FLASHED = UNIVERSES;

/**
 * The script starts itself a second time with the role "phones", followed by an address and a
 * count. Without a role it measures.
 */
const [role = '', ...values] = process.argv.slice(2);
if (role === 'phones') await runPhones(values[0] ?? '', Number(values[1]));
else await measure();

function createShow(): Show {
  const show = createTouringShow({ fixtures: 500, cues: 20, mediaBytes: 0 });
  // 499 fixtures share 19 universes. 500 / 19 rounds up to 27, and 27 times 18 channels are 486,
  // within the 512 of a universe. The fixture at place 30 gets universe 2 and address 55; the one
  // at 499 would still land in universe 19, which leaves the twentieth free.
  const perUniverse = Math.ceil(show.fixtures.length / (UNIVERSES - 1));
  for (const [place, fixture] of show.fixtures.entries()) {
    Object.assign(fixture, { universe: 1 + Math.floor(place / perUniverse), address: 1 + (place % perUniverse) * 18 });
  }
  const lamp = show.fixtures.at(-1) as Show['fixtures'][0];
  Object.assign(lamp, { universe: FLASHED, address: 1 });
  const [route] = show.dmxUniverses[0]?.outputRoutes ?? [];
  // Every universe copies the first one and its first route. The route counts from 0 while the
  // universe counts from 1, which is why listenToWire adds 1 to what it reads. The target is this
  // computer, where that socket listens.
  show.dmxUniverses = Array.from({ length: UNIVERSES }, (_, place) => ({
    ...(show.dmxUniverses[0] as Show['dmxUniverses'][0]),
    id: `universe-${place + 1}`,
    universe: place + 1,
    outputRoutes: [
      {
        ...(route as NonNullable<typeof route>),
        id: `route-${place}`,
        universe: place,
        subnet: 0,
        targetHost: '127.0.0.1',
      },
    ].map((one) => ({ ...one, broadcast: false })),
  }));
  show.dmxUniverseCount = UNIVERSES;
  // The last fixture is left out. If the chase ran on it too, its dimmer would change without a
  // press and the times would mean nothing.
  const effect = normaliseEffectInstance({
    id: 'chase',
    definitionId: 'dimmer-chase',
    fixtureIds: show.fixtures.slice(0, -1).map(({ id }) => id),
  });
  show.effects = effect ? [effect] : [];
  // The cue holds one value, the dimmer of the flashed lamp at 100.
  const looks = { [lamp.id]: { dimmer: { value: 100 } } };
  const cue = createCueFromProgrammer({ values: {} }, 99, undefined, [], undefined, 'channel', looks);
  show.cues.push({ ...cue, id: 'flashed', fadeIn: 0, fadeOut: 0 });
  // The playback starts at level 0 and inactive, so the lamp is dark until a flash. With all fades
  // at 0 the first change on the wire is already the answer to the press.
  Object.assign(show.playbacks[0] as object, { assignedType: 'cue', assignedId: 'flashed', level: 0, active: false });
  Object.assign(show.playbacks[0] as object, { flashFadeIn: 0, flashFadeOut: 0 });
  return normaliseShow(show, show.personalities);
}

async function measure(): Promise<void> {
  const show = createShow();
  const file = join(folder, 'phones.kestrane.json');
  writeFileSync(file, JSON.stringify(show));
  const wire = await listenToWire();
  const hostPid = await start();
  await openShow(file);
  await press('Settings');
  await press('Mavrin');
  // Both inputs are found by their position in the form, so another order of the options would
  // switch something else.
  await evaluate(`document.querySelectorAll('.mavrin-options input[type=checkbox]')[2].click()`);
  await evaluate(`document.querySelector('.mavrin-options input').click()`);
  await until(`document.querySelector('.mavrin-pairing.active')`);
  await press('Settings');
  await send('Performance.enable', { timeDomain: 'threadTicks' });
  await pause(3000);

  // This has to come before any phone connects, as it is the baseline for the figures with phones.
  const alone = await work(hostPid, wire);
  // Set to zero right before the first phone connects, so the value read afterwards covers that
  // connection and not the start of the application.
  await evaluate('window.longest = 0');
  const presser = await connectPresser();
  const first = await evaluate<number>('longest');
  const playbackId = show.playbacks[0]?.id ?? '';
  const pressesAlone = await pressAgainAndAgain(presser, playbackId, wire);
  const phones = startPhones('127.0.0.1', PHONES);
  // The phones come in one after the other, because each needs a code of its own.
  for (let count = 0; count < PHONES; count++) await letIn(phones);
  await pause(2000);
  // Counting starts after the pause, so snapshots sent during the pairing stay out of the rate.
  const counted = counter(phones);
  const together = await work(hostPid, wire);
  const { pictures, size } = counted();
  const presses = await pressAgainAndAgain(presser, playbackId, wire);
  const ages = await ageOnSlowLine(presser);

  // 400 pictures for 10 phones in 20 seconds are 2 a second for each. If the page then works 30 ms
  // a second more than alone, one snapshot costs it 30 x 20 x 10 / 400 = 15 ms, counted once for
  // all phones together.
  const figures: [string, number, string][] = [
    ['snapshot.rate', pictures / PHONES / SECONDS, '/s'],
    ['snapshot.page', ((together.page - alone.page) * SECONDS * PHONES) / pictures, 'ms'],
    ['snapshot.first', first, 'ms'],
    ['snapshot.size', size / 1e6, 'MB'],
    ['host.cpu.alone', alone.host, '%'],
    ['host.cpu', together.host, '%'],
    ['press.alone', share(pressesAlone, 0.95), 'ms'],
    ['press.median', share(presses, 0.5), 'ms'],
    ['press.p95', share(presses, 0.95), 'ms'],
    ['frames.alone', share(alone.gaps, 0.99), 'ms'],
    ['frames.phones', share(together.gaps, 0.99), 'ms'],
    ['state.age', share(ages, 0.5), 'ms'],
  ];
  for (const [name, value, unit] of figures) console.log(`${name} ${value.toFixed(1)} ${unit}`);
  phones.kill();
  await end();
}

function share(numbers: readonly number[], part: number): number {
  const sorted = numbers.toSorted((a, b) => a - b);
  // For 100 numbers and a part of 0.95 this takes index 95, the 96th smallest. The cap keeps a
  // part of 1 inside the list, and an empty list gives NaN.
  return sorted[Math.min(numbers.length - 1, Math.floor(numbers.length * part))] ?? Number.NaN;
}

type Wire = Awaited<ReturnType<typeof listenToWire>>;

/** Notes when each frame of the first universe came, and hears when the flashed lamp changes. */
async function listenToWire() {
  // The object is shared: the socket writes to it, work replaces frames, and each press puts in
  // its own onLamp. The lamp starts at 0, which matches the dark playback.
  const wire = { frames: [] as number[], lamp: 0, onLamp: (_: number) => {} };
  const socket = createSocket({ type: 'udp4', reuseAddr: true });
  socket.on('message', (packet) => {
    // Other kinds of Art-Net packet arrive on this port too. Those with levels carry 0x5000 at
    // byte 8, the universe at byte 14 and the channels from byte 18.
    if (packet.readUInt16LE(8) !== 0x5000) return;
    const universe = packet.readUInt16LE(14) + 1;
    if (universe === 1) wire.frames.push(performance.now());
    // The third channel is the dimmer.
    const lamp = packet[18 + 2] ?? 0;
    // Frames repeat the same level again and again; what counts is the first one that differs.
    if (universe !== FLASHED || lamp === wire.lamp) return;
    wire.lamp = lamp;
    wire.onLamp(lamp);
  });
  socket.bind(6454, '127.0.0.1');
  // The function returns once the socket hears, and measure starts the host after that, so the
  // first frames find a listener.
  await once(socket, 'listening');
  return wire;
}

/** What the page's thread works in a second, the host's share of one core, and the gaps between the frames. */
async function work(hostPid: number, wire: Wire) {
  const pageWorked = async () => {
    const { metrics } = await send<{ metrics: { name: string; value: number }[] }>('Performance.getMetrics');
    return (metrics.find(({ name }) => name === 'TaskDuration')?.value ?? 0) * 1000;
  };
  const hostWorked = () => {
    // The name of the process stands in brackets and may contain spaces, so the line is cut behind
    // it. The rest begins with the third field, which puts user and system time at 11 and 12. Both
    // are in ticks; the factor 10 makes milliseconds of them at 100 ticks a second.
    const stat = readFileSync(`/proc/${hostPid}/stat`, 'latin1').split(') ')[1]?.split(' ') ?? [];
    return (Number(stat[11]) + Number(stat[12])) * 10;
  };
  const [page, host] = [await pageWorked(), hostWorked()];
  // A new list drops the frames from before. The socket looks up wire.frames for each packet and
  // so fills this one.
  wire.frames = [];
  await pause(SECONDS * 1000);
  // Without its first entry the list lines up with the one before: times 0, 23 and 47 give 23 and
  // 47 - 23 = 24.
  const gaps = wire.frames.slice(1).map((time, place) => time - (wire.frames[place] ?? 0));
  // 4,000 ms of host time in 20 seconds are 200 ms a second, and a tenth of that is the 20 percent
  // of one core.
  return {
    page: ((await pageWorked()) - page) / SECONDS,
    host: (hostWorked() - host) / SECONDS / 10,
    gaps,
  };
}

function readCode(): Promise<string> {
  return evaluate('window.kestrane.getMavrinStatus().then(({ status }) => status.pairingCode)');
}

/** Each code lets one phone in. */
async function letIn(phones: ChildProcess): Promise<void> {
  phones.send(await readCode());
  // Phones that are already in report their snapshots on the same channel, so messages are passed
  // over until one says paired.
  while (((await once(phones, 'message')) as [{ paired?: boolean }])[0].paired !== true);
}

function startPhones(address: string, count: number, ...network: string[]): ChildProcess {
  // Without a network the phones run in plain node. With "unshare -n node" the first word becomes
  // the command and the rest its arguments, which puts node and this script inside a network of
  // their own.
  const [command = process.execPath, ...args] = network;
  return fork(fileURLToPath(import.meta.url), ['phones', address, String(count)], {
    execPath: command,
    execArgv: args,
  });
}

function counter(phones: ChildProcess) {
  let pictures = 0;
  let size = 0;
  // Messages about pairing have no size and are skipped. The pictures of all phones add up, while
  // size keeps that of the latest.
  const count = (message: { size?: number }) => {
    if (!message.size) return;
    pictures++;
    size = message.size;
  };
  phones.on('message', count);
  return () => {
    phones.off('message', count);
    return { pictures, size };
  };
}

/** Phones have processors of their own. Here they get what is left, also when the measurement goes before others. */
async function runPhones(address: string, count: number): Promise<void> {
  // Ends the phones with the measuring process, even if that one fails before it can kill them.
  process.once('disconnect', () => process.exit());
  // A child inherits the scheduling of its parent, so a raised priority is given back here.
  execFileSync('chrt', ['--other', '--pid', '0', String(process.pid)]);
  for (let phone = 0; phone < count; phone++) {
    // The next code is awaited after the socket of the phone before has been set up. The other
    // side sends it once that phone is paired, so no code arrives unheard.
    const [pairingCode] = (await once(process, 'message')) as [string];
    // A line of its own is there by now.
    if (address !== '127.0.0.1')
      execFileSync('sh', ['-c', 'ip addr add 10.9.9.2/24 dev phone && ip link set phone up']);
    const socket = new WebSocket(`ws://${address}:31888${MAVRIN_SOCKET_PATH}`, { perMessageDeflate: false });
    socket.on('open', () => socket.send(JSON.stringify({ type: 'pair.request', pairingCode, deviceName: 'Bench' })));
    socket.on('message', (data: Buffer) => {
      // A snapshot can be large, and parsing it would take processor time from the application
      // being measured. The first 400 bytes are enough, as long as the type and the grand master
      // stand there.
      const start = data.toString('latin1', 0, 400);
      if (start.startsWith('{"type":"auth.accepted"')) process.send?.({ paired: true });
      if (!start.startsWith('{"type":"state"')) return;
      process.send?.({ size: data.length, master: Number(/"grandMaster":([\d.]+)/.exec(start)?.[1]) });
    });
  }
}

async function connectPresser(): Promise<WebSocket> {
  const socket = new WebSocket(`ws://127.0.0.1:31888${MAVRIN_SOCKET_PATH}`, { perMessageDeflate: false });
  await once(socket, 'open');
  socket.send(JSON.stringify({ type: 'pair.request', pairingCode: await readCode(), deviceName: 'Finger' }));
  await pause(1000);
  return socket;
}

/** From the press on the phone to the light on the wire. */
async function pressAgainAndAgain(phone: WebSocket, playbackId: string, wire: Wire): Promise<number[]> {
  const times: number[] = [];
  for (let count = 0; count < PRESSES; count++) {
    // The values go 1, 0, 1, 0, so each message changes the lamp. As the number of presses is
    // even, the last one lets go and the next series starts in the dark again.
    const value = (count + 1) % 2;
    const pressed = performance.now();
    phone.send(JSON.stringify({ type: 'playback.flash', playbackId, value }));
    // Nothing is awaited between sending and setting the handler, so no packet can slip in
    // between.
    const changed = new Promise<void>((resolve) => {
      wire.onLamp = () => resolve();
    });
    if ((await Promise.race([changed, pause(3000, 'never')])) === 'never') throw new Error('The lamp did not follow');
    times.push(performance.now() - pressed);
    // The uneven pause of 50 to 150 ms spreads the presses over the cycle of the frames instead of
    // meeting the same point each time.
    await pause(50 + Math.random() * 100);
  }
  return times;
}

/** How long after a change of the grand master a phone knows of it whose line carries 50 Mbit/s. */
async function ageOnSlowLine(presser: WebSocket): Promise<number[]> {
  // The command unshare turns into node without a new process, so phone.pid names the one inside
  // the new network. The pause gives it time to get there before the line is laid to it.
  const phone = startPhones('10.9.9.1', 1, 'unshare', '-n', process.execPath);
  await pause(1000);
  // One end of the cable stays here, the other goes into the network of the phone, which gives it
  // an address in runPhones. The limit sits on the end of the desk and so slows what goes to the
  // phone.
  const line = [
    `ip link add desk type veth peer name phone netns ${phone.pid}`,
    'ip addr add 10.9.9.1/24 dev desk',
    'ip link set desk up',
    'tc qdisc add dev desk root tbf rate 50mbit burst 64kb latency 50ms',
  ];
  execFileSync('sh', ['-c', line.join(' && ')]);
  // The code makes the phone set up its end and connect, so the line must be there first.
  await letIn(phone);
  const ages: number[] = [];
  // Thirty steps from 60 to 89, each different from the last, so the arrival of a value shows
  // which change it belongs to.
  for (let master = 60; master < 90; master++) {
    await pause(200 + Math.random() * 300);
    const changed = performance.now();
    presser.send(JSON.stringify({ type: 'master.set', value: master / 100 }));
    // The desk is sent a fraction but reports percent. While 61 is awaited, snapshots that still
    // say 60 are passed over.
    while (Math.abs(((await once(phone, 'message')) as [{ master: number }])[0].master - master) > 0.01);
    ages.push(performance.now() - changed);
  }
  phone.kill();
  return ages;
}
