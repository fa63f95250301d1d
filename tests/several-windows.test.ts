/*
 * Opens two windows of one application and lets them record palettes by turns while a timer in the
 * first keeps pressing Go. Both windows must end with the same palettes, and so must the file,
 * whichever of them saves. The file is deleted in between, so that its return shows that the first
 * window wrote it without asking for a path.
 */
import { existsSync, readFileSync, rmSync } from 'node:fs';
import { setTimeout as pause } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { startApplication, temporaryFolder } from './application';
import type { Page } from './page';

const control = (id: string) => `[data-midi-control="${id}"]`;
const said = (page: Page, text: string) =>
  page.until(`document.querySelector('.topbar-status').textContent.includes(${JSON.stringify(text)})`);

/** The numbers of the colour palettes that a window shows. */
const palettes = (page: Page) =>
  page.evaluate<number[]>(`[...document.querySelectorAll('[data-midi-control^="palette:colour:"]')].map(
    (tile) => Number(tile.dataset.midiControl.split(':')[2]))`);

test('two operators edit in turn while cues run, and a save from either desk holds it all', async () => {
  const home = temporaryFolder();
  const application = await startApplication({ environment: { HOME: home, USERPROFILE: home } });
  const first = await application.window();
  await first.until(`document.querySelector('.tile.fixture') && !document.querySelector('#kestrane-startup-splash')`);
  await first.evaluate('kestrane.openWindow()');
  const second = await application.window('window-2');
  await second.until(`document.querySelector('.tile.fixture') && !document.querySelector('#kestrane-startup-splash')`);

  await first.click(control('fixture:1:select'));
  for (const page of [first, second]) await page.click(control('attribute-bank:colour'));
  await first.click('[aria-label="Red exact value"]');
  await first.press('Control+a');
  await first.type('70');
  await first.press('Enter');
  // The programmer is shared: a value typed in one window reaches the other.
  await second.until(`document.querySelector('[aria-label="Red exact value"]')?.value === '70'`);
  const before = await palettes(first);

  // Go, again and again: what runs changes all the time.
  await first.evaluate(`void setInterval(() => document.querySelector('.playback [title="Go"]').click(), 40)`);
  for (let turn = 0; turn < 8; turn += 1) {
    // Even turns go to the second window and odd ones to the first, so each records four palettes.
    const page = turn % 2 ? first : second;
    await page.click(control('global:record'));
    await page.click('.panel[aria-label="Colour Palettes"] button.slot');
    await pause(100);
  }
  // The new numbers follow on from the old: with 10 palettes there before, they would be 11 to 18.
  const recorded = Array.from({ length: 8 }, (_, turn) => before.length + turn + 1);
  await expect.poll(() => palettes(first)).toEqual([...before, ...recorded]);
  await expect.poll(() => palettes(second)).toEqual([...before, ...recorded]);

  await second.press('Control+s');
  await second.choose('Save');
  await said(second, 'Saved show to');
  const status = await second.evaluate<string>(`document.querySelector('.topbar-status').textContent`);
  // The path is read from the status line, since the test accepts whatever name the dialog
  // suggests.
  const path = /Saved show to (\S.*\.json)/.exec(status)?.[1] ?? '';
  const inFile = () =>
    JSON.parse(readFileSync(path, 'utf8')).palettes.filter(({ type }: { type: string }) => type === 'colour').length;
  expect(inFile()).toBe(before.length + 8);

  // The other desk knows the file, and asks for none.
  await first.click(control('workspace:show'));
  await first.until(`document.querySelector('.show-file').textContent === ${JSON.stringify(path)}`);
  // With the file gone, existsSync can only be true after a new save; otherwise the old file would
  // pass for it.
  rmSync(path);
  // What is still being typed is saved as well, and the hand stays in the field.
  await first.click('.show-drawer input');
  await first.type('Late');
  await first.press('Control+s');
  await expect.poll(() => existsSync(path), { timeout: 10_000 }).toBe(true);
  // The palettes recorded in the other window must be in this save too.
  expect(inFile()).toBe(before.length + 8);
  expect(JSON.parse(readFileSync(path, 'utf8')).name).toContain('Late');
  expect(await first.evaluate(`document.activeElement.closest('.show-drawer') !== null`)).toBe(true);
});
