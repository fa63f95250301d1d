/*
 * Checks the export and import of controller mappings with real files, while `FakeDesktop` answers
 * the dialogs. The paths pushed to it are used up one by one, in the order of the calls.
 */
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { FakeDesktop } from '../shell/fake-desktop';
import { exportMidiMappings, importMidiMappings } from './controller-mappings';

let folder: string;
let desktop: FakeDesktop;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'kestrane-mappings-'));
  desktop = new FakeDesktop();
});
afterEach(() => rm(folder, { recursive: true, force: true }));

it('carries mappings out to a file and back', async () => {
  const path = join(folder, 'desk.kestrane-midi.json');
  // One path for the save dialog and one for the open dialog. The two calls at the end find none
  // left, which counts as cancelled.
  desktop.paths.push(path, path);
  const mappings = [{ id: 'a', targetId: 'grand-master' }];
  expect(await exportMidiMappings(desktop, null, mappings)).toEqual({ ok: true, path });
  // Compares the exact text, so the version, the order of the fields and the indent are all fixed.
  expect(await readFile(path, 'utf8')).toBe(JSON.stringify({ version: 1, mappings }, null, 2));
  expect(await importMidiMappings(desktop, null)).toEqual({ ok: true, path, data: { version: 1, mappings } });
  expect(await exportMidiMappings(desktop, null, mappings)).toEqual({ ok: false });
  expect(await importMidiMappings(desktop, null)).toEqual({ ok: false });
});

it('lets a failure reach the window', async () => {
  const broken = join(folder, 'broken.json');
  await writeFile(broken, '{');
  // In the order of the three calls: a file that does not parse, one that does not exist, and a
  // folder where a file should be written.
  desktop.paths.push(broken, join(folder, 'missing.json'), folder);
  await expect(importMidiMappings(desktop, null)).rejects.toThrow('The file is damaged or incomplete');
  await expect(importMidiMappings(desktop, null)).rejects.toThrow('The file or its folder is not there: missing.json');
  await expect(exportMidiMappings(desktop, null, [])).rejects.toThrow();
});
