import { counted, messageOf } from '../../../domain/core/text';
import type { RigSheet } from '../../../domain/records/rig-drawings';
import { buildRigDrawingsPrintHtml } from '../../../domain/rig-drawings/print-document';
import type { BridgeResult } from '../../../host/bridge/channels';
import type { App } from '../../app/app';
import { safeFileNamePart, saveExportFile } from '../../app/files/save-export-file';
import { perApp } from '../../app/per-app';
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

const preparing = perApp(() => ({ isBusy: false }));

/** Sends the sheets as the rig is now. That takes seconds, and a second press meanwhile would only ask for the same again. */
async function prepare(
  app: App,
  words: string,
  sheets: readonly RigSheet[],
  send: (first: RigSheet, all: readonly RigSheet[]) => Promise<void>,
): Promise<void> {
  const state = preparing(app);
  if (state.isBusy) return;
  state.isBusy = true;
  app.status.say(words);
  try {
    const drawn = await ensureRenderedSheets(app, sheets);
    const [first] = drawn;
    if (!first) return;
    if (drawn !== sheets) app.status.say(words);
    await send(first, drawn);
  } finally {
    state.isBusy = false;
    if (app.status.store.getState().text === words) app.status.say('Ready');
  }
}

/** The sheet that is looked at, or all of them, in one document. */
export async function exportRigPdf(app: App, all = false): Promise<void> {
  const selected = selectedSheet(app);
  if (!selected) {
    app.status.say('Generate rig drawings before exporting');
    return;
  }
  const { bridge } = app;
  if (!bridge) {
    app.status.say('PDF export is available in the Kestrane desktop app');
    return;
  }
  await prepare(app, 'Preparing PDF…', all ? sheetsOf(app) : [selected], async (first, sheets) => {
    const show = safeFileNamePart(app.show.getState().show.name);
    const name = sheets.length === 1 ? safeFileNamePart(first.name) : 'Rig-Drawings';
    const options = { ...paperOf(first), defaultName: `${show}-${name}.pdf` };
    sayExported(app, await bridge.exportHtmlPdf(printDocument(app, sheets), options), sheets.length, 'PDF');
  });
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
  await prepare(app, 'Preparing PNG…', [selected], async (sheet) => {
    try {
      const name = `${safeFileNamePart(app.show.getState().show.name)}-${safeFileNamePart(selected.name)}.png`;
      const answer = await saveExportFile(app, await draw(app, sheet.svg), name, 'image/png', ['png']);
      sayExported(app, answer, 1, 'PNG');
    } catch (error) {
      app.status.say(messageOf(error));
    }
  });
}
