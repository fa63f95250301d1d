import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { LightProcess } from './light-process';

test('a process that could not be started is no obstacle to the next one', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const folder = mkdtempSync(join(tmpdir(), 'kestrane-light-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const entry = join(folder, 'light.cjs');
  writeFileSync(entry, `process.on('message', ({ id }) => process.send({ id })).on('disconnect', process.exit)`);
  const { light } = new LightProcess(entry);

  const { execPath } = process;
  process.execPath = join(folder, 'missing');
  const first = light.ping();
  process.execPath = execPath;
  await expect(first).rejects.toThrow('The light output has ended');
  await expect(light.ping()).resolves.toBeUndefined();
});
