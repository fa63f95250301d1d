// Controllers on the show of a big tour with 500 mappings, in the whole application: 32 faders move at once, 1,000 messages
// a second, for as many seconds as the first argument says. A second one makes the show smaller.

import { createSocket } from 'node:dgram';
import { once } from 'node:events';
import { mkdirSync, writeFileSync } from 'node:fs';
import { get } from 'node:http';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { buildControllableTargets } from '../domain/control/catalogue';
import { normaliseMidiMapping } from '../domain/control/mappings';
import { writeTarget } from '../domain/control/target-forms';
import { serialiseShow } from '../domain/show-file/serialise';
import { createTestApp } from '../ui/app/testing';
import { controllers } from '../ui/commands/control/controllers';
import { refreshFeedback } from '../ui/commands/control/feedback';
import { end, evaluate, press, send, start, until, userData } from './application';
import { createTouringShow, scaledSize } from './touring-show';

/**
 * Times are milliseconds since the epoch, the time origin included, so that those of the page, its
 * workers and this process can be subtracted from each other. Values run from 0 to 127.
 */
type Arrival = [at: number, fader: number, value: number];

const FADERS = 32;
const MAPPINGS = 500;
const seconds = Number(process.argv[2] ?? 60);
const show = createTouringShow({ ...scaledSize(Number(process.argv[3] ?? 1)), mediaBytes: 1000 });

/**
 * Each fader gets a cue of its own and starts closed, so its first message above zero has
 * something to start.
 */
const faders = show.playbacks.slice(0, FADERS);
for (const [place, fader] of faders.entries()) {
  Object.assign(fader, { assignedType: 'cue', assignedId: show.cues[place]?.id, level: 0, active: false });
}
/**
 * 32 MIDI faders, 32 OSC faders and at most 436 others make 500. An OSC address is the fader's
 * place, /0 to /31, which the hook in the engine's worker turns back into a number. The others are
 * notes from channel 2 on, 128 to a channel: place 130 gets channel 3, number 2.
 */
const mapped = [
  ...faders.map(({ id }, number) => ({ messageType: 'control-change', number, ...levelOf(id) })),
  ...faders.map(({ id }, place) => ({
    source: 'osc',
    messageType: 'control-change',
    oscAddress: `/${place}`,
    ...levelOf(id),
  })),
  // Of everything else there is something.
  ...buildControllableTargets(show, [])
    .flatMap(({ options }) => options.slice(0, 40))
    .slice(0, MAPPINGS - 2 * FADERS)
    .map(({ id }, place) => ({ targetId: id, messageType: 'note', channel: 2 + (place >> 7), number: place & 127 })),
];
// A mapping for which the normalising gives nothing drops out, so the show can end up with fewer
// than 500.
show.midiMappings = mapped.flatMap((mapping) => normaliseMidiMapping(mapping) ?? []);

/** On this playback, whatever page is open. */
function levelOf(id: string) {
  return { targetId: writeTarget('playback:<id>:level', { id }), targetLabel: 'Page 1' };
}

const print = (name: string, value: number, unit = '') => console.log(`${name} ${value.toFixed(1)} ${unit}`.trimEnd());
/**
 * Taken here, before the application starts, so that the two don't compete for the processor. It
 * is printed with the other figures at the end.
 */
const idle = measureIdlePass();

// The show has to lie in the autosaves before the start, because the application then offers it
// under Recover.
mkdirSync(join(userData, 'autosaves'), { recursive: true });
const stored = serialiseShow(show, show.views, { packageFixturePersonalities: true });
writeFileSync(join(userData, 'autosaves/current.json'), JSON.stringify(stored));
await start();
// Its worker notes when it has dealt with a message that it has heard by itself.
await inEngine(`(() => {
  const { set } = Object.getOwnPropertyDescriptor(MessagePort.prototype, 'onmessage');
  let heard = [];
  const listen = (port, hear) => set.call(port, (event) => {
    hear(event);
    const at = performance.timeOrigin + performance.now();
    const { bytes, result } = event.data;
    if (bytes) heard.push([at, bytes[1], bytes[2]]);
    for (const { address, args } of result?.messages ?? []) {
      heard.push([at, Number(address.slice(1)), Math.round(args[0] * 127)]);
    }
  });
  Object.defineProperty(MessagePort.prototype, 'onmessage', { set(hear) { listen(this, hear); } });
  const bench = new BroadcastChannel('bench');
  bench.onmessage = () => { bench.postMessage(heard); heard = []; };
})()`);
// The hook above catches only handlers that are set after it, so it must be in the worker before
// MIDI is connected further down.
await press('Recover');
await until(`!document.querySelector('[role="dialog"]') && document.body.innerText.includes('Touring show')`);

