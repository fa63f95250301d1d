import { spawnSync } from 'node:child_process';
import { mkdir, mkdtemp, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { buildProgram } from '../documents/built-program';
import { DesktopPreferencesFile } from './desktop-preferences';
import { savePrivateConfig } from './json-config';
import { loadServiceSettings } from './service-settings';

let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'kestrane-settings-'));
});
afterEach(() => rm(folder, { recursive: true, force: true }));

it.each([
  ['{"port":4000,"scopes":["state:read"],"own":1}', { port: 4000, lanEnabled: false, scopes: ['state:read'], own: 1 }],
  ['[1]', { port: 31889 }],
  ['null', { port: 31889 }],
  ['{"port":', { port: 31889 }],
])('reads %s over the defaults', async (text, expected) => {
  await writeFile(join(folder, 'control-api.json'), text);
  expect(loadServiceSettings(folder)).toMatchObject({ controlApi: expected, osc: { port: 9000, queryPort: 5678 } });
});

it('hides private settings from others, also in a file that was open to them', async () => {
  const file = join(folder, 'new', 'osc.json');
  for (const port of [1, 2]) {
    await savePrivateConfig(file, { port });
    expect([await readFile(file, 'utf8'), (await stat(file)).mode & 0o777]).toEqual([`{"port":${port}}`, 0o600]);
    await rm(file);
    await writeFile(file, '', { mode: 0o644 });
  }
});

it('keeps private settings that a full disk has no room to replace', { timeout: 30_000 }, async (context) => {
  const program = await buildProgram('../settings/json-config.ts', join(folder, 'program'));
  const save = `import(${JSON.stringify(program)}).then(({ savePrivateConfig }) =>
    savePrivateConfig('osc.json', { filling: 'x'.repeat(10_000) }).catch(({ code }) => console.log(code)))`;
  const script = `mount -t tmpfs -o size=16k none "$1" || exit 9; cd "$1"
    printf '{"port":1}' > osc.json; cat /dev/zero > filling 2> /dev/null; "$2" -e "$3"; cat osc.json`;
  await mkdir(join(folder, 'full'));
  const args = ['-m', 'sh', '-c', script, 'sh', join(folder, 'full'), process.execPath, save];
  const { stdout, status } = spawnSync('unshare', args, { encoding: 'utf8' });
  if (status === 9 || status === null) return context.skip('Only root can make a disk that is full');
  expect(stdout).toBe('ENOSPC\n{"port":1}');
});

it.each([
  ['{"theme":"Light","undoHistoryEnabled":"no","launchFullscreen":1}', ['dark', true, true]],
  ['{"theme":"light","undoHistoryEnabled":false}', ['light', false, false]],
  ['{', ['dark', true, false]],
])('takes only known preferences from %s', async (text, expected) => {
  await writeFile(join(folder, 'preferences.json'), text);
  const preferences = new DesktopPreferencesFile(join(folder, 'preferences.json')).get();
  expect([preferences.theme, preferences.undoHistoryEnabled, preferences.launchFullscreen]).toEqual(expected);
});

it('keeps the preferences in force that it could not replace', async () => {
  const preferences = new DesktopPreferencesFile(folder);
  await expect(preferences.update({ theme: 'light' })).rejects.toThrow();
  expect(preferences.get().theme).toBe('dark');
});
