/*
 * Brings fixture types into the running application from GDTF files and from a PDF manual, and
 * follows them through the library and the patch. Two tests write their own small input, a bar of
 * three cells and a manual of five lines; the group at the end uses files on disk and is skipped
 * without them. Where light is checked, `sendLightTo` adds a local address as a destination and
 * the newest packet collected there is compared byte by byte. The expected bytes depend on the
 * lamps patched before, beginning with the one of the new show.
 */
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { describe, expect, test } from 'vitest';
import { writeZipArchive } from '../domain/core/zip';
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
  // Picks the file input of the dialog by the exact extension it accepts, such as `.pdf`, so the
  // caller's file name decides which one is filled.
  const input = `document.querySelector('[role="dialog"] input[type=file][accept="${path.extname(file)}"]')`;
  await page.until(input);
  const { result } = await page.send<{ result: { objectId: string } }>('Runtime.evaluate', { expression: input });
  // A bare name is looked up in `folder`, while `path.resolve` keeps an absolute path as it is.
  await page.send('DOM.setFileInputFiles', { files: [path.resolve(folder, file)], objectId: result.objectId });
}

/** Besides where a new show sends it. */
async function sendLightTo(page: Page, address: string): Promise<void> {
  await page.choose('Universe Routing');
  await page.choose('Add Destination');
  await page.until(`document.querySelector('[role="dialog"] .field input')`);
  await page.evaluate(
    `[...document.querySelectorAll('[role="dialog"] .field')].find(({ textContent }) => textContent.startsWith('IP')).querySelector('input').select()`,
  );
  await page.type(address);
  await page.press('Enter');
  // It says 2/2 because the new show's own destination stays and this one is added.
  await said(page, 'Output sent 2/2');
}

/** A dimmer at the fixture's own address, and cells of three colours in a DMX break of their own. */
function writeBarFile(): string {
  const channel = (dmxBreak: number, offset: number, geometry: string, attribute: string) =>
    `<DMXChannel DMXBreak="${dmxBreak}" Offset="${offset}" Geometry="${geometry}"><LogicalChannel Attribute="${attribute}"><ChannelFunction Attribute="${attribute}"/></LogicalChannel></DMXChannel>`;
  // A matrix without rotation; `x` moves the part along the first axis.
  const place = (x: number) => `{1,0,0,${x}}{0,1,0,0}{0,0,1,0}{0,0,0,1}`;
  // The cells lie at 0, 0.1 and 0.2 and begin at channels 1, 4 and 7 of break 2, three channels
  // apart for red, green and blue.
  const cells = [0, 1, 2].map(
    (cell) =>
      `<GeometryReference Name="Cell ${cell + 1}" Geometry="Pixel" Position="${place(cell / 10)}"><Break DMXBreak="2" DMXOffset="${1 + 3 * cell}"/></GeometryReference>`,
  );
  // Described once for `Pixel`, which the three references repeat, so three channels here become
  // nine in the patch.
  const colours = ['R', 'G', 'B'].map((colour, index) => channel(2, index + 1, 'Pixel', `ColorAdd_${colour}`));
  const description = `<GDTF DataVersion="1.2"><FixtureType Manufacturer="Acme" Name="Bar" FixtureTypeID="1"><Geometries><Geometry Name="Body" Position="${place(0)}">${cells.join('')}</Geometry><Beam Name="Pixel" Position="${place(0)}"/></Geometries><DMXModes><DMXMode Name="Pixels" Geometry="Body"><DMXChannels>${channel(1, 1, 'Body', 'Dimmer')}${colours.join('')}</DMXChannels></DMXMode></DMXModes></FixtureType></GDTF>`;
  const file = path.join(temporaryFolder(), 'bar.gdtf');
  writeFileSync(file, writeZipArchive([{ name: 'description.xml', data: description }]));
  return file;
}

