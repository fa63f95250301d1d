import type { EncodedFile } from '../../../domain/gdtf/archive';
import { FixtureParts, type GdtfReaderReply } from '../../../domain/gdtf/reader-messages';
import type { ParsedGdtfFixture } from '../../../domain/records/gdtf';
import type { App } from '../app';

/** The part of a worker that is used here. */
export interface GdtfReaderWorker {
  postMessage(file: File | EncodedFile): void;
  addEventListener(type: 'message', listener: (event: { data: GdtfReaderReply }) => void): void;
  addEventListener(type: 'error', listener: (event: { message?: string }) => void): void;
  terminate(): void;
}

/** Reads a fixture file away from the page. Fails with a sentence for the operator. */
export async function readGdtf(app: App, file: File | EncodedFile): Promise<ParsedGdtfFixture> {
  const worker = app.startWorker?.('gdtf-reader');
  if (!worker) {
    const { decodeFile, readGdtfFile } = await import('../../../domain/gdtf/archive');
    return readGdtfFile('base64' in file ? decodeFile(file) : file);
  }
  const parts = new FixtureParts();
  try {
    return await new Promise((resolve, reject) => {
      worker.addEventListener('message', ({ data }) => {
        if (data.type === 'error') {
          reject(new Error(data.message));
          return;
        }
        const fixture = parts.add(data);
        if (fixture) resolve(fixture);
      });
      worker.addEventListener('error', ({ message }) => {
        console.warn('The worker that reads GDTF files has failed:', message);
        reject(new Error(`${file.name} could not be read.`));
      });
      worker.postMessage(file);
    });
  } finally {
    // It holds the whole file, unpacked.
    worker.terminate();
  }
}
