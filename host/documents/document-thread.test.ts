import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { Worker } from 'node:worker_threads';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { buildProgram } from './built-program';
import { DocumentThread } from './document-thread';

let folder: string;
let thread: DocumentThread;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'kestrane-thread-'));
  thread = new DocumentThread(pathToFileURL(await buildProgram('document-worker.ts', join(folder, 'program'))), folder);
}, 30_000);
afterAll(async () => {
  await thread.close();
  await rm(folder, { recursive: true, force: true });
});

const lists = { fixtures: [], personalities: [], cues: [], cueLists: [], playbacks: [] };
const show = { id: 'show', name: 'Tour', version: 6, ...lists };
const encode = (value: unknown) => new TextEncoder().encode(JSON.stringify(value));

it('takes the bytes of a show over instead of copying them', async () => {
  const bytes = encode(show);
  await thread.documents.saveShow(bytes, join(folder, 'show.json'));
  expect(bytes).toHaveLength(0);
  const loaded = await thread.documents.loadAutosave('current');
  expect(JSON.parse(new TextDecoder().decode(loaded?.show))).toEqual(show);
  expect(loaded?.path).toBe(join(folder, 'show.json'));
});

it('tells failures in words, and starts again when the thread died', async () => {
  const missing = () => thread.documents.openShow(join(folder, 'gone.json'));
  await expect(missing()).rejects.toThrow('The file or its folder is not there: gone.json');
  const { worker } = thread as unknown as { worker: Worker };
  thread.onLost = vi.fn();
  const waiting = thread.documents.saveShow(encode(show), join(folder, 'show.json'));
  worker.terminate();
  await expect(waiting).rejects.toThrow('The document could not be processed');
  expect(thread.onLost).toHaveBeenCalledOnce();
  await expect(missing()).rejects.toThrow('The file or its folder is not there: gone.json');
});
