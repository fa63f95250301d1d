/*
 * Follows a lamp from the patch to the wire, and the patch itself onto paper. The first test keeps
 * a cue with a sweep running while options are set, the fixture type is exchanged and the show is
 * saved and opened again; the Art-Net packets tell what the lamp gets meanwhile. The second gives
 * sixty lamps awkward names and reads them back from the CSV file and from a PDF made of the
 * printed page. Both use a temporary home folder, so that saved files land where the test can find
 * them.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { getDocument } from 'pdfjs-dist/legacy/build/pdf.mjs';
import { expect, test } from 'vitest';
import { createNewShow } from '../domain/show-file/new-show';
import { renderPdf } from '../host/shell/printing';
import { collectPackets, startApplication, temporaryFolder } from './application';
import { inspect } from './inspection';
import { openShow } from './open-show';
import type { Page } from './page';

const control = (id: string) => `[data-midi-control="${id}"]`;

const said = (page: Page, text: string) =>
  page.until(`document.querySelector('.topbar-status').textContent.includes(${JSON.stringify(text)})`);

const isReady = `document.querySelector('.playback') && !document.querySelector('#kestrane-startup-splash')`;

/** Nothing is on its way to its place any more. */
const stands = `!document.getAnimations().some(({ playState, timeline }) =>
  playState === 'running' && timeline === document.timeline)`;

/** A lamp in blue at 60 %, with a sweep running over its tilt. Its colour comes from a palette. */
function runningShow(node: string): object {
  const show = createNewShow();
  const [universe] = show.dmxUniverses;
  const [lamp] = show.fixtures;
  const [effect] = show.effects;
  const [step] = show.cueLists[0]?.steps ?? [];
  // The look below is spread over these defaults, so they have to exist.
  if (!universe || !lamp || !effect || !step) throw new Error('A new show has a lamp, an effect and a cue');
  // One palette stands behind three attributes; each keeps its own value beside the reference.
  const blue = (value: number) => ({ value, paletteId: 'palette-blue' });
  const values = {
    dimmer: { value: 60 },
    red: blue(0),
    green: blue(0),
    blue: blue(100),
    zoom: { value: 20 },
    pan: { value: 30 },
  };
  const sweep = { ...effect, definitionId: 'tilt-sweep', parameters: { size: 0.3 }, enabled: true };
  // Without a fade the levels are there at once and can be compared with fixed numbers.
  const cue = { ...step.cue, fadeIn: 0, values: { [lamp.id]: values }, effects: [sweep] };
  return {
    ...show,
    dmxUniverses: [{ ...universe, outputRoutes: [{ protocol: 'artnet', targetHost: node, universe: 0 }] }],
    cueLists: [{ ...show.cueLists[0], steps: [{ ...step, cue }] }],
  };
}

