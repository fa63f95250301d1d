import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, it, vi } from 'vitest';
import { startBrowser } from './browser';

it('says which version the browser has when it is too old', async () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'kestrane-old-browser-'));
  const program = path.join(folder, 'browser');
  const script = `#!${process.execPath}
    const answer = { id: 1, result: { product: 'Chrome/118.0.5993.70' } };
    require('fs').createReadStream('', { fd: 3 }).once('data', () => require('fs').writeSync(4, JSON.stringify(answer) + '\\0'));`;
  writeFileSync(program, script, { mode: 0o755 });
  vi.stubEnv('KESTRANE_BROWSER', program);
  const starting = startBrowser({ profile: folder, proxyPort: 1, headless: true, arguments: [] });
  await expect(starting).rejects.toThrow(`${program} is version 118. Update it`);
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true });
});
