/*
 * Plays the desk as hands would, with faders under several fingers, flash keys that are held, and
 * cue lists that run by GO or by themselves. Raw touch and key events are sent wherever something
 * has to happen between press and release, which a plain click can't express. The first test is
 * one chain: the looks recorded on handles 2 and 3, the cue list on handle 4 and the second page
 * are each used by later steps. The second test starts an application of its own.
 */
import { expect, test } from 'vitest';
import { startApplication } from './application';
import { inspect } from './inspection';
import type { Page } from './page';

const said = (page: Page, text: string) =>
  page.until(`document.querySelector('.topbar-status').textContent.includes(${JSON.stringify(text)})`);

const control = (id: string) => `[data-midi-control="${id}"]`;
const fader = (handle: number) => `[data-midi-control="playback-handle:${handle}:level"]`;

/** Moves the faders of these handles, each under a finger of its own. Answers with the pieces of the strips drawn anew. */
async function slide(page: Page, handles: readonly number[], level: number): Promise<string[]> {
  // Measured once, before any finger goes down. The 14 pixels taken off at both ends leave the
  // travel of the thumb.
  const tracks = await page.evaluate<{ x: number; top: number; bottom: number; value: number }[]>(
    `${JSON.stringify(handles.map(fader))}.map((selector) => {
      const input = document.querySelector(selector);
      const { x, width, top, bottom } = input.getBoundingClientRect();
      return { x: x + width / 2, top: top + 14, bottom: bottom - 14, value: Number(input.value) };
    })`,
  );
  // Part 0 is where the faders stand now, part 1 the wanted level. From 20 to 60, part 0.4 gives
  // 36; on a track from 100 down to 300 that is y = 300 - 72 = 228. The id keeps the fingers apart
  // from one event to the next.
  const fingers = (part: number) =>
    tracks.map(({ x, top, bottom, value }, id) => {
      const to = value + (level - value) * part;
      return { id, x, y: bottom - ((bottom - top) * to) / 100 };
    });
  await page.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: fingers(0) });
  // Watching starts after the touch, so what the press itself redraws is left out. A changed text
  // node has no closest, so its parent stands in for it. The Set keeps each element name once.
  await page.evaluate(`(() => {
    window.drawn = new Set();
    const note = ({ target }) => drawn.add((target.closest ? target : target.parentElement).closest('.handle-row *').nodeName);
    window.observer = new MutationObserver((changes) => changes.forEach(note));
    const all = { subtree: true, childList: true, characterData: true, attributes: true };
    observer.observe(document.querySelector('.handle-row'), all);
  })()`);
  for (const part of [0.4, 0.8, 1]) {
    await page.send('Input.dispatchTouchEvent', { type: 'touchMove', touchPoints: fingers(part) });
  }
  // The loose comparison is needed: the value of an input is text, the level a number.
  await page.until(`${JSON.stringify(handles.map(fader))}.every((at) => document.querySelector(at).value == ${level})`);
  // The names are sorted so that callers can compare them with a fixed list.
  const drawn = await page.evaluate<string[]>('(observer.disconnect(), [...drawn].sort())');
  // An empty list of points means that all fingers have left.
  await page.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
  return drawn;
}

