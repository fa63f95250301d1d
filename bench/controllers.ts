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
import { serialiseShow } from '../domain/show/serialise';
import { createTestApp } from '../ui/app/testing';
import { controllers } from '../ui/commands/control/controllers';
import { refreshFeedback } from '../ui/commands/control/feedback';
import { end, evaluate, press, start, until, userData } from './application';
import { createTouringShow, scaledSize } from './touring-show';

const FADERS = 32;
const MAPPINGS = 500;
const seconds = Number(process.argv[2] ?? 60);
const show = createTouringShow({ ...scaledSize(Number(process.argv[3] ?? 1)), mediaBytes: 1000 });

const faders = show.playbacks.slice(0, FADERS);
for (const [place, fader] of faders.entries()) {
  Object.assign(fader, { assignedType: 'cue', assignedId: show.cues[place]?.id, level: 0, active: false });
}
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
show.midiMappings = mapped.flatMap((mapping) => normaliseMidiMapping(mapping) ?? []);

/** On this playback, whatever page is open. */
function levelOf(id: string) {
  return { targetId: writeTarget('playback:<id>:level', { id }), targetLabel: 'Page 1' };
}

const print = (name: string, value: number, unit = '') => console.log(`${name} ${value.toFixed(1)} ${unit}`.trimEnd());
const idle = measureIdlePass();

mkdirSync(join(userData, 'autosaves'), { recursive: true });
const stored = serialiseShow(show, show.views, { packageFixturePersonalities: true });
writeFileSync(join(userData, 'autosaves/current.json'), JSON.stringify(stored));
await start();
await press('Recover');
await until(`!document.querySelector('[role="dialog"]') && document.body.innerText.includes('Touring show')`);

// The page notes when a level is among what it gives to the engine, and how many pictures it draws.
await evaluate(`(() => {
  const ids = ${JSON.stringify(faders.map(({ id }) => id))};
  const last = [];
  window.now = () => performance.timeOrigin + performance.now();
  window.seen = [];
  window.frames = 0;
  const count = () => { frames += 1; requestAnimationFrame(count); };
  count();
  const { postMessage } = Worker.prototype;
  Worker.prototype.postMessage = function (message, ...rest) {
    for (const [place, id] of message.runtimeLevels ? ids.entries() : []) {
      const level = message.runtimeLevels[id];
      if (level === last[place]) continue;
      seen.push([now(), place, Math.round((level?.fader ?? 0) * 1.27)]);
      last[place] = level;
    }
    return postMessage.call(this, message, ...rest);
  };
  const input = { id: 'wing', name: 'Wing' };
  const access = { inputs: new Map([['wing', input]]), outputs: new Map() };
  navigator.requestMIDIAccess = async () => access;
  window.play = (...bytes) => input.onmidimessage({ data: bytes });
})()`);
await press('Controller Mapping', '.controller-mappings');
await evaluate(`document.querySelector('.controller-ports summary').click()`);
await press('Connect MIDI');
await until(`document.querySelector('.controller-ports').innerText.includes('1 MIDI input')`);
await evaluate('kestrane.configureOsc({ enabled: true })');
await press('Controller Mapping');
await until(`!document.querySelector('.workspace-drawer')`);

/** The value of a fader at its n-th message. No two are the same within four seconds. */
const valueAt = (step: number) => step % 128;

await move('midi', async (total) => {
  // Nobody but the page can play its devices, and its timers come every 4 ms only: that is in the figure.
  const begin = await evaluate<number>(`new Promise((resolve) => {
    const begin = now();
    let sent = 0;
    const timer = setInterval(() => {
      for (; sent < ${total} && begin + sent <= now(); sent += 1) {
        play(0xb0, sent % ${FADERS}, Math.floor(sent / ${FADERS}) % 128);
      }
      if (sent === ${total}) { clearInterval(timer); resolve(begin); }
    }, 1);
  })`);
  return Array.from({ length: total }, (_, place) => begin + place);
});

await move('osc', playOsc);
// Another program follows the whole show meanwhile.
const events = await followEvents();
await move('followed', playOsc);
print('events.rate', events.count / seconds, 'a second');
print('events.size', events.bytes / Math.max(1, events.count) / 1e6, 'MB');
await measureSearch();
print('feedback.idle', idle, 'ms');
await end();

async function playOsc(total: number): Promise<number[]> {
  const socket = createSocket('udp4');
  const begin = performance.now();
  const times: number[] = [];
  while (times.length < total) {
    for (; times.length < total && begin + times.length <= performance.now(); ) {
      const place = times.length;
      times.push(performance.timeOrigin + performance.now());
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
  const heard = { count: 0, bytes: 0 };
  const request = get('http://127.0.0.1:31889/api/v1/events', { headers }, (response) => {
    response.on('data', (chunk: Buffer) => {
      heard.bytes += chunk.length;
      if (chunk.includes('event: state.changed')) heard.count += 1;
    });
  });
  await once(request, 'response');
  return heard;
}

/** `send` plays so many messages, to one fader after the other, and tells when each was sent. */
async function move(name: string, send: (total: number) => Promise<number[]>): Promise<void> {
  const framesBefore = await evaluate<number>('seen.length = 0, frames');
  const begin = performance.now();
  const sent = await send(seconds * 1000);
  const frames = (await evaluate<number>('frames')) - framesBefore;
  const rate = (frames * 1000) / (performance.now() - begin);
  await pause(1000);
  const seen = await evaluate<[at: number, fader: number, value: number][]>('seen');
  const delays: number[] = [];
  let lost = 0;
  for (let fader = 0; fader < FADERS; fader += 1) {
    const times = sent.filter((_, place) => place % FADERS === fader);
    let next = 0;
    for (const [at, , value] of seen.filter(([, place]) => place === fader)) {
      // A value that came has taken the place of those before it.
      let step = next;
      while (step < times.length && valueAt(step) !== value) step += 1;
      if (step === times.length) continue;
      for (; next <= step; next += 1) delays.push(at - (times[next] ?? 0));
    }
    if (next < times.length) lost += 1;
  }
  delays.sort((a, b) => a - b);
  print(`${name}.median`, delays[Math.floor(delays.length / 2)] ?? Number.NaN, 'ms');
  print(`${name}.p99`, delays[Math.floor(delays.length * 0.99)] ?? Number.NaN, 'ms');
  print(`${name}.lost`, lost);
  print(`${name}.frames`, rate, 'a second');
}

/** A text of whole words of four bytes, a type, and a number. */
function oscMessage(address: string, value: number): Buffer {
  const text = (content: string) => Buffer.from(content.padEnd((Math.floor(content.length / 4) + 1) * 4, '\0'));
  const number = Buffer.alloc(4);
  number.writeFloatBE(value);
  return Buffer.concat([text(address), text(',f'), number]);
}

/** A pass over all mappings in which nothing has changed. */
function measureIdlePass(): number {
  const app = createTestApp();
  app.show.setState({ show, lastChange: 'opened' });
  const output = { id: 'wing', name: 'Wing', send() {} };
  const midiAccess = { inputs: new Map(), outputs: new Map([['wing', output]]) } as unknown as MIDIAccess;
  controllers(app).setState({ midiAccess });
  const times = Array.from({ length: 1000 }, () => {
    const begin = performance.now();
    refreshFeedback(app, show.midiMappings);
    return performance.now() - begin;
  });
  return times.sort((a, b) => a - b)[500] ?? Number.NaN;
}

/** From a typed text until what was found has its place in the page, the first time included. */
async function measureSearch(): Promise<void> {
  await press('Controller Mapping', '.controller-mappings');
  await press('New Midi Mapping', '.target-picker');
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
