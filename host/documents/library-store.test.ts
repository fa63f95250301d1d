import { randomBytes } from 'node:crypto';
import { mkdtemp, readdir, readFile, rm, utimes, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { bytesToDataUrl } from '../../domain/core/bytes';
import { isKeptAddress, replaceTexts } from '../../domain/fixtures/kept-media';
import { storedEntry } from '../../domain/fixtures/lamp-entry';
import { shareFixtureTypeMedia } from '../../domain/fixtures/library';
import { readStoredTypes } from '../../domain/fixtures/stored-library';
import { readGdtfFile } from '../../domain/gdtf/archive';
import { createPersonalitiesFromGdtf } from '../../domain/gdtf/fixture-types';
import { testGdtf } from '../../domain/gdtf/test-file';
import type { Personality } from '../../domain/records/fixture-types';
import { KeptMedia, libraryFiles } from './library-media';
import { LibraryStore } from './library-store';

let userData: string;
let store: LibraryStore;
const lamps = () => join(userData, 'fixture-types.lamps');
const list = () => join(userData, 'fixture-types.json');

beforeEach(async () => {
  userData = await mkdtemp(join(tmpdir(), 'kestrane-library-'));
  store = new LibraryStore(userData);
});
afterEach(() => rm(userData, { recursive: true, force: true }));

/** Its modes as an import makes them, each with all pictures. */
async function importLamp(name: string): Promise<Personality[]> {
  const gobos = Array.from({ length: 6 }, () => randomBytes(3000));
  const archive = testGdtf({
    name,
    uuid: name,
    modes: [
      ['Basic', 'Dimmer Gobo1'],
      ['Full', 'Dimmer Pan Gobo1 Gobo2'],
    ],
    gobos,
  });
  const fixture = await readGdtfFile(new File([archive], `${name}.gdtf`));
  return shareFixtureTypeMedia(createPersonalitiesFromGdtf(fixture, ['Basic', 'Full']));
}

/** What a window gets at the next start. */
async function startAgain() {
  store = new LibraryStore(userData);
  const { list: personalities, warning, ...files } = await store.load();
  return { types: readStoredTypes({ personalities, ...files }) as Personality[], warning };
}

/** Answers with the way to mend it. */
async function damage(part: 'lampFile' | 'mediaFiles'): Promise<() => Promise<void>> {
  const [entry] = JSON.parse(await readFile(list(), 'utf8'));
  const file = join(lamps(), [entry[part]].flat()[0]);
  const whole = await readFile(file);
  await writeFile(file, whole.with(100, ~(whole[100] ?? 0)));
  return () => writeFile(file, whole);
}

it('gives lamps back as they were imported, and has each picture once', async () => {
  const photo = bytesToDataUrl(randomBytes(3000), 'image/jpeg');
  const spot = (await importLamp('Spot')).map((mode) => ({ ...mode, thumbnailUrl: photo }));
  await store.save(spot);
  const { types } = await startAgain();
  expect(await readFile(list(), 'utf8')).not.toContain('data:');
  expect((await readdir(lamps())).map((name) => name.slice(65)).sort()).toEqual(['gdtf', 'jpeg', 'json']);

  const media = new KeptMedia(libraryFiles(userData));
  const texts = new Map<string, string>();
  replaceTexts(types, (text) => void (isKeptAddress(text) && texts.set(text, '')));
  for (const address of texts.keys()) {
    const { bytes, type } = (await media.read(address)) ?? {};
    texts.set(address, bytesToDataUrl(bytes ?? new Uint8Array(), type ?? ''));
  }
  expect(replaceTexts(types, (text) => texts.get(text))).toEqual(JSON.parse(JSON.stringify(spot)));
  expect(await media.read('/library/../fixture-types.json')).toBeUndefined();
});

it('keeps the lamps that a window names, also when its list is gone', async () => {
  await store.save(await importLamp('Spot'));
  const { types } = await startAgain();
  await rm(list());
  await store.save([...types.map((type) => storedEntry(type)), ...(await importLamp('Wash'))]);
  const again = await startAgain();
  expect(again.types.map(({ model, attributes }) => [model, attributes.length])).toEqual([
    ['Spot', 2],
    ['Spot', 4],
    ['Wash', 2],
    ['Wash', 4],
  ]);
});

it('reads a lamp with a damaged file again from its GDTF file, and never drops what it can not read', async () => {
  const spot = await importLamp('Spot');
  await store.save([...spot.map((mode) => ({ ...mode, colour: '#123456' })), { id: 'custom' }]);
  await damage('lampFile');
  const mended = await startAgain();
  expect(mended.warning).toMatch(/^Read 2 damaged fixture types/);
  expect(mended.types.slice(0, 2)).toMatchObject(
    spot.map(({ id, attributes }) => ({ id, attributes: attributes.map(({ key }) => ({ key })), colour: '#123456' })),
  );
  expect((await startAgain()).warning).toBeUndefined();

  await damage('mediaFiles');
  const mend = await damage('lampFile');
  const { types, warning } = await startAgain();
  expect(types).toEqual([{ id: 'custom' }]);
  expect(warning).toMatch(/can't be read/);
  await store.save(types);
  await mend();
  expect((await startAgain()).types.map(({ id }) => id)).toEqual(['custom', ...spot.map(({ id }) => id)]);
});

it('removes at the start what no list names any more', async () => {
  await store.save(await importLamp('Spot'));
  await store.save(await importLamp('Wash'));
  await startAgain();
  // The backup still has the first.
  expect(await readdir(lamps())).toHaveLength(4);
  await store.save(await importLamp('Beam'));
  await writeFile(join(lamps(), 'left-by-a-crash.tmp'), '');
  await startAgain();
  expect(await readdir(lamps())).toHaveLength(4);
});

it('takes over the list of an older version, leaves it as it is, and learns what that has changed since', async () => {
  const former = join(userData, 'fixture-library.json');
  const [basic, full] = await importLamp('Spot');
  const older = JSON.stringify([basic, full]);
  await writeFile(former, older);
  expect((await startAgain()).types.map(({ mode }) => mode)).toEqual(['Basic', 'Full']);
  expect(await readFile(former, 'utf8')).toBe(older);

  const edited = { ...basic, colour: '#abcdef', updatedAt: '2099-01-01' };
  await writeFile(former, JSON.stringify([edited, { ...full, colour: '#ffffff' }, { id: 'new' }]));
  await utimes(former, 9e9, 9e9);
  const { types } = await startAgain();
  expect(types.map(({ id, colour }) => [id, colour])).toEqual([
    [full?.id, full?.colour],
    [basic?.id, '#abcdef'],
    ['new', undefined],
  ]);
});
