/*
 * Takes scenes and drawings through the running application by its own window, and checks the
 * outcome outside of it: in an MVR file read back, in a PDF on the disk and in Art-Net packets.
 * The first test is one long session in which later steps start from what earlier ones left, so
 * positions, selection and undo history matter for what follows. The second opens a show with a
 * foreign sheet, then has the sheets drawn anew and exported. A temporary home folder receives
 * what the Save dialogs write.
 */
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { expect, test, vi } from 'vitest';
import { at, model, readRig, testFixtureType, testLayer, testMvr } from '../domain/mvr/test-rig';
import { createNewShow } from '../domain/show-file/new-show';
import { testRig } from '../domain/testing/drawn-rig';
import { collectPackets, startApplication, temporaryFolder } from './application';
import { inspect } from './inspection';
import { openShow } from './open-show';
import type { Page } from './page';

/**
 * JSON.stringify makes the text a quoted literal, so quotes in it can't break the expression. The
 * status line only has to contain it.
 */
const said = (page: Page, text: string) =>
  page.until(`document.querySelector('.topbar-status').textContent.includes(${JSON.stringify(text)})`);

/**
 * Gives the source of an expression, not an element: it is evaluated anew in the page, so it also
 * finds a field that was drawn again. The label goes between single quotes and must not contain
 * one.
 */
const field = (label: string) =>
  `[...document.querySelectorAll('.scene-props .field')].find(({ firstChild }) => firstChild.textContent === '${label}').querySelector('input')`;

async function fill(page: Page, label: string, text: string): Promise<void> {
  await page.until(field(label));
  // Selecting the old text lets the typed one replace it.
  await page.evaluate(`${field(label)}.focus(), ${field(label)}.select()`);
  await page.type(text);
  await page.press('Enter');
}

/** A truss at 5 m with a lamp on address 40, 2 m to the right of its middle. */
const plan = testMvr({
  aux: '<Position uuid="front" name="Front"/>',
  layers: testLayer(
    `<Truss uuid="truss" name="Front truss">${at(0, 0, 5000)}<Geometries>${model('truss.glb')}</Geometries></Truss>
     <Fixture uuid="lamp" name="Key light">${at(2000, 0, 5000)}
     <GDTFSpec>Spot.gdtf</GDTFSpec><GDTFMode>Standard</GDTFMode><Position>front</Position>
     <Addresses><Address break="0">40</Address></Addresses><FixtureID>101</FixtureID></Fixture>`,
    'Rig',
  ),
  files: [{ name: 'Spot.gdtf', data: testFixtureType('spot') }],
});

