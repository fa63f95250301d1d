/*
 * Walks through a whole first show in the running application and checks the light by the packets
 * it sends. Ten lamps are patched, two looks are recorded as cues, and a playback is set up for
 * the cue list. `play` then fades between the looks with two fingers. The show is saved, the
 * application quits, and a second start with the same `HOME` opens the show and runs `play` again.
 * The steps build on each other, so their order cannot be changed freely.
 */
import { setTimeout as pause } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { collectPackets, startApplication, temporaryFolder } from './application';
import type { Page } from './page';

const control = (id: string) => `[data-midi-control="${id}"]`;

const said = (page: Page, text: string) =>
  page.until(`document.querySelector('.topbar-status').textContent.includes(${JSON.stringify(text)})`);

const isReady = `document.querySelector('.playback') && !document.querySelector('#kestrane-startup-splash')`;

/** Presses the caption of a field, which takes the keys into it. */
async function takeUp(page: Page, caption: string): Promise<void> {
  // One expression serves to wait and to fetch: it is undefined until a caption with exactly this
  // text is in a dialog, and then the middle of that caption.
  const place = `(() => {
    const captions = [...document.querySelectorAll('[role="dialog"] label > span')];
    const found = captions.find(({ textContent }) => textContent === ${JSON.stringify(caption)})?.getBoundingClientRect();
    return found && [found.x + found.width / 2, found.y + found.height / 2];
  })()`;
  await page.until(place);
  await page.clickAt(...(await page.evaluate<[number, number]>(place)));
  await page.press('Control+a');
}

/** Top, middle and bottom of a control, for a finger. */
async function reach(page: Page, id: string): Promise<{ x: number; y: number }[]> {
  const [x = 0, top = 0, bottom = 0] = await page.evaluate<number[]>(`(() => {
    const { x, width, top, bottom } = document.querySelector('${control(id)}').getBoundingClientRect();
    return [x + width / 2, top, bottom];
  })()`);
  // With a top of 100 and a bottom of 300 the points lie at 101, 200 and 286.
  return [top + 1, (top + bottom) / 2, bottom - 14].map((y) => ({ x, y }));
}

// Dimmer, red, green, blue and white of ten lamps.
const look = (even: number[], odd: number[]) => [2, 3, 4, 5, 6, 7, 8, 9, 10, 11].flatMap((n) => (n % 2 ? odd : even));
/**
 * Lamp 2 comes first, so the values begin 128, 0, 0, 255, 0 and go on with 255, 255, 0, 0, 0 for
 * lamp 3. The 128 is the 50 per cent typed in the test.
 */
const redAndBlue = look([128, 0, 0, 255, 0], [255, 255, 0, 0, 0]);
const green = look([255, 0, 255, 0, 0], [255, 0, 255, 0, 0]);

