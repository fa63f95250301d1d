import { joinBytes, viewOf } from './bytes';

// Fixture and scene files are ZIP archives, read and written whole in memory.

export interface ZipEntry {
  name: string;
  compressedSize: number;
  uncompressedSize: number;
  compression: number;
  /** Where the entry's data begin in the archive. */
  dataOffset: number;
}

export interface ZipItem {
  name: string;
  data: string | Uint8Array;
}

const localHeaderSignature = 0x04034b50;
const directorySignature = 0x02014b50;
const endSignature = 0x06054b50;
const localHeaderSize = 30;
const directoryHeaderSize = 46;
const endRecordSize = 22;
/** The end record and the longest comment behind it. */
const endSearchLength = 66000;

const stored = 0;
const deflated = 8;
const utf8Names = 2048;

/** Small enough that what one piece inflates to never fills the memory. */
const inflatePieceLength = 16384;

/** The offset of the archive's end record, or -1. */
function findZipEndRecord(archive: Uint8Array): number {
  const first = Math.max(0, archive.length - endSearchLength);
  for (let offset = archive.length - endRecordSize; offset >= first; offset -= 1) {
    if (
      archive[offset] === 0x50 &&
      archive[offset + 1] === 0x4b &&
      archive[offset + 2] === 0x05 &&
      archive[offset + 3] === 0x06
    ) {
      return offset;
    }
  }
  return -1;
}

export function readZipDirectory(archive: Uint8Array, label = 'ZIP'): ZipEntry[] {
  const end = findZipEndRecord(archive);
  if (end < 0) throw new Error(`The selected file is not a valid ${label} archive.`);
  const view = viewOf(archive);
  const decoder = new TextDecoder();
  const entries: ZipEntry[] = [];
  let header = view.getUint32(end + 16, true);
  for (let remaining = view.getUint16(end + 10, true); remaining > 0; remaining -= 1) {
    if (header + directoryHeaderSize > archive.length || view.getUint32(header, true) !== directorySignature) {
      throw new Error(`The ${label} central directory is invalid.`);
    }
    if (view.getUint16(header + 8, true) & 1) throw new Error(`${label} encrypted entries are not supported.`);
    const nameLength = view.getUint16(header + 28, true);
    const localHeader = view.getUint32(header + 42, true);
    if (localHeader + localHeaderSize > archive.length) throw new Error(`The ${label} local file header is invalid.`);
    const nameStart = header + directoryHeaderSize;
    const name = decoder.decode(archive.subarray(nameStart, nameStart + nameLength));
    if (name.includes('..') || /^(\/|[a-z]:)/i.test(name)) throw new Error(`Unsafe ${label} entry path: ${name}`);
    const entry = {
      name,
      compressedSize: view.getUint32(header + 20, true),
      uncompressedSize: view.getUint32(header + 24, true),
      compression: view.getUint16(header + 10, true),
      dataOffset:
        localHeader + localHeaderSize + view.getUint16(localHeader + 26, true) + view.getUint16(localHeader + 28, true),
    };
    if (entry.dataOffset + entry.compressedSize > archive.length) {
      throw new Error(`${name} extends beyond the ${label} archive.`);
    }
    entries.push(entry);
    header = nameStart + nameLength + view.getUint16(header + 30, true) + view.getUint16(header + 32, true);
  }
  return entries;
}

/** The bytes of one entry; refused when they are more than `cap`, whatever size the archive declares. */
export async function readZipEntry(archive: Uint8Array, entry: ZipEntry, cap = 50_000_000): Promise<Uint8Array> {
  if (entry.uncompressedSize > cap) throw tooLarge(entry);
  const data = archive.subarray(entry.dataOffset, entry.dataOffset + entry.compressedSize);
  if (entry.compression === stored) {
    if (data.length > cap) throw tooLarge(entry);
    return data;
  }
  if (entry.compression !== deflated) throw new Error(`${entry.name} uses an unsupported ZIP compression method.`);
  return inflate(data, entry, cap);
}

export async function readZipEntryText(archive: Uint8Array, entry: ZipEntry, cap = 5_000_000): Promise<string> {
  return new TextDecoder().decode(await readZipEntry(archive, entry, cap));
}

const tooLarge = (entry: ZipEntry) => new Error(`${entry.name} is too large to import safely.`);

async function inflate(data: Uint8Array, entry: ZipEntry, cap: number): Promise<Uint8Array> {
  const { readable, writable } = new DecompressionStream('deflate-raw');
  const writer = writable.getWriter();
  const write = async () => {
    for (let start = 0; start < data.length; start += inflatePieceLength) {
      await writer.write(data.subarray(start, start + inflatePieceLength));
    }
    await writer.close();
  };
  // A damaged entry fails on both sides; the reading side reports it.
  write().catch(() => undefined);

  const reader = readable.getReader();
  const pieces: Uint8Array[] = [];
  let length = 0;
  while (true) {
    const { done, value } = await reader.read().catch(() => {
      throw new Error(`${entry.name} is damaged and can't be unpacked.`);
    });
    if (done) break;
    length += value.length;
    if (length > cap) {
      reader.cancel().catch(() => undefined);
      throw tooLarge(entry);
    }
    pieces.push(value);
  }
  return joinBytes(pieces);
}

