import { expect, test } from 'vitest';
import { makeList, makeStep } from '../domain/cues/test-lists';
import { createNewShow } from '../domain/show-file/new-show';
import { startApplication } from './application';
import { inspect } from './inspection';
import { openShow } from './open-show';
import type { Page } from './page';

const control = (id: string) => `[data-midi-control="${id}"]`;
const isReady = `document.querySelector('.tile.fixture') && !document.querySelector('#kestrane-startup-splash')`;

/** Writes over what stands in a field. */
async function enter(page: Page, selector: string, text: string): Promise<void> {
  await page.click(selector);
  await page.press('Control+a', 'Backspace');
  if (text) await page.type(text);
}

/** Takes hold of the right end of an element and moves it up or down by so many pixels. */
async function drag(page: Page, selector: string, by: number): Promise<void> {
  const [x = 0, y = 0] = await page.evaluate<number[]>(`(() => {
    const { right, top, height } = document.querySelector('${selector}').getBoundingClientRect();
    return [right - 4, top + height / 2];
  })()`);
  const mouse = (type: string, moved: number) =>
    page.send('Input.dispatchMouseEvent', { type, x, y: y + moved, button: 'left', buttons: 1, clickCount: 1 });
  await mouse('mousePressed', 0);
  await mouse('mouseMoved', by / 2);
  await mouse('mouseMoved', by);
  await mouse('mouseReleased', by);
}

test('a running cue is corrected, and its light follows in every window', async () => {
  const application = await startApplication();
  const first = await application.window();
  await first.until(isReady);
  await first.evaluate('kestrane.openWindow()');
  const second = await application.window('window-2');
  await second.until(isReady);
  const isLit = async (level: number) => {
    const lamp = `document.querySelector('.tile.fixture .lamp')?.style.getPropertyValue('--level') === '${level}'`;
    for (const page of [first, second]) await page.until(lamp);
  };

  await first.click(control('workspace:cue-list'));
  // A press on the last figure of a time selects the whole, also when it has left it selected.
  const [x = 0, y = 0] = await first.evaluate<number[]>(`(() => {
    const { right, top } = document.querySelector('.cue-fadeIn input').getBoundingClientRect();
    return [right - 12, top + 20];
  })()`);
  await first.clickAt(x, y);
  await first.press('Enter');
  await first.clickAt(x, y);
  await first.press('0', 'Enter');
  await first.until(`document.querySelector('.cue-fadeIn input').value === '0.0'`);
  // Half of the world writes its decimals with a comma.
  await first.clickAt(x, y);
  await first.type('0,2');
  await first.press('Enter');
  await first.until(`document.querySelector('.cue-fadeIn input').value === '0.2'`);
  // In a narrow table Tab leads from a time to this key, and the next time is typed there.
  await first.evaluate(`document.querySelector('.cue-list [aria-label^="Goto cue"]').focus()`);
  await first.press('1', '.', '5', 'Enter');
  await first.rest();
  expect(await first.evaluate(`document.body.innerText.includes('Jumped cue list')`)).toBe(false);
  await first.click('.cue-list .go');
  await isLit(100);
  await first.click(control('global:edit'));
  await first.click('.cue-table .cue-fadeIn');
  // Rows are ticked, and nothing moves under the hand or waits to write a value that nobody has typed.
  const setValue = `(() => {
    const key = document.querySelector('.bulk .key');
    return [key.offsetLeft, key.disabled];
  })()`;
  await first.until(`document.querySelector('.bulk')`);
  const untouched = await first.evaluate(setValue);
  await first.click('[aria-label="Select all visible attributes"]');
  await first.until(`!document.querySelector('.bulk .none')`);
  expect(await first.evaluate(setValue)).toEqual(untouched);
  await enter(first, '[aria-label$=" Dimmer value"]', '40');
  await enter(first, '[aria-label$=" Dimmer fade in"]', '0.2');
  expect(await inspect(first)).toEqual([]);

  // What is wrong is said, and what was typed stays.
  await enter(first, '.cue-facts [type="text"]', '');
  await first.choose('Save');
  await first.until(`document.querySelector('.editor-error')?.textContent === 'Name cannot be empty'`);
  expect(await first.evaluate(`document.querySelector('[aria-label$=" Dimmer value"]').value`)).toBe('40');
  await isLit(100);

  await enter(first, '.cue-facts [type="text"]', 'Half');
  await first.choose('Save');
  await isLit(40);
  await second.click(control('workspace:cue-list'));
  await second.until(`document.querySelector('[aria-label="Cue name"]').value === 'Half'`);

  await first.click('[aria-label="Undo"]');
  await isLit(100);
  await second.until(`document.querySelector('[aria-label="Cue name"]').value === 'Open White'`);

  // A show comes with the list that runs, and Record leaves its cue in sight.
  const show = createNewShow();
  const steps = Array.from({ length: 40 }, (_, place) =>
    makeStep(place + 1, {}, { values: { spot: { dimmer: { value: place } } } }),
  );
  show.cueLists.push({ ...makeList([]), steps, id: 'musical', number: 2, active: true, currentStepIndex: 30 });
  Object.assign(show.playbacks[0] ?? {}, { assignedType: 'cue-list', assignedId: 'musical' });
  await openShow(second, show);
  await second.click(control('workspace:cue-list'));
  const isInSight = `(() => {
    const row = document.querySelector('.workspace-drawer tr.current');
    const [cue, table] = [row, row?.closest('.table-region')].map((element) => element?.getBoundingClientRect());
    return cue?.top >= table?.top && cue.bottom <= table.bottom;
  })()`;
  await second.until(isInSight);
  // The list moves under a field, and what is typed there stays.
  const firstPlace = `document.querySelector('.workspace-drawer tr[data-place]').dataset.place`;
  const place = await second.evaluate<string>(firstPlace);
  await second.click('.workspace-drawer tr.current .cue-fadeIn input');
  await second.press('Control+a', '4');
  await second.evaluate(`document.querySelector('.workspace-drawer .table-region').scrollBy({ top: -90 })`);
  await second.until(`${firstPlace} !== '${place}'`);
  expect(await second.evaluate('document.activeElement.value')).toBe('4');
  await second.press('Escape');
  await second.click(control('global:record'));
  await second.until(`document.querySelector('.workspace-drawer .insertion') && ${isInSight}`);
  // So is the place for a new one at the end, forty cues or not, and it covers none of them.
  const isEndInSight = `(() => {
    const [end, heading] = ['tfoot button', '.cue-table th'].map((part) =>
      document.querySelector('.workspace-drawer ' + part)?.getBoundingClientRect());
    return end?.bottom <= heading.bottom
      && document.elementFromPoint(end.x + 5, end.y + 5)?.textContent === 'Record new cue at end';
  })()`;
  await second.until(isEndInSight);
  // Whoever then presses a cue finds it where it was.
  const region = `document.querySelector('.workspace-drawer .table-region')`;
  const places = `[...${region}.querySelectorAll('tr[data-place]')].map((row) => row.getBoundingClientRect().top)`;
  const whileArmed = await second.evaluate(places);
  await second.click(control('global:record'));
  await second.until(`!document.querySelector('.workspace-drawer .insertion')`);
  expect(await second.evaluate(places)).toEqual(whileArmed);
  await second.evaluate(`${region}.scrollTop = 1200`);

  // Who drags the cues along presses none of them.
  await second.click(control('global:edit'));
  await drag(second, 'tr[data-place="32"] .cue-name', -80);
  expect(await second.evaluate(`document.querySelector('[data-mode]')?.dataset.mode`)).toBe('edit');
  await second.click(control('global:edit'));

  // What is typed stays, also when the press that ends it takes its field away. Only Escape drops it.
  const isNamed = (name: string) =>
    second.until(`document.querySelector('.cue-list-column .selected').textContent.includes('${name}')`);
  const listName = '.list-setting-fields .wide input';
  await second.click('.cue-list-toolbar [title="Settings"]');
  await enter(second, listName, 'Evening');
  await second.click('tr.current .cue-number input');
  await isNamed('Evening');
  await second.click('.cue-list-toolbar [title="Settings"]');
  await enter(second, listName, 'Matinee');
  await second.press('Escape');
  await second.until(`!document.querySelector('${listName}')`);
  await second.click('[aria-label="Cue Setting for cue 31"]');
  await enter(second, '.cue-setting .setting-name input', 'Storm');
  await second.click('tr[data-place="31"] .cue-fadeIn input');
  await second.until(`document.querySelector('.cue-setting header').textContent.includes('Cue 32')`);
  await second.until(`document.querySelector('tr.current [aria-label="Cue name"]').value === 'Storm'`);
  await isNamed('Evening');

  // The tracking sheet goes along with the list, but what is typed belongs to the cue that stood there.
  await second.choose('Tracking Sheet');
  const fade = '[aria-label="spot fixture fade"]';
  const press = (key: string) =>
    second.evaluate(
      `[...document.querySelectorAll('.playback button')].find((b) => b.textContent === '${key}').click()`,
    );
  const shows = (cue: string, time: string) =>
    second.until(`document.querySelector('.tracking .toolbar').textContent.includes('${cue}')
      && document.querySelector('${fade}').value === '${time}'`);
  await enter(second, fade, '7');
  await press('Go');
  await second.press('Enter');
  await shows('32 Cue 32', '0.0');
  await press('Back');
  await shows('31 Storm', '7.0');
});

