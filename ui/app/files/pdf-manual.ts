import { type ManualText, manualPageText, manualText } from '../../../domain/fixtures/manuals/pages';
import type { App } from '../app';

/**
 * The text of a fixture's manual, for `parseFixtureManual`. The library comes with the first PDF. It is the build for
 * older browsers: the other one needs functions that not every browser has in which the console runs. A long manual takes
 * minutes, and the signal ends it.
 */
export async function readPdfManualText(
  app: Pick<App, 'startWorker'>,
  file: Blob,
  signal?: AbortSignal,
): Promise<ManualText> {
  const [{ getDocument, PDFWorker, Util, VerbosityLevel }, bytes] = await Promise.all([
    import('pdfjs-dist/legacy/build/pdf.mjs'),
    file.arrayBuffer(),
  ]);
  const thread = app.startWorker?.('pdf-reader');
  const worker = PDFWorker.create({ port: thread, verbosity: VerbosityLevel.ERRORS });

  async function read(): Promise<ManualText> {
    const document = await getDocument({
      data: bytes,
      worker,
      verbosity: VerbosityLevel.ERRORS,
      // Only the text is wanted: nothing that a document brings along is run, shown or looked up.
      isEvalSupported: false,
      disableFontFace: true,
      useSystemFonts: false,
      useWasm: false,
    }).promise;
    const pages: string[] = [];
    for (let number = 1; number <= document.numPages; number += 1) {
      const page = await document.getPage(number);
      // Wide tables often stand on pages that are turned.
      const { transform } = page.getViewport({ scale: 1 });
      const { items } = await page.getTextContent();
      const pieces = items.flatMap((item) => {
        if (!('str' in item)) return [];
        const [, , , , x, y] = Util.transform(transform, item.transform);
        return [{ text: item.str, x, y: -y, width: item.width }];
      });
      pages.push(manualPageText(pieces));
      page.cleanup();
    }
    return manualText(pages);
  }

  const failed = new Promise<never>((_, reject) => {
    signal?.throwIfAborted();
    signal?.addEventListener('abort', () => reject(signal.reason));
    thread?.addEventListener('error', ({ message }) => reject(new Error(message || 'The PDF reader could not start')));
  });
  try {
    return await Promise.race([read(), failed]);
  } finally {
    worker.destroy();
    thread?.terminate();
  }
}
