/*
 * Checks the question that comes before a song is looked for on a network server. The message box
 * is faked and the platform is given by hand, so the Windows rules can be tested on other systems.
 * Permissions are stored in a temporary folder, from which a second instance reads them as after a
 * restart.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it, vi } from 'vitest';
import { SongServers } from './song-servers';

it('asks once about each server that a show names, and remembers those from which songs came', async () => {
  const userData = mkdtempSync(join(tmpdir(), 'kestrane-servers-'));
  // Indexes of the pressed buttons, in order: 1 refuses `evil` and 0 allows `nas`.
  const presses = [1, 0];
  const showMessageBox = vi.fn(async () => presses.shift() ?? 1);
  const create = (platform: NodeJS.Platform = 'win32') =>
    new SongServers({ shell: { showMessageBox }, userData, owner: () => null, platform });
  const servers = create();
  const read = vi.fn(async () => 'song');
  const looks = async (of: SongServers, path: string) => (await of.look(path, read)) === 'song';

  for (const path of ['C:\\Songs\\a.wav', '\\\\?\\C:\\Songs\\a.wav']) expect(await looks(servers, path)).toBe(true);
  expect(showMessageBox).not.toHaveBeenCalled();
  read.mockClear();
  const strange = ['\\\\Evil\\a\\b.wav', '//evil/a/b.wav', '\\\\?\\UNC\\evil\\a\\b.wav'];
  // Three spellings of one server, looked up at the same time, share a single question and its
  // refusal.
  expect(await Promise.all(strange.map((path) => looks(servers, path)))).toEqual([false, false, false]);
  expect(read).not.toHaveBeenCalled();
  expect(await looks(servers, '\\\\nas\\songs\\a.wav')).toBe(true);
  await servers.trust('\\\\desk\\songs\\a.wav');
  // One question for `evil` and one for `nas`; `desk` was trusted without any.
  expect(showMessageBox).toHaveBeenCalledTimes(2);

  const next = create();
  for (const server of ['nas', 'desk']) expect(await looks(next, `\\\\${server}\\songs\\b.wav`)).toBe(true);
  expect(showMessageBox).toHaveBeenCalledTimes(2);
  // Elsewhere this is a folder.
  expect(await looks(create('linux'), '//evil/a/b.wav')).toBe(true);
  rmSync(userData, { recursive: true });
});
