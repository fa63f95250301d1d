import { appendFile, mkdtemp, readdir, rm, stat } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { encodeSharingTexts } from '../../domain/core/shared-texts';
import { ChangeLog, readChangeLogs } from './change-log';

let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'kestrane-log-'));
});
afterEach(() => rm(folder, { recursive: true, force: true }));

const update = (length = 1) => ({ showPatch: new TextEncoder().encode(JSON.stringify('x'.repeat(length))) });
const read = async () => (await readChangeLogs(folder)).entries.map(({ revision, lost }) => [revision, lost]);

it('does not grow all night, and is whole again soon after the next edit', async () => {
  const saveWhole = vi.fn(async () => 4);
  const log = new ChangeLog(folder, saveWhole);
  await log.append({ origin: 'a', revision: 1, unsaved: false }, update(17_000_000));
  expect([await readdir(folder), log.isWhole]).toEqual([[], false]);
  await log.append({ origin: 'a', revision: 3, unsaved: false }, update());
  expect(saveWhole).not.toHaveBeenCalled();

  await log.append({ origin: 'a', revision: 4, unsaved: true }, update());
  await vi.waitFor(() => expect(log.isWhole).toBe(true));
  await log.append({ origin: 'a', revision: 5, unsaved: true }, update());
  expect(saveWhole).toHaveBeenCalledOnce();
  expect((await read()).at(-1)).toEqual([5, undefined]);
});

it('reads on behind a line that is cut off, and marks the gap', async () => {
  const first = new ChangeLog(folder, async () => 0);
  await first.append({ origin: 'a', revision: 1, unsaved: true }, update());
  const [name = ''] = await readdir(folder);
  await appendFile(join(folder, name), '0a1b2c3d {"origin":"');
  const second = new ChangeLog(folder, async () => 0);
  await second.append({ origin: 'b', revision: 1, unsaved: true }, update());
  expect(await read()).toEqual([
    [1, undefined],
    [1, Number.POSITIVE_INFINITY],
    [1, undefined],
  ]);
});

it('keeps a picture once for all records that hold it', async () => {
  const picture = `data:image/png;base64,${'p'.repeat(100_000)}`;
  const showChange = { id: 'show', edited: true, change: { value: Array(50).fill({ imageUrl: picture }) } };
  const log = new ChangeLog(folder, async () => 0);
  await log.append({ origin: 'a', revision: 1, unsaved: true }, { showChange: encodeSharingTexts(showChange) });
  const [name = ''] = await readdir(folder);
  expect((await stat(join(folder, name))).size).toBeLessThan(110_000);
  expect((await readChangeLogs(folder)).entries[0]?.update).toEqual({ showChange });
});
