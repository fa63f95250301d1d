import { describe, expect, it } from 'vitest';
import { dataUrlToBytes } from '../core/bytes';
import { crc32, writeZipArchive, type ZipItem } from '../core/zip';
import { readGdtfFile } from './archive';
import { createAssetIndex, scoreThumbnailCandidate } from './assets';
import { parseGdtfDescription } from './description';

const description = (inside = '', attributes = '') =>
  `<GDTF DataVersion="1.2"><FixtureType ${attributes}>${inside}</FixtureType></GDTF>`;

const file = (items: ZipItem[]) => {
  const bytes = writeZipArchive(items);
  return { name: 'Spot.gdtf', bytes, arrayBuffer: async () => bytes.buffer };
};

const size = (name: string, length: number): ZipItem => ({ name, data: new Uint8Array(length) });

describe('the archive', () => {
  it('is read with the pictures and models that fit, and kept whole', async () => {
    const slots = [1, 2, 3, 4, 5, 6, 'small'].map((name) => `<Slot Name="${name}" MediaFileName="${name}"/>`).join('');
    const models = '<Models><Model Name="Body" File="BODY" Length="0.4" Width="0.3" Height="0.5"/></Models>';
    const archive = file([
      { name: 'Spot/Description.xml', data: description(`<Wheels><Wheel>${slots}</Wheel></Wheels>${models}`) },
      { name: 'description.xml', data: description('', 'Name="Second"') },
      size('wheels/large.png', 1_500_001),
      ...[1, 2, 3, 4, 5, 6].map((name) => size(`wheels/${name}.png`, name === 1 ? 1_500_000 : 1_400_000)),
      size('wheels/small.png', 1),
      size('models/3ds/Body.3ds', 1),
      size('models\\gltf\\body.glb', 2),
    ]);
    const fixture = await readGdtfFile(archive);
    expect(fixture.name).toBe('Spot');
    expect(fixture.wheels[0]?.slots.map((slot) => Boolean(slot.imageUrl))).toEqual([
      ...[true, true, true, true, true],
      ...[false, false],
    ]);
    expect(fixture.models[0]).toMatchObject({ assetFormat: 'glb', width: 0.4, depth: 0.3, height: 0.5 });
    expect(crc32(dataUrlToBytes(fixture.archiveDataUrl ?? ''))).toBe(crc32(archive.bytes));
  });

  it.each<[string, ZipItem[], string]>([
    ['no description', [size('thumbnail.png', 1)], 'The GDTF file does not contain description.xml.'],
    ['a huge description', [size('description.xml', 5_000_001)], 'description.xml is too large to import safely.'],
    [
      'broken XML',
      [{ name: 'description.xml', data: '<GDTF><FixtureType>' }],
      'The GDTF description.xml could not be parsed.',
    ],
    [
      'entities',
      [{ name: 'description.xml', data: `<!DOCTYPE GDTF [<!ENTITY a "b">]>${description('&a;')}` }],
      'The GDTF description.xml could not be parsed.',
    ],
    [
      'another document',
      [{ name: 'description.xml', data: '<GDTF/>' }],
      'The GDTF description.xml does not contain a FixtureType.',
    ],
  ])('is refused with %s', async (_, items, message) => {
    await expect(readGdtfFile(file(items))).rejects.toThrow(message);
  });

  it('is refused when it is none', async () => {
    const notes = { name: 'notes.gdtf', arrayBuffer: async () => new Uint8Array(100).buffer };
    await expect(readGdtfFile(notes)).rejects.toThrow('The selected file is not a valid GDTF ZIP archive.');
  });
});

it('finds the picture of a fixture that names none', () => {
  const score = (name: string) => {
    const { assets } = createAssetIndex([{ name, url: '' }]);
    return assets[0] && scoreThumbnailCandidate(assets[0], ['png', 'jpg']);
  };
  expect(['thumbnail.png', 'image.jpg', 'photos/front.png', 'wheels/gobo1.png'].map(score)).toEqual([
    199.1875, 118.4375, 99, -6,
  ]);
  const find = (...names: string[]) =>
    parseGdtfDescription(description(), 'Spot.gdtf', createAssetIndex(names.map((name) => ({ name, url: name }))));
  expect(find('wheels/gobo1.png', 'logo.svg')).toMatchObject({ thumbnailUrl: undefined, symbolUrl: 'logo.svg' });
});
