/*
 * Plays an effect in the running application and judges it by the packets that arrive at a local
 * address. A show of ten heads is written to a file and opened through the page's file input, with
 * its output sent to that address. The test then goes one way from start to end: start a circle,
 * shrink it, change its tempo, bend a keyframe, record it and pull up a fader. Each step needs the
 * state that the one before left, and `packets` grows all the while, so checks on movement first
 * note its length.
 */
import { writeFileSync } from 'node:fs';
import path from 'node:path';
import { expect, test } from 'vitest';
import { createNewShow } from '../domain/show-file/new-show';
import { collectPackets, startApplication, temporaryFolder } from './application';
import { inspect } from './inspection';
import type { Page } from './page';

const control = (id: string) => `[data-midi-control="${id}"]`;

const said = (page: Page, text: string) =>
  page.until(`document.querySelector('.topbar-status').textContent.includes(${JSON.stringify(text)})`);

/** Ten moving heads, whose light goes to this address. */
function tenHeads(address: string) {
  const show = createNewShow();
  const [head] = show.fixtures;
  const [route] = show.dmxUniverses[0]?.outputRoutes ?? [];
  if (!head || !route) throw new Error('The new show has changed.');
  Object.assign(route, { targetHost: address, broadcast: false });
  show.effects = [];
  // Ten copies of the show's own head with addresses 1, 17, 33 up to 145; `pans` in the test
  // relies on these 16 channels of distance.
  show.fixtures = Array.from({ length: 10 }, (_, place) => ({
    ...head,
    id: `head-${place}`,
    fixtureNumber: place + 1,
    address: 1 + place * 16,
  }));
  return show;
}

async function openShow(page: Page, show: object): Promise<void> {
  const file = path.join(temporaryFolder(), 'heads.kestrane.json');
  writeFileSync(file, JSON.stringify(show));
  await page.click(control('workspace:show'));
  await page.until(`document.querySelector('.show-drawer input[type=file]')`);
  // `DOM.setFileInputFiles` needs a handle to the element, so the raw protocol is used, whose
  // answer carries an `objectId`.
  const { result } = await page.send<{ result: { objectId: string } }>('Runtime.evaluate', {
    expression: `document.querySelector('.show-drawer input[type=file]')`,
  });
  await page.send('DOM.setFileInputFiles', { files: [file], objectId: result.objectId });
  await said(page, 'Opened');
}

/** A finger takes what fits the selector so many pixels up. */
async function pullUp(page: Page, selector: string, distance: number): Promise<void> {
  // Touch points count from the visible area, so the element is scrolled into it before its middle
  // is measured.
  const [x, y] = await page.evaluate<[number, number]>(`(() => {
    const element = document.querySelector(${JSON.stringify(selector)});
    element.scrollIntoView({ block: 'center' });
    const { x, y, width, height } = element.getBoundingClientRect();
    return [x + width / 2, y + height / 2];
  })()`);
  const touch = (type: string, ...touchPoints: object[]) =>
    page.send('Input.dispatchTouchEvent', { type, touchPoints });
  await touch('touchStart', { x, y });
  // From y = 300 with a distance of 40 the finger passes 288 and 272 and ends at 260.
  for (const part of [0.3, 0.7, 1]) await touch('touchMove', { x, y: y - distance * part });
  await touch('touchEnd');
}

