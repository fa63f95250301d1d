/*
 * Drives the patch workspace of a running application through one long test, in which each step
 * builds on the show the step before it left. Fixtures are patched by typing, re-addressed
 * together through the selection, dragged on the map, deleted, restored and given a typed address.
 * Waits on the status line or the document stand between an action and the comparison of the table
 * rows, because the page answers in its own time. At the end another show is opened in the same
 * page to check scrolling.
 */
import { expect, test } from 'vitest';
import type { Fixture } from '../domain/records/patch';
import { createNewShow } from '../domain/show-file/new-show';
import { startApplication } from './application';
import { inspect } from './inspection';
import { openShow } from './open-show';
import type { Page } from './page';

/**
 * JSON.stringify makes the text a quoted script literal, so quotes inside a message can't break
 * the expression. A part of the message is enough.
 */
const said = (page: Page, text: string) =>
  page.until(`document.querySelector('.topbar-status').textContent.includes(${JSON.stringify(text)})`);

const control = (id: string) => `[data-midi-control="${id}"]`;

/** Number, name and place of the patched fixtures, as their rows say it. */
const rows = (page: Page) =>
  page.evaluate<string[]>(`[...document.querySelectorAll('.patch-table tr[data-fixture]')].map((row) => {
    const [number, name] = row.querySelectorAll('td > .input');
    return [number.value, name.value, row.querySelector('.patch-footprint').textContent].join(' ');
  })`);

/**
 * Control+a selects what stands in the field, so the typed text replaces it, and Enter commits it.
 * The field name goes into the selector unescaped and must not contain a double quote.
 */
async function fill(page: Page, field: string, text: string): Promise<void> {
  await page.click(`[aria-label="${field}"]`);
  await page.press('Control+a');
  await page.type(text);
  await page.press('Enter');
}

