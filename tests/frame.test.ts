import { expect, test } from 'vitest';
import { type Application, startApplication, temporaryFolder } from './application';
import { inspect } from './inspection';
import type { Page } from './page';

type Point = [x: number, y: number];

async function openConsole(application: Application, id?: string): Promise<Page> {
  const page = await application.window(id);
  await page.until(`document.querySelector('.views-panel')`);
  await page.until(`!document.querySelector('#kestrane-startup-splash')`);
  return page;
}

/** Title and place of the panels, in cells. */
const panels = (page: Page) =>
  page.evaluate<Record<string, string>>(`Object.fromEntries([...document.querySelectorAll('.views-panel > .panel')].map(
    ({ ariaLabel, style }) => [ariaLabel, ['--x', '--y', '--w', '--h'].map((name) => style.getPropertyValue(name)).join(' ')],
  ))`);

/** The middle of an element. */
const middle = (page: Page, selector: string) =>
  page.evaluate<Point>(`(() => {
    const { x, y, width, height } = document.querySelector(${JSON.stringify(selector)}).getBoundingClientRect();
    return [x + width / 2, y + height / 2];
  })()`);

/** The middle of a cell of the panel grid. */
const cell = (page: Page, column: number, row: number) =>
  page.evaluate<Point>(`(() => {
    const { x, y, width, height } = document.querySelector('.views-panel').getBoundingClientRect();
    return [x + (width * (${column} - 0.5)) / 12, y + (height * (${row} - 0.5)) / 9];
  })()`);

async function drag(page: Page, from: Point, to: Point, device: 'mouse' | 'touch' = 'mouse'): Promise<void> {
  const points = [0, 0.3, 0.7, 1].map((part) => from.map((start, i) => start + ((to[i] ?? 0) - start) * part) as Point);
  if (device === 'touch') {
    for (const [step, [x, y]] of points.entries()) {
      const type = step === 0 ? 'touchStart' : 'touchMove';
      await page.send('Input.dispatchTouchEvent', { type, touchPoints: [{ x, y }] });
    }
    await page.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
    return;
  }
  for (const [step, [x, y]] of points.entries()) {
    const type = step === 0 ? 'mousePressed' : 'mouseMoved';
    await page.send('Input.dispatchMouseEvent', { type, x, y, button: 'left', buttons: 1, clickCount: 1 });
  }
  const [x, y] = to;
  await page.send('Input.dispatchMouseEvent', { type: 'mouseReleased', x, y, button: 'left', clickCount: 1 });
}

/** Goes on with Tab until a control with this name has the focus. */
async function tabTo(page: Page, name: string): Promise<void> {
  const isThere = `(document.activeElement.ariaLabel ?? document.activeElement.textContent).trim() === ${JSON.stringify(name)}`;
  for (let press = 0; press < 150; press += 1) {
    if (await page.evaluate(isThere)) return;
    await page.press('Tab');
  }
  throw new Error(`Tab does not lead to "${name}"`);
}

test('panels are arranged by hand, kept as views, and there again after a restart, on each display', async () => {
  const userData = temporaryFolder();
  const options = { userData, environment: { HOME: userData, USERPROFILE: userData } };
  const before = await startApplication(options);
  const page = await openConsole(before);

  // Drawn with the mouse, moved with a finger, resized with the mouse.
  await page.click('.edit-key');
  await drag(page, await cell(page, 9, 6), await cell(page, 11, 8));
  await page.click('.panel-types > :nth-child(3)');
  await expect.poll(() => panels(page)).toMatchObject({ Groups: '9 6 3 3' });
  const step = (await cell(page, 2, 1))[0] - (await cell(page, 1, 1))[0];
  const [x, y] = await middle(page, '.layout-mode h2');
  await drag(page, [x, y], [x + step, y], 'touch');
  expect(await panels(page)).toMatchObject({ Groups: '10 6 3 3' });
  const [right, bottom] = await middle(page, '.resize-handle.corner');
  await drag(page, [right, bottom], [right - step, bottom + 300]);
  const arranged = await panels(page);
  expect(arranged).toMatchObject({ Groups: '10 6 2 4' });

  // Recorded, closed and recalled with the keyboard alone.
  const press = async (name: string) => {
    await tabTo(page, name);
    await page.press('Enter');
  };
  await press('Record');
  await press('Views');
  await press('Record into slot 2');
  await page.until(`document.querySelector('.topbar-status').textContent.includes('Recorded view Layout 2')`);
  await press('Views');
  await press('Edit');
  await press('Close Groups');
  await press('Close Panel');
  await expect.poll(() => panels(page)).not.toHaveProperty('Groups');
  await press('Cancel');
  await press('Views');
  await press('1Default');
  await expect.poll(() => panels(page)).toEqual(arranged);
  await press('Views');
  await press('2Layout 2');
  await expect.poll(() => panels(page)).not.toHaveProperty('Groups');

  // The other display shows another view.
  const display = { left: 1920, top: 0, width: 1280, height: 720 };
  await before.send('Emulation.addScreen', display);
  await page.evaluate('kestrane.openWindow()');
  const second = await openConsole(before, 'window-2');
  await second.click('[data-midi-control="workspace:views"]');
  await second.click('.tile.view');
  await expect.poll(() => panels(second)).toEqual(arranged);

  await page.press('Control+s');
  await page.choose('Save');
  await page.until(`document.querySelector('.topbar-status').textContent.includes('Saved show to')`);
  const rest = await panels(page);
  await before.end();

  const after = await startApplication(options);
  const first = await openConsole(after);
  await after.send('Emulation.addScreen', display);
  await expect.poll(() => panels(first)).toEqual(rest);
  await first.evaluate('kestrane.openWindow()');
  const beside = await openConsole(after, 'window-2');
  await expect.poll(() => panels(beside)).toEqual(arranged);
});

test('every place can be read, named and reached with the keyboard', async () => {
  const application = await startApplication();
  const page = await openConsole(application);
  const findings: Record<string, string[]> = {};
  const look = async (place: string) => {
    const found = await inspect(page);
    if (found.length > 0) findings[place] = found;
  };
  await look('console');
  for (const workspace of ['show', 'views', 'settings']) {
    await page.click(`[data-midi-control="workspace:${workspace}"]`);
    await look(workspace);
  }
  expect(findings).toEqual({});
});
