import { base64ToBytes, bytesToDataUrl } from '../core/bytes';
import { readZipDirectory, readZipEntryText, type ZipEntry } from '../core/zip';
import type { ParsedGdtfFixture } from '../records/gdtf';
import { collectGdtfImages, collectGdtfModels } from './assets';
import { parseGdtfDescription } from './description';

/** Anything that has a name and bytes, such as a file that somebody chose. */
export interface NamedFile {
  name: string;
  arrayBuffer(): Promise<ArrayBuffer>;
}

/** A file that came as text. It becomes bytes where it is read: a large one would hold up a page. */
export interface EncodedFile {
  name: string;
  base64: string;
}

export const decodeFile = ({ name, base64 }: EncodedFile): NamedFile => ({
  name,
  async arrayBuffer() {
    try {
      return base64ToBytes(base64).buffer;
    } catch {
      throw new Error('The embedded GDTF archive is invalid.');
    }
  },
});

const longestDescription = 5_000_000;

/** Of several the first one counts. */
export const findDescription = (entries: readonly ZipEntry[]) =>
  entries.find(({ name }) => /(^|\/)description\.xml$/i.test(name));

/** Reads a fixture file with its pictures and models. It takes seconds for the largest: pages leave it to a worker. */
export async function readGdtfFile(file: NamedFile): Promise<ParsedGdtfFixture> {
  const archive = new Uint8Array(await file.arrayBuffer());
  const fixture = await readGdtfArchive(archive, file.name);
  return { ...fixture, archiveDataUrl: bytesToDataUrl(archive, 'application/zip') };
}

/** The same without the archive itself. */
export async function readGdtfArchive(archive: Uint8Array, fileName: string): Promise<ParsedGdtfFixture> {
  const entries = readZipDirectory(archive, 'GDTF ZIP');
  const description = findDescription(entries);
  if (!description) throw new Error('The GDTF file does not contain description.xml.');
  const text = await readZipEntryText(archive, description, longestDescription);
  const [images, models] = await Promise.all([
    collectGdtfImages(archive, entries),
    collectGdtfModels(archive, entries),
  ]);
  return parseGdtfDescription(text, fileName, images, models);
}
