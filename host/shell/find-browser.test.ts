import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, expect, it } from 'vitest';
import { findBrowser } from './find-browser.mjs';

const folder = mkdtempSync(path.join(tmpdir(), 'kestrane-browsers-'));
afterAll(() => rmSync(folder, { recursive: true }));

const program = (...names: string[]) => {
  const file = path.join(folder, ...names);
  mkdirSync(path.dirname(file), { recursive: true });
  writeFileSync(file, '', { mode: 0o755 });
  return file;
};

const chrome = program('chrome.exe');
const inside = program('Web Browser.app', 'Contents', 'MacOS', 'Web Browser');

it.each([
  ['chrome', chrome],
  [path.join(folder, 'chrome'), chrome],
  [path.join(folder, 'Web Browser.app'), inside],
  [path.join(folder, 'Web Browser.app/'), inside],
  [folder, null],
])('KESTRANE_BROWSER=%s', (KESTRANE_BROWSER, found) => {
  expect(findBrowser({ KESTRANE_BROWSER, PATH: folder })).toBe(found);
});