test('the plan of an office stands on the stage, lights, is changed and goes back', async () => {
  const home = temporaryFolder();
  const packets = await collectPackets(6454, '127.0.0.83');
  const application = await startApplication({ environment: { HOME: home, USERPROFILE: home } });
  const page = await application.window();
  await page.until(`document.querySelector('.playback') && !document.querySelector('#kestrane-startup-splash')`);
  const show = createNewShow();
  const [route] = show.dmxUniverses[0]?.outputRoutes ?? [];
  if (route) Object.assign(route, { targetHost: '127.0.0.83', broadcast: false });
  await openShow(page, { ...show, name: 'Tour' });

  await page.click('[data-midi-control="workspace:rig-drawings"]');
  await page.until(`document.querySelector('.rig-workspace [role=tab]')`);
  await page.choose('Scene');
  const file = path.join(temporaryFolder(), 'plan.mvr');
  writeFileSync(file, plan);
  const chooser = `document.querySelector('.rig-workspace input[accept=".mvr,.zip"]')`;
  await page.until(chooser);
  // The DevTools protocol needs a handle on the input, not its value: evaluating gives an
  // objectId, and through it the file is set without a dialog.
  const { result } = await page.send<{ result: { objectId: string } }>('Runtime.evaluate', { expression: chooser });
  await page.send('DOM.setFileInputFiles', { files: [file], objectId: result.objectId });
  // Truss and lamp are the two nodes, one of them an object and the other a fixture.
  await said(page, 'Imported 2 MVR scene nodes, 1 physical objects, 1 fixture placements, and 1 GDTF mode');
  expect(await inspect(page)).toEqual([]);

  // One Undo takes all of it back.
  await page.press('Control+z');
  await page.until(`!document.querySelector('.scene-tree').textContent.includes('Front truss')`);
  await page.press('Control+Shift+z');
  await page.until(`document.querySelector('.scene-tree').textContent.includes('101.Key light')`);

  // The picture of the stage is sorted by layers, and one that is renamed keeps what is on it.
  await page.click('.scene-row.object-row');
  await page.until(`document.querySelector('[title="Edit Layers"]')`);
  await page.click('[title="Edit Layers"]');
  await page.until(`document.querySelector('[aria-label="Layer name"]')`);
  expect(await inspect(page)).toEqual([]);
  await page.evaluate(`document.querySelector('[aria-label="Layer name"]').select()`);
  await page.type('Steel');
  await page.choose('Save Layers');
  await said(page, 'Updated scene layers');
  // textContent joins neighbouring pieces without a space, which is why the new name runs straight
  // into the word after it.
  await page.until(`document.querySelector('.scene-tree').textContent.includes('SteelLayer2')`);

  // From the shelf comes a drum kit; the truss is chosen with the keyboard, and turned.
  await page.choose('Add Object');
  await page.until(`document.activeElement.type === 'search'`);
  await page.type('drum');
  // The grid must have shrunk to the two hits first, or the last key could be another object.
  await page.until(`document.querySelectorAll('.scene-library-grid > .key').length === 2`);
  expect(await inspect(page)).toEqual([]);
  await page.click('.scene-library-grid > .key:last-child');
  await said(page, 'Added Drum Kit as an embedded GLB model');
  // Once the focus is back on the key that opened the library, it can't be drawn away from the
  // field that is filled next.
  await page.until(`document.activeElement.textContent === 'Add Object'`);
  // The kit just added is still the selected object, so this sets its depth, 2 m to the back.
  await fill(page, 'Z m', '-2');
  const row = `[...document.querySelectorAll('.scene-row')].find(({ textContent }) => textContent.startsWith('Front truss'))`;
  await page.evaluate(`document.querySelector('.scene-tree').focus()`);
  await page.press('End');
  // From the last row upwards until the mark stands on the truss. The limit of 20 keeps a list
  // without that row from holding up the test for good.
  for (let step = 0; step < 20 && !(await page.evaluate(`${row}?.matches('.reached')`)); step += 1) {
    await page.press('ArrowUp');
  }
  await page.press(' ');
  // The turn changes the first twelve numbers of the matrix but not the place, so the export still
  // has the truss at 0, 5, 0.
  await fill(page, 'Rotate Y °', '90');
  expect(await inspect(page)).toEqual([]);
  // Beside a chosen lamp, its fields would seem to be the lamp's.
  await page.click('.scene-row.fixture-row');
  await page.until(`!document.querySelector('.scene-props')`);

  await page.choose('Export MVR');
  await page.choose('Save');
  await said(page, 'Exported an MVR 1.6 rig package');
  const written = await readRig(readFileSync(path.join(home, 'Tour.mvr')));
  // Numbers 12 to 14 of the matrix are the place in metres with Y up: the 5000 mm of height in the
  // plan arrive as Y = 5.
  const places = written.showObjects.map(({ name, matrix }) => [name, matrix.slice(12, 15).map(Math.round)]);
  expect(places).toEqual([
    ['Front truss', [0, 5, 0]],
    ['Drum Kit', [0, 0, -2]],
  ]);

  // Beside the 3D view both come into line: the audience is where Z grows.
  await page.click('[data-midi-control="workspace:visualiser"]');
  await page.choose('3D');
  await page.choose('Edit Scene');
  // The event can't be cancelled, so dispatchEvent returns true and the wait ends after a single
  // click. While the row is missing the result is undefined, and it is tried again.
  const choose = (name: string, ctrlKey = false) =>
    page.until(`(() => {
      const row = [...document.querySelectorAll('.scene-row.object-row')].find((row) => row.textContent.startsWith('${name}'));
      return row?.dispatchEvent(new MouseEvent('click', { bubbles: true, ctrlKey: ${ctrlKey} }));
    })()`);
  // The truss is at Z 0 and the kit at -2. Back takes the smaller one, so the truss goes to -2;
  // Front takes the larger one, so the kit goes to 0.
  for (const [key, moved, depth] of [
    ['Back', 'Front truss', '-2'],
    ['Front', 'Drum Kit', '0'],
  ] as const) {
    await choose('Front truss');
    await choose('Drum Kit', true);
    await page.click(`.scene-align [title="${key}"]`);
    // Selected alone, so that the field shows the depth of this object and not of both.
    await choose(moved);
    await page.until(`${field('Z m')}?.value === '${depth}'`);
    // Puts the object back, since the second round counts on 0 and -2 again.
    await page.press('Control+z');
  }

  await page.click('[data-midi-control="workspace:fixtures"]');
  await page.click('[data-midi-control="fixture:101:select"]');
  await page.choose('Locate');
  // Byte 18 is DMX channel 1, so 18 + 39 is channel 40, the address that the lamp has in the plan.
  await expect.poll(() => packets.at(-1)?.[18 + 39]).toBe(255);
});

