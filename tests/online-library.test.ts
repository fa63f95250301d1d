import { readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { testGdtf } from '../domain/gdtf/test-file';
import { createNewShow } from '../domain/show-file/new-show';
import { TestShare, USER } from '../host/services/test-share';
import { collectPackets, startApplication } from './application';
import { inspect } from './inspection';
import { openShow } from './open-show';

const control = (id: string) => `[data-midi-control="${id}"]`;

const lampOn = `<FTMacros><FTMacro Name="Lamp on"><MacroDMX><MacroDMXStep Duration="2">
  <MacroDMXValue DMXChannel="Head_Dimmer" Value="200/1"/></MacroDMXStep></MacroDMX></FTMacro></FTMacros>`;

/** Its one lamp is of a type that no library here has. */
function showFromElsewhere(address: string) {
  const show = createNewShow();
  const [lamp] = show.fixtures;
  const [route] = show.dmxUniverses[0]?.outputRoutes ?? [];
  if (!lamp || !route) throw new Error('The new show has changed.');
  Object.assign(route, { targetHost: address, broadcast: false });
  const names = { manufacturer: 'Acme', model: 'Spot', mode: 'Basic' };
  return {
    ...show,
    fixtures: [{ ...lamp, ...names, personalityId: 'theirs' }],
    personalities: [],
    personalityReferences: [{ id: 'theirs', sourceType: 'gdtf', sourceRevisionId: '42', ...names }],
  };
}

test('a show from elsewhere gets its lamp from the online library, and the lamp is switched on', async () => {
  const file = testGdtf({ modes: [['Basic', 'Pan Dimmer', lampOn]] });
  const share = await new TestShare(file).start();
  onTestFinished(() => share.close());
  const packets = await collectPackets(6454, '127.0.0.82');
  const application = await startApplication({ environment: { KESTRANE_GDTF_SHARE_URL: share.address } });
  const page = await application.window();
  await page.until(`document.querySelector('.playback') && !document.querySelector('#kestrane-startup-splash')`);
  const shows = (text: string) => page.until(`document.body.innerText.includes(${JSON.stringify(text)})`);

  await openShow(page, showFromElsewhere('127.0.0.82'));
  await shows('GDTF Share revision 42');
  expect(await inspect(page)).toEqual([]);
  await page.choose('Fetch from GDTF Share');
  await shows('Login to GDTF Share first.');
  await page.choose('Continue without restoring');

  await page.click(control('workspace:patch'));
  await page.choose('Fixture Library');
  await page.choose('Add Fixture Type');
  await page.choose('GDTF Share');
  await page.click('.share-login input');
  await page.type(USER.user);
  await page.click('.share-login input[type="password"]');
  await page.type(USER.password);
  await page.press('Enter');
  await shows('Loaded 10000 GDTF Share revisions');
  expect(await inspect(page)).toEqual([]);
  // Now it came by itself.
  await shows('Restored Acme Spot (Basic) from GDTF Share');
  await page.click('.share-search input');
  await page.type('lamp 4711');
  await page.until(`document.querySelectorAll('.share-results [role="option"]').length === 2`);
  await page.choose('Download and Import');
  await page.until(`document.querySelector('.mode-check')`);
  await page.choose('Cancel');
  await page.until(`document.querySelector('.share-search input')?.value === 'lamp 4711'`);
  await page.choose('Cancel');

  const dimmer = () => packets.at(-1)?.[18 + 1];
  await page.click('[aria-label="Close Patch"]');
  await page.click(control('fixture:1:select'));
  await page.click(control('workspace:macros'));
  await page.click('.fixture-macros > summary');
  await page.until(`document.querySelector('.fixture-macros li')?.innerText.includes('Lamp on')`);
  expect(await inspect(page)).toEqual([]);
  await expect.poll(dimmer).toBe(0);
  await page.click('.fixture-macros li .key');
  await expect.poll(dimmer).toBe(200);
  await expect.poll(dimmer, { timeout: 4000 }).toBe(0);

  // Its maker has changed the places of the channels. The lamp stays lit.
  await page.click('[aria-label="Close Macros"]');
  await page.click(control('attribute-bank:dimmer'));
  await page.click('[aria-label="Dimmer maximum"]');
  await expect.poll(dimmer).toBe(255);
  share.file = testGdtf({ modes: [['Basic', 'Dimmer Pan', lampOn]] });
  await page.click(control('workspace:patch'));
  await page.choose('Fixture Library');
  await page.choose('Update GDTF Fixtures');
  await shows('Updated 1 personality across 1 GDTF fixture type');
  await expect.poll(() => packets.at(-1)?.[18]).toBe(255);
  expect(dimmer()).toBe(0);

  await application.end();
  const written = readdirSync(application.userData, { recursive: true, withFileTypes: true }).filter((entry) =>
    entry.isFile(),
  );
  const holdsPassword = written.filter((entry) =>
    readFileSync(path.join(entry.parentPath, entry.name)).includes(USER.password),
  );
  expect(written.length).toBeGreaterThan(10);
  expect([application.log.includes(USER.password), holdsPassword]).toEqual([false, []]);
});
