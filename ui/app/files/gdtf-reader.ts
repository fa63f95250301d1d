import type { EncodedFile } from '../../../domain/gdtf/archive';
import { FixtureParts, type GdtfReaderReply } from '../../../domain/gdtf/reader-messages';
import type { ParsedGdtfFixture } from '../../../domain/records/gdtf';
import type { App } from '../app';
import { answerOf } from '../workers';

/** Reads a fixture file away from the page. Fails with a sentence for the operator. */
export async function readGdtf(app: App, file: File | EncodedFile): Promise<ParsedGdtfFixture> {
  const worker = app.startWorker?.('gdtf-reader');
  if (!worker) {
    const { decodeFile, readGdtfFile } = await import('../../../domain/gdtf/archive');
    return readGdtfFile('base64' in file ? decodeFile(file) : file);
  }
  const parts = new FixtureParts();
  return answerOf<GdtfReaderReply, ParsedGdtfFixture>(
    worker,
    `${file.name} could not be read.`,
    (reply, resolve, reject) => {
      if (reply.type === 'error') {
        reject(new Error(reply.message));
        return;
      }
      const fixture = parts.add(reply);
      if (fixture) resolve(fixture);
    },
    () => worker.postMessage(file),
  );
}
