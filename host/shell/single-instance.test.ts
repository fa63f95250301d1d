import { spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { chmodSync, mkdtempSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { buildProgram } from '../documents/built-program';
import { lockSingleInstance } from './single-instance';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(path.join(tmpdir(), 'kestrane-instance-'));
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

/** A process that dies without cleaning up leaves its socket behind. */
const leaveSocket = (socket: string) =>
  `require('net').createServer().listen(${JSON.stringify(socket)}, () => process.kill(process.pid, 'SIGKILL'))`;

test('of several starts after a crash one wins, and the others tell it', async () => {
  chmodSync(folder, 0o755);
  spawnSync(process.execPath, ['-e', leaveSocket(path.join(folder, 'instance.sock'))]);

  const told = vi.fn(() => 'here' as const);
  const starts = await Promise.all(Array.from({ length: 8 }, () => lockSingleInstance(folder, told)));
  expect(starts.filter(Boolean)).toHaveLength(1);
  await vi.waitFor(() => expect(told.mock.calls.length).toBeGreaterThanOrEqual(7));
  expect(await lockSingleInstance(`${folder}/other`, told)).toBe(true);
  expect(statSync(folder).mode & 0o777).toBe(0o700);
});

test('a start waits for the application that is about to end, and takes its place', async () => {
  const program = await buildProgram('../shell/single-instance.ts', path.join(folder, 'program'));
  const endSoon = `import(${JSON.stringify(program)}).then(async ({ lockSingleInstance }) => {
    await lockSingleInstance(${JSON.stringify(folder)}, () => {
      setTimeout(() => process.exit(), 300);
      return 'ending';
    });
    setInterval(() => {}, 1000);
    console.log('ready');
  })`;
  const ending = spawn(process.execPath, ['-e', endSoon]);
  const ended = once(ending, 'exit');
  await once(ending.stdout, 'data');
  expect(await lockSingleInstance(folder, () => 'here')).toBe(true);
  expect(await ended).toEqual([0, null]);
});

test('starts after a crash on a full disk', { timeout: 30_000 }, async (context) => {
  const program = await buildProgram('../shell/single-instance.ts', path.join(folder, 'program'));
  const data = path.join(folder, 'data');
  const start = `import(${JSON.stringify(program)}).then(async ({ lockSingleInstance }) => {
    console.log(await lockSingleInstance(${JSON.stringify(data)}, () => 'here'));
    process.exit();
  })`;
  // A disk with room for so few files is as full as one can be.
  const script = `mkdir "$1" && mount -t tmpfs -o nr_inodes=10 none "$1" || exit 9
    "$2" -e "$3"; while touch "$1/file-$((n += 1))"; do :; done 2>/dev/null; timeout 10 "$2" -e "$4"`;
  const args = ['-m', 'sh', '-c', script, 'sh', data, process.execPath, leaveSocket(`${data}/instance.sock`), start];
  const { stdout, status } = spawnSync('unshare', args, { encoding: 'utf8' });
  if (status === 9 || status === null) return context.skip('Only root can make a disk that is full');
  expect([stdout.trim(), status]).toEqual(['true', 0]);
});