// There is no MIDI here. A worker plays the device, to the page and to the engine's worker.
await evaluate(`(() => {
  const ids = ${JSON.stringify(faders.map(({ id }) => id))};
  const last = [];
  window.now = () => performance.timeOrigin + performance.now();
  window.seen = [];
  window.frames = 0;
  const count = () => { frames += 1; requestAnimationFrame(count); };
  count();
  // The page notes when a level is among what it gives to the engine.
  const { postMessage } = Worker.prototype;
  Worker.prototype.postMessage = function (message, ports) {
    if (message.type === 'hear' && !message.channel) {
      const { port1, port2 } = new MessageChannel();
      device.postMessage(0, [port1]);
      return postMessage.call(this, message, [port2]);
    }
    for (const [place, id] of message.runtimeLevels ? ids.entries() : []) {
      const level = message.runtimeLevels[id];
      if (level === last[place]) continue;
      seen.push([now(), place, Math.round((level?.fader ?? 0) * 1.27)]);
      last[place] = level;
    }
    return postMessage.call(this, message, ports);
  };
  const input = { id: 'wing', name: 'Wing' };
  const access = { inputs: new Map([['wing', input]]), outputs: new Map() };
  navigator.requestMIDIAccess = async () => access;
  const source = '(' + (() => {
    const sleeper = new Int32Array(new SharedArrayBuffer(4));
    const now = () => performance.timeOrigin + performance.now();
    let engine;
    onmessage = ({ data: total, ports }) => {
      engine ??= ports[0];
      if (!total) return;
      const begin = now();
      const played = [];
      while (played.length < total) {
        while (now() < begin + played.length) Atomics.wait(sleeper, 0, 0, 0.5);
        const bytes = [0xb0, played.length % ${FADERS}, 127 - Math.abs(126 - (Math.floor(played.length / ${FADERS}) % 252))];
        played.push(now());
        engine.postMessage({ inputId: 'wing', bytes });
        postMessage({ bytes });
      }
      postMessage({ played });
    };
  }) + ')()';
  window.device = new Worker(URL.createObjectURL(new Blob([source])));
  device.onmessage = ({ data: { bytes, played } }) => {
    if (bytes) input.onmidimessage({ data: bytes });
    else window.played = played;
  };
  window.engine = new BroadcastChannel('bench');
  engine.onmessage = ({ data }) => { window.heard = data; };
})()`);
await press('Controller Mapping', '.controller-mappings');
await evaluate(`document.querySelector('.controller-ports summary').click()`);
// By now the page's requestMIDIAccess is the replacement from above, which knows one input, the
// wing. The hear message that follows has its port exchanged for one that leads to the playing
// worker, so the engine gets the bytes without the page between.
await press('Connect MIDI');
await until(`document.querySelector('.controller-ports').innerText.includes('1 MIDI input')`);
await evaluate('kestrane.configureOsc({ enabled: true })');
// Without a second argument the key is pressed although the drawer is open, and that closes it.
// The measurements then run without the drawer.
await press('Controller Mapping');
await until(`!document.querySelector('.workspace-drawer')`);

/** The value of a fader at its n-th message: it goes up and down without being closed. */
const valueAt = (step: number) => 127 - Math.abs(126 - (step % 252));

// A fader that leaves zero starts a cue of hundreds of lamps. From then on they only move.
await playMidi(FADERS);
// Each fader has just had its first message, with the value 1. The started cues get time to settle
// before anything is measured.
await pause(2000);
await move('midi', playMidi);
await move('osc', playOsc);
// Another program follows the whole show meanwhile.
const events = await followEvents();
// The same load as in the osc run, so the two sets of figures show what the follower costs.
await move('followed', playOsc);
print('events.rate', events.count / seconds, 'a second');
// The maximum with 1 avoids a division by zero when no event came.
print('events.size', events.bytes / Math.max(1, events.count) / 1e6, 'MB');
await measureSearch();
print('feedback.idle', idle, 'ms');
await end();

