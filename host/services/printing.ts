import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { isRecord } from '../../domain/core/maps';
import type { BridgeResult } from '../bridge/channels';
import { proposedFileName } from '../documents/show-files';
import { explain } from '../files';
import type { PageOptions, Shell, ShellWindow } from '../shell/types';

const PAGE_SIZES = ['A0', 'A1', 'A2', 'A3', 'A4', 'Letter', 'Legal', 'Tabloid'] as const;

function pageOptions(options: unknown): PageOptions {
  const { pageSize, landscape } = isRecord(options) ? options : {};
  return { pageSize: PAGE_SIZES.find((size) => size === pageSize) ?? 'A4', landscape: landscape !== false };
}

/** Windows send a document as UTF-8. */
function readDocument(html: unknown): Uint8Array | null {
  const bytes = typeof html === 'string' ? Buffer.from(html) : html;
  return bytes instanceof Uint8Array && bytes.some((byte) => byte > 0x20) ? bytes : null;
}

/** The system's print dialog with a document that a window made. */
export async function printHtmlDocument(
  shell: Shell,
  owner: ShellWindow,
  html: unknown,
  options: unknown,
): Promise<BridgeResult> {
  const document = readDocument(html);
  if (!document) return { ok: false, error: 'No print document was provided' };
  try {
    await shell.print(owner, new TextDecoder().decode(document), pageOptions(options));
    return { ok: true };
  } catch (error) {
    const reason = explain(error) || 'Print failed';
    return { ok: false, cancelled: /cancel/i.test(reason), error: reason };
  }
}

interface PdfServices {
  shell: Shell;
  writeFile(path: string, bytes: Uint8Array): Promise<void>;
}

/** The same document as a file. It is rendered before anybody is asked where it shall go. */
export async function exportHtmlPdf(
  { shell, writeFile }: PdfServices,
  owner: ShellWindow | null,
  html: unknown,
  options: unknown,
): Promise<BridgeResult<{ path: string }>> {
  try {
    const pdf = await withTemporaryHtmlDocument(html, (file) => shell.renderPdf(file, pageOptions(options)));
    const defaultName = isRecord(options) && typeof options.defaultName === 'string' ? options.defaultName : undefined;
    const path = await shell.showSaveDialog(owner, {
      title: 'Export Rig Drawing PDF',
      defaultPath: proposedFileName(defaultName ?? 'Kestrane Rig Drawings.pdf'),
      filters: [{ name: 'PDF', extensions: ['pdf'] }],
    });
    if (!path) return { ok: false, cancelled: true };
    await writeFile(path, pdf);
    return { ok: true, path };
  } catch (error) {
    return { ok: false, error: explain(error) };
  }
}

/** The browser takes a document of any size from a file. Nobody else can read it, and it is gone afterwards. */
async function withTemporaryHtmlDocument<Result>(
  html: unknown,
  operation: (file: string) => Promise<Result>,
): Promise<Result> {
  const document = readDocument(html);
  if (!document) throw new Error('No HTML document was provided');
  const folder = await mkdtemp(join(tmpdir(), 'kestrane-print-'));
  try {
    const file = join(folder, 'document.html');
    // The mark at the start says that it is UTF-8, also when the document does not.
    await writeFile(file, ['\ufeff', document], { mode: 0o600 });
    return await operation(file);
  } finally {
    await rm(folder, { recursive: true, force: true }).catch(() => {});
  }
}
