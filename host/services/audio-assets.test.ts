/*
 * Checks importing, loading and offering of audio with real files in a temporary folder, while
 * `FakeDesktop` stands in for the system's dialogs. Every test gets a new folder, desktop and
 * clock, and the folder is removed afterwards.
 */
import { mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { FakeDesktop } from '../shell/fake-desktop';
import { importAudioAsset, loadAudioAsset, offerAudioAsset } from './audio-assets';

let folder: string;
let desktop: FakeDesktop;
/**
 * A counter in place of the clock: each reading differs from the last, however fast the test runs.
 */
let time: number;

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'kestrane-audio-'));
  desktop = new FakeDesktop();
  time = 0;
});
afterEach(() => rm(folder, { recursive: true, force: true }));

const importAs = (mode: unknown, path: string | null) => {
  // The fake dialog takes its answer from this list, so the path must be there before the import
  // starts. Null stands for a cancelled dialog.
  desktop.paths.push(path);
  return importAudioAsset(
    { shell: desktop, audioAssetDirectory: join(folder, 'assets'), now: () => time++ },
    null,
    mode,
  );
};

it('gives the whole file to the page, also a large one', async () => {
  // The size spans three pieces of 393,216 bytes and leaves 2 bytes over when divided by 3, so
  // both the joins and the padding at the end are tested. The pattern repeats every 251 bytes,
  // which does not divide a piece, so swapped pieces would show.
  const bytes = Uint8Array.from({ length: 1_000_001 }, (_, index) => (index * 31) % 251);
  const path = join(folder, 'Song.MP3');
  await writeFile(path, bytes);
  const described = { ok: true, name: 'Song.MP3', path, mimeType: 'audio/mpeg', size: bytes.length };
  const offer = { ...described, address: `file:audio/mpeg:${path}` };
  // An unknown mode counts as 'referenced'.
  expect(await importAs('other', path)).toEqual({ ...offer, storageMode: 'referenced' });
  expect(await offerAudioAsset(desktop, path)).toEqual(offer);
  const url = `data:audio/mpeg;base64,${Buffer.from(bytes).toString('base64')}`;
  const embedded = await importAs('embedded', path);
  expect(embedded).toMatchObject({ ...described, storageMode: 'embedded' });
  // Compared to a boolean, so that a failure does not print two texts of over 1.3 million
  // characters.
  expect('dataUrl' in embedded && embedded.dataUrl?.parse() === url).toBe(true);
  expect((await loadAudioAsset(path)).dataUrl?.parse() === url).toBe(true);
});

it('keeps a copy of its own each time when asked to', async () => {
  const path = join(folder, 'song.wav');
  await writeFile(path, 'music');
  const copies = [await importAs('managed', path), await importAs('managed', path)];
  expect(new Set(copies.map((copy) => copy.path)).size).toBe(2);
  // With the original gone, the copies can only be read if they stand on their own.
  await rm(path);
  for (const { name, path: copy = '' } of copies) {
    expect(name).toBe('song.wav');
    expect(copy.startsWith(join(folder, 'assets'))).toBe(true);
    expect(await readFile(copy, 'utf8')).toBe('music');
  }
});

it('says what is wrong', async () => {
  const path = join(folder, 'song.aiff');
  await writeFile(path, 'music');
  const unsupported = { ok: false, error: 'Unsupported audio file type' };
  expect(await importAs('managed', path)).toEqual(unsupported);
  // The type is checked before any folder is made, so a refused import leaves no `assets` folder
  // behind.
  expect(await readdir(folder)).toEqual(['song.aiff']);
  expect(await loadAudioAsset(path)).toEqual({ ...unsupported, missing: true });
  expect(await importAs('embedded', null)).toEqual({ ok: false, cancelled: true });
  // A blank path names no file, so the answer does not call one missing.
  expect(await loadAudioAsset(' ')).toEqual({ ok: false, error: 'Audio path is missing' });
  for (const load of [loadAudioAsset, (gone: string) => offerAudioAsset(desktop, gone)]) {
    expect(await load(join(folder, 'gone.mp3'))).toMatchObject({ ok: false, missing: true });
  }
  // What is no song stays out of reach, whatever a show names.
  expect(await offerAudioAsset(desktop, '/etc/passwd')).toEqual({ ...unsupported, missing: true });
});
