// The show of a big tour in the whole application: how long it takes to open, and how long an edit of it would be lost if
// the computer failed. `npm run bench -- documents 0.5` takes half of its fixtures, cues and media.

import { fork } from 'node:child_process';
import { copyFileSync, linkSync, mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { writeShow } from '../domain/show/written-show';
import { DocumentStore } from '../host/documents/document-store';
import type { RelayAnswer } from '../host/shell/test-relay';
import { createTouringShow, scaledSize } from './touring-show';

const scale = Number(process.argv[2] ?? 1);
const folder = mkdtempSync(join(tmpdir(), 'kestrane-bench-'));
process.on('exit', () => rmSync(folder, { recursive: true, force: true, maxRetries: 5 }));
const userData = join(folder, 'data');
const home = join(folder, 'home');
mkdirSync(join(home, 'Documents'), { recursive: true });
const show = writeShow(createTouringShow(scaledSize(scale)), {});
writeFileSync(join(home, 'Documents', 'tour.kestrane.json'), show);

const application = fork('build/host/main.js', ['--headless', '--user-data', userData], {
  execArgv: [],
  stdio: ['ignore', 'ignore', 'inherit', 'ipc'],
  env: { ...process.env, HOME: home, XDG_CONFIG_HOME: join(home, '.config'), KESTRANE_TEST_RELAY: '1' },
});
const answers = new Map<number, (answer: RelayAnswer) => void>();
application.on('message', (answer: RelayAnswer) => answers.get(answer.id)?.(answer));
application.on('exit', () => process.exit(1));

while (!(await send<string[]>('windows').catch(() => [])).length) await pause(100);
await until(`document.querySelector('button') && !document.querySelector('#kestrane-startup-splash')`);
await evaluate(`window.longest = 0;
  new PerformanceObserver((list) => {
    for (const { duration } of list.getEntries()) longest = Math.max(longest, duration);
  }).observe({ type: 'longtask' });`);

await press('Show');
await press('Open Show');
await until(`document.activeElement.localName === 'kestrane-shell'`);
// It has still to list its folder.
await pause(2000);
for (const key of ['t', 'Enter']) await type(key);
const opening = performance.now();
await until(`document.body.innerText.includes('Opened Touring show')`);
print('open', performance.now() - opening, 'ms');
await rename('first');
await rename('later');
print('page.longest', await evaluate<number>('longest'), 'ms');
application.removeAllListeners('exit').kill('SIGKILL');
// Its browser ends with it, and then nobody writes in the folder any more.
await pause(3000);
process.exit();

/** Takes a copy of what a failure would leave again and again, and finds the first from which the edit comes back. */
async function rename(name: string): Promise<void> {
  await press('Show', '.show-drawer');
  await evaluate(`document.querySelector('.show-drawer input').select()`);
  await send('Input.insertText', { text: `Edit ${name}` });
  await type('Enter');
  const edited = performance.now();
  const copies: { at: number; place: string }[] = [];
  while (performance.now() < edited + 15_000) {
    const place = join(folder, `${name}-${copies.length}`);
    copies.push({ at: performance.now() - edited, place });
    copyAutosaves(join(place, 'autosaves'));
    await pause(performance.now() < edited + 3000 ? 50 : 1000);
  }
  let [lost, safe] = [-1, copies.length];
  while (safe - lost > 1) {
    const middle = Math.floor((safe + lost) / 2);
    if ((await findShow(copies[middle]?.place ?? '')) === `Edit ${name}`) safe = middle;
    else lost = middle;
  }
  print(`edit.${name}`, copies[safe]?.at ?? Number.POSITIVE_INFINITY, 'ms');
  for (const { place } of copies) rmSync(place, { recursive: true });
}

/** Shows are never changed in place, so another name for the same file is enough. */
function copyAutosaves(target: string): void {
  const source = join(userData, 'autosaves');
  mkdirSync(target, { recursive: true });
  const names = readdirSync(source).filter((name) => /^(changes-.*|places|current\.json)$/.test(name));
  for (const name of names) {
    const copy = name === 'current.json' ? linkSync : copyFileSync;
    try {
      copy(join(source, name), join(target, name));
    } catch {
      // It has just been deleted.
    }
  }
}

/** The name under which the next start would offer what was left. */
async function findShow(place: string): Promise<string | undefined> {
  const store = new DocumentStore(place);
  await store.recover();
  const [version] = await store.listAutosaves(undefined);
  // Otherwise the store goes on to lay the changes over it.
  rmSync(join(place, 'autosaves', 'current.json'), { force: true });
  return version?.current ? version.name : undefined;
}

function print(name: string, value: number, unit: string): void {
  console.log(`${name} ${value.toFixed(0)} ${unit}`);
}

async function send<Result>(method: string, params: object = {}): Promise<Result> {
  const id = answers.size + 1;
  const answer = await new Promise<RelayAnswer>((resolve) => {
    answers.set(id, resolve);
    application.send({ id, method, params, ...(method !== 'windows' && { windowId: 'window-1' }) });
  });
  if (answer.error !== undefined) throw new Error(answer.error);
  return answer.result as Result;
}

async function evaluate<Value>(expression: string): Promise<Value> {
  const { result, exceptionDetails } = await send<{ result: { value: Value }; exceptionDetails?: object }>(
    'Runtime.evaluate',
    { expression, returnByValue: true, userGesture: true },
  );
  if (exceptionDetails) throw new Error(`${expression}: ${JSON.stringify(exceptionDetails)}`);
  return result.value;
}

async function until(condition: string): Promise<void> {
  while (!(await evaluate<boolean>(`Boolean(${condition})`))) await pause(20);
}

/** A key, unless what it opens is there. */
async function press(label: string, opened = ''): Promise<void> {
  if (opened && (await evaluate(`Boolean(document.querySelector('${opened}'))`))) return;
  const key = `[...document.querySelectorAll('button')].find((key) => key.innerText.trim() === '${label}')`;
  await until(key);
  await evaluate(`${key}.click()`);
  if (opened) await until(`document.querySelector('${opened}')`);
}

async function type(key: string): Promise<void> {
  const text = key === 'Enter' ? '\r' : key;
  const code = key === 'Enter' ? 13 : key.toUpperCase().charCodeAt(0);
  await send('Input.dispatchKeyEvent', { type: 'keyDown', key, text, windowsVirtualKeyCode: code });
  await send('Input.dispatchKeyEvent', { type: 'keyUp', key, windowsVirtualKeyCode: code });
}
