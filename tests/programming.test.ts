import { expect, test } from 'vitest';
import { findPersonality } from '../domain/fixtures/built-in-types';
import { patchFixtures } from '../domain/patch/patch-fixtures';
import type { Show } from '../domain/records/show';
import { createDefaultShow } from '../domain/show-file/defaults';
import { startApplication } from './application';
import { inspect } from './inspection';
import { openShow } from './open-show';
import type { Page } from './page';

const said = (page: Page, text: string) =>
  page.until(`document.querySelector('.topbar-status').textContent.includes(${JSON.stringify(text)})`);

const control = (id: string) => `[data-midi-control="${id}"]`;

/** What the tile of the first fixture shows of its light. */
const shines = (page: Page, level: number) =>
  page.until(`Number(document.querySelector('.tile.fixture .lamp').style.getPropertyValue('--level')) === ${level}`);

test('a look is made by hand, recorded, recalled and deleted', async () => {
  const application = await startApplication();
  const page = await application.window();
  await page.until(`document.querySelector('.tile.fixture') && !document.querySelector('#kestrane-startup-splash')`);

  // A new show begins with a look that is stronger than any value.
  await page.click(control('global:clear'));
  await shines(page, 0);
  await page.click(control('fixture:1:select'));
  const dimmer = '[aria-label="Dimmer exact value"]';
  const enter = async (value: string, field = dimmer) => {
    await page.click(field);
    await page.press('Control+a');
    await page.type(value);
    await page.press('Enter');
  };
  // One decimal at rest, all of them while the hand is in the field.
  await enter('83.412');
  await page.until(`document.querySelector('${dimmer}').value === '83.4'`);
  await page.click(dimmer);
  await page.until(`document.querySelector('${dimmer}').value === '83.412'`);
  await enter('100');
  await shines(page, 100);

  const blind = () => page.evaluate(`document.querySelector('.readout.blind')?.innerText.replace(/\\s+/, ' ')`);
  await page.choose('Blind');
  await expect.poll(blind).toBe('1 blind');
  await shines(page, 0);
  await page.choose('Blind');
  await expect.poll(blind).toBeUndefined();
  await shines(page, 100);

  await page.click(control('attribute-bank:colour'));
  await enter('100', '[aria-label="Red exact value"]');
  // What no hand holds would stay at the next colour, and the lamp with it.
  for (const key of ['Green', 'Blue']) await enter('0', `[aria-label="${key} exact value"]`);
  await page.until(`document.querySelector('.colour-field').textContent === '#ff0000'`);
  expect(await inspect(page)).toEqual([]);

  // The system's own chooser tells all colours on the way to one. They are one step to undo.
  await page.evaluate(`(() => {
    const field = document.querySelector('.colour-swatch');
    const { set } = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value');
    for (const colour of ['#00ff00', '#0000ff']) {
      set.call(field, colour);
      field.dispatchEvent(new Event('input', { bubbles: true }));
    }
  })()`);
  await page.until(`document.querySelector('.colour-field').textContent === '#0000ff'`);
  await page.click('.panel-actions [aria-label="Undo"]');
  await page.until(`document.querySelector('.colour-field').textContent === '#ff0000'`);

  // Into the first free slot of the colour palettes.
  await page.click(control('global:record'));
  await page.click('.panel[aria-label="Colour Palettes"] button.slot');
  await said(page, 'Recorded colour palette 3');
  await page.click(control('global:clear'));
  await page.click(control('global:clear'));
  await said(page, 'Programmer values and effects cleared');
  await shines(page, 0);

  await page.click(control('palette:colour:3:recall'));
  await said(page, 'Select fixtures before recalling Red');
  await page.click(control('fixture:1:select'));
  await page.click(control('palette:colour:3:recall'));
  await said(page, 'Recalled Red');
  await page.until(`document.querySelector('.colour-field').textContent === '#ff0000'`);

  await page.rest();
  await page.click(control('global:delete'));
  await page.click(control('palette:colour:3:recall'));
  await page.click('[role="dialog"] .danger');
  await said(page, 'Deleted or cleared 1 item(s)');
  await page.until(`!document.querySelector('${control('palette:colour:3:recall')}')`);
  await page.press('Control+z');
  await page.until(`document.querySelector('${control('palette:colour:3:recall')}')`);

  // Locate's light is recorded once a hand has entered it, though it is the same.
  await page.click(control('global:clear'));
  await page.click(control('global:clear'));
  await page.click(control('fixture:1:select'));
  await page.click(control('global:locate'));
  await page.click(control('attribute-bank:dimmer'));
  await page.click(dimmer);
  await page.press('1', '0', '0', 'Enter');
  await page.click(control('global:record'));
  await page.click('[aria-label="2 Empty playback slot"]');
  await said(page, 'Recorded Cue');
  expect(await page.evaluate(`document.querySelector('.topbar-status').textContent`)).not.toContain('dark');
  // A dark lamp shows a 0, and a 0 typed over it is a level as well.
  await page.click(control('global:clear'));
  await page.click(control('global:clear'));
  await page.click(control('fixture:1:select'));
  await page.click(dimmer);
  await page.press('0', 'Enter');
  await page.click(control('global:record'));
  await page.click('[aria-label="3 Empty playback slot"]');
  await said(page, 'Recorded Cue');

  await openShow(page, threeHeads());
  for (const number of [2, 3, 4]) await page.click(control(`fixture:${number}:select`));
  const heading = (text: string) =>
    page.until(`document.querySelector('.highlight-tools b').textContent === '${text}'`);
  await page.click(control('attribute:highlight:toggle'));
  await heading('1 of 3 Selected');
  await page.click(control('attribute:highlight:toggle'));
  await heading('3 Selected');
  await page.click(control('attribute-bank:position'));
  const pan = '[aria-label="Pan exact value"]';
  const fanTo = async (value: string) => {
    await page.click(pan);
    await page.press('Control+a');
    await page.type(value);
    await page.press('Enter');
  };
  const stand = (levels: string) =>
    page.until(
      `[...document.querySelectorAll('.live-values b')].map((level) => level.textContent).join(' ') === '${levels}'`,
    );
  await fanTo('50');
  await stand('50% 50% 50%');
  await page.click(control('attribute:position:fan'));
  await fanTo('70');
  await stand('30% 50% 70%');
  await said(page, 'Fan spreads Pan');
  await page.until(`document.querySelector('.attribute[aria-label="Pan"] small').textContent === 'Fan 30–70'`);
  // What else moves them begins the fan anew.
  await page.click('.panel-actions [aria-label="Undo"]');
  await page.until(`document.querySelector('${pan}').value === '50'`);
  await fanTo('60');
  await stand('40% 50% 60%');
  const fineRange = (range: string) =>
    page.until(
      `(({ min, max }) => min + ' to ' + max)(document.querySelector('[aria-label="Fine control (±5)"]')) === '${range}'`,
    );
  await page.click('.attribute[aria-label="Pan"] [aria-label="Enable fine control"]');
  await fineRange('55 to 65');
  await fanTo('80');
  await fineRange('75 to 85');
  // The way of a controller is one step to undo.
  await page.evaluate(`new Promise((resolve) => setTimeout(resolve, 800)).then(() => {
    for (const value of [78, 74, 70]) {
      const detail = { value };
      document.querySelector('${pan}').dispatchEvent(new CustomEvent('kestrane-midi-value', { detail, cancelable: true }));
    }
  })`);
  await stand('30% 50% 70%');
  await page.click('.panel-actions [aria-label="Undo"]');
  await stand('20% 50% 80%');
  await page.click(control('attribute:position:fan'));
  await said(page, 'Fan off');

  const selected = (numbers: string) =>
    page.until(
      `[...document.querySelectorAll('.tile.fixture.selected .number')].map((number) => number.textContent).join() === '${numbers}'`,
    );
  await drawAcross(page, control('fixture:2:select'), control('fixture:3:select'));
  await selected('2,3');
  // The key that has the focus is pressed, and not taken for the end of the drag.
  await page.press('Enter');
  await selected('3');
  await drawAcross(page, control('fixture:1:select'), control('fixture:2:select'));
  await said(page, 'Selected 2 fixtures instead of 1 other');
  await drawAcross(page, control('fixture:3:select'), '[data-slot="6"]');
  await selected('3,4');
  await drawAcross(page, '[data-slot="6"]', control('fixture:2:select'));
  await selected('2,3,4');

  // Offices number by truss. The slots before the first lamp would fill the panel, which stands there already when the
  // second show comes.
  for (const more of [100, 300]) {
    const hung = threeHeads();
    hung.fixtures = hung.fixtures.slice(1);
    for (const fixture of hung.fixtures) fixture.fixtureNumber += more;
    await page.click(control('global:clear'));
    await page.until(`!document.querySelector('.topbar-status').textContent.includes('Opened')`);
    await openShow(page, hung);
    await page.until(`document.querySelector('${control(`fixture:${2 + more}:select`)}')`);
  }
});

async function drawAcross(page: Page, from: string, to: string): Promise<void> {
  const mouse = async (type: string, selector: string) => {
    const { x, y } = await page.evaluate<DOMRect>(
      `document.querySelector('${selector}').getBoundingClientRect().toJSON()`,
    );
    await page.send('Input.dispatchMouseEvent', {
      type,
      x: x + 9,
      y: y + 9,
      button: 'left',
      buttons: 1,
      clickCount: 1,
    });
  };
  await mouse('mousePressed', from);
  await mouse('mouseMoved', to);
  await mouse('mouseReleased', to);
}

function threeHeads(): Show {
  const show = createDefaultShow();
  const wash = findPersonality('generic-moving-wash-14ch');
  show.personalities.push(wash);
  patchFixtures(show, wash, { count: 3 });
  return show;
}
