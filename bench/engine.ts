// The output engine on a rig of 2,000 heads with 16 attributes each, on 64 universes: four cue lists of the whole rig fade
// all the time with a GO every 30 frames, and a circle runs over all heads. The worker calculates; this thread is the page.

import { performance } from 'node:perf_hooks';
import { Worker } from 'node:worker_threads';
import type { OutputEngineInput, OutputEngineResult } from '../domain/engine/runtime';
import { createSampleRig, goOnSampleRig } from '../domain/engine/sample-rig';
import { OutputEngineClient, type OutputWorker } from '../domain/engine-worker/client';

const frames = Number(process.argv[2] ?? 5000);
/** Milliseconds between two frames; 0 for as fast as they come. */
const pace = Number(process.argv[3] ?? 0);
const framesPerSecond = 40;
const goEvery = 30;

function createWorker(): OutputWorker {
  const worker = new Worker(new URL('./engine-worker.js', import.meta.url));
  return {
    postMessage: (message, transfer) => worker.postMessage(message, transfer as ArrayBuffer[]),
    addEventListener: (type: string, listener: (event: never) => void) => {
      worker.on(type, (value: unknown) => listener((type === 'message' ? { data: value } : value) as never));
    },
    terminate: () => void worker.terminate(),
  };
}

let now = Date.now();
let show = createSampleRig({ heads: 2000, cueLists: 4, steps: 4, fade: 3 }, now);
const programmer: OutputEngineInput['programmer'] = { blind: false, values: {}, undoStack: [], redoStack: [] };
const runtimeLevels: OutputEngineInput['runtimeLevels'] = {};
const options: OutputEngineInput['options'] = {};
const calculated: number[] = [];
const memory: number[] = [];
let frame = 0;
let controlRevision = 0;
let busy = performance.eventLoopUtilization();

const client = new OutputEngineClient(receive, {
  createWorker,
  onError: (message) => {
    console.error(message);
    process.exit(1);
  },
});
request();

function request(): void {
  now += 1000 / framesPerSecond;
  if (frame % goEvery === 0) {
    show = goOnSampleRig(show, frame / goEvery, now);
    controlRevision++;
  }
  client.request({ show, programmer, runtimeLevels, effectTime: now / 1000, options, controlRevision });
}

function receive({ engine, timing }: OutputEngineResult): void {
  // The page reads the bytes of every frame and sends them on.
  const sum = engine.frames.reduce((total, { channels }) => total + (channels[0] ?? 0), 0);
  if (!Number.isFinite(sum)) throw new Error('The frames hold no bytes.');
  frame++;
  // The first second belongs to the show's way to the worker.
  if (frame === framesPerSecond) busy = performance.eventLoopUtilization();
  if (frame > framesPerSecond) calculated.push(timing.calculationMs);
  if (frame % Math.ceil(frames / 5) === 0) memory.push(process.memoryUsage().rss / 1_000_000);
  if (frame === frames) finish();
  else if (pace > 0) setTimeout(request, pace);
  else request();
}

function finish(): void {
  client.dispose();
  const page = performance.eventLoopUtilization(busy).active / (frames - framesPerSecond);
  calculated.sort((a, b) => a - b);
  const at = (share: number) => calculated[Math.floor(calculated.length * share)] ?? 0;
  const figures: [string, number, string][] = [
    ['calculate.median', at(0.5), 'ms'],
    ['calculate.p99', at(0.99), 'ms'],
    ['calculate.max', at(1 - 1 / calculated.length), 'ms'],
    ['page.mean', page, 'ms'],
    ['memory.first', memory[0] ?? 0, 'MB'],
    ['memory.last', memory.at(-1) ?? 0, 'MB'],
  ];
  for (const [name, value, unit] of figures) console.log(`${name} ${value.toFixed(3)} ${unit}`);
}
