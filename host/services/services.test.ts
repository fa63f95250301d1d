/*
 * Starts a test host on a fake desktop and calls it through the bridge as a window would, to check
 * that printing, PDF export, mapping export and the update check reach the right windows. It is
 * one sequence: the second window has to be opened before it can ask for anything.
 */
import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it, onTestFinished } from 'vitest';
import type { KestraneBridge } from '../bridge/channels';
import { createBridge } from '../bridge/create-bridge';
import { FakeDesktop } from '../shell/fake-desktop';
import { startTestHost } from '../testing';

it('answers what a window asks of the machine', async () => {
  const userData = await mkdtemp(join(tmpdir(), 'kestrane-services-'));
  onTestFinished(() => rm(userData, { recursive: true, force: true }));
  const desktop = new FakeDesktop();
  await startTestHost(userData, desktop);
  const page = (windowId: string): KestraneBridge =>
    createBridge({
      windowId,
      // The window's id goes along, and the owners of the dialogs below depend on it.
      invoke: (channel, args) => desktop.request(windowId, channel, ...args),
      notify: () => {},
      on: () => () => {},
      json: (value) => value,
      openPort: () => new MessageChannel().port1,
    });
  await page('window-1').openWindow();
  const second = page('window-2');

  let document = '';
  // The file has to be read in here, since the export deletes its temporary folder once this
  // promise settles.
  desktop.renderPdfWith = async (file) => {
    document = await readFile(file, 'utf8');
    return new Uint8Array([1, 2, 3]);
  };
  const path = join(userData, 'sheet.pdf');
  desktop.paths.push(path);
  const paper = { pageSize: 'A3', landscape: false } as const;
  expect(await second.exportHtmlPdf('<p>ü', paper)).toEqual({ ok: true, path });
  expect(await second.printHtml('<p>ü', paper)).toEqual({ ok: true });
  // The export puts a byte order mark before the document; the print path passes the text without
  // one.
  expect([document, [...(await readFile(path))]]).toEqual(['\ufeff<p>ü', [1, 2, 3]]);
  expect(desktop.printed).toMatchObject([{ html: '<p>ü', options: paper }]);
  await second.exportMidiMappings([]);
  // The second window asked for both, but the mapping dialog belongs to the primary one.
  expect(desktop.fileDialogs.map(({ owner }) => owner?.id)).toEqual(['window-2', 'window-1']);

  // This build names no services of the maker's: nothing is asked, recorded or offered.
  const { error } = await second.checkForUpdates();
  expect(error).toBe('This build of Kestrane has no update service.');
  for (const window of desktop.windows.values()) {
    expect(window.received('updates:event')).toMatchObject([{ state: 'checking' }, { state: 'error', error }]);
  }
  expect(desktop.menu.at(-1)?.submenu?.at(-1)).toMatchObject({ label: 'Check for Updates...', enabled: false });
  expect(await readdir(userData)).toEqual(['sheet.pdf']);
});
