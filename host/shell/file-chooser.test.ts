import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, expect, it } from 'vitest';
import { judge } from './file-chooser';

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