async function playMidi(total: number): Promise<number[]> {
  // The old times are cleared in the same step that starts the device. Otherwise the wait below
  // would be over at once with those of the run before.
  await evaluate(`window.played = undefined, device.postMessage(${total})`);
  await until('window.played');
  return evaluate<number[]>('played');
}

async function playOsc(total: number): Promise<number[]> {
  const socket = createSocket('udp4');
  const begin = performance.now();
  const times: number[] = [];
  while (times.length < total) {
    // Message n is due n milliseconds after the beginning. A pause can last longer than it was
    // asked to, so this loop sends everything that has become due: after a gap of 5 ms, five
    // messages go out together and the rate stays at 1,000 a second.
    for (; times.length < total && begin + times.length <= performance.now(); ) {
      const place = times.length;
      times.push(performance.timeOrigin + performance.now());
      // Message 70 goes to fader 6 as its step 2, with the value 3, sent as 3/127. The hook in the
      // worker multiplies by 127 and rounds, because a float of four bytes doesn't hold the
      // fraction exactly.
      socket.send(oscMessage(`/${place % FADERS}`, valueAt(Math.floor(place / FADERS)) / 127), 9000, '127.0.0.1');
    }
    await pause(1);
  }
  socket.close();
  return times;
}

/** Counts what the event stream brings. */
async function followEvents() {
  const { token } = await evaluate<{ token: string }>(
    'kestrane.configureControlApi({ enabled: true, rotateToken: true })',
  );
  const headers = { authorization: `Bearer ${token}` };
  // The caller gets this object while it is still being filled, and reads it after the run.
  const heard = { count: 0, bytes: 0 };
  const request = get('http://127.0.0.1:31889/api/v1/events', { headers }, (response) => {
    response.on('data', (chunk: Buffer) => {
      heard.bytes += chunk.length;
      if (chunk.includes('event: state.changed')) heard.count += 1;
    });
  });
  // Waits until the stream is open, so that the run that follows is heard from its first message.
  // A failed connection rejects here.
  await once(request, 'response');
  return heard;
}

/** `play` sends so many messages, to one fader after the other, and tells when each was sent. */
async function move(name: string, play: (total: number) => Promise<number[]>): Promise<void> {
  // Empties the engine's list, as the next line does with the page's, so that no arrival from
  // before counts for this run.
  await takeHeard();
  const framesBefore = await evaluate<number>('seen.length = 0, frames');
  const begin = performance.now();
  // Both players send 1,000 messages a second, so this many last for the wanted seconds.
  const sent = await play(seconds * 1000);
  const frames = (await evaluate<number>('frames')) - framesBefore;
  const rate = (frames * 1000) / (performance.now() - begin);
  // The last messages may still be on their way when the player returns.
  await pause(1000);
  const seen = await evaluate<Arrival[]>('seen');
  const heard = await takeHeard();
  const delays: number[] = [];
  let lost = 0;
  for (let fader = 0; fader < FADERS; fader += 1) {
    // Messages go round the faders, so every 32nd belongs to this one, and its index in the result
    // is the step that valueAt takes.
    const times = sent.filter((_, place) => place % FADERS === fader);
    const [page, engine] = [seen, heard].map((list) => arrivals(list, fader, times.length));
    times.forEach((time, step) => {
      // A message has arrived as soon as either the engine has heard it by itself or the page has
      // passed its level on. One that came by neither way counts as infinitely late, which raises
      // the percentiles instead of dropping out of them.
      delays.push(
        Math.min(page?.[step] ?? Number.POSITIVE_INFINITY, engine?.[step] ?? Number.POSITIVE_INFINITY) - time,
      );
    });
    // Counts faders, not messages. A later value also stands for those it replaced, so the list is
    // too short only if nothing from the last steps reached the engine through the page.
    if (page && page.length < times.length) lost += 1;
  }
  delays.sort((a, b) => a - b);
  print(`${name}.median`, delays[Math.floor(delays.length / 2)] ?? Number.NaN, 'ms');
  print(`${name}.p99`, delays[Math.floor(delays.length * 0.99)] ?? Number.NaN, 'ms');
  print(`${name}.lost`, lost);
  print(`${name}.frames`, rate, 'a second');
}

