import { execFile, spawnSync } from 'node:child_process';
import { promisify } from 'node:util';
import { expect, test } from 'vitest';
import { startApplication } from './application';

const run = promisify(execFile);

const hasCurl = spawnSync('sh', ['-c', 'curl --version']).status === 0;

test.skipIf(!hasCurl)('a copied request starts a cue list, until its token is replaced', async () => {
  const application = await startApplication();
  const page = await application.window();
  await page.until(`document.querySelector('.playback') && !document.querySelector('#kestrane-startup-splash')`);
  await page.click('[data-midi-control="workspace:macros"]');
  await page.choose('Local API');
  await page.click('.macro-service .switch input');
  const readToken = `document.querySelector('.macro-service textarea')?.value`;
  await page.until(`${readToken} && document.querySelector('.api-state .live')`);
  const token = await page.evaluate<string>(readToken);
  const example = await page.evaluate<string>(`document.querySelector('.macro-service pre').textContent`);
  const request = example
    .replace('TOKEN', token)
    .replace('output.blackout.set', 'cueList.go')
    .replace('{"value":true}', '{"number":1}');
  const send = async () => JSON.parse((await run('sh', ['-c', request])).stdout);
  // A port that cannot be had changes nothing.
  await page.click('.macro-service input[type="number"]');
  await page.press('Control+a');
  await page.type('80');
  await page.press('Enter');

  expect(await send()).toMatchObject({ ok: true, cueListId: expect.any(String) });
  const state = request.replace('actions/cueList.go:execute', 'state').replace(/ -d .*/, ' -s');
  const { stdout } = await run('sh', ['-c', state]);
  expect(JSON.parse(stdout).state.show.cueLists[0]).toMatchObject({ active: true });

  // Whoever stands at the desk sees why the stage is darker.
  await run('sh', ['-c', request.replace('cueList.go', 'output.grandMaster.set').replace('"number":1', '"value":40')]);
  await page.until(`document.querySelector('.topbar-status').textContent.includes('Grand master 40%')`);

  // What another program switched on ends at the desk.
  for (const [action, word] of [
    ['output.blackout.set', 'Blackout'],
    ['output.freeze.set', 'Output frozen'],
  ] as const) {
    await run('sh', ['-c', request.replace('cueList.go', action).replace('"number":1', '"value":true')]);
    await page.choose(word);
    await page.until(`!document.querySelector('.output-keys')`);
  }

  await page.choose('Rotate bearer token');
  await page.until(`${readToken} !== ${JSON.stringify(token)}`);
  expect(await send()).toEqual({ ok: false, error: 'A valid Kestrane API bearer token is required' });
});
