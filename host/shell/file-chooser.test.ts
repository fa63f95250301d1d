import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, expect, it } from 'vitest';
import { judge, problemOf } from './file-chooser';
import { findOwnFolders } from './own-folders';

const folder = mkdtempSync(path.join(tmpdir(), 'kestrane-chooser-'));
afterAll(() => rmSync(folder, { recursive: true }));
writeFileSync(path.join(folder, 'old.kestrane.json.kestrane.json'), '');

it.each([
  ['tour', 'tour.kestrane.json'],
  ['tour.json', 'tour.json'],
  ['Tour.Kestrane.json', 'Tour.Kestrane.json'],
  // Typed whole before an ending that was there already.
  ['tour.kestrane.json.kestrane.json', 'tour.kestrane.json'],
  ['tour.json.kestrane.json', 'tour.json'],
])('saves "%s" as %s', async (name, expected) => {
  const choice = { folder, name, extensions: ['kestrane.json', 'json'], replace: false };
  expect(await judge('save', choice)).toEqual({ chosen: path.join(folder, expected) });
});

it('still finds a file that has its ending twice', async () => {
  const name = 'old.kestrane.json.kestrane.json';
  expect(await judge('save', { folder, name, extensions: ['kestrane.json'], replace: false })).toEqual({
    exists: name,
  });
});

it.each([
  ['C:\\Shows\\tour.json', true],
  ['Act 2: Finale', false],
  ['C:tour.json', false],
  ['Who?', false],
])('Windows takes "%s" as a name: %s', (name, isTaken) => {
  expect(problemOf(name, 'win32') === undefined).toBe(isTaken);
  expect(problemOf(name, 'linux')).toBeUndefined();
});

it('finds the folders that OneDrive keeps, and those at home where the registry names none that exist', async () => {
  const documents = path.join(folder, 'OneDrive - Zoë', 'Dokumente');
  mkdirSync(documents, { recursive: true });
  const output = `
HKEY_CURRENT_USER\\Software\\Microsoft\\Windows\\CurrentVersion\\Explorer\\User Shell Folders
    My Pictures    REG_EXPAND_SZ    %USERPROFILE%/Pictures\r
    Personal    REG_EXPAND_SZ    %USERPROFILE%/OneDrive - Zoë/Dokumente\r
    Desktop    REG_EXPAND_SZ    %USERPROFILE%/Gone\r
`;
  const run = async () => ({ status: 0, output, everything: output });
  const atHome = await findOwnFolders('linux');
  expect(await findOwnFolders('win32', { USERPROFILE: folder }, run)).toEqual({ ...atHome, Documents: documents });
});
