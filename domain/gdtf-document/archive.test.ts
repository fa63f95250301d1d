import { expect, it } from 'vitest';
import { readZipDirectory, writeZipArchive } from '../core/zip';
import { assertAssetPath, readGdtfDocumentArchive, setAsset, writeGdtfDocumentArchive } from './archive';
import { checkGdtfDraft } from './draft';
import { createNewFixtureDocument } from './new-fixture';
import type { GdtfNode } from './records';
import { collectSubtree } from './tree';

const description = '<GDTF><FixtureType/></GDTF>';

it('keeps all files of an archive, the description first', async () => {
  const data = new Uint8Array([0, 255, 1]);
  const archive = writeZipArchive([
    { name: 'models/', data: '' },
    { name: 'wheels/gobo 1.png', data },
    { name: 'description.xml', data: `\uFEFF${description}` },
    { name: 'x/description.xml', data: 'another' },
  ]);
  const document = await readGdtfDocumentArchive(archive);
  expect(document.fileName).toBe('Fixture.gdtf');
  expect(document.assets).toEqual({ 'wheels/gobo 1.png': 'AP8B', 'x/description.xml': 'YW5vdGhlcg==' });
  const written = writeGdtfDocumentArchive(setAsset(document, 'wheels/gobo 1.png', 'AAAA'));
  expect(readZipDirectory(written).map(({ name, compression }) => [name, compression])).toEqual([
    ['description.xml', 0],
    ['wheels/gobo 1.png', 0],
    ['x/description.xml', 0],
  ]);
  expect((await readGdtfDocumentArchive(written)).assets['wheels/gobo 1.png']).toBe('AAAA');
});

it('refuses archives without a description, or with too much', async () => {
  const inFolder = writeZipArchive([{ name: 'x/description.xml', data: description }]);
  await expect(readGdtfDocumentArchive(inFolder)).rejects.toThrow('The archive has no description.xml.');
  await expect(readGdtfDocumentArchive(new Uint8Array(9))).rejects.toThrow('not a valid GDTF archive');

  const files = ['a', 'b', 'c', 'd'].map((name) => ({ name, data: '' }));
  const large = writeZipArchive([{ name: 'description.xml', data: description }, ...files]);
  // Sizes that the directory only declares: nothing of it may be unpacked.
  const view = new DataView(large.buffer);
  const declare = (size: number) => {
    for (let at = 0; at + 46 < large.length; at += 1) {
      if (view.getUint32(at, true) === 0x02014b50 && view.getUint16(at + 28, true) === 1) {
        view.setUint32(at + 24, size, true);
      }
    }
  };
  declare(37_500_001);
  await expect(readGdtfDocumentArchive(large)).rejects.toThrow('Fixture assets exceed the 150 MB limit.');
  declare(37_500_000);
  expect(Object.keys((await readGdtfDocumentArchive(large)).assets)).toHaveLength(4);
});

it('takes only paths inside the archive', () => {
  for (const path of ['wheels/gobo 1.png', 'models//x.glb']) expect(() => assertAssetPath(path)).not.toThrow();
  for (const path of ['', '../x', 'a..b', 'a\\b', '/a', 'c:/a', 'description.xml']) {
    expect(() => assertAssetPath(path), path).toThrow('Use a relative asset path inside the fixture archive.');
  }
});

const invalidObject = 'The fixture draft contains an invalid object.';

it('looks through drafts before they are used', () => {
  const draft = createNewFixtureDocument();
  const { root } = draft;
  const [fixtureType] = root.children as [GdtfNode];
  const holdingAll = (children: unknown[]) => ({
    ...draft,
    root: { ...root, children: [fixtureType as unknown].concat(children) },
  });
  const holding = (...children: unknown[]) => holdingAll(children);
  const node = (id: unknown, more = {}) => ({ id, tag: 'X', attrs: {}, children: [], ...more });
  const nested = (depth: number): object => node(`${depth}`, { children: depth > 1 ? [nested(depth - 1)] : [] });
  const most = Array.from({ length: 200_000 - collectSubtree(root).length }, (_, index) => node(`${index}`));

  const usable = [JSON.parse(JSON.stringify(draft)), holding(nested(128)), holdingAll(most)];
  for (const value of usable) expect(() => checkGdtfDraft(value)).not.toThrow();

  const refused: [unknown, string][] = [
    [null, 'This is not a fixture draft.'],
    ['x', 'This is not a fixture draft.'],
    [{ ...draft, version: 2 }, 'This is not a supported fixture draft.'],
    [{ ...draft, assets: [] }, 'This is not a supported fixture draft.'],
    [{ ...draft, fileName: undefined }, 'This is not a supported fixture draft.'],
    [{ ...draft, root: { ...root, tag: 'X' } }, 'This is not a supported fixture draft.'],
    [holding(nested(129)), invalidObject],
    [holdingAll([...most, node('one more')]), invalidObject],
    [holding(node(root.id)), invalidObject],
    [holding(null), invalidObject],
    [holding(node(1)), invalidObject],
    [holding(node('a', { text: null })), invalidObject],
    [holding(node('a', { attrs: { Name: 1 } })), invalidObject],
    [holding(node('a', { children: {} })), invalidObject],
    [holding(node('a', { tag: 'FixtureType' })), 'A fixture draft needs exactly one fixture type.'],
    [{ ...draft, assets: { '../x': '' } }, 'Use a relative asset path inside the fixture archive.'],
    [{ ...draft, assets: { x: 1 } }, 'The draft contains an invalid asset.'],
  ];
  for (const [value, message] of refused) expect(() => checkGdtfDraft(value)).toThrow(message);
});
