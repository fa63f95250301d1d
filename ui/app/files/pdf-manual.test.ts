import { expect, test } from 'vitest';
import { parseFixtureManual } from '../../../domain/fixtures/manuals/manual';
import { type PdfCell as Cell, type PdfPage, testPdf } from '../../../domain/fixtures/manuals/test-pdf';
import type { StartWorker } from '../workers';
import { readPdfManualText } from './pdf-manual';

const pdf = (pages: PdfPage[]) => new Blob([testPdf(pages)]);

/** The reader's side on a line of its own, as in a thread. */
async function startReader() {
  const library: string = 'pdfjs-dist/legacy/build/pdf.worker.mjs';
  const { WorkerMessageHandler } = await import(library);
  const ended: unknown[] = [];
  const startWorker = ((name: string) => {
    const { port1, port2 } = new MessageChannel();
    WorkerMessageHandler.initializeFromPort(port2);
    const terminate = () => {
      ended.push(name);
      port1.close();
    };
    return Object.assign(port1, { terminate });
  }) as unknown as StartWorker;
  return { startWorker, ended };
}

const table: Cell[] = [
  [50, 400, 'Function'],
  [50, 380, '3 CH'],
  // Written out of order, and not quite on one line.
  [300, 361, '000-255'],
  [50, 360, '1'],
  [100, 360.5, 'Dimmer'],
  [50, 340, '2'],
  [100, 340, 'Pan'],
  [300, 340, '000-255'],
  [50, 320, '3'],
  [100, 320, 'Pan'],
  // 'fi' is 5 wide.
  [122, 320, 'fi'],
  [127, 320, 'ne'],
  [300, 320, '000-255'],
];

test('a PDF becomes lines as one reads them, also on turned pages, and its thread ends', async () => {
  const reader = await startReader();
  const title: Cell[] = [[50, 500, 'Storm 3 User Manual']];
  const foreign: Cell[] = [[50, 500, 'Storm 3 Bedienungsanleitung']];
  const lines = 'Function\n3 CH\n1 Dimmer 000-255\n2 Pan 000-255\n3 Pan fine 000-255';
  const file = pdf([{ cells: title }, { cells: table }, { cells: table, turned: true }, { cells: foreign }]);
  const { text, pages } = await readPdfManualText(reader, file);
  expect(text.split('\f')).toEqual(['Storm 3 User Manual', lines, lines]);
  expect(reader.ended).toEqual(['pdf-reader']);

  const { model, modes, extractedPages } = parseFixtureManual('storm.pdf', text, pages);
  expect([model, extractedPages]).toEqual(['Storm 3 User Manual', 3]);
  expect(modes).toMatchObject([
    { footprint: 3, sourcePage: 2, attributes: [{ key: 'dimmer' }, { key: 'pan', channel: 2, fineChannel: 3 }] },
  ]);
});

test('what is no PDF and a thread that fails are told', async () => {
  const reader = await startReader();
  await expect(readPdfManualText(reader, new Blob(['GIF89a']))).rejects.toThrow('Invalid PDF structure');
  expect(reader.ended).toHaveLength(1);

  const broken = Object.assign(new EventTarget(), { postMessage() {}, terminate() {} });
  const startWorker = (() => {
    setTimeout(() => broken.dispatchEvent(Object.assign(new Event('error'), { message: 'No such file' })));
    return broken;
  }) as unknown as StartWorker;
  await expect(readPdfManualText({ startWorker }, pdf([]))).rejects.toThrow('No such file');
});