test('a look is recorded onto handles, a list is put on a fader, and both play', async () => {
  const application = await startApplication();
  const page = await application.window();
  await page.until(`document.querySelector('.playback') && !document.querySelector('#kestrane-startup-splash')`);
  await page.click(control('fixture:1:select'));
  await page.choose('2 Blue');

  for (const handle of [2, 3]) {
    await page.click(control('global:record'));
    await page.click(`[aria-label="${handle} Empty playback slot"]`);
    await said(page, 'to playback');
  }
  // All fingers at once, and only what they move is drawn.
  await slide(page, [2, 3], 20);
  // The answer of the first slide is dropped. This one starts with both playbacks already at 20,
  // and only the inputs and spans may change.
  expect(await slide(page, [2, 3], 60)).toEqual(['INPUT', 'SPAN']);
  await page.until(
    `document.querySelector('[aria-label="Playbacks"] .playback:nth-child(3) output').textContent === '60%'`,
  );

  // While a mode is on, a tap on a fader means its playback; its thumb can still be dragged.
  const { x, top, bottom } = await page.evaluate<DOMRect>(
    `document.querySelector('${fader(2)}').getBoundingClientRect().toJSON()`,
  );
  // Called without a y it sends no points, as touchEnd needs.
  const finger = (type: string, ...ys: number[]) =>
    page.send('Input.dispatchTouchEvent', { type, touchPoints: ys.map((y) => ({ x: x + 20, y })) });
  await page.click(control('global:record'));
  // Close to the upper end, far from the thumb at 60. Had the tap moved the fader, the value read
  // below would no longer be 60.
  await finger('touchStart', top + 3);
  await finger('touchEnd');
  await page.until(`document.querySelector('[role="dialog"]')?.textContent.includes('Record over')`);
  expect(await page.evaluate(`document.querySelector('${fader(2)}').value`)).toBe('60');
  await page.click('[role="dialog"] [title="Close"]');
  await page.click(control('global:record'));
  // This lands on the thumb: the travel is the height less 28, and level 60 lies 0.6 of it above
  // the lower inset. With a height of 228 that is 120 + 14 pixels above the bottom.
  await finger('touchStart', bottom - 14 - (bottom - top - 28) * 0.6);
  await finger('touchMove', bottom);
  await finger('touchEnd');
  await page.until(`document.querySelector('${fader(2)}').value < 40`);
  // The drag has not used up the record mode, so it is ended here.
  await page.click(control('global:cancel'));

  // So does a press on its flash key. A flash that is held when the mode comes on ends with the hand, and records nothing.
  const space = (type: string) =>
    page.send('Input.dispatchKeyEvent', { type, key: ' ', text: ' ', windowsVirtualKeyCode: 32 });
  // Kept as a script text, so that each use reads the output afresh.
  const level = `document.querySelector('[aria-label="Playbacks"] .playback:nth-child(2) output').textContent`;
  await page.evaluate(`document.querySelector('${control('playback-handle:2:flash')}').focus()`);
  await space('keyDown');
  await page.until(`${level} === '100%'`);
  // A click from script leaves the focus on the flash key, so the release of the space bar still
  // arrives there.
  await page.evaluate(`document.querySelector('${control('global:record')}').click()`);
  await space('keyUp');
  await page.until(`${level} !== '100%'`);
  expect(await page.evaluate(`Boolean(document.querySelector('[role="dialog"]'))`)).toBe(false);
  // The same key pressed while the mode is on asks to record, and the output must not flash.
  await space('keyDown');
  await space('keyUp');
  await page.until(`document.querySelector('[role="dialog"]')?.textContent.includes('Record over')`);
  expect(await page.evaluate(level)).not.toBe('100%');
  await page.click('[role="dialog"] [title="Close"]');

  // What acts on all the light lies behind the state of the output.
  await page.click('.readout.live');
  await page.click(control('safety:blackout'));
  await page.until(`document.querySelector('.output-keys').textContent === 'Blackout'`);
  const output = `document.querySelector('.readout.live b').textContent`;
  await page.until(`${output} === 'Dark'`);
  await page.click(control('safety:freeze'));
  // Freeze is pressed while the blackout is still on, and the readout then names the freeze. Both
  // have to be released before it says Live.
  await page.until(`${output} === 'Held'`);
  await page.click(control('safety:freeze'));
  await page.click(control('safety:blackout'));
  await page.until(`${output} === 'Live'`);
  await page.until(`!document.querySelector('.output-keys')`);
  await page.click('.readout.live');

  await page.click(control('workspace:cue-list'));
  await page.click('.cue-list-toolbar .key:nth-of-type(1)');
  await said(page, 'Created cue list 2');
  for (const cue of [1, 2]) {
    await page.click('.cue-list-toolbar .key:nth-of-type(2)');
    await said(page, `Recorded Cue ${cue} into Cue List 2`);
  }
  expect(await inspect(page)).toEqual([]);
  await page.click('.workspace-drawer [aria-label="Close Cue Lists"]');

  await page.click(control('global:edit'));
  await page.click('[aria-label="4 Empty playback slot"]');
  await page.evaluate(
    `[...document.querySelectorAll('[role="dialog"] .field')].find((field) => field.textContent.startsWith('Type')).querySelector('select').focus()`,
  );
  // Letters typed on a focused select pick the option that begins with them.
  await page.press('c', 'u');
  await page.evaluate(
    `[...document.querySelectorAll('[role="dialog"] .field')].find((field) => field.textContent.startsWith('Cue list')).querySelector('select').focus()`,
  );
  await page.press('2');
  expect(await inspect(page)).toEqual([]);
  await page.click('[role="dialog"] .primary');
  await said(page, 'Updated playback 4');

  // The list starts when its fader comes up, and goes on with GO.
  const current = `document.querySelector('[aria-label="Cue List 2 cue status"] .running')?.textContent`;
  // Before a cue runs, the text in current is undefined, which keeps the wait going.
  await slide(page, [4], 100);
  await page.until(`${current} === '1 Cue 1'`);
  // On a handle that carries a cue list the flash key acts as GO.
  await page.click(control('playback-handle:4:flash'));
  await page.until(`${current} === '2 Cue 2'`);

  // A flash that is held while the page changes lets go, and does not press the GO that comes up under the finger.
  await page.click(control('playback-page:page-2:select'));
  await page.click(control('global:record'));
  await page.click('[aria-label="4 Empty playback slot"]');
  await said(page, 'to playback');
  // The place is kept because the key of the other page comes up at the same spot while the finger
  // stays down.
  const flash = await page.evaluate<object>(
    `(({ x, y, width, height }) => ({ x: x + width / 2, y: y + height / 2 }))(document.querySelector('${control('playback-handle:4:flash')}').getBoundingClientRect())`,
  );
  await page.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [flash] });
  await page.until(
    `document.querySelector('[aria-label="Playbacks"] .playback:nth-child(4) output').textContent === '100%'`,
  );
  // Clicked from script, so that the page changes without lifting the finger.
  await page.evaluate(`document.querySelector('${control('playback-page:page-1:select')}').click()`);
  // Cue List 2 is on the first page only, so its running cue shows that the page has changed.
  await page.until(current);
  await page.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
  await page.click(control('playback-page:page-2:select'));
  // A flash that had not let go would still stand at 100%.
  await page.until(
    `document.querySelector('[aria-label="Playbacks"] .playback:nth-child(4) output').textContent === '0%'`,
  );
  expect(await page.evaluate(`document.querySelector('.topbar-status').textContent`)).not.toContain('Cue list Go');

  // Two hands that part on the desk don't zoom it.
  for (const [type, apart] of [
    ['touchStart', 50],
    ['touchMove', 150],
    ['touchMove', 300],
  ] as const) {
    // The fingers go from 100 to 600 pixels apart around x = 700, a spread that would zoom an
    // ordinary page.
    const touchPoints = [-apart, apart].map((x, id) => ({ id, x: 700 + x, y: 300 }));
    await page.send('Input.dispatchTouchEvent', { type, touchPoints });
  }
  await page.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
  expect(await page.evaluate('visualViewport.scale')).toBe(1);
});

