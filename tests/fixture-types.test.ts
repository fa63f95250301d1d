import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { describe, expect, test } from 'vitest';
import { testPdf } from '../domain/fixtures/manuals/test-pdf';
import { readGdtfFile } from '../domain/gdtf/archive';
import { createPersonalitiesFromGdtf } from '../domain/gdtf/fixture-types';
import { collectPackets, startApplication, temporaryFolder } from './application';
import { inspect } from './inspection';
import type { Page } from './page';

/** Fixture files of makers, which are not part of the project. */
const folder = path.resolve('../shared/files');

const control = (id: string) => `[data-midi-control="${id}"]`;

const said = (page: Page, text: string) =>
  page.until(`document.querySelector('.topbar-status').textContent.includes(${JSON.stringify(text)})`);

async function chooseFile(page: Page, file: string): Promise<void> {
  const input = `document.querySelector('[role="dialog"] input[type=file][accept="${path.extname(file)}"]')`;
  await page.until(input);
  const { result } = await page.send<{ result: { objectId: string } }>('Runtime.evaluate', { expression: input });
  await page.send('DOM.setFileInputFiles', { files: [path.resolve(folder, file)], objectId: result.objectId });
}

test('a manual becomes a lamp of the library, which is patched from there', async () => {
  const application = await startApplication();
  const page = await application.window();
  await page.until(`document.querySelector('.playback') && !document.querySelector('#kestrane-startup-splash')`);
  await page.click(control('workspace:patch'));
  await page.choose('Fixture Library');
  await page.choose('Add Fixture Type');
  const manual = path.join(temporaryFolder(), 'storm.pdf');
  const lines = ['Storm 3', '3 CH Function', '1 Dimmer 000-255', '2 Pan 000-255', '3 Tilt 000-255'];
  writeFileSync(manual, testPdf([{ cells: lines.map((line, index) => [50, 500 - 20 * index, line]) }]));
  await chooseFile(page, manual);
  await page.until(`document.querySelector('.mode-check')`);
  expect(await inspect(page)).toEqual([]);
  await page.choose('Save');
  await said(page, 'Imported 1 PDF manual personality for Manual import Storm 3');

  await page.click('.library-filters input');
  await page.type('storm');
  await page.until(`document.querySelectorAll('.library-table [data-place]').length === 1`);
  await page.click('.library-fixture');
  expect(await inspect(page)).toEqual([]);
  await page.click('.library-mode .key');
  await page.choose('Patch Fixtures');
  await said(page, 'Patched 1 Storm 3');
});

describe.skipIf(!existsSync(folder))('the files of makers', () => {
  test('are read, or refused with the reason', async () => {
    const read = async (name: string) => {
      const bytes = new Uint8Array(readFileSync(path.join(folder, name)));
      try {
        const fixture = await readGdtfFile({ name, arrayBuffer: async () => bytes.buffer });
        const modes = fixture.modes.map(({ name: mode }) => mode);
        return createPersonalitiesFromGdtf(fixture, modes).map(({ mode, footprint }) => `${mode}: ${footprint}`);
      } catch (error) {
        return String(error);
      }
    };
    const files = readdirSync(folder).filter((name) => name.endsWith('.gdtf'));
    const results = Object.fromEntries(await Promise.all(files.map(async (name) => [name, await read(name)])));
    expect(results).toEqual({
      'LED_PAR_64_RGBW.gdtf': ['Default: 5'],
      'WrongDmxValue.gdtf': ['mode 2: 19', 'mode 6: 37', 'mode 1: 35', 'mode 3: 14', 'mode 4: 9', 'mode 5: 35'],
      'XMLBroken.gdtf': 'Error: The GDTF description.xml could not be parsed.',
      'allWorking.gdtf': ['Standard Mode (32 ch): 32'],
      'virtual_channel.gdtf': ['Default: 2'],
    });
  });

  test('become lamps that do what their faders say', async () => {
    const packets = await collectPackets(6454, '127.0.0.61');
    const application = await startApplication();
    const page = await application.window();
    await page.until(`document.querySelector('.playback') && !document.querySelector('#kestrane-startup-splash')`);
    await page.click(control('workspace:patch'));

    await page.choose('Patch Fixture');
    await chooseFile(page, 'XMLBroken.gdtf');
    await page.until(`document.querySelector('[role="alert"]')?.textContent.includes('could not be parsed')`);
    await chooseFile(page, 'allWorking.gdtf');
    await page.until(`document.querySelector('.mode-check')`);
    expect(await inspect(page)).toEqual([]);
    await page.choose('Save');
    await said(page, 'Saved fixture type');

    await page.choose('Patch Fixture');
    await page.until(`document.activeElement.type === 'search'`);
    await page.type('32 ch');
    await page.until(`document.querySelectorAll('.mode-table [data-personality]').length === 1`);
    await page.choose('Select');
    await page.click('.patch-fields input');
    await page.press('Control+a', '1', '0', 'Enter');
    await said(page, 'Patched 10');
    await page.choose('Universe Routing');
    await page.choose('Add Destination');
    await page.until(`document.querySelector('[role="dialog"] .field input')`);
    await page.evaluate(
      `[...document.querySelectorAll('[role="dialog"] .field')].find(({ textContent }) => textContent.startsWith('IP')).querySelector('input').select()`,
    );
    await page.type('127.0.0.61');
    await page.press('Enter');
    await said(page, 'Output sent 2/2');
    await page.click('[aria-label="Close Patch"]');

    // The second of them, which begins behind the lamp of the new show and the first.
    await page.click(control('fixture:3:select'));
    for (const [bank, name, percent] of [
      ['position', 'Pan', '25'],
      ['position', 'Tilt', '75'],
      ['beam', 'Zoom', '40'],
      ['gobo', 'Gobo 1', '20'],
      ['shape', 'Prism 1', '60'],
      ['dimmer', 'Shutter / Strobe', '10'],
      ['dimmer', 'Dimmer', '100'],
    ] as const) {
      await page.click(control(`attribute-bank:${bank}`));
      await page.click(`[aria-label="${name} exact value"]`);
      await page.press('Control+a');
      await page.type(percent);
      await page.press('Enter');
    }
    /** By the channels of the lamp's manual. */
    const channels = () => {
      const lamp = packets.at(-1)?.subarray(18 + 16 + 32, 18 + 16 + 64);
      const at = (...numbers: number[]) => numbers.map((number) => lamp?.[number - 1]);
      return {
        ...{ pan: at(26, 27), tilt: at(28, 29), zoom: at(22), gobo: at(11), prism: at(15) },
        ...{ shutter: at(7), dimmer: at(8, 9) },
      };
    };
    await expect.poll(channels).toEqual({
      ...{ pan: [64, 0], tilt: [191, 255], zoom: [102], gobo: [51], prism: [153] },
      ...{ shutter: [26], dimmer: [255, 255] },
    });
  });
});
