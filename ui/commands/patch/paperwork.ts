import { patchCsv, patchCsvName } from '../../../domain/patch/patch-sheet';
import type { App } from '../../app/app';
import { patchSheetDocument } from './patch-sheet-document';

/** The patch for a spreadsheet, as a download. */
export function exportPatchCsv(app: App): void {
  const { show, path } = app.show.getState();
  const name = patchCsvName(show, path);
  app.page.download(name, patchCsv(show, path), 'text/csv;charset=utf-8');
  app.status.say(`Exported ${name}`);
}

/** The patch for the crew. The host opens the print dialog, or else the page. */
export async function printPatchSheet(app: App): Promise<void> {
  const { show, path } = app.show.getState();
  const html = patchSheetDocument(show, path, app.bridge !== undefined);
  if (!app.bridge) {
    app.page.openDocument(html);
    return;
  }
  const answer = await app.bridge.printHtml(html, { landscape: true, pageSize: 'A4' });
  if (!answer.ok && !answer.cancelled) app.status.say(`Could not print patch: ${answer.error || 'Print failed'}`);
}
