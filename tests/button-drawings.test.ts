/*
 * Draws pictures for a macro's key in the running application and checks that the editor, the key,
 * a second window and a reopened show agree on them. The test works as a user would: it imports an
 * SVG, redraws it, replaces it with a dashed line and saves. Editor and preview are compared by
 * the light that look measures in them, the windows and the reopened show by the exact text of the
 * picture. The steps build on each other: the dashed line saved to the playback is what the second
 * window and the show file are held against.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { expect, test } from 'vitest';
import { startApplication, temporaryFolder } from './application';
import { inspect } from './inspection';
import { openShow } from './open-show';
import type { Page } from './page';

const control = (id: string) => `[data-midi-control="${id}"]`;
/**
 * A page may have its tiles while the splash is still there, so both are asked for.
 */
const isReady = `document.querySelector('.tile.fixture') && !document.querySelector('#kestrane-startup-splash')`;
const key = '.playback .button-drawing-artwork img';
/**
 * JSON.stringify quotes and escapes the text, so that it can stand in the expression whatever it
 * contains. A part of the status is enough.
 */
const said = (page: Page, text: string) =>
  page.until(`document.querySelector('.topbar-status').textContent.includes(${JSON.stringify(text)})`);

/**
 * A page's script cannot put a file from the disk into a file field, but the browser's protocol
 * can. It needs a handle of the input for that, so this calls Runtime.evaluate itself and keeps
 * the objectId. The field must already be on the page, as nothing here waits for it.
 */
async function importSvg(page: Page, name: string, svg: string): Promise<void> {
  const file = path.join(temporaryFolder(), name);
  writeFileSync(file, svg);
  const { result } = await page.send<{ result: { objectId: string } }>('Runtime.evaluate', {
    expression: `document.querySelector('.button-image input[type=file]')`,
  });
  await page.send('DOM.setFileInputFiles', { files: [file], objectId: result.objectId });
}

/**
 * Both points count from the corner of the drawing area, while the browser wants them from the
 * corner of the view. With the area at 100, 50 a start of 200, 200 is pressed at 300, 250.
 */
async function drag(page: Page, from: [number, number], to: [number, number]): Promise<void> {
  const [x, y] = await page.evaluate<[number, number]>(
    `(({ x, y }) => [x, y])(document.querySelector('.drawing-area').getBoundingClientRect())`,
  );
  // The left button is reported as held during the move too, otherwise it would be a hover and not
  // a drag.
  const mouse = (type: string, [left, top]: [number, number]) =>
    page.send('Input.dispatchMouseEvent', { type, x: x + left, y: y + top, button: 'left', buttons: 1, clickCount: 1 });
  await mouse('mousePressed', from);
  await mouse('mouseMoved', to);
  await mouse('mouseReleased', to);
}

/** What a picture shows, as large as its square allows: how much light there is in each of 40 by 40 places. */
const look = (page: Page, source: string, size = 0) =>
  page.evaluate<number[]>(`(async () => {
    const found = document.querySelector(${JSON.stringify(source)});
    const image = found instanceof HTMLImageElement ? Object.assign(new Image(${size}, ${size}), { src: found.src }) : found;
    await image.decode?.();
    const draw = (width, height, ...area) => {
      const context = Object.assign(document.createElement('canvas'), { width, height }).getContext('2d');
      context.drawImage(...area);
      return context;
    };
    const { width, height } = image;
    const whole = draw(width, height, image, 0, 0, width, height);
    const { data } = whole.getImageData(0, 0, width, height);
    let [left, top, right, bottom] = [width, height, 0, 0];
    for (let at = 0; at < width * height; at += 1) {
      if (data[at * 4 + 3] < 128) continue;
      const [x, y] = [at % width, Math.floor(at / width)];
      [left, top, right, bottom] = [Math.min(left, x), Math.min(top, y), Math.max(right, x + 1), Math.max(bottom, y + 1)];
    }
    const small = draw(40, 40, whole.canvas, left, top, right - left, bottom - top, 0, 0, 40, 40);
    const pixels = small.getImageData(0, 0, 40, 40).data;
    return Array.from({ length: 1600 }, (_, at) => (pixels[at * 4] + pixels[at * 4 + 1]) * pixels[at * 4 + 3] / 130050);
  })()`);

/**
 * The numbers from look lie between 0 and 1: opaque white gives (255 + 255) * 255 / 130050 = 1,
 * the yellow #ffcc00 gives 0.9. Blue is not counted.
 */
const mean = (values: number[]) => values.reduce((sum, value) => sum + value, 0) / values.length;
/**
 * Goes place by place, so a shape that has moved counts even if it gives the same light. Places
 * missing in b count as dark.
 */
const difference = (a: number[], b: number[]) => mean(a.map((light, at) => Math.abs(light - (b[at] ?? 0))));

/**
 * Besides plain shapes it has a scaled group, in which the stroke of 6 comes out 3 wide, and a
 * script that would change the page's title, which the end of the test looks at.
 */