test('a cue that was just recorded is in sight, though the list has gone on meanwhile', async () => {
  const application = await startApplication();
  const page = await application.window();
  await page.until(isReady);
  const show = createNewShow();
  const steps = Array.from({ length: 40 }, (_, place) => makeStep(place + 1));
  show.cueLists = [{ ...makeList([]), steps, id: 'musical', active: true, currentStepIndex: 30 }];
  Object.assign(show.playbacks[0] ?? {}, { assignedType: 'cue-list', assignedId: 'musical' });
  await openShow(page, show);
  await page.click(control('fixture:1:select'));
  await page.choose('2 Blue');
  await page.click(control('workspace:cue-list'));
  await page.until(`document.querySelector('tr.current')`);
  await page.click(control('global:record'));
  await page.click('.cue-list .go');
  await page.evaluate(`document.querySelector('.workspace-drawer .table-region').scrollTop = 0`);
  await page.click('.workspace-drawer [aria-label="Insert a new cue between cue 3 and cue 4"]');
  await page.until(`document.querySelector('.topbar-status').textContent.includes('Inserted Cue 3.5')`);
  const shown = (place: number) =>
    page.evaluate(`(() => {
      const row = document.querySelector('.workspace-drawer tr[data-place="${place}"]')?.getBoundingClientRect();
      return row && document.elementFromPoint(row.x + 60, row.y + 10)?.closest('tr')?.dataset.place;
    })()`);
  expect(await shown(3)).toBe('3');
  await page.click(control('global:record'));
  await page.click('.workspace-drawer [aria-label="Record a new cue at the end of the cue list"]');
  await page.until(`document.querySelector('.topbar-status').textContent.includes('Inserted Cue 41')`);
  expect(await shown(41)).toBe('41');
});