test('a lamp of a running show is set right and exchanged, and comes back', async () => {
  const packets = await collectPackets(6454, '127.0.0.51');
  // DMX channel n lies at byte 17 + n, behind the 18 header bytes of Art-Net. Before the first
  // packet this is undefined.
  const channel = (address: number) => packets.at(-1)?.[17 + address];
  // Compares only the channels named, so that the moving tilt doesn't disturb.
  const shines = (channels: Record<number, number>) =>
    expect
      .poll(() => Object.fromEntries(Object.keys(channels).map((at) => [at, channel(Number(at))])))
      .toEqual(channels);
  const moves = async (address: number) => {
    // Forgets the packets so far, so that a movement from before can't count. A lamp standing
    // still gives one value; more than five different ones mean that it moves.
    packets.length = 0;
    await expect.poll(() => new Set(packets.map((packet) => packet[17 + address])).size).toBeGreaterThan(5);
  };

  const home = temporaryFolder();
  const application = await startApplication({ environment: { HOME: home } });
  const page = await application.window();
  await page.until(isReady);
  await openShow(page, runningShow('127.0.0.51'));
  await page.click(control('playback-handle:1:flash'));
  // Dimmer, zoom, red and blue of the profile.
  await shines({ 6: 153, 13: 51, 14: 0, 16: 255 });
  // Channel 3 is the tilt, which the sweep runs over.
  await moves(3);

  await page.click(control('workspace:patch'));
  // A key that is still sliding to its place could be missed by the click.
  await page.until(stands);
  await page.click('[aria-label="Edit options of fixture 1"]');
  await page.until(`document.querySelector('.options-dialog')`);
  for (const key of ['pan', 'dimmer', 'zoom']) {
    // Setting the value from a script fires no event, so change is sent by hand. Each round brings
    // up the controls of one more attribute.
    await page.evaluate(`(() => {
      const select = document.querySelector('.options-dialog select');
      select.value = '${key}';
      select.dispatchEvent(new Event('change', { bubbles: true }));
    })()`);
  }
  await page.click('[aria-label="Invert Pan"]');
  await page.evaluate(`document.querySelector('[aria-label="Curve of Dimmer"]').focus()`);
  // One step down picks the next curve, which turns the dimmer's 153 into 92: 0.6 × 0.6 × 255 =
  // 91.8.
  await page.press('ArrowDown');
  await page.click('[aria-label="Freeze Zoom"]');
  // It freezes where it stands, unless somebody says otherwise.
  expect(await page.evaluate(`document.querySelector('[aria-label="Value of Zoom"]').value`)).toBe('20');
  await page.click('[aria-label="Value of Zoom"]');
  await page.press('Control+a', '4', '0', 'Enter');
  expect(await inspect(page)).toEqual([]);
  await page.choose('Save Options');
  await said(page, 'Updated fixture options for 1 fixture');
  // Pan inverted is 70 %: 0.7 × 65535 = 45874, with the high byte 179, where 30 % gives 76. Zoom
  // is held at 40 %, so 102 instead of 51; the colours are untouched.
  await shines({ 1: 179, 6: 92, 13: 102, 14: 0, 16: 255 });
  await page.press('Control+z');
  // One Undo takes back the whole dialog, not only the last option.
  await shines({ 1: 76, 6: 153, 13: 51, 14: 0, 16: 255 });

  await page.click('[title="Exchange fixture type"]');
  await page.click('.replacement-type');
  await page.until(`document.activeElement.type === 'search'`);
  await page.type('moving wash');
  // Select must not be pressed before the search has left a single mode.
  await page.until(`document.querySelectorAll('.mode-table [data-personality]').length === 1`);
  await page.choose('Select');
  await page.until(`document.querySelector('.programming-transfer').textContent.includes('Gobo Rotate')`);
  expect(await inspect(page)).toEqual([]);
  await page.choose('Exchange Temporarily');
  await said(page, 'Temporarily exchanged 1 fixture(s) with 1 Moving Wash fixture(s)');
  // The same look on the channels of the wash, and the circle goes on.
  const asWash = { 1: 77, 5: 153, 7: 0, 9: 255, 11: 51 };
  await shines(asWash);
  await moves(3);

  /** From the disk, once it is there. */
  const reopen = async () => {
    await said(page, 'Saved show');
    await page.click(control('workspace:show'));
    await page.until(stands);
    await page.choose('Open Show');
    await expect.poll(() => page.shellText()).toContain('Kestrane Show.kestrane.json');
    // The first letter marks the file in the list, and Enter opens it.
    await page.press('K', 'Enter');
    await said(page, 'Opened');
    // Having opened isn't enough: the same line must not speak of a warning.
    expect(await page.evaluate(`document.querySelector('.topbar-status').textContent`)).not.toContain('warning');
  };
  await page.press('Control+s');
  // The first save asks for a name; the later one goes to the same file without a question.
  await page.choose('Save');
  await reopen();
  await shines(asWash);
  await moves(3);
  await page.click(control('workspace:patch'));
  await page.until(stands);
  // The show was saved and opened again since the exchange, so what the lamp was before must come
  // from the file.
  await page.choose('Put Back');
  await said(page, 'Put back 1 fixture(s) and restored their previous personalities');
  const asProfile = { 1: 76, 6: 153, 13: 51, 14: 0, 16: 255 };
  await shines(asProfile);
  await page.press('Control+s');
  await reopen();
  await shines(asProfile);
  await moves(3);
});

