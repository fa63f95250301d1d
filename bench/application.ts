// The whole application in a browser without a display, for measurements that need its page.

import { fork } from 'node:child_process';
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import type { RelayAnswer } from '../host/shell/test-relay';

/**
 * The host's data and its home lie in here, so a run starts with nothing saved and one removal
 * clears it all.
 */
export const folder = mkdtempSync(join(tmpdir(), 'kestrane-bench-'));
// Exit handlers have to finish before they return, so the removal is the blocking one.
process.on('exit', () => rmSync(folder, { recursive: true, force: true, maxRetries: 5 }));
export const userData = join(folder, 'data');
export const home = join(folder, 'home');
mkdirSync(join(home, 'Documents'), { recursive: true });

/**
 * Entries of answered requests stay, because send takes its next id from the size of this map.
 */
const answers = new Map<number, (answer: RelayAnswer) => void>();
let host: ReturnType<typeof fork> | undefined;

/**
 * Comes back when the page is ready, with the host's process. From then on the page notes the longest time for which it
 * answered nobody.
 */
export async function start(): Promise<number> {
  // Expects a built host and the project's root as working directory. The empty execArgv keeps
  // this process's Node flags from the child, and the ipc channel carries requests and answers.
  host = fork('build/host/main.js', ['--headless', '--user-data', userData], {
    execArgv: [],
    stdio: ['ignore', 'ignore', 'inherit', 'ipc'],
    env: { ...process.env, HOME: home, XDG_CONFIG_HOME: join(home, '.config'), KESTRANE_TEST_RELAY: '1' },
  });
  host.on('message', (answer: RelayAnswer) => answers.get(answer.id)?.(answer));
  // Without the host no answer would come and send would wait for ever, so its end stops the
  // measurement with code 1.
  host.on('exit', () => process.exit(1));
  // An error in the answer counts as no window yet.
  while (!(await send<string[]>('windows').catch(() => [])).length) await pause(100);
  await until(`document.querySelector('button') && !document.querySelector('#kestrane-startup-splash')`);
  await evaluate(`window.longest = 0;
    new PerformanceObserver((list) => {
      for (const { duration } of list.getEntries()) longest = Math.max(longest, duration);
    }).observe({ type: 'longtask' });`);
  return host.pid ?? 0;
}

export async function end(): Promise<never> {
  // The listener goes first, or the kill would end this process at once with code 1.
  host?.removeAllListeners('exit').kill('SIGKILL');
  // Its browser ends with it, and then nobody writes in the folder any more.
  await pause(3000);
  process.exit();
}

export function print(name: string, value: number, unit: string): void {
  console.log(`${name} ${value.toFixed(0)} ${unit}`);
}

/** Says the browser's own protocol to the page. */
export async function send<Result>(method: string, params: object = {}): Promise<Result> {
  // Ids run 1, 2, 3 and stay unique as long as nothing is deleted from the map.
  const id = answers.size + 1;
  const answer = await new Promise<RelayAnswer>((resolve) => {
    answers.set(id, resolve);
    host?.send({ id, method, params, ...(method !== 'windows' && { windowId: 'window-1' }) });
  });
  if (answer.error !== undefined) throw new Error(answer.error);
  return answer.result as Result;
}

/**
 * The value comes back as a copy, so it must be serialisable. A promise is awaited first, and an
 * exception in the page rejects here.
 */
export async function evaluate<Value>(expression: string): Promise<Value> {
  const { result, exceptionDetails } = await send<{ result: { value: Value }; exceptionDetails?: object }>(
    'Runtime.evaluate',
    { expression, returnByValue: true, awaitPromise: true, userGesture: true },
  );
  if (exceptionDetails) throw new Error(`${expression}: ${JSON.stringify(exceptionDetails)}`);
  return result.value;
}

/**
 * The condition is pasted into a call, so it must be a single expression. If it throws in the
 * page, the waiting ends with that error.
 */
export async function until(condition: string): Promise<void> {
  while (!(await evaluate<boolean>(`Boolean(${condition})`))) await pause(20);
}

/** A key, unless what it opens is there. */
export async function press(label: string, opened = ''): Promise<void> {
  if (opened && (await evaluate(`Boolean(document.querySelector('${opened}'))`))) return;
  const key = `[...document.querySelectorAll('button')].find((key) => key.innerText.trim() === '${label}')`;
  await until(key);
  await evaluate(`${key}.click()`);
  if (opened) await until(`document.querySelector('${opened}')`);
}

/** Gives the page's field for a file this one. */
export async function chooseFile(field: string, file: string): Promise<void> {
  // Without returnByValue the page hands back a reference to the element, whose objectId the next
  // call needs.
  const { result } = await send<{ result: { objectId: string } }>('Runtime.evaluate', {
    expression: `document.querySelector('${field}')`,
  });
  await send('DOM.setFileInputFiles', { files: [file], objectId: result.objectId });
}

export async function openShow(file: string): Promise<void> {
  await press('Show', '.show-drawer input[type=file]');
  await chooseFile('.show-drawer input[type=file]', file);
  await until(`document.querySelector('.topbar-status').textContent.includes('Opened')`);
}

/**
 * Fits Enter and single letters or digits: t is sent as code 84 with the text t, Enter as 13 with
 * a carriage return.
 */
export async function type(key: string): Promise<void> {
  const text = key === 'Enter' ? '\r' : key;
  const code = key === 'Enter' ? 13 : key.toUpperCase().charCodeAt(0);
  await send('Input.dispatchKeyEvent', { type: 'keyDown', key, text, windowsVirtualKeyCode: code });
  await send('Input.dispatchKeyEvent', { type: 'keyUp', key, windowsVirtualKeyCode: code });
}
