// Timecode as sound: how much of it is read, how soon a cue follows, and what listening costs. The first argument says for
// how many seconds the application listens, the second makes its show smaller.

import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { LtcDecoder } from '../domain/audio/ltc';
import { writeLtc } from '../domain/audio/test-ltc';
import type { FrameRate } from '../domain/records/cues';
import { serialiseShow } from '../domain/show-file/serialise';
import { audioInputPlaying } from '../tests/fake-audio';
import { end, evaluate, folder, press, start, until, userData } from './application';
import { createTouringShow, scaledSize } from './touring-show';

const seconds = Number(process.argv[2] ?? 60);
const print = (name: string, value: number, unit: string) => console.log(`${name} ${value.toFixed(1)} ${unit}`);
const midnight = { hours: 0, minutes: 0, seconds: 0, frames: 0 };

const rates = [
  [24, false],
  [25, false],
  [29.97, true],
  [30, false],
] as const satisfies [FrameRate, boolean][];
print('ltc.frames', 100 * Math.min(...rates.map(([rate, drop]) => readShare(rate, drop, false))), '%');
print('ltc.frames.noisy', 100 * Math.min(...rates.map(([rate, drop]) => readShare(rate, drop, true))), '%');

/** Of ten minutes; `isPoor` adds noise 20 dB below it, turns it round, and lets its level go up and down. */
function readShare(frameRate: FrameRate, dropFrame: boolean, isPoor: boolean): number {
  const count = Math.round(frameRate * 600);
  const samples = writeLtc({ ...midnight, frameRate, dropFrame }, count);
  if (isPoor) {
    // Noise of equal distribution has 0.58 of its highest value.
    for (const [place, sample] of samples.entries()) {
      const noise = (Math.random() * 2 - 1) * (0.05 / 0.58);
      samples[place] = -(sample + noise) * (0.1 + 0.9 * Math.cos(place / 50_000) ** 2);
    }
  }
  return new LtcDecoder(48_000).push(samples).length / count;
}

/** A cue on every twelfth frame, 25 of which make a second. */
const FRAMES = 12;
const FRAME_MS = 40;
const show = createTouringShow({ ...scaledSize(Number(process.argv[3] ?? 1)), mediaBytes: 1000 });
const [list] = show.cueLists;
if (!list) throw new Error('The show has no cue list.');
Object.assign(list, { mode: 'timecode', timecodeSource: 'ltc', timecodeClockId: 'desk', active: false });
for (const [index, step] of list.steps.entries()) {
  Object.assign(step, { timecodeStart: (index * FRAMES) / 25, followMode: 'timecode' });
}
// What moves by itself is drawn and sent more often while the tempo is listened to.
show.effects = [];
show.pixelMapper.enabled = false;
show.timecodeClocks = [{ id: 'desk', name: 'Sound desk', source: 'ltc', inputChannel: 1, listening: true }];

mkdirSync(join(userData, 'autosaves'), { recursive: true });
const stored = serialiseShow(show, show.views, { packageFixturePersonalities: true });
writeFileSync(join(userData, 'autosaves/current.json'), JSON.stringify(stored));
const length = Math.min(seconds, (list.steps.length * FRAMES) / 25);
const sound = writeLtc({ ...midnight, frameRate: 25, dropFrame: false }, Math.round((length + 10) * 25));
Object.assign(process.env, audioInputPlaying(sound, folder));
await start();

// The page notes when it hears each frame, and when a step is in what it gives to the engine.
await evaluate(`(() => {
  window.heard = [];
  window.seen = [];
  const Thread = Worker;
  window.Worker = class extends Thread {
    constructor(...options) {
      super(...options);
      this.addEventListener('message', ({ data }) => {
        for (const { minutes, seconds, frames } of data?.frames ?? []) {
          heard.push([performance.now(), (minutes * 60 + seconds) * 25 + frames]);
        }
      });
    }
  };
  let last;
  const { postMessage } = Thread.prototype;
  Thread.prototype.postMessage = function (message, ...rest) {
    const step = message.show && /"currentStepIndex":(\\d+)/.exec(JSON.stringify(message.show));
    if (step && step[1] !== last) seen.push([performance.now(), Number(step[1])]);
    if (step) last = step[1];
    return postMessage.call(this, message, ...rest);
  };
})()`);
await press('Recover');
await until('heard.length > 0');
await measureCues('cue', length / 2);
// Half of its time the page has something else to do.
await evaluate(
  `window.busy = setInterval(() => { for (const end = performance.now() + 10; performance.now() < end; ); }, 20)`,
);
await measureCues('cue.busy', length / 2);
await evaluate('clearInterval(busy)');

