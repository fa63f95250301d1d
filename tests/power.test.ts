import { expect, test } from 'vitest';
import { testFixture, testPersonality } from '../domain/patch/test-records';
import { createNewShow } from '../domain/show-file/new-show';
import { createPatchLocation } from '../domain/stage/locations';
import { startApplication } from './application';
import { inspect } from './inspection';
import { openShow } from './open-show';

/** 48 lamps, a metre apart on four trusses. */
function createTour() {
  const show = createNewShow();
  const trusses = ['Front', 'Mid', 'Back', 'Floor'].map((name, order) => {
    return { ...createPatchLocation(), id: name, name, order, lengthMeters: 12, visualiserX: 50, visualiserY: 50 };
  });
  const fixtures = Array.from({ length: 48 }, (_, index) =>
    testFixture(`lamp-${index}`, {
      fixtureNumber: index + 1,
      address: 1 + 10 * index,
      locationId: trusses[Math.floor(index / 12)]?.id,
      powerLoadAmps: 4,
    }),
  );
  const x = (index: number) => 50 + ((index % 12) - 5.5) * 4;
  const places = Object.fromEntries(fixtures.map(({ id }, index) => [id, { x: x(index), y: 50, elevation: 6 }]));
  for (const layout of show.visualiserLayouts) Object.assign(layout, { fixtures: places });
  const personalities = [...show.personalities, testPersonality('spot', 'dimmer')];
  return { ...show, name: 'Tour', personalities, patchLocations: trusses, fixtures, powerSources: [] };
}

test('a rig gets its trunks after a look at them, and Undo takes them away; the editor keeps what stands in a field', async () => {
  const application = await startApplication();
  const page = await application.window();
  await page.until(`document.querySelector('.playback') && !document.querySelector('#kestrane-startup-splash')`);
  await openShow(page, createTour());
  await page.click('[data-midi-control="workspace:rig-drawings"]');
  const names = `[...document.querySelectorAll('.power-name > b')].map(({ textContent }) => textContent)`;

  await page.choose('Power');
  await page.choose('Auto Patch');
  await page.until(`document.querySelector('[aria-label="Auto patch preview"]')`);
  const preview = await page.evaluate(`document.querySelector('[aria-label="Auto patch preview"]').textContent`);
  expect(preview).toBe('4Locations8Socapex trunks48Circuits400 mEstimated cable');
  expect(await page.evaluate(names)).toEqual([]);
  expect(await inspect(page)).toEqual([]);

  await page.choose('Apply Auto Patch');
  await page.until(`${names}.length`);
  expect(await page.evaluate(`${names}.slice(0, 2)`)).toEqual(['1 Front Socapex', '1 Front Socapex Circuit 1']);
  const loads = `[...document.querySelectorAll('.power-phase > b')].map(({ textContent }) => textContent)`;
  expect(await page.evaluate(loads)).toEqual(['64.00 A', '64.00 A', '64.00 A', '0.00 A']);

  await page.press('Control+z');
  await page.until(`${names}.length === 0`);
  await page.press('Control+Shift+z');
  await page.until(`${names}.length`);

  for (const [name, leave] of [
    ['By Escape', () => page.press('Escape')],
    ['By Done', () => page.click('.power-dialog .primary')],
  ] as const) {
    await page.click('.power-source [aria-label^="Edit"]');
    await page.until(`document.querySelector('.power-fields input')`);
    await page.evaluate(`document.querySelector('.power-fields input').select()`);
    await page.type(name);
    await leave();
    await page.until(`!document.querySelector('.power-dialog') && ${names}[0] === '${name}'`);
  }
});