/** The format has 16 bits for counts and lengths of names, and 32 for sizes and offsets. */
const tooMuch = () => new Error('This is too much for one ZIP archive.');

/** An archive of uncompressed entries with names in UTF-8. */
export function writeZipArchive(items: ZipItem[]): Uint8Array<ArrayBuffer> {
  if (items.length > 0xffff) throw tooMuch();
  const encoder = new TextEncoder();
  const entries = items.map((item) => {
    const name = item.name.replaceAll('\\', '/').replace(/^\/+/, '');
    if (!name || name.includes('..')) throw new Error(`Unsafe ZIP output path: ${item.name}`);
    const data = typeof item.data === 'string' ? encoder.encode(item.data) : item.data;
    return { name: encoder.encode(name), data, offset: 0 };
  });
  let directoryOffset = 0;
  let directorySize = 0;
  for (const entry of entries) {
    directoryOffset += localHeaderSize + entry.name.length + entry.data.length;
    directorySize += directoryHeaderSize + entry.name.length;
  }
  if (entries.some((entry) => entry.name.length > 0xffff) || Math.max(directoryOffset, directorySize) > 0xffffffff) {
    throw tooMuch();
  }

  const archive = new Uint8Array(directoryOffset + directorySize + endRecordSize);
  const view = viewOf(archive);
  let position = 0;
  /** What both headers of an entry have in common: version to names' encoding, checksum, sizes, length of the name. */
  const writeShared = (start: number, checksum: number, size: number, nameLength: number) => {
    view.setUint16(start, 20, true);
    view.setUint16(start + 2, utf8Names, true);
    view.setUint32(start + 10, checksum, true);
    view.setUint32(start + 14, size, true);
    view.setUint32(start + 18, size, true);
    view.setUint16(start + 22, nameLength, true);
  };
  const checksums = entries.map((entry) => crc32(entry.data));
  entries.forEach((entry, index) => {
    entry.offset = position;
    view.setUint32(position, localHeaderSignature, true);
    writeShared(position + 4, checksums[index] ?? 0, entry.data.length, entry.name.length);
    archive.set(entry.name, position + localHeaderSize);
    archive.set(entry.data, position + localHeaderSize + entry.name.length);
    position += localHeaderSize + entry.name.length + entry.data.length;
  });
  entries.forEach((entry, index) => {
    view.setUint32(position, directorySignature, true);
    view.setUint16(position + 4, 20, true);
    writeShared(position + 6, checksums[index] ?? 0, entry.data.length, entry.name.length);
    view.setUint32(position + 42, entry.offset, true);
    archive.set(entry.name, position + directoryHeaderSize);
    position += directoryHeaderSize + entry.name.length;
  });
  view.setUint32(position, endSignature, true);
  view.setUint16(position + 8, entries.length, true);
  view.setUint16(position + 10, entries.length, true);
  view.setUint32(position + 12, directorySize, true);
  view.setUint32(position + 16, directoryOffset, true);
  return archive;
}

/** For the last of four bytes, then for each of those before it. */
const crcTables = new Int32Array(1024);
for (let index = 0; index < 256; index += 1) {
  let value = index;
  for (let bit = 0; bit < 8; bit += 1) value = value & 1 ? 0xedb88320 ^ (value >>> 1) : value >>> 1;
  crcTables[index] = value;
}
for (let index = 256; index < 1024; index += 1) {
  const value = crcTables[index - 256] ?? 0;
  crcTables[index] = (crcTables[value & 0xff] ?? 0) ^ (value >>> 8);
}

/** Four bytes at a time: archives have a hundred megabytes. */
export function crc32(bytes: Uint8Array): number {
  const table = (index: number) => crcTables[index] ?? 0;
  const at = (index: number) => bytes[index] ?? 0;
  let crc = -1;
  let index = 0;
  for (const end = bytes.length - 3; index < end; index += 4) {
    crc ^= at(index) | (at(index + 1) << 8) | (at(index + 2) << 16) | (at(index + 3) << 24);
    crc =
      table(768 + (crc & 0xff)) ^
      table(512 + ((crc >>> 8) & 0xff)) ^
      table(256 + ((crc >>> 16) & 0xff)) ^
      table(crc >>> 24);
  }
  for (; index < bytes.length; index += 1) crc = table((crc ^ at(index)) & 0xff) ^ (crc >>> 8);
  return (crc ^ -1) >>> 0;
}
