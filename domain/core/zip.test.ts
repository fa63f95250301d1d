import { expect, test } from 'vitest';
import { base64ToBytes } from './bytes';
import { crc32, readZipDirectory, readZipEntry, readZipEntryText, writeZipArchive, type ZipEntry } from './zip';

const encode = (text: string) => new TextEncoder().encode(text);

test('writes an archive and reads it back', async () => {
  const archive = writeZipArchive([{ name: 'a.txt', data: 'abc' }]);
  expect(archive.length).toBe(111);
  expect([crc32(encode('abc')), crc32(encode('123456789'))]).toEqual([0x352441c2, 0xcbf43926]);
  expect(new DataView(archive.buffer).getUint32(14, true)).toBe(0x352441c2);

  const items = [
    { name: '\\wheels\\точка.png', data: new Uint8Array([0, 255, 7]) },
    { name: 'description.xml', data: '<é/>' },
  ];
  const several = writeZipArchive(items);
  const entries = readZipDirectory(several);
  expect(entries.map((entry) => entry.name)).toEqual(['wheels/точка.png', 'description.xml']);
  const [picture, description] = entries as [ZipEntry, ZipEntry];
  expect(await readZipEntry(several, picture)).toEqual(new Uint8Array([0, 255, 7]));
  expect(await readZipEntryText(several, description)).toBe('<é/>');
  await expect(readZipEntry(several, picture, 2)).rejects.toThrow('wheels/точка.png is too large to import safely.');
});

/** One changed byte or number in an archive of a.txt; its directory begins at byte 38. */
const damaged = (offset: number, value: number) => {
  const archive = writeZipArchive([{ name: 'a.txt', data: 'abc' }]);
  new DataView(archive.buffer).setUint16(offset, value, true);
  return archive;
};

test.each([
  ['no archive', encode('PK no archive at all, but long enough'), 'The selected file is not a valid GDTF ZIP archive.'],
  [
    'a comment beyond the searched part',
    new Uint8Array([...damaged(0, 0x4b50), ...new Uint8Array(66_000)]),
    'not a valid',
  ],
  ['a wrong directory', damaged(38, 0), 'The GDTF ZIP central directory is invalid.'],
  ['encryption', damaged(46, 1), 'GDTF ZIP encrypted entries are not supported.'],
  ['a header outside', damaged(80, 999), 'The GDTF ZIP local file header is invalid.'],
  ['data outside', damaged(58, 999), 'a.txt extends beyond the GDTF ZIP archive.'],
  ['a way up', damaged(84, 0x2e2e), 'Unsafe GDTF ZIP entry path: ..txt'],
  ['a drive', damaged(84, 0x3a63), 'Unsafe GDTF ZIP entry path: c:txt'],
])('refuses %s', (_, archive, message) => {
  expect(() => readZipDirectory(archive, 'GDTF ZIP')).toThrow(message);
});

test('refuses what an archive cannot hold, before writing', () => {
  expect(() => writeZipArchive([{ name: '..\\x', data: '' }])).toThrow('Unsafe ZIP output path: ..\\x');
  const items = Array.from({ length: 65_536 }, (_, index) => ({ name: `${index}`, data: '' }));
  expect(() => writeZipArchive(items)).toThrow('too much');
});

const deflatedEntry = (data: Uint8Array, uncompressedSize: number): ZipEntry => ({
  name: 'big.bin',
  compressedSize: data.length,
  uncompressedSize,
  compression: 8,
  dataOffset: 0,
});

test('unpacks deflated entries', async () => {
  const text = 'light '.repeat(1000);
  const packed = base64ToBytes('7cSxDQAABACwV3yHxOj/OMLaDp3O2hjbtm3btm3btv34AA==');
  const entry = deflatedEntry(packed, text.length);
  expect(await readZipEntryText(packed, entry)).toBe(text);
  await expect(readZipEntry(packed.subarray(0, -9), entry)).rejects.toThrow(
    "big.bin is damaged and can't be unpacked.",
  );
  await expect(readZipEntry(packed, { ...entry, compression: 9 })).rejects.toThrow(
    'unsupported ZIP compression method',
  );
});

declare const process: { memoryUsage(): { arrayBuffers: number } };

test('an entry that grows beyond its cap never fills the memory', async () => {
  // 64 KB of zeros, 16384 times.
  const block = base64ToBytes(
    '7MEBAQAAAICQ/q/uCAoAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAABqAAAA//8=',
  );
  const packed = new Uint8Array(block.length * 16_384);
  for (let start = 0; start < packed.length; start += block.length) packed.set(block, start);
  const before = process.memoryUsage().arrayBuffers;
  await expect(readZipEntry(packed, deflatedEntry(packed, 10), 1000)).rejects.toThrow(
    'big.bin is too large to import safely.',
  );
  expect(process.memoryUsage().arrayBuffers - before).toBeLessThan(64 << 20);
});
