import { expect, test } from 'vitest';
import { makeList } from '../domain/cues/test-lists';
import { createNewShow } from '../domain/show/new-show';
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
  await first.click('.cue-list .go');
  await isLit(100);
  await first.click(control('global:edit'));
  await first.click('.cue-table .cue-fadeIn');
  await enter(first, '[aria-label$=" dimmer value"]', '40');
  await enter(first, '[aria-label$=" dimmer fade in"]', '0.2');
  expect(await inspect(first)).toEqual([]);

  // What is wrong is said, and what was typed stays.
  await enter(first, '.cue-facts [type="text"]', '');
  await first.choose('Save');
  await first.until(`document.querySelector('.editor-error')?.textContent === 'Name cannot be empty'`);
  expect(await first.evaluate(`document.querySelector('[aria-label$=" dimmer value"]').value`)).toBe('40');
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
  const steps = Array.from({ length: 40 }, () => ({}));
  show.cueLists.push(makeList(steps, { id: 'musical', number: 2, active: true, currentStepIndex: 30 }));
  await openShow(second, show);
  await second.click(control('workspace:cue-list'));
  const isInSight = `(() => {
    const row = document.querySelector('.workspace-drawer tr.current');
    const [cue, table] = [row, row?.closest('.table-region')].map((element) => element?.getBoundingClientRect());
    return cue?.top >= table?.top && cue.bottom <= table.bottom;
  })()`;
  await second.until(isInSight);
  await second.click(control('global:record'));
  await second.until(`document.querySelector('.workspace-drawer .insertion') && ${isInSight}`);
});
