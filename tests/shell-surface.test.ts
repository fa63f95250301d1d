/*
 * Calls functions of the application from the page, answers the dialogs they open by keys and
 * clicks, then compares the result handed to the page and the file on the disk. Answers arrive
 * later than the calls, so asking and waiting for the answer are two steps. The menu test listens
 * for the commands that reach the page, and the last one renders a PDF without starting the
 * application.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, test } from 'vitest';
import { createDefaultShow } from '../domain/show-file/defaults';
import { renderPdf } from '../host/shell/printing';
import { startApplication, temporaryFolder } from './application';

// What the shell draws over a page: menus and dialogs, worked with real keys and pointers.

const SHOW = JSON.stringify(createDefaultShow('AC/DC'));

test('a show is saved and opened with the file dialogs', async () => {
  const home = temporaryFolder();
  const application = await startApplication({ environment: { HOME: home, USERPROFILE: home } });
  const page = await application.window();
  // Listens in the capture phase, before handlers further down in the page. The list must still be
  // empty at the end: keys pressed in a dialog don't reach the page.
  await page.evaluate(`window.keys = []; addEventListener('keydown', ({ key }) => keys.push(key), true)`);
  // void lets the evaluation return at once, with the dialog still open. Clearing the old answer
  // first keeps the next wait from ending with it.
  const ask = (call: string) =>
    page.evaluate(`window.answer = undefined; void ${call}.then((given) => (answer = given))`);
  const answer = async () => {
    await page.until('answer');
    return page.evaluate('answer');
  };
  // A slash would separate folders, so the name AC/DC becomes AC-DC in the file name.
  const file = path.join(home, 'Tour', 'AC-DC.kestrane.json');

  await ask(`kestrane.saveShow(${SHOW}, '', 'AC/DC')`);
  await expect.poll(() => page.shellText()).toContain('Computer');
  await page.choose('New Folder');
  await page.type('Tour');
  await page.choose('Create');
  await expect.poll(() => page.shellText()).toContain('This folder is empty.');
  await page.screenshot('save-dialog');
  await page.choose('Save');
  expect(await answer()).toMatchObject({ ok: true, path: file });

  // The same name again, in the folder used last: nothing is replaced without a question.
  writeFileSync(file, 'precious');
  await ask(`kestrane.saveShow(${SHOW}, '', 'AC/DC')`);
  // As fast as somebody who knows the dialog: its folder is not read yet.
  await expect.poll(() => page.shellText()).toContain('Save Show');
  await page.press('Enter');
  await expect.poll(() => page.shellText()).toContain('Replace “AC-DC.kestrane.json”?');
  // Escape closes just the question. The save dialog stays, so Enter asks once more.
  await page.press('Escape');
  expect(readFileSync(file, 'utf8')).toBe('precious');
  await page.press('Enter');
  await page.choose('Replace');
  expect(await answer()).toMatchObject({ ok: true, path: file });

  await ask('kestrane.openShow()');
  await expect.poll(() => page.shellText()).toContain('AC-DC.kestrane.json');
  await page.clickAt(8, 300); // beside the dialog
  // The dialog has survived the click, and the letter marks the file by the beginning of its name.
  await page.press('a', 'Enter');
  expect(await answer()).toMatchObject({ ok: true, path: file, show: { name: 'AC/DC' } });

  await ask('kestrane.openShow()');
  await expect.poll(() => page.shellText()).toContain('Open Show');
  await page.press('Escape');
  expect(await answer()).toEqual({ ok: false });
  expect(await page.evaluate('keys')).toEqual([]);
});

test('the menu acts on a click and on its keys, unless the page has used them', async () => {
  const application = await startApplication();
  const page = await application.window();
  await page.evaluate(`
    window.commands = [];
    kestrane.onAppCommand((command) => commands.push(command));
  `);
  const commands = () => page.evaluate('commands');
  await page.choose('View');
  await page.choose('Sidebar');
  await page.choose('Left');
  await expect.poll(commands).toEqual(['sidebar-left']);
  // F10 goes to the menu bar and the right arrow to its second menu, where Undo comes first and
  // Redo one step below.
  await page.press('F10', 'ArrowRight', 'ArrowDown', 'Enter');
  await expect.poll(commands).toEqual(['sidebar-left', 'redo']);

  await page.press('Control+,');
  await expect.poll(commands).toEqual(['sidebar-left', 'redo', 'open-settings']);
  await page.evaluate(`addEventListener('keydown', (event) => event.key === ',' && event.preventDefault())`);
  // The Undo from the menu marks the end: once it has arrived with no second open-settings before
  // it, the shortcut was left to the page.
  await page.press('Control+,', 'F10', 'ArrowRight', 'Enter');
  await expect.poll(commands).toEqual(['sidebar-left', 'redo', 'open-settings', 'undo']);
});

test('a document becomes a PDF once it says that it is complete', async () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'kestrane-document-'));
  const file = path.join(folder, 'document.html');
  // Its second page appears late.
  writeFileSync(
    file,
    `<!doctype html><body>One<script>setTimeout(() => {
      document.body.insertAdjacentHTML('beforeend', '<p style="break-before: page">Two</p>');
      document.body.setAttribute('data-print-ready', 'true');
    }, 500)</script>`,
  );
  // Two pages prove the waiting: without it the PDF would hold only the first, as the second comes
  // after half a second.
  const pdf = Buffer.from(await renderPdf(file, { pageSize: 'A4', landscape: true }, 9)).toString('latin1');
  // A4 across measures 841.89 × 595.28 points; the pattern keeps only the whole numbers.
  const pages = [...pdf.matchAll(/\/MediaBox ?\[0 0 (\d+)[\d.]* (\d+)/g)].map(([, width, height]) => [width, height]);
  expect(pages).toEqual([
    ['841', '595'],
    ['841', '595'],
  ]);
  rmSync(folder, { recursive: true });
});