test('a bar of cells is corrected, patched with an address for each DMX break, and lit cell by cell', async () => {
  const packets = await collectPackets(6454, '127.0.0.62');
  const application = await startApplication();
  const page = await application.window();
  await page.until(`document.querySelector('.playback') && !document.querySelector('#kestrane-startup-splash')`);
  await page.click(control('workspace:patch'));
  await page.choose('Fixture Library');
  await page.choose('Add Fixture Type');
  await chooseFile(page, writeBarFile());
  await page.until(`document.querySelector('.mode-check')`);
  await page.choose('Save');
  await said(page, 'Saved fixture type Acme Bar');

  await page.click('.library-filters input');
  await page.type('bar');
  await page.until(`document.querySelectorAll('.library-table [data-place]').length === 1`);
  await page.click('[title="Edit fixture details"]');
  await page.choose('Edit Layout');
  expect(await inspect(page)).toEqual([]);
  await page.choose('Mirror X');
  await page.choose('Save');
  await page.until(`document.querySelector('[role="dialog"]').textContent.includes('Updated Acme Bar')`);
  await page.choose('Cancel');

  await page.click('.library-fixture');
  await page.click('[title="Edit Pixels"]');
  await page.click('[aria-label="Advanced"]');
  expect(await inspect(page)).toEqual([]);
  await page.click('.mode-attribute .attribute-name > input');
  await page.press('Control+a');
  // The new name must arrive at the console: the dimmer is later pressed as `Master maximum`.
  await page.type('Master');
  await page.choose('Save');
  await page.until(`document.querySelector('[role="dialog"]').textContent.includes('Saved fixture type')`);
  await page.choose('Cancel');

  await page.click('[title="Patch Pixels"]');
  await page.click('.patch-fields input');
  await page.press('Control+a', '2', 'Enter');
  await said(page, 'Patched 2');
  // Each bar takes 1 channel for break 1 and 9 for break 2: 17 and 18 to 26, then 27 and 28 to 36.
  // The last two rows are read, since the show had a lamp before these.
  expect(
    await page.evaluate(`[...document.querySelectorAll('.patch-footprint')].slice(-2).map((cell) => cell.textContent)`),
  ).toEqual(['1.17 - 1.17, 1.18 - 1.26', '1.27 - 1.27, 1.28 - 1.36']);
  await sendLightTo(page, '127.0.0.62');
  await page.click('[aria-label="Close Patch"]');

  // Number 1 is the lamp of the new show and 2 the first bar, so 3 is the second bar, at 27 to 36.
  await page.click(control('fixture:3:select'));
  await page.click(control('attribute-bank:dimmer'));
  await page.click('[aria-label="Master maximum"]');
  // The layout was mirrored, so the last cell lies on the left.
  await page.choose('All');
  await page.click('[data-cell]:last-of-type');
  await page.click(control('attribute-bank:colour'));
  await page.click('.colour-channels input[type="number"]');
  await page.press('Control+a');
  await page.type('100');
  await page.press('Enter');
  // Cells without a colour of their own are white.
  const lamp = () => packets.at(-1)?.toString('hex', 18 + 26, 18 + 36);
  // Ten bytes from channel 27: the dimmer, two white cells and the third cell in red. The spaces
  // are there for reading and are removed before the comparison.
  await expect.poll(lamp).toBe('ff ffffff ffffff ff0000'.replaceAll(' ', ''));
});