test('ten lamps are hung on addresses, moved and taken down', async () => {
  const application = await startApplication();
  const page = await application.window();
  await page.until(`document.querySelector('.tile.fixture') && !document.querySelector('#kestrane-startup-splash')`);
  await page.click(control('workspace:patch'));

  // Search, select, say how many, Enter.
  await page.choose('Patch Fixture');
  // Typed keys go to whatever has the focus, so typing waits until the search field has it.
  await page.until(`document.activeElement.type === 'search'`);
  await page.type('rgbw par');
  await page.until(`document.querySelectorAll('.mode-table [data-personality]').length === 1`);
  await page.choose('Select');
  await page.until(`document.activeElement.type === 'number'`);
  expect(await inspect(page)).toEqual([]);
  await page.click('.patch-fields input');
  await page.press('Control+a');
  await page.type('200');
  await page.press('Enter');
  // Answers with the text of the first input that fails the browser's own validation, or undefined
  // when none does.
  const refused = () => page.evaluate(`document.querySelector('.patch-fields input:invalid')?.value`);
  expect(await refused()).toBe('200');
  // The refused field still has the focus, so 10 replaces 200 without another click. It is not
  // confirmed here: the Enter after the address sends both.
  await page.press('Control+a');
  await page.type('10');
  await page.click('.patch-fields input[max="512"]');
  // An address is split at its point: of 2.700 the input keeps 700, which is above its max of 512.
  // 1.17 is the first place after fixture 1, which ends at 16.
  for (const address of ['2.700', '1.17']) {
    await page.press('Control+a');
    await page.type(address);
    await page.press('Enter');
    if (address === '2.700') expect(await refused()).toBe('700');
  }
  await said(page, 'Patched 10 RGBW Par fixture(s) in universe 1; default groups and palettes created or updated');
  // Each par takes five channels: the first covers 17 to 21, so the second starts at 22.
  expect((await rows(page)).slice(0, 3)).toEqual([
    '1 MAC Viper 1 1.1 - 1.16',
    '2 RGBW 1 1.17 - 1.21',
    '3 RGBW 2 1.22 - 1.26',
  ]);
  expect(await inspect(page)).toEqual([]);

  // What is changed for one selected fixture is changed for all of them, and the field says so beforehand.
  await page.click('[aria-label="Select fixture 3"]');
  await page.click('[aria-label="Select fixture 5"]');
  // The hint belongs to the focused field, so the field is focused first. Without a hint the
  // answer is undefined.
  const followers = async (field: string) => {
    await page.evaluate(`document.querySelector('[aria-label="${field}"]').focus()`);
    return page.evaluate(`document.querySelector('.patch-table .followers')?.textContent`);
  };
  expect(await followers('Location of fixture 5')).toBe('Changes all 2 selected');
  expect(await followers('Location of fixture 4')).toBeUndefined();
  expect(await followers('Universe of fixture 3')).toBe('Changes all 2 selected');
  expect(await followers('Address of fixture 3')).toBeUndefined();
  // Fixture 3 is selected along with 5 and moves too, while 4 is not and stays. Only the universe
  // changes: 1.22 becomes 2.22, and 1.32 becomes 2.32.
  await fill(page, 'Universe of fixture 5', '2');
  await fill(page, 'Name of fixture 4', 'Solo');
  await page.until(`document.querySelectorAll('[data-universe]').length === 2`);
  expect((await rows(page)).slice(2, 5)).toEqual([
    '3 RGBW 2 2.22 - 2.26',
    '4 Solo 1.27 - 1.31',
    '5 RGBW 4 2.32 - 2.36',
  ]);

  // Nobody has said where the other universe is sent: the top bar leads there, also while the patch is open.
  await page.choose('U2 not sent');
  await page.until(`document.querySelector('#dmx-output-panel-routing')`);
  await page.choose('Current Patch');
  await page.until(`document.querySelector('[data-universe="2"]')`);

  // On the map one is dragged to the end of the other universe, and the gap before the rest is closed.
  const [x = 0, y = 0, endX = 0, endY = 0] = await page.evaluate<number[]>(`(() => {
    const from = document.querySelector('.block[aria-label^="Fixture 1 "]').getBoundingClientRect();
    const to = document.querySelector('[data-universe="2"]').getBoundingClientRect();
    return [from.x + 8, from.y + 8, to.right - 2, to.y + 8];
  })()`);
  // The value 1 in buttons reports the left button as held during the moves; without it they would
  // be plain hovering.
  const mouse = (type: string, atX: number, atY: number) =>
    page.send('Input.dispatchMouseEvent', { type, x: atX, y: atY, button: 'left', buttons: 1, clickCount: 1 });
  await mouse('mousePressed', x, y);
  await mouse('mouseMoved', x + 30, y);
  await mouse('mouseMoved', endX, endY);
  // The button is let go only once the map shows where the fixture would land.
  await page.until(`document.querySelector('[data-universe="2"] .snap-preview')`);
  await mouse('mouseReleased', endX, endY);
  // Sixteen channels at the end of a universe start at 512 - 16 + 1 = 497.
  await said(page, 'Moved MAC Viper 1 to 2.497');
  await page.click('[aria-label="Gap universe 1, addresses 1 to 16, 16 channels"]');
  await page.click('[aria-label="Delete gap U1.1-16"]');
  await said(page, 'Deleted 16-channel gap in universe 1 and moved later fixtures up');
  // With the gap of 16 closed, fixture 2 goes from 17 to 1.
  expect((await rows(page)).slice(0, 2)).toEqual(['1 MAC Viper 1 2.497 - 2.512', '2 RGBW 1 1.1 - 1.5']);

  // A click on the map finds the row. In Delete mode a row is a target as a whole.
  await page.click('.block[aria-label^="Fixture 4 "]');
  await page.until(`document.querySelector('.patch-table .selected [aria-label="Select fixture 4"]')`);
  await page.click(control('global:delete'));
  await page.click('[aria-label="Name of fixture 4"]');
  await page.click('[role="dialog"] .danger');
  await said(page, 'Deleted or cleared 1 item(s)');
  await page.until(`!document.querySelector('[aria-label="Select fixture 4"]')`);
  await page.press('Control+z');
  await page.until(`document.querySelector('[aria-label="Select fixture 4"]')`);

  // An address can be typed as it reads.
  await fill(page, 'Address of fixture 4', '2.700');
  await said(page, 'There is no address 2.700');
  await fill(page, 'Address of fixture 4', '2.100');
  // The address field of one row also sets its universe, here from 1 to 2.
  await page.until(`document.querySelector('[aria-label="Universe of fixture 4"]').value === '2'`);
  expect((await rows(page))[3]).toBe('4 Solo 2.100 - 2.104');

  // In a long table the selected lamp is in sight.
  const show = createNewShow();
  const [lamp] = show.fixtures;
  // Copies of one fixture, each in a universe of its own so that their addresses can't overlap.
  // Place 70 carries number 71.
  show.fixtures = Array.from({ length: 100 }, (_, place) => {
    const own = { id: `lamp-${place}`, fixtureNumber: place + 1, universe: place + 1, selected: place === 70 };
    return { ...(lamp as Fixture), ...own };
  });
  await openShow(page, show);
  await page.click(control('workspace:patch'));
  // The row must lie wholly inside the table region. While it is missing, the first comparison is
  // between undefined values and false, so own.bottom is not read.
  await page.until(`(() => {
    const row = document.querySelector('[aria-label="Select fixture 71"]')?.closest('tr');
    const [own, table] = [row, row?.closest('.table-region')].map((element) => element?.getBoundingClientRect());
    return own?.top >= table?.top && own.bottom <= table.bottom;
  })()`);
});
