import { counted, messageOf } from '../../../domain/core/text';
import type { RigSheet } from '../../../domain/records/rig-drawings';
import { buildRigDrawingsPrintHtml } from '../../../domain/rig-drawings/print-document';
import type { BridgeResult } from '../../../host/bridge/channels';
import type { App } from '../../app/app';
import { safeFileNamePart, saveExportFile } from '../../app/files/save-export-file';
import { drawingDesk, selectedSheetOf } from './drawing-desk';
import { ensureRenderedSheets } from './generate';
import { sheetPicture } from './sheet-picture';
import { drawSheetPng } from './sheet-png';

const sheetsOf = (app: App) => app.show.getState().show.rigDrawings.sheets;
const selectedSheet = (app: App) => selectedSheetOf(sheetsOf(app), drawingDesk(app).getState().selectedSheetId);

const printDocument = (app: App, sheets: readonly RigSheet[]) =>
  buildRigDrawingsPrintHtml(
    app.show.getState().show.name,
    sheets.map((sheet) => ({ ...sheet, svg: sheetPicture(sheet.svg) })),
  );

const paperOf = ({ orientation, paperSize }: RigSheet) => ({
  landscape: orientation === 'landscape',
  pageSize: paperSize || 'A3',
});

/** The sheet that is looked at, or all of them, in one document. */
export async function exportRigPdf(app: App, all = false): Promise<void> {
  const selected = selectedSheet(app);
  if (!selected) {
    app.status.say('Generate rig drawings before exporting');
    return;
  }
  if (!app.bridge) {
    app.status.say('PDF export is available in the Kestrane desktop app');
    return;
  }
  const sheets = await ensureRenderedSheets(app, all ? sheetsOf(app) : [selected]);
  const [first] = sheets;
  if (!first) return;
  const show = safeFileNamePart(app.show.getState().show.name);
  const defaultName = sheets.length === 1 ? `${show}-${safeFileNamePart(first.name)}.pdf` : `${show}-Rig-Drawings.pdf`;
  const answer = await app.bridge.exportHtmlPdf(printDocument(app, sheets), { ...paperOf(first), defaultName });
  sayExported(app, answer, sheets.length, 'PDF');
}

function sayExported(app: App, { ok, cancelled, error }: BridgeResult, count: number, format: string): void {
  if (ok) app.status.say(`Exported ${counted(count, 'sheet')} as ${format}`);
  else if (!cancelled) app.status.say(error || `${format} export failed`);
}

export async function printRigDrawings(app: App): Promise<void> {
  const selected = selectedSheet(app);
  if (!selected) {
    app.status.say('Generate rig drawings before printing');
    return;
  }
  const [sheet] = await ensureRenderedSheets(app, [selected]);
  if (!sheet) return;
  const html = printDocument(app, [sheet]);
  if (!app.bridge) {
    app.page.openDocument(html, { print: true });
    return;
  }
  const answer = await app.bridge.printHtml(html, paperOf(sheet));
  if (!answer.ok && !answer.cancelled) app.status.say(answer.error || 'Print failed');
}

/** The sheet that is looked at, as a picture. */
export async function exportRigPng(app: App, draw = drawSheetPng): Promise<void> {
  const selected = selectedSheet(app);
  if (!selected) {
    app.status.say('Select a generated sheet first');
    return;
  }
  const [sheet] = await ensureRenderedSheets(app, [selected]);
  if (!sheet) return;
  try {
    const name = `${safeFileNamePart(app.show.getState().show.name)}-${safeFileNamePart(selected.name)}.png`;
    const answer = await saveExportFile(app, await draw(app, sheet.svg), name, 'image/png', ['png']);
    sayExported(app, answer, 1, 'PNG');
  } catch (error) {
    app.status.say(messageOf(error));
  }
}