// What listening takes by itself: a clock that nobody follows, and the tempo.
const inSettings = async (work: () => Promise<unknown>) => {
  await press('Settings', '.settings');
  await press('Audio/Timecode', '#settings-clocks');
  await work();
  await press('Settings');
  await until(`!document.querySelector('.workspace-drawer')`);
};
const switchTempo = () => evaluate(`document.querySelector('[aria-labelledby="settings-tempo"] .check input').click()`);
await inSettings(async () => {
  await evaluate(`document.querySelector('[aria-label="Delete Sound desk"]').click()`);
  await press('Add Clock', '.timecode-clock');
});
// The application has something else to do now and then: the middle one of some comparisons counts.
const costs: number[] = [];
for (let round = 0; round < 5; round += 1) {
  const silent = await cpuShare();
  await inSettings(async () => {
    await press('Listen');
    await switchTempo();
  });
  await pause(1000);
  costs.push(100 * ((await cpuShare()) - silent));
  await inSettings(async () => {
    await press('Stop');
    await switchTempo();
  });
  await pause(1000);
}
print('cpu', costs.sort((a, b) => a - b)[2] ?? Number.NaN, '% of a core');
await end();

async function measureCues(name: string, forSeconds: number): Promise<void> {
  await evaluate('heard.length = seen.length = 0');
  await pause(forSeconds * 1000);
  const heard = await evaluate<[at: number, frame: number][]>('heard');
  const seen = await evaluate<[at: number, step: number][]>('seen');
  // The frame that came through soonest tells when all the others ended.
  const begin = Math.min(...heard.map(([at, frame]) => at - (frame + 1) * FRAME_MS));
  const numbers = heard.map(([, frame]) => frame);
  print(`${name}.heard`, (100 * heard.length) / (Math.max(...numbers) - Math.min(...numbers) + 1), '%');
  const late = ([at, frame]: readonly [number, number]) => at - begin - (frame + 1) * FRAME_MS;
  printDelays(`${name}.page`, heard.map(late));
  printDelays(
    name,
    seen.map(([at, step]) => late([at, step * FRAMES])),
  );
}

function printDelays(name: string, delays: number[]): void {
  delays.sort((a, b) => a - b);
  print(`${name}.median`, delays[Math.floor(delays.length / 2)] ?? Number.NaN, 'ms');
  print(`${name}.p99`, delays[Math.floor(delays.length * 0.99)] ?? Number.NaN, 'ms');
}

/** What the application with all its processes takes of one core. */
async function cpuShare(): Promise<number> {
  const before = workDone();
  await pause(10_000);
  const after = workDone();
  let done = 0;
  for (const [thread, time] of after) done += time - (before.get(thread) ?? 0);
  return done / 10;
}

/** Seconds of work of each thread of everything that this process has started. */
function workDone(): Map<string, number> {
  const parents = new Map(
    readdirSync('/proc').flatMap((id) => {
      // After the name: state and parent.
      const [, parent] = readSystem(`${id}/stat`)
        .replace(/^.*\) /s, '')
        .split(' ');
      return parent ? [[Number(id), Number(parent)] as const] : [];
    }),
  );
  const isOurs = (id: number): boolean => {
    const parent = parents.get(id);
    return parent !== undefined && (parent === process.pid || isOurs(parent));
  };
  const work = new Map<string, number>();
  for (const id of [...parents.keys()].filter(isOurs)) {
    for (const thread of existsSync(`/proc/${id}/task`) ? readdirSync(`/proc/${id}/task`) : []) {
      // The browser plays the input itself; a real one does that in its own device.
      if (readSystem(`${id}/task/${thread}/comm`).startsWith('FakeAudioInput')) continue;
      const [nanoseconds = 0] = readSystem(`${id}/task/${thread}/schedstat`).split(' ').map(Number);
      work.set(thread, nanoseconds / 1e9);
    }
  }
  return work;
}

/** Empty for what has ended. */
function readSystem(file: string): string {
  try {
    return readFileSync(`/proc/${file}`, 'utf8');
  } catch {
    return '';
  }
}
