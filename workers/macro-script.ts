import { noScriptsHere, type ScriptMessage, type ScriptOrder } from '../domain/macros/script-messages';

// Runs the script of one macro. The host serves this file with a policy that closes the network to it; here it loses what
// else leads out of its thread. `ks` is the only way.

const withheld = [
  'fetch',
  'XMLHttpRequest',
  'WebSocket',
  'WebSocketStream',
  'WebTransport',
  'EventSource',
  'RTCPeerConnection',
  'importScripts',
  'Worker',
  'SharedWorker',
  'BroadcastChannel',
  'indexedDB',
  'caches',
  'webkitRequestFileSystem',
  'webkitRequestFileSystemSync',
  'webkitResolveLocalFileSystemURL',
  'webkitResolveLocalFileSystemSyncURL',
  // It has the storage, the locks of the pages and the devices.
  'navigator',
];

/** Also where the global object has them from: a script could take them there. */
for (let owner: object | null = globalThis; owner; owner = Object.getPrototypeOf(owner)) {
  for (const name of withheld) {
    if (owner !== globalThis && !Object.hasOwn(owner, name)) continue;
    Reflect.defineProperty(owner, name, { value: undefined, writable: false, configurable: false });
  }
}

const send = (message: ScriptMessage) => postMessage(message);

interface Waiting {
  resolve(result: unknown): void;
  reject(error: Error): void;
}

const waiting = new Map<number, Waiting>();
let lastId = 0;

/** A loop without "await" asks for more than the desk can do, and never ends. */
const mostAtOnce = 10_000;
let openWaits = 0;

function refuseEndless(): void {
  if (waiting.size + openWaits < mostAtOnce) return;
  throw new Error(`${mostAtOnce} calls of ks are still under way. Is an "await" missing?`);
}

function ask(request: { type: 'state' } | { type: 'action'; actionId: string; input: unknown }): Promise<unknown> {
  refuseEndless();
  return new Promise((resolve, reject) => {
    lastId += 1;
    send({ ...request, id: lastId });
    waiting.set(lastId, { resolve, reject });
  });
}

const execute = (actionId: string, input: unknown = {}) => ask({ type: 'action', actionId, input });

const ks = Object.freeze({
  actions: Object.freeze({ execute }),
  state: Object.freeze({ snapshot: () => ask({ type: 'state' }) }),
  macros: Object.freeze({
    run: (macroId: string, given: unknown = {}) => execute('macro.run', { macroId, arguments: given }),
  }),
  wait(durationMs: unknown) {
    refuseEndless();
    const duration = Math.min(300_000, Math.max(0, Number(durationMs) || 0));
    openWaits += 1;
    return new Promise<void>((resolve) => {
      setTimeout(() => {
        openWaits -= 1;
        resolve();
      }, duration);
    });
  },
  log(...values: unknown[]) {
    const texts = values.map((value) => (typeof value === 'string' ? value : (JSON.stringify(value) ?? String(value))));
    writeLine(texts.join(' '));
  },
});

// The desk keeps the last lines of a run. A loop can write a million a second: those that nobody would see stay here.
const linesKept = 200;
const burstMs = 100;
let burst = { began: 0, lines: 0 };
let heldLines: string[] = [];

function writeLine(message: string): void {
  if (performance.now() - burst.began >= burstMs) sendHeldLines();
  if (burst.lines < linesKept) {
    burst.lines += 1;
    send({ type: 'log', message });
    return;
  }
  if (heldLines.length === 0) setTimeout(sendHeldLines, burstMs);
  heldLines.push(message);
  if (heldLines.length >= 2 * linesKept) heldLines = heldLines.slice(-linesKept);
}

function sendHeldLines(): void {
  for (const message of heldLines.slice(-linesKept)) send({ type: 'log', message });
  heldLines = [];
  burst = { began: performance.now(), lines: 0 };
}

type Script = (...given: unknown[]) => Promise<unknown>;
const AsyncFunction = (async () => {}).constructor as new (...parametersAndBody: string[]) => Script;

/** What errors call the script. */
const scriptName = 'script';
/** The lines that the constructor puts before it. */
const linesBefore = 2;

const compile = (script: string) =>
  new AsyncFunction('ks', 'params', 'state', 'vars', `'use strict';${script}\n//# sourceURL=${scriptName}`);

addEventListener('message', ({ data }: MessageEvent<ScriptOrder>) => {
  if (data.type === 'run') {
    run(data)
      .finally(sendHeldLines)
      .then(
        () => send({ type: 'done' }),
        (error) => send({ type: 'error', error: describe(error) }),
      );
  } else if (data.type === 'response') {
    const caller = waiting.get(data.id);
    waiting.delete(data.id);
    if (data.ok) caller?.resolve(data.result);
    else caller?.reject(new Error(data.error || 'Macro host request failed'));
  }
});

async function run({ script, parameters, state }: Extract<ScriptOrder, { type: 'run' }>): Promise<void> {
  if (await canLoadCode()) throw noScriptsHere;
  await compile(script)(ks, Object.freeze({ ...parameters }), Object.freeze(state), {});
}

/** The policy forbids it. Where nobody sent one, the network is open, and no script may run. */
function canLoadCode(): Promise<boolean> {
  return compile(`await import('data:text/javascript,')`)().then(
    () => true,
    () => false,
  );
}

/** Where it happened, as far as that is in the script. */
function describe(error: unknown): string {
  const stack = error instanceof Error && error.stack;
  if (!stack) return String(error);
  const place = new RegExp(`\\b${scriptName}:(\\d+)`);
  return stack
    .split('\n')
    .filter((line) => !/^\s+at /.test(line) || place.test(line))
    .map((line) => line.replace(place, (_, number) => `${scriptName}:${Number(number) - linesBefore}`))
    .join('\n');
}
