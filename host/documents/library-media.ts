import { join } from 'node:path';
import { promisify } from 'node:util';
import { inflateRaw } from 'node:zlib';
import { dataUrlToBytes } from '../../domain/core/bytes';
import { readZipDirectory, readZipEntry, type ZipEntry } from '../../domain/core/zip';
import { keptAddress, readKeptAddress, replaceTexts } from '../../domain/fixtures/kept-media';
import { assetTypes, extensionOf } from '../../domain/gdtf/assets';
import type { Personality } from '../../domain/records/fixture-types';
import type { ReadMedia } from '../shell/types';
import { ContentFiles, hashOf } from './content-files';

// The pictures and models of a lamp lie in its GDTF file, which is kept as it came: they are read from there again. What is
// in no such file, as a photo that the operator has chosen, gets one of its own.

/** All that is long in the library. */
export const libraryFiles = (userData: string) => new ContentFiles(join(userData, 'fixture-types.lamps'));

const types = new Map([...assetTypes, ['gdtf', 'application/zip']]);
const endings = new Map([...types].map(([ending, type]) => [type, `.${ending}`]));

/** Shorter ones stay where they are. */
const LONG = 1000;

/** Nothing for a text that is no file. */
function endingOf(text: string): string | undefined {
  return text.length > LONG ? endings.get(/^data:([^;,]+)/.exec(text)?.[1] ?? '') : undefined;
}

/** Puts all long pictures, models and files of these types on the disk. Answers with the address of each. */
export async function keepMedia(files: ContentFiles, lamp: readonly Personality[]): Promise<Map<string, string>> {
  const media = new Map<string, { bytes: Uint8Array; ending: string }>();
  replaceTexts(lamp, (text) => {
    const ending = endingOf(text);
    const bytes = ending && !media.has(text) && bytesOf(text);
    if (bytes) media.set(text, { bytes, ending });
    return undefined;
  });
  const lengths = new Set([...media.values()].map(({ bytes }) => bytes.length));
  const known = new Map<string, string>();
  for (const { bytes, ending } of media.values()) {
    if (ending !== '.gdtf') continue;
    const file = await files.write(bytes, ending);
    known.set(await hashOf(bytes), keptAddress(file));
    for (const [hash, name] of await hashEntries(bytes, lengths)) known.set(hash, keptAddress(file, name));
  }
  const addresses = new Map<string, string>();
  for (const [text, { bytes, ending }] of media) {
    addresses.set(text, known.get(await hashOf(bytes)) ?? keptAddress(await files.write(bytes, ending)));
  }
  return addresses;
}

function bytesOf(text: string): Uint8Array | undefined {
  try {
    return dataUrlToBytes(text);
  } catch {
    return undefined;
  }
}

/** Of the entries that are as long as one of these. */
async function hashEntries(archive: Uint8Array, lengths: ReadonlySet<number>): Promise<[string, string][]> {
  const found: [string, string][] = [];
  try {
    for (const entry of readZipDirectory(archive)) {
      if (!assetTypes.has(extensionOf(entry.name)) || !lengths.has(entry.uncompressedSize)) continue;
      found.push([await hashOf(await readEntry(archive, entry)), entry.name]);
    }
  } catch {
    // What isn't found here gets files of its own.
  }
  return found;
}

const inflate = promisify(inflateRaw);

/** Faster than what pages have. */
async function readEntry(archive: Uint8Array, entry: ZipEntry): Promise<Uint8Array> {
  if (entry.compression === 0) return readZipEntry(archive, entry);
  const data = archive.subarray(entry.dataOffset, entry.dataOffset + entry.compressedSize);
  return inflate(data, { maxOutputLength: entry.uncompressedSize });
}

/** Pages ask for all gobos of a lamp at once: so long its file stays at hand (milliseconds). */
const AT_HAND = 5000;

/** Gives pages what they ask for by its address, and nothing when it is gone. */
export class KeptMedia {
  private last: { file: string; bytes: Promise<Uint8Array | undefined> } | undefined;

  constructor(private readonly files: ContentFiles) {}

  read: ReadMedia = async (address) => {
    const { file = '', entry: name } = readKeptAddress(address) ?? {};
    const type = types.get(extensionOf(name ?? file));
    const bytes = type === undefined ? undefined : await this.open(file);
    if (!type || !bytes) return undefined;
    if (name === undefined) return { bytes, type };
    try {
      const entry = readZipDirectory(bytes).find((other) => other.name === name);
      return entry && { bytes: await readEntry(bytes, entry), type };
    } catch {
      return undefined;
    }
  };

  private open(file: string): Promise<Uint8Array | undefined> {
    if (this.last?.file === file) return this.last.bytes;
    const opened = { file, bytes: this.files.read(file) };
    this.last = opened;
    setTimeout(() => {
      if (this.last === opened) this.last = undefined;
    }, AT_HAND).unref();
    return opened.bytes;
  }
}
