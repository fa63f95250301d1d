/*
 * Checks that embedded pictures are decoded, stored under a harmless name and handed to the
 * viewer, and that bad input is refused with the right message. The pictures are written to a
 * temporary folder, and a function that notes the path replaces the viewer.
 */
import { chown, mkdir, mkdtemp, readFile, rm, stat } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { openEmbeddedMedia } from './embedded-media';

let folder: string;
/**
 * Not emptied between tests. The first test compares the whole list, so it must stay ahead of the
 * others that open a picture.
 */
const opened: string[] = [];

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'kestrane-media-test-'));
});
afterEach(() => rm(folder, { recursive: true, force: true }));

const open = (request: unknown, openFile = async (path: string) => void opened.push(path)) =>
  openEmbeddedMedia({ folder: join(folder, 'media'), openFile }, request);
/**
 * The data stands for the bytes 0, 1 and 2. The type is partly in capitals to show that case does
 * not matter.
 */
const png = (fileName?: string) => ({ dataUrl: 'data:image/PNG;base64,AAEC', fileName });

it('opens a picture from a file with a safe name', async () => {
  // The first loses its folder and its '!', the second has nothing usable left, and the third is
  // no name at all. The last shows that the ending follows the type of the picture, not the name.
  const names = ['../My Fixture!.png', '.. /..', undefined, 'My Fixture.jpeg'];
  const answers = [];
  for (const name of names) answers.push(await open(png(name)));
  const hash = 'ae4b3280e56e'; // of the bytes 0, 1, 2
  const expected = ['My-Fixture', 'fixture-image', 'fixture-image', 'My-Fixture'];
  expect(answers.map(({ path }) => path)).toEqual(expected.map((stem) => join(folder, 'media', `${stem}-${hash}.png`)));
  expect(opened).toEqual(answers.map(({ path }) => path));
  expect([...(await readFile(opened[0] ?? ''))]).toEqual([0, 1, 2]);

  // Without `;base64` the data is percent-encoded: `%C3%BC` is the UTF-8 form of ü.
  const svg = await open({ dataUrl: 'data:image/svg+xml,%3Csvg%3E%C3%BC', fileName: 'a.svg' });
  expect(await readFile(svg.path ?? '', 'utf8')).toBe('<svg>ü');
});

// Only root may give a folder to another user, so the test is skipped for everybody else, and on
// Windows, which has no `getuid`.
it.runIf(process.getuid?.() === 0)('leaves a folder alone that another user has made', async () => {
  await mkdir(join(folder, 'media'));
  await chown(join(folder, 'media'), 12345, 12345);
  const { path = '' } = await open(png());
  // The picture must land in a different folder next to the refused one.
  expect([dirname(dirname(path)), dirname(path) === join(folder, 'media')]).toEqual([folder, false]);
  expect((await stat(dirname(path))).mode & 0o777).toBe(0o700);
});

it.each([
  ['an unknown type', 'data:image/gif;base64,AAEC', 'Unsupported fixture image type'],
  ['a link', 'https://example.com/a.png', 'The fixture image is not embedded correctly'],
  ['a type alone', 'data:image/png;base64', 'The fixture image is not embedded correctly'],
  ['a wrong escape', 'data:image/svg+xml,%', 'The fixture image is not embedded correctly'],
  ['nothing', undefined, 'The fixture image is not embedded correctly'],
  ['an empty picture', 'data:image/png;base64,', 'The fixture image is empty'],
])('refuses %s', async (_, dataUrl, error) => {
  expect(await open({ dataUrl })).toEqual({ ok: false, error });
});

it('refuses more than 30 MB', async () => {
  // Four characters of base64 give 3 bytes, so this decodes to 30 MB and 3 bytes, just over the
  // limit.
  const dataUrl = `data:image/png;base64,${'A'.repeat(40 * 1024 * 1024 + 4)}`;
  expect(await open({ dataUrl })).toEqual({ ok: false, error: 'The fixture image is too large to open' });
});

it('reports that the system can not open it', async () => {
  const failing = () => Promise.reject(new Error('No program for this'));
  expect(await open(png(), failing)).toEqual({ ok: false, error: 'No program for this' });
});
