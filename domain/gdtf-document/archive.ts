import { base64ToBytes, bytesToBase64 } from '../core/bytes';
import { define } from '../core/maps';
import { inSlices } from '../core/steps';
import { readZipDirectory, readZipEntry, writeZipArchive } from '../core/zip';
import { readGdtfXml, serialiseGdtfXml } from './description';
import type { GdtfDocument } from './records';

const descriptionName = 'description.xml';

/** Bytes of all files but the description. */
const mostAssets = 150_000_000;

/** Opens a fixture file with everything that is in it. */
export async function readGdtfDocumentArchive(archive: Uint8Array, fileName?: string): Promise<GdtfDocument> {
  const entries = readZipDirectory(archive, 'GDTF');
  const description = entries.find(({ name }) => name === descriptionName);
  if (!description) throw new Error('The archive has no description.xml.');
  const text = new TextDecoder().decode(await readZipEntry(archive, description));
  const document = await inSlices(readGdtfXml(text, fileName));
  const files = entries.filter(({ name }) => name !== descriptionName && !name.endsWith('/'));
  // Nothing is unpacked of a file that will be refused.
  if (files.reduce((sum, { uncompressedSize }) => sum + uncompressedSize, 0) > mostAssets) throw tooLarge();
  const assets: Record<string, string> = {};
  let left = mostAssets;
  for (const entry of files) {
    const data = await readZipEntry(archive, entry);
    left -= data.length;
    if (left < 0) throw tooLarge();
    // They are written with slashes anyway, and a draft with other paths would be refused.
    define(assets, entry.name.replaceAll('\\', '/'), bytesToBase64(data));
  }
  return { ...document, assets };
}

const tooLarge = () => new Error('Fixture assets exceed the 150 MB limit.');

/** The file for other programs, and for this one. */
export function writeGdtfDocumentArchive(document: GdtfDocument): Uint8Array<ArrayBuffer> {
  return writeZipArchive([
    { name: descriptionName, data: serialiseGdtfXml(document) },
    ...Object.entries(document.assets).map(([name, data]) => ({ name, data: base64ToBytes(data) })),
  ]);
}

export function assertAssetPath(path: string): void {
  if (path === '' || path === descriptionName || path.startsWith('/') || /\.\.|[\\:]/.test(path)) {
    throw new Error('Use a relative asset path inside the fixture archive.');
  }
}

/** Puts a file (as base64) into the archive in place of the one of that name, or takes that one out. */
export function setAsset(document: GdtfDocument, path: string, data: string | undefined): GdtfDocument {
  const assets = { ...document.assets };
  if (data === undefined) delete assets[path];
  else define(assets, path, data);
  return { ...document, assets };
}