test('a first show: lamps are hung, given two looks, and played from a fader', async () => {
  const home = temporaryFolder();
  const packets = await collectPackets(6454, '127.0.0.41');
  /** The channels of the ten lamps, behind the lamp of the new show. */
  const lamps = (packet = packets.at(-1)) => [...(packet?.subarray(18 + 16, 18 + 66) ?? [])];
  // Reads the newest packet on every attempt, so a look that is still fading may arrive late.
  const shines = (expected: number[]) => expect.poll(() => lamps()).toEqual(expected);

  const application = await startApplication({ environment: { HOME: home } });
  const page = await application.window();
  await page.until(isReady);
  await page.click(control('workspace:patch'));
  await page.choose('Patch Fixture');
  await page.until(`document.activeElement.type === 'search'`);
  await page.type('rgbw par');
  await page.until(`document.querySelectorAll('.mode-table [data-personality]').length === 1`);
  // One press on the row chooses it, and a double click does no more.
  const [x, y] = await page.evaluate<number[]>(`(() => {
    const { left, top } = document.querySelector('.mode-table [data-personality] b').getBoundingClientRect();
    return [left + 5, top + 5];
  })()`);
  // A double click is two pairs of press and release in the protocol, the second with a
  // `clickCount` of 2.
  for (const clickCount of [1, 2]) {
    for (const type of ['mousePressed', 'mouseReleased']) {
      await page.send('Input.dispatchMouseEvent', { type, x, y, button: 'left', clickCount });
    }
  }
  await page.until(`document.activeElement.closest('label')?.textContent.startsWith('Count')`);
  await page.press('Control+a');
  await page.type('10');
  await page.press('Enter');
  await said(page, 'Patched 10 RGBW Par');
  await page.choose('Universe Routing');
  await page.choose('Add Destination');
  await takeUp(page, 'IP / Broadcast');
  await page.type('127.0.0.41');
  await page.press('Enter');
  await said(page, 'Output sent 2/2');

  // The groups and colours are there already.
  await page.click(control('workspace:groups'));
  await page.choose('3 Odd RGBW 5 fixtures');
  await page.click('[aria-label="Close Groups"]');
  await page.choose('4 Red');
  await page.click('[aria-label="Dimmer maximum"]');
  // This single clear drops the selection but keeps the odd lamps red; without it blue would go to
  // them as well.
  await page.click(control('global:clear'));
  for (const number of [2, 4, 6, 8, 10]) await page.click(control(`fixture:${number}:select`));
  await page.choose('2 Blue');
  await page.click('[aria-label="Dimmer exact value"]');
  await page.press('Control+a', '5', '0', 'Enter');
  await shines(redAndBlue);

  await page.click(control('workspace:cue-list'));
  await page.choose('New');
  await said(page, 'Created cue list 2');
  await page.choose('Record Step');
  await said(page, 'Recorded Cue 1');
  await page.click('[aria-label="Close Cue Lists"]');
  // The even lamps are still selected, so pressing the odd ones makes ten, which turn green
  // together.
  for (const number of [3, 5, 7, 9, 11]) await page.click(control(`fixture:${number}:select`));
  await page.choose('8 Green');
  await page.click('[aria-label="Dimmer maximum"]');
  await shines(green);
  await page.click(control('workspace:cue-list'));
  await page.choose('Record Step');
  await said(page, 'Recorded Cue 2');
  await page.click('[data-place="1"] [aria-label="Cue fade in"]');
  await page.press('3', 'Enter');
  const name = '[data-place="1"] [aria-label="Cue name"]';
  await page.click(name);
  await page.type('Forest');
  await page.until(`document.querySelector('${name}').value === 'Forest'`);
  await page.press('Enter');
  await page.click('[aria-label="Close Cue Lists"]');

  await page.click(control('global:edit'));
  await page.click('[aria-label="2 Empty playback slot"]');
  await takeUp(page, 'Type');
  await page.press('c', 'u');
  await takeUp(page, 'Cue list');
  await page.press('2');
  await page.choose('Save');
  await page.click(control('global:clear'));
  await page.click(control('global:clear'));
  // Every fifth value, from index 0, is a dimmer and is down; colours stay, so a lamp reads 0, 0,
  // 255, 0, 0.
  await shines(green.map((value, channel) => (channel % 5 === 0 ? 0 : value)));

  /** One hand brings the fader up and holds it, the other presses GO: the light fades for three seconds, without a jump. */
  const play = async (on: Page) => {
    // The place in the list is the id of the finger, so the one on the fader must come first in a
    // call with two.
    const touch = (type: string, ...fingers: object[]) =>
      on.send('Input.dispatchTouchEvent', { type, touchPoints: fingers.map((finger, id) => ({ ...finger, id })) });
    const [top, middle, bottom] = await reach(on, 'playback-handle:2:level');
    const [, go] = await reach(on, 'playback-handle:2:flash');
    for (const [type, place] of [
      ['touchStart', bottom],
      ['touchMove', middle],
      ['touchMove', top],
    ] as const) {
      await touch(type, { ...place });
    }
    await shines(redAndBlue);
    await pause(200);
    // Empties the array in place, because the collector goes on filling this very one.
    packets.length = 0;
    const start = performance.now();
    // Names both fingers, so the fader stays held while GO is pressed.
    await touch('touchStart', { ...top }, { ...go });
    await touch('touchEnd');
    await shines(green);
    expect(performance.now() - start).toBeGreaterThan(2800);
    // Index 7 is green of lamp 3, which goes from 0 to 255. Repeats are dropped: 0, 0, 1, 1, 2
    // becomes 0, 1, 2.
    const steps = packets
      .map((packet) => lamps(packet)[7] ?? 0)
      .filter((value, place, all) => value !== all[place - 1]);
    // Equal to its own sorted copy means that the value never fell on the way.
    expect(steps).toEqual(steps.toSorted((a, b) => a - b));
    expect(steps.length).toBeGreaterThan(40);
  };
  await play(page);

  await page.click(control('workspace:cue-list'));
  await page.click(control('global:delete'));
  await page.click('[data-place="0"] [aria-label="Cue name"]');
  await page.click('[role="dialog"] .danger');
  await said(page, 'Deleted or cleared 1 item(s)');
  // The remaining cue moves up to place 0, so a missing place 1 shows that one is gone.
  await page.until(`!document.querySelector('[data-place="1"]')`);
  await page.press('Control+z');
  await page.until(`document.querySelector('[data-place="1"]')`);
  await page.press('Control+s');
  await expect.poll(() => page.shellText()).toContain('Save Show');
  await page.type('Winter play');
  await page.choose('Save');
  await said(page, 'Saved show');
  await page.until(`document.querySelector('.show-name').textContent === 'Winter play'`);
  await page.press('Control+q');
  expect(await application.ended).toBe(0);

  // On another desk.
  const other = await startApplication({ environment: { HOME: home } });
  const next = await other.window();
  await next.until(isReady);
  await next.click(control('workspace:show'));
  await next.choose('Open Show');
  await expect.poll(() => next.shellText()).toContain('Winter play.kestrane.json');
  await next.press('W', 'Enter');
  await said(next, 'Opened Winter play from');
  await shines(green);
  // The show came back at its second cue, while `play` begins by waiting for the first look, so
  // this press has to come between.
  await next.click(control('playback-handle:2:timed-flash'));
  await play(next);
});
