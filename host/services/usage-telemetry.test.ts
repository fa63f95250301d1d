/*
 * Checks the queue of usage events with a real file in a temporary folder and an HTTP client that
 * records each call and answers as the test decides. Two instances made with the same folder share
 * the file, so events queued by one can be sent by another, as after a restart.
 */
import { mkdtemp, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import type { FetchOptions, HttpClient } from './safe-fetch';
import { createUsageTelemetry } from './usage-telemetry';

let userData: string;
let sent: { address: string; options?: FetchOptions }[];

beforeEach(async () => {
  userData = await mkdtemp(join(tmpdir(), 'kestrane-usage-'));
  sent = [];
});
afterEach(() => rm(userData, { recursive: true, force: true }));

const file = () => join(userData, 'usage-telemetry-queue.json');
const stored = async (): Promise<{ id: string; eventType: string }[]> => JSON.parse(await readFile(file(), 'utf8'));

function telemetry(answer: () => Response | Promise<Response>) {
  const fetch: HttpClient = async (address, options) => {
    sent.push({ address, options });
    return answer();
  };
  // The doubled slash at the end must not reach the address that is asked, as the first test
  // checks.
  return createUsageTelemetry({ userData, appVersion: '1.2.3', baseAddress: 'http://usage.test//', fetch });
}

const taken = () => new Response('{}');
const offline = () => Promise.reject(new Error('offline'));

it('records an event where only its owner can read it, and sends it', async () => {
  const usage = telemetry(offline);
  expect(await usage.recordAndFlush('launch')).toEqual({ sent: 0, queued: 1 });
  const [event] = await stored();
  expect(event).toMatchObject({ eventType: 'launch', appVersion: '1.2.3', platform: process.platform });
  expect((await stat(file())).mode & 0o777).toBe(0o600);

  expect(await telemetry(taken).flush()).toEqual({ sent: 1, queued: 0 });
  expect(sent[1]).toMatchObject({
    address: 'http://usage.test/telemetry/events',
    options: { method: 'POST', timeLimit: 1500, headers: { 'Content-Type': 'application/json' } },
  });
  expect(JSON.parse(String(sent[1]?.options?.body))).toEqual({ events: [event] });
  // The second list shows that no temporary file stays behind.
  expect([await stored(), await readdir(userData)]).toEqual([[], ['usage-telemetry-queue.json']]);
});

it('keeps the newest 200 and sends the oldest 25 of them', async () => {
  const events = Array.from({ length: 230 }, (_, index) => ({ id: `event-${index}`, eventType: 'quit' }));
  // The first and last entries are invalid and drop out, leaving 230. The newest 200 are
  // `event-30` to `event-229`. A batch takes 30 to 54, so 175 remain, from `event-55` on.
  await writeFile(file(), JSON.stringify([{ id: 7, eventType: 'quit' }, ...events, { id: 'x', eventType: 'other' }]));
  const refused = telemetry(() => new Response('', { status: 500 }));
  expect(await refused.flush()).toEqual({ sent: 0, queued: 200 });
  expect(await telemetry(taken).flush()).toEqual({ sent: 25, queued: 175 });
  expect((await stored()).map(({ id }) => id)).toEqual(events.slice(55).map(({ id }) => id));
  await telemetry(offline).queue('launch');
  expect(await stored()).toHaveLength(176);
});

it('loses no event that comes while others are on their way', async () => {
  // Will hold the `resolve` of the pending request, so the test decides when the server answers.
  let answer = (_: Response) => {};
  const usage = telemetry(() => new Promise((resolve) => (answer = resolve)));
  const launch = usage.recordAndFlush('launch');
  // Waits until the batch is on its way; an event queued earlier could still become part of it.
  while (sent.length === 0) await new Promise((resolve) => setTimeout(resolve, 1));
  const quit = await usage.queue('quit');
  answer(taken());
  expect(await launch).toEqual({ sent: 1, queued: 1 });
  expect(await stored()).toEqual([quit]);
});