test('a circle runs on ten heads, is slowed down, bent, recorded, and played from a fader', async () => {
  const packets = await collectPackets(6454, '127.0.0.42');
  // Pan of each head as one 16-bit number, high byte first: the first head at byte 18, the second
  // at 34, the third at 50.
  const pans = (packet: Buffer) => Array.from({ length: 10 }, (_, head) => packet.readUInt16BE(18 + head * 16));
  const moves = async () => {
    // Packets go on arriving in the same array, so only those from here on count as movement.
    const seen = packets.length;
    await expect
      .poll(() => new Set(packets.slice(seen).map((packet) => String(pans(packet)))).size)
      .toBeGreaterThan(10);
  };

  const application = await startApplication();
  const page = await application.window();
  await page.until(`document.querySelector('.playback') && !document.querySelector('#kestrane-startup-splash')`);
  await openShow(page, tenHeads('127.0.0.42'));
  for (let number = 1; number <= 10; number++) await page.click(control(`fixture:${number}:select`));

  // With the keys alone.
  await page.evaluate(`document.querySelector('${control('workspace:effects')}').focus()`);
  await page.press('Enter');
  await page.until(`document.querySelector('.effects-workspace')`);
  await page.evaluate(`document.querySelector('${control('effects:new')}').focus()`);
  await page.press('Enter');
  await page.until(`document.querySelector('.effect-picker')`);
  expect(await inspect(page)).toEqual([]);
  await page.evaluate(`document.querySelector('${control('effect-definition:pan-tilt-circle:start')}').focus()`);
  await page.press('Enter');
  await said(page, 'Started Pan/Tilt Circle on 10 fixture(s)');
  await moves();
  // Also while the page is busy with something large.
  const free = packets.length;
  // The loop blocks the page's main thread for 1.5 seconds, and the packets that arrive meanwhile
  // must still differ.
  await page.evaluate(`for (const end = performance.now() + 1500; performance.now() < end; );`);
  expect(new Set(packets.slice(free).map((packet) => String(pans(packet)))).size).toBeGreaterThan(10);

  const before = packets.length;
  await page.click('.effect-fields .main input');
  await page.press('Control+a');
  await page.type('0.02');
  await page.press('Enter');
  await moves();
  // The circle is 6554 wide, and no head goes far from one packet to the next.
  const looks = packets.slice(before).map(pans);
  // After `slice(1)` the index `place` points at the packet before `look`: the first entry is
  // packet 1 and is compared with packet 0. Heads at 32768 and then 33000 give a step of 232.
  const steps = looks
    .slice(1)
    .flatMap((look, place) => look.map((pan, head) => Math.abs(pan - (looks[place]?.[head] ?? 0))));
  // A jump from one side of the old circle to the other would be about 6554 and break this limit.
  expect(Math.max(...steps)).toBeLessThan(2000);
  // Whoever types a tempo means it, also the one that stands there.
  const sync = `document.querySelector('.effect-editor > header select').value`;
  expect(await page.evaluate(sync)).toBe('free');
  // A lower one makes it slower.
  expect(await page.evaluate(`document.querySelector('.effect-editor > header .short input').value`)).toBe('60');
  await page.click('.effect-editor > header .short input');
  await page.press('Control+a');
  await page.type('60');
  await page.press('Enter');
  await page.until(`${sync} === 'bpm'`);
  expect(await inspect(page)).toEqual([]);

  await page.choose('Convert to Custom Effect');
  await said(page, 'Converted Pan/Tilt Circle to a custom effect');
  expect(await inspect(page)).toEqual([]);
  // A name that was emptied is replaced by `Custom Effect`.
  await page.click('[aria-label="Effect name"]');
  await page.press('Control+a');
  await page.press('Delete');
  await page.press('Enter');
  await page.until(`document.querySelector('.running-effect.selected b').textContent === 'Custom Effect'`);
  const highest = `Math.max(...[...document.querySelectorAll('[aria-label="Pan keyframe value"]')].map(({ value }) => value))`;
  await pullUp(page, '.keyframe-chart .handle', 40);
  await page.until(`${highest} > 0.5`);
  // One undo takes back the whole pull, although the finger made three moves.
  await page.press('Control+z');
  await page.until(`${highest} < 0.2`);
  await page.press('Control+Shift+z');
  await page.until(`${highest} > 0.5`);

  await page.click(control('global:record'));
  await page.click('[aria-label="2 Empty playback slot"]');
  await said(page, 'to playback');
  await page.click(control('global:clear'));
  await page.click(control('global:clear'));
  await page.until(`document.querySelector('.playback:nth-child(2) output')`);
  // The limit further down is 45875; a circle 6554 wide around the middle 32768 would end near
  // 36045.
  await pullUp(page, control('playback-handle:2:level'), 200);
  await moves();
  // The bent keyframe takes the heads further than the circle does.
  await expect.poll(() => Math.max(...packets.flatMap(pans)), { timeout: 15_000 }).toBeGreaterThan(32768 * 1.4);

  await page.click(control('workspace:effects'));
  await page.until(`document.querySelector('.running-list')?.textContent.includes('Effects of cues or looks run')`);
});