test('a list starts once however long Enter is held, and follows by itself when the clock is set back', async () => {
  const application = await startApplication();
  const page = await application.window();
  await page.until(`document.querySelector('.playback') && !document.querySelector('#kestrane-startup-splash')`);
  await page.click(control('fixture:1:select'));
  await page.click(control('palette:colour:2:recall'));
  await page.click(control('workspace:cue-list'));
  await page.click('.cue-list-toolbar .key:nth-of-type(1)');
  for (const cue of [1, 2]) {
    await page.click('.cue-list-toolbar .key:nth-of-type(2)');
    await said(page, `Recorded Cue ${cue} into Cue List 2`);
  }
  await page.evaluate(`document.querySelector('[aria-label="Follow mode"]').focus()`);
  // Picks the option by its first letters, so that the next cue needs no GO.
  await page.press('a', 'u');
  await page.evaluate(`document.querySelector('[aria-label="Cue fade in"]').select()`);
  await page.press('4', 'Enter');
  await page.evaluate(`document.querySelector('.workspace-drawer .go').focus()`);
  // One real press and two repeats, as a held key sends them. If the repeats counted, the list
  // would be driven on past Cue 1.
  for (const autoRepeat of [false, true, true]) {
    const enter = { key: 'Enter', text: '\r', windowsVirtualKeyCode: 13 };
    await page.send('Input.dispatchKeyEvent', { type: 'keyDown', autoRepeat, ...enter });
  }
  const shows = (cue: string) => `document.querySelector('.workspace-drawer').innerText.includes('Current: ${cue}')`;
  await page.until(shows('1 Cue 1'));
  // The clock is put back one hour, 3,600,000 milliseconds. The former now is taken out first;
  // otherwise the replacement would call itself without end. No key follows, so Cue 2 can come
  // only from the list itself.
  await page.evaluate(`{ const { now } = Date; Date.now = () => now() - 3_600_000; }`);
  await page.until(shows('2 Cue 2'));
});