/** What the engine has heard by itself since the last time. */
async function takeHeard(): Promise<Arrival[]> {
  // The worker answers with its list and begins a new one. Even an empty list ends the wait, since
  // an empty array is truthy.
  await evaluate(`window.heard = undefined, engine.postMessage(0)`);
  await until('window.heard');
  return evaluate('heard');
}

/** Evaluates this in the engine's worker. */
async function inEngine(expression: string): Promise<void> {
  await send('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: false, flatten: false });
  // The empty entry in the filter matches targets of every type, so workers are listed too.
  const { targetInfos } = await send<{ targetInfos: { targetId: string; url: string }[] }>('Target.getTargets', {
    filter: [{}],
  });
  const worker = targetInfos.find(({ url }) => url.includes('output-engine'));
  // The message is a protocol request of its own, wrapped as text for the worker's session. What
  // it evaluates to isn't waited for here.
  const message = JSON.stringify({ id: 1, method: 'Runtime.evaluate', params: { expression } });
  await send('Target.sendMessageToTarget', { targetId: worker?.targetId, message });
}

/** When each message of a fader was there. A value that came has taken the place of those before it. */
function arrivals(list: readonly Arrival[], fader: number, count: number): number[] {
  // Values go 1, 2, 3 up to 127 and back, with a period of 252 steps. If 1 arrives at time a and 3
  // at time b, the result is a, b, b: step 1 was overtaken and shares the arrival of step 2.
  const times: number[] = [];
  for (const [at, , value] of list.filter(([, place]) => place === fader)) {
    let step = times.length;
    // The search starts at the first step without a time and goes only forward, so the times stay
    // in the order of the steps. A value that no remaining step has is passed over.
    while (step < count && valueAt(step) !== value) step += 1;
    if (step < count) while (times.length <= step) times.push(at);
  }
  return times;
}

/** A text of whole words of four bytes, a type, and a number. */
function oscMessage(address: string, value: number): Buffer {
  // At least one zero byte has to end the text, so a length that is already a multiple of four
  // grows by four: /5 takes 4 bytes, a text of four characters takes 8.
  const text = (content: string) => Buffer.from(content.padEnd((Math.floor(content.length / 4) + 1) * 4, '\0'));
  const number = Buffer.alloc(4);
  number.writeFloatBE(value);
  return Buffer.concat([text(address), text(',f'), number]);
}

/** A pass over all mappings in which nothing has changed. */
function measureIdlePass(): number {
  const app = createTestApp();
  app.show.setState({ show, lastChange: 'opened' });
  // The output takes messages and does nothing with them, so the time is that of the pass alone.
  const output = { id: 'wing', name: 'Wing', send() {} };
  const midiAccess = { inputs: new Map(), outputs: new Map([['wing', output]]) } as unknown as MIDIAccess;
  controllers(app).setState({ midiAccess });
  const times = Array.from({ length: 1000 }, () => {
    const begin = performance.now();
    refreshFeedback(app, show.midiMappings);
    return performance.now() - begin;
  });
  // The median of 1,000 passes. The first ones, which may still have something to send, are too
  // few to shape it.
  return times.sort((a, b) => a - b)[500] ?? Number.NaN;
}

/** From a typed text until what was found has its place in the page, the first time included. */
async function measureSearch(): Promise<void> {
  await press('Controller Mapping', '.controller-mappings');
  await press('New Midi Mapping', '.target-picker');
  // Reading offsetHeight makes the browser lay out the page at once, so the time covers the layout
  // as well as the handling of the input. Each text begins on a fresh frame, and the slowest of
  // the four is what counts.
  const slowest = await evaluate<number>(`(async () => {
    const field = document.querySelector('.target-picker input');
    const { set } = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value');
    let slowest = 0;
    for (const text of ['1999.', 'reset tilt', 'no such target', 'fixture-tour-001000:zoom:max']) {
      await new Promise(requestAnimationFrame);
      const begin = performance.now();
      set.call(field, text);
      field.dispatchEvent(new Event('input', { bubbles: true }));
      document.querySelector('.target-picker').offsetHeight;
      slowest = Math.max(slowest, performance.now() - begin);
    }
    return slowest;
  })()`);
  print('catalogue.search', slowest, 'ms');
  await press('Cancel');
}
