import * as fs from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, it, vi } from 'vitest';
import { replaceFile } from './files';

vi.mock('node:fs/promises', async (original) => {
  const real = await original<typeof fs>();
  return { ...real, rename: vi.fn(real.rename) };
});

const { platform } = process;
afterEach(() => void Object.defineProperty(process, 'platform', { value: platform }));

it.each([
  ['win32', 'new'],
  ['linux', 'old'],
])('a file that a virus scanner reads for a moment is replaced on %s: %s', async (system, content) => {
  const folder = await fs.mkdtemp(join(tmpdir(), 'kestrane-files-'));
  const file = join(folder, 'library.json');
  await replaceFile(file, 'old');
  Object.defineProperty(process, 'platform', { value: system });
  for (let look = 0; look < 3; look += 1) {
    vi.mocked(fs.rename).mockRejectedValueOnce(Object.assign(new Error('In use'), { code: 'EPERM' }));
  }
  await replaceFile(file, 'new').catch(() => {});
  expect(await fs.readFile(file, 'utf8')).toBe(content);
  expect(await fs.readdir(folder)).toEqual(['library.json']);
  vi.mocked(fs.rename).mockReset();
  await fs.rm(folder, { recursive: true });
});
