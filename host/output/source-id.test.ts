import { cpSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { loadSourceId } from './source-id';

test('the id of an installation stays, and a copy on another computer gets its own', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'kestrane-source-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const file = join(folder, 'desk', 'source.json');
  const desk = { name: 'desk', adapters: ['00:1b:00:00:00:01'] };
  const id = await loadSourceId(file, desk);
  expect(id).toMatch(/^[0-9a-f]{32}$/);

  // The cable is out; an adapter was added; the first one is broken.
  for (const adapters of [[], [...desk.adapters, '00:1b:00:00:00:02'], ['00:1b:00:00:00:02']]) {
    expect(await loadSourceId(file, { name: 'desk', adapters })).toBe(id);
  }

  const others = [
    { name: 'backup', adapters: [] },
    // A copy of the whole disk.
    { name: 'desk', adapters: ['00:1b:00:00:00:09'] },
  ];
  const ids = [id];
  for (const other of others) {
    const copy = join(folder, `copy-${ids.length}.json`);
    cpSync(file, copy);
    ids.push(await loadSourceId(copy, other));
    expect(await loadSourceId(copy, other)).toBe(ids.at(-1));
  }
  expect(new Set(ids).size).toBe(3);
});
