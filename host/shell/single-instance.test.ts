import { spawnSync } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { lockSingleInstance } from './single-instance';

const folder = mkdtempSync(path.join(tmpdir(), 'kestrane-instance-'));
afterEach(() => rmSync(folder, { recursive: true, force: true }));

test('of several starts after a crash one wins, and the others tell it', async () => {
  // A process that dies without cleaning up leaves its socket behind.
  const socket = path.join(folder, 'instance.sock');
  spawnSync(process.execPath, [
    '-e',
    `require('net').createServer().listen(${JSON.stringify(socket)}, () => process.kill(process.pid, 'SIGKILL'))`,
  ]);

  const told = vi.fn();
  const starts = await Promise.all(Array.from({ length: 8 }, () => lockSingleInstance(folder, told)));
  expect(starts.filter(Boolean)).toHaveLength(1);
  await vi.waitFor(() => expect(told.mock.calls.length).toBeGreaterThanOrEqual(7));
  expect(await lockSingleInstance(`${folder}/other`, told)).toBe(true);
});