const traced = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 24 24" fill="none" stroke="#ffffff" stroke-width="2">
  <script>document.title = 'Stolen'</script><image href="http://192.0.2.1/spy.png" width="9" height="9"/>
  <g transform="translate(2 3) scale(.5)"><path stroke-width="6" d="M4 4h14v12H4z"/></g>
  <path fill="#ffcc00" fill-rule="evenodd" stroke="none" d="M14 2h8v8h-8zM16 4v4h4v-4z"/><circle cx="7" cy="18" r="4"/>
  <path d="M14 22v-8h3a2 2 0 0 1 0 4h-3l6 4"/></svg>`;

test("a drawing looks the same on its sheet, on a macro's key, in a second window and in the saved show", async () => {
  const home = temporaryFolder();
  // Node takes the home folder from HOME, or from USERPROFILE on Windows. With both set, what is
  // saved there goes into a folder that is removed with the test.
  const application = await startApplication({ environment: { HOME: home, USERPROFILE: home } });
  const page = await application.window();
  await page.until(isReady);
  await page.evaluate('kestrane.openWindow()');
  const second = await application.window('window-2');
  await second.until(isReady);

  await page.click(control('global:edit'));
  await page.click('.playback.empty');
  // The right select is known by its fourth option. Setting a value from a script raises no event,
  // so the change has to be announced by hand.
  await page.evaluate(`(() => {
    const type = [...document.querySelectorAll('[role="dialog"] select')].find(({ options }) => options[3]?.value === 'macro');
    type.value = 'macro';
    type.dispatchEvent(new Event('change', { bubbles: true }));
  })()`);
  await page.click('.button-image-fold');
  await importSvg(page, 'words.svg', '<svg><text>GO</text></svg>');
  await page.until(
    `document.querySelector('.button-image-problem')?.textContent.includes('Export text as paths first.')`,
  );

  // A picture from elsewhere, and an arrow of our own.
  await importSvg(page, 'Traced.svg', traced);
  await page.until(`document.querySelector('.reuse-drawing').textContent.includes('Traced')`);
  const preview = '.button-image-preview img';
  // Expects an open editor and leaves it closed, with its drawing saved to the preview. With a
  // picture from before, the editor must also show that one unchanged.
  const compare = async (before?: number[]) => {
    await page.until(`document.querySelector('.drawing-editor .primary')?.disabled === false`);
    // What is ready is painted with the next frame, and once more when the sheet has its size.
    await page.evaluate('new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done)))');
    // Measured before saving, because the canvas goes away with the editor.
    const drawn = await look(page, '.drawing-area .lower-canvas');
    // A mean of 0.03 over 1600 places is as much as 48 places that are wholly wrong, which leaves
    // room for soft edges.
    if (before) expect(difference(drawn, before)).toBeLessThan(0.03);
    await page.choose('Save Drawing');
    await page.until(`!document.querySelector('.drawing-editor')`);
    expect(difference(drawn, await look(page, preview, 200))).toBeLessThan(0.03);
    // So small that a line is no wider than a pixel, it still gives as much light.
    expect(Math.abs(mean(drawn) - mean(await look(page, preview, 40)))).toBeLessThan(0.06);
  };
  const imported = await look(page, preview, 200);
  // Two empty pictures would match as well, so there has to be light in it first.
  expect(mean(imported)).toBeGreaterThan(0.2);
  await page.choose('Draw');
  await compare(imported);
  await page.click('[aria-label="Remove image"]');
  await page.choose('Draw');
  await page.until(`document.querySelector('.drawing-editor .primary')?.disabled === false`);
  expect(await inspect(page)).toEqual([]);
  await page.choose('Line');
  await page.click('[aria-label="Dashed"]');
  await drag(page, [200, 200], [600, 240]);
  await compare();
  await page.choose('Save');
  await said(page, 'Updated playback 2');

  // The picture is encoded in its own address. Decoded, it can be searched for attributes and
  // compared as a whole.
  const shown = (of: Page) => of.evaluate<string>(`decodeURIComponent(document.querySelector('${key}').src)`);
  await second.until(`document.querySelector('${key}')`);
  const drawing = await shown(page);
  expect(drawing).toContain('stroke-dasharray="48 28.8"');
  expect(await shown(second)).toBe(drawing);

  await page.press('Control+s');
  await page.choose('Save');
  await said(page, 'Saved show to');
  const status = await page.evaluate<string>(`document.querySelector('.topbar-status').textContent`);
  // The path is read from the status and may contain spaces, as the pattern runs on to the last
  // ".json".
  const saved = JSON.parse(readFileSync(/Saved show to (\S.*\.json)/.exec(status)?.[1] ?? '', 'utf8'));
  // On its way to another desk somebody has put more into the drawings.
  const stolen = `document.title = 'Stolen'`;
  for (const stored of saved.buttonDrawings) {
    // A replace with a string changes the first match only, which for "<svg " is the root. The
    // single quotes in the script let it stand inside the double quotes of onload.
    stored.svg = stored.svg
      .replace('<svg ', `<svg onload="${stolen}" `)
      .replace(
        '</svg>',
        `<script>${stolen}</script><image href="http://192.0.2.1/spy.png" width="9" height="9"/></svg>`,
      );
  }
  await openShow(page, saved);
  await page.until(`document.querySelector('${key}')`);
  // Equal to the text from before the additions, so none of them has reached the key.
  expect(await shown(page)).toBe(drawing);
  expect(await page.evaluate('document.title')).not.toBe('Stolen');
});
