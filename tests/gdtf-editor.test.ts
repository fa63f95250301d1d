import { randomBytes } from 'node:crypto';
import { expect, test } from 'vitest';
import { collectPackets, startApplication, temporaryFolder } from './application';
import { inspect } from './inspection';
import type { Page } from './page';

const control = (id: string) => `[data-midi-control="${id}"]`;

async function openEditor(page: Page): Promise<void> {
  await page.until(`document.querySelector('.playback') && !document.querySelector('#kestrane-startup-splash')`);
  await page.click(control('workspace:patch'));
  await page.choose('Fixture Library');
  await page.choose('Add Fixture Type');
  await page.choose('Create New Fixture');
  await page.until(`document.activeElement?.matches('.gdtf-editor')`);
}

/** Types into the field of an attribute. */
async function fill(page: Page, attribute: string, text: string): Promise<void> {
  await page.click(`[data-field="${attribute}"]`);
  await page.press('Control+a');
  await page.type(text);
  await page.press('Enter');
}

const heading = `document.querySelector('.object-title h2')?.textContent`;

/** Adds what the first key offers, and waits until its first field has the focus. */
async function add(page: Page, kind: string): Promise<void> {
  await page.click(`[title="Add ${kind}"]`);
  await page.click('.create-panel .key.primary');
  await page.until(`${heading}.includes('${kind} · 0 objects') && document.activeElement?.matches('[data-field]')`);
}

const row = (page: Page, name: string) =>
  page.evaluate(`[...document.querySelectorAll('.tree-row')]
    .find((own) => own.querySelector('.name').textContent === ${JSON.stringify(name)}).querySelector('.node').click()`);

const said = (page: Page, text: string) =>
  page.until(`document.querySelector('.editor-message')?.textContent.includes(${JSON.stringify(text)})`);

test('a par with a shutter is described from its manual, patched and right on the wire', async () => {
  const packets = await collectPackets(6454, '127.0.0.63');
  const application = await startApplication();
  const page = await application.window();
  await page.send('Emulation.setDeviceMetricsOverride', {
    width: 1366,
    height: 768,
    deviceScaleFactor: 1,
    mobile: false,
  });
  await openEditor(page);
  await fill(page, 'Name', 'Par 64');
  await fill(page, 'Manufacturer', 'Acme');

  await page.choose('DMX Modes');
  await row(page, 'Standard');
  for (const [place, attribute] of ['ColorAdd_R', 'ColorAdd_W', 'Shutter1'].entries()) {
    await row(page, 'DMXChannels');
    await add(page, 'DMX channel');
    await fill(page, 'Offset', String(place + 2));
    await fill(page, 'Geometry', 'Beam');
    await add(page, 'Logical Channel');
    await fill(page, 'Attribute', attribute);
    await add(page, 'Channel Function');
    await fill(page, 'Attribute', attribute);
  }
  await fill(page, 'Default', '255');
  await page.click('[title="Add Channel Set rows"]');
  await page.click('.create-panel textarea');
  await page.type('Name');
  await page.press('Tab');
  await page.type('DMXFrom\nClosed\t0/1\nOpen\t200/1');
  await page.choose('Create rows');
  await page.until(`document.querySelectorAll('.range-bar > button').length === 2`);
  expect(await inspect(page)).toEqual([]);
  await page.screenshot('gdtf-editor');

  await page.choose('Apply to library');
  await said(page, 'Applied 1 mode to the fixture library.');
  await page.press('Escape');
  await page.until(`!document.querySelector('.gdtf-editor')`);

  await page.click('.library-filters input');
  await page.type('par 64');
  await page.until(`document.querySelectorAll('.library-table [data-place]').length === 1`);
  await page.click('.library-fixture');
  await page.click('[title="Patch Standard"]');
  await page.choose('Patch Fixtures');
  await page.until(`document.querySelector('.topbar-status').textContent.includes('Patched')`);
  await page.choose('Universe Routing');
  await page.choose('Add Destination');
  await page.until(`document.querySelector('[role="dialog"] .field input')`);
  await page.evaluate(
    `[...document.querySelectorAll('[role="dialog"] .field')].find(({ textContent }) => textContent.startsWith('IP')).querySelector('input').select()`,
  );
  await page.type('127.0.0.63');
  await page.press('Enter');
  // The shutter is open at home.
  const lamp = () => packets.at(-1)?.toString('hex', 18 + 16, 18 + 20);
  await expect.poll(lamp).toMatch(/ff$/);
  await page.click('[aria-label="Close Patch"]');
  await page.click(control('fixture:2:select'));
  await page.click(control('attribute-bank:dimmer'));
  await page.click('[aria-label="Dimmer maximum"]');
  await expect.poll(lamp).toMatch(/^ff.*ff$/);
});

/** What the page's database has, without making one. */
const storedDraft = `new Promise((done) => {
  const opening = indexedDB.open('kestrane-fixture-drafts');
  opening.onupgradeneeded = () => opening.transaction.abort();
  opening.onerror = () => done('');
  opening.onsuccess = () => {
    const reading = opening.result.transaction('drafts').objectStore('drafts').get('current');
    reading.onsuccess = () => done(JSON.stringify(reading.result) ?? '');
    opening.result.close();
  };
})`;

test('what was being described when the application died is offered again, as it was', async () => {
  const userData = temporaryFolder();
  const application = await startApplication({ userData });
  const page = await application.window();
  await openEditor(page);
  // The database reads a large one from a file of its own.
  await fill(page, 'Description', randomBytes(100_000).toString('base64'));
  await fill(page, 'Name', 'Half done');
  await fill(page, 'Name', 'Nearly done');
  await fill(page, 'Name', 'Spoilt');
  // The menu means what is on the screen, not the show behind it.
  await page.press('F10', 'ArrowRight', 'Enter');
  await page.until(`document.querySelector('.editor-title b').textContent === 'Nearly done'`);
  await expect.poll(() => page.evaluate(storedDraft)).toContain('Nearly done');
  application.process.kill('SIGKILL');
  await application.ended;

  const next = await (await startApplication({ userData })).window();
  await openEditor(next);
  await next.choose('Recover draft');
  await next.until(`document.querySelector('.editor-title b').textContent === 'Nearly done'`);
});