test('the crew gets its sheets on paper, and a stranger gets nothing run', async () => {
  const home = temporaryFolder();
  const application = await startApplication({ environment: { HOME: home, USERPROFILE: home } });
  const page = await application.window();
  await page.until(`document.querySelector('.playback') && !document.querySelector('#kestrane-startup-splash')`);
  const show = testRig();
  // Two ways of running something are in it, an attribute and a script element; either would leave
  // the variable ran on the top window.
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 420 297" width="420mm" height="297mm" onload="top.ran=1">
    <script>top.ran = 1</script><text y="50">Strange</text></svg>`;
  const sheet = { id: 'strange', positionId: 'position-2', name: 'Strange', fixtureCount: 1, scale: 50, svg };
  await openShow(page, { ...show, rigDrawings: { ...show.rigDrawings, sheets: [sheet] } });

  await page.click('[data-midi-control="workspace:rig-drawings"]');
  // 420 mm are about 1587 CSS pixels, so a width above 1000 means that the sheet has been loaded
  // as an image in its full size.
  await page.until(`document.querySelector('.sheet-well img')?.naturalWidth > 1000`);
  // An image runs no scripts, and its elements aren't part of the page: ran stays undefined and
  // nothing with onload is found.
  expect(await page.evaluate(`[typeof ran, document.querySelectorAll('.rig-workspace [onload]').length]`)).toEqual([
    'undefined',
    0,
  ]);
  expect(await inspect(page)).toEqual([]);
  await page.choose('Generate Rig Drawings');
  await said(page, 'Generated 7 rig drawings in the background');
  await page.until(`document.querySelectorAll('.sheet-row:not(.stale)').length === 7`);

  await page.click('.sheet-details-key');
  await page.click('.rig-workspace [role=tab]:last-child');
  await page.until(`document.querySelector('.drawing-settings')`);
  expect(await inspect(page)).toEqual([]);

  await page.choose('Drawings');
  await page.click('[title="Export"]');
  await page.choose('All PDF');
  // A document is made at a low priority, so that the lamps come first. On a busy computer it takes its time.
  await vi.waitFor(() => page.choose('Save'), { timeout: 60_000 });
  const file = path.join(home, 'Winter-Crossing-Rig-Drawings.pdf');
  // latin1 turns each byte into one character, so the binary parts can't spoil the search. A file
  // that isn't there yet reads as empty.
  const read = () => (existsSync(file) ? readFileSync(file, 'latin1') : '');
  // The end mark of a PDF: before it is written, pages could still be missing.
  await expect.poll(() => read().includes('%%EOF'), { timeout: 20_000 }).toBe(true);
  // A3 across is 420 × 297 mm, or about 1191 × 842 points. There is one such box for each of the
  // seven sheets.
  const pages = read().match(/\/MediaBox \[0 0 1191[.\d]* 84[12][.\d]*\]/g);
  expect(pages).toHaveLength(7);
});