test('a manual becomes a lamp of the library, which is patched from there', async () => {
  const application = await startApplication();
  const page = await application.window();
  await page.until(`document.querySelector('.playback') && !document.querySelector('#kestrane-startup-splash')`);
  await page.click(control('workspace:patch'));
  await page.choose('Fixture Library');
  await page.choose('Add Fixture Type');
  const manual = path.join(temporaryFolder(), 'storm.pdf');
  const lines = ['Storm 3', '3 CH Function', '1 Dimmer 000-255', '2 Pan 000-255', '3 Tilt 000-255'];
  // Each line stands 20 lower than the one before: 500, 480, 460, 440 and 420.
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
      // The copy into a new `Uint8Array` has a buffer of exactly the file's length, which is
      // handed on below; the one behind a Node `Buffer` may be shared and larger.
      const bytes = new Uint8Array(readFileSync(path.join(folder, name)));
      try {
        const fixture = await readGdtfFile({ name, arrayBuffer: async () => bytes.buffer });
        const modes = fixture.modes.map(({ name: mode }) => mode);
        return createPersonalitiesFromGdtf(fixture, modes).map(({ mode, footprint }) => `${mode}: ${footprint}`);
      } catch (error) {
        // A refused file gives its reason as the result; a thrown error would reject `Promise.all`
        // and hide the other files.
        return String(error);
      }
    };
    const files = readdirSync(folder).filter((name) => name.endsWith('.gdtf'));
    const results = Object.fromEntries(await Promise.all(files.map(async (name) => [name, await read(name)])));
    // Compares the whole folder, so another `.gdtf` file in it fails the test until it is listed
    // here. The order of the modes counts, that of the files does not.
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
    // The refused file comes first to show that the dialog stays usable and takes the next one.
    await chooseFile(page, 'XMLBroken.gdtf');
    await page.until(`document.querySelector('[role="alert"]')?.textContent.includes('could not be parsed')`);
    await chooseFile(page, 'allWorking.gdtf');
    await page.until(`document.querySelector('.mode-check')`);
    expect(await inspect(page)).toEqual([]);
    await page.choose('Save');
    await said(page, 'Saved fixture type');

    // The dialog that asked for it has it chosen.
    await page.click('.patch-fields input');
    await page.press('Control+a', '1', '0', 'Enter');
    await said(page, 'Patched 10');
    await sendLightTo(page, '127.0.0.61');
    await page.click('[aria-label="Close Patch"]');

    // The second of them, which begins behind the lamp of the new show and the first.
    await page.click(control('fixture:3:select'));
    // Where a channel has several functions, the value is how far into the chosen one it goes.
    for (const [bank, name, percent, choice] of [
      ['position', 'Pan', '25'],
      ['position', 'Tilt', '75'],
      ['beam', 'Zoom', '40'],
      ['gobo', 'Gobo 1', '100'],
      ['shape', 'Prism 1', '60'],
      ['dimmer', 'Shutter 1 Strobe', '100', 'attribute:strobe:function:4'],
      ['dimmer', 'Dimmer', '100'],
    ] as const) {
      await page.click(control(`attribute-bank:${bank}`));
      // Only the strobe row has a choice. It must be made before the value is typed, since the
      // percentage is measured within the chosen function.
      if (choice) await page.click(control(choice));
      await page.click(`:is([aria-label="${name} exact value"], [aria-label="${name} exact range value"])`);
      await page.press('Control+a');
      await page.type(percent);
      await page.press('Enter');
    }
    /** By the channels of the lamp's manual. */
    const channels = () => {
      // Before this lamp lie 18 bytes ahead of the channels, 16 channels of the new show's lamp
      // and 32 of the first one patched, so it starts at byte 66 and ends before 98.
      const lamp = packets.at(-1)?.subarray(18 + 16 + 32, 18 + 16 + 64);
      // The numbers count from 1, the bytes from 0. Without a packet the values are undefined and
      // the poll tries again.
      const at = (...numbers: number[]) => numbers.map((number) => lamp?.[number - 1]);
      return {
        ...{ pan: at(26, 27), tilt: at(28, 29), zoom: at(22), gobo: at(11), prism: at(15) },
        ...{ shutter: at(7), dimmer: at(8, 9) },
      };
    };
    // Pan at 25 per cent of 65535 is 16384, high byte 64 and low byte 0; tilt at 75 per cent is
    // 49151, so 191 and 255. Zoom at 40 per cent of 255 is 102. Shutter reaches just 103 at 100
    // per cent, because its value counts within the chosen function.
    await expect.poll(channels).toEqual({
      ...{ pan: [64, 0], tilt: [191, 255], zoom: [102], gobo: [71], prism: [153] },
      ...{ shutter: [103], dimmer: [255, 255] },
    });
  });
});
