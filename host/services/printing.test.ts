/*
 * Checks printing and PDF export with a fake desktop that records print jobs, renderings and save
 * dialogs. Export passes the HTML through a temporary file, renders that, asks for a path and only
 * then writes the bytes. All shared state is set anew before each test.
 */
import { readdir, readFile, stat } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname } from 'node:path';
import { beforeEach, expect, it } from 'vitest';
import { FakeDesktop, type FakeWindow } from '../shell/fake-desktop';
import { exportHtmlPdf, printHtmlDocument } from './printing';

let desktop: FakeDesktop;
let owner: FakeWindow;
let written: { path: string; bytes: Uint8Array }[];
/**
 * What the renderer found in the temporary file. It has to be noted during the rendering, as the
 * file is gone once the export returns.
 */
let document: { html: string; mode: number; file: string } | undefined;

beforeEach(async () => {
  desktop = new FakeDesktop();
  owner = await desktop.openWindow({
    id: 'window-1',
    title: '',
    query: {},
    bounds: { x: 0, y: 0, width: 9, height: 9 },
  });
  written = [];
  document = undefined;
  desktop.renderPdfWith = async (file) => {
    document = { file, html: await readFile(file, 'utf8'), mode: (await stat(file)).mode & 0o777 };
    return new Uint8Array([1, 2]);
  };
});

/**
 * Collects the written bytes instead of touching the disk.
 */
const exportPdf = (html: unknown, options?: unknown) =>
  exportHtmlPdf(
    { shell: desktop, writeFile: async (path, bytes) => void written.push({ path, bytes }) },
    owner,
    html,
    options,
  );

// Options that are missing or not accepted, such as B5 or a null for landscape, fall back to A4
// landscape. A3 and an explicit false are kept.
it.each([
  [undefined, { pageSize: 'A4', landscape: true }],
  [
    { pageSize: 'B5', landscape: null },
    { pageSize: 'A4', landscape: true },
  ],
  [
    { pageSize: 'A3', landscape: false },
    { pageSize: 'A3', landscape: false },
  ],
])('prints and exports the same document on the same paper: %o', async (options, paper) => {
  // The path that the save dialog of the export will give back.
  desktop.paths.push('/chosen.pdf');
  expect(await printHtmlDocument(desktop, owner, '<p>ü', options)).toEqual({ ok: true });
  expect(await exportPdf('<p>ü', options)).toEqual({ ok: true, path: '/chosen.pdf' });
  expect(desktop.printed).toEqual([{ owner, html: '<p>ü', options: paper }]);
  expect(desktop.pdfs).toEqual([{ htmlFile: document?.file, options: paper }]);
  // The byte order mark makes a browser read the file as UTF-8, which the ü needs. Printing gets
  // the HTML without it. Only the owner may read the file.
  expect(document).toMatchObject({ html: '\ufeff<p>ü', mode: 0o600 });
  expect(written).toEqual([{ path: '/chosen.pdf', bytes: new Uint8Array([1, 2]) }]);
});

it('renders before it asks for a file, and leaves nothing behind', async () => {
  // No path was provided, so the dialog counts as cancelled, yet one PDF has already been
  // rendered. The slash in the name becomes a dash, as it would otherwise divide folders.
  expect(await exportPdf('<p>', { defaultName: 'Tour 24/25.pdf' })).toEqual({ ok: false, cancelled: true });
  expect(desktop.pdfs).toHaveLength(1);
  expect(desktop.fileDialogs).toMatchObject([
    { kind: 'save', owner, options: { title: 'Export Rig Drawing PDF', defaultPath: 'Tour 24-25.pdf' } },
  ]);
  // Taken from the first export, since the renderer set next notes nothing.
  const folder = dirname(document?.file ?? '');
  desktop.renderPdfWith = () => Promise.reject(new Error('No browser'));
  expect(await exportPdf('<p>')).toEqual({ ok: false, error: 'No browser' });
  expect(folder).toMatch(/kestrane-print-/);
  // ENOENT means that the folder itself was removed, not just the file in it.
  for (const { htmlFile } of desktop.pdfs) await expect(readdir(dirname(htmlFile))).rejects.toThrow('ENOENT');
  expect(folder.startsWith(tmpdir())).toBe(true);
});

it('needs a document, and tells a cancelled print from a failed one', async () => {
  expect(await printHtmlDocument(desktop, owner, ' \n', {})).toEqual({
    ok: false,
    error: 'No print document was provided',
  });
  expect(await exportPdf(undefined)).toEqual({ ok: false, error: 'No HTML document was provided' });
  // The cancelling is recognized by the message, here with a capital letter. Any other message
  // stays a failure with its reason.
  desktop.print = () => Promise.reject(new Error('Print job Cancelled'));
  expect(await printHtmlDocument(desktop, owner, 'x', {})).toMatchObject({ ok: false, cancelled: true });
  desktop.print = () => Promise.reject(new Error('No paper'));
  expect(await printHtmlDocument(desktop, owner, 'x', {})).toEqual({ ok: false, cancelled: false, error: 'No paper' });
});