test('the patch goes onto paper and into a spreadsheet, whatever the lamps are called', async () => {
  const home = temporaryFolder();
  const page = await (await startApplication({ environment: { HOME: home } })).window();
  await page.until(isReady);
  const show = createNewShow({ name: '=Act 2' });
  // A formula, quotes with a comma, a line break and markup: each is special to a spreadsheet, to
  // CSV or to HTML. With the 56 plain names there are 60.
  const names = [
    '=1+1',
    'Left, "high"',
    'two\nlines',
    '<b>bold</b>',
    ...Array.from({ length: 56 }, (_, at) => `Lamp ${at}`),
  ];
  const fixtures = names.map((name, at) => ({ ...show.fixtures[0], id: `lamp-${at}`, fixtureNumber: at + 1, name }));
  await openShow(page, { ...show, fixtures });
  await page.click(control('workspace:patch'));
  await page.until(stands);

  await page.choose('Export CSV');
  const csv = () => readFileSync(path.join(home, 'Downloads', 'act-2-patch.csv'), 'utf8');
  // Four lines stand above the lamps (name, time, an empty one and the headings), then come 60
  // rows, and one more line for the break inside the third name: 65.
  await expect.poll(() => csv().split('\n').length).toBe(4 + names.length + 1);
  expect(csv()).toMatch(/^Showfile,'=Act 2\nSaved,"[^"]+"\n\nFixture No\.,Name,/);
  // An apostrophe keeps a name from being read as a formula, and quotes are doubled inside a
  // quoted cell.
  for (const cells of [`1,'=1+1,Truss 1,Middle,`, '2,"Left, ""high""",Truss 1,', '3,"two\nlines",Truss 1,']) {
    expect(csv()).toContain(`\n${cells}`);
  }

  // The host prints from a frame. What stands there is what comes out of the printer.
  await page.evaluate(`void new MutationObserver(([{ addedNodes: [frame] }]) => {
    if (frame?.src) window.printed = fetch(frame.src).then((answer) => answer.text());
  }).observe(document.documentElement, { childList: true })`);
  // The observer has to stand before this, since it catches the frame at the moment it is added.
  // It fetches the content at once and keeps the promise in window.printed.
  await page.choose('Print');
  await page.until('window.printed');
  const file = path.join(home, 'sheet.html');
  const html = await page.evaluate<string>('printed');
  // Without what opens the print dialog.
  writeFileSync(file, html.replace(/<script>.*?<\/script>/s, ''));
  const pdf = await getDocument({ data: new Uint8Array(await renderPdf(file, { pageSize: 'A4', landscape: true }, 9)) })
    .promise;
  const pages = await Promise.all(
    Array.from({ length: pdf.numPages }, async (_, at) => {
      const { items } = await (await pdf.getPage(at + 1)).getTextContent();
      // Some items only mark structure and have no str; they count as empty.
      return items.map((item) => ('str' in item ? item.str : '')).join('|');
    }),
  );
  expect(pages.map((text) => text.match(/\d+ of \d+/)?.[0])).toEqual(['1 of 3', '2 of 3', '3 of 3']);
  // The headings are repeated on each sheet, not just on the first.
  for (const text of pages) expect(text).toContain('Manufacturer');
  // HTML draws a line break as a space, so the third name is looked for on one line.
  for (const name of names) expect(pages.join()).toContain(name.replace('\n', ' '));

  await page.choose('Locations');
  await page.choose('Add Location');
  await said(page, 'Added location Truss 2');
  expect(await inspect(page)).toEqual([]);
  await page.click('.location-keys .key');
  await said(page, `Auto-positioned ${names.length} fixture(s) in the visualiser`);
});
