// Fixture files in the whole application: from the moment at which a file is chosen until its modes can be, and how long
// the page answers nobody meanwhile, and when the modes are imported and patched. And a large library: how long it takes
// to open its tab, to search in it, and what the first and the last of 40 more lamps cost.

import { randomBytes } from 'node:crypto';
import { mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { writeZipArchive, type ZipItem } from '../domain/core/zip';
import { chooseFile, end, evaluate, folder, press, print, send, start, until, userData } from './application';

interface Size {
  modes: number;
  channels: number;
  gobos: number;
  goboBytes: number;
  models: number;
  modelBytes: number;
}

const sets = Array.from(
  { length: 12 },
  (_, index) => `<ChannelSet Name="Place ${index + 1}" DMXFrom="${index * 20}/1" WheelSlotIndex="${index + 1}"/>`,
).join('');

/** Every twelfth is a gobo wheel. */
const channel = (index: number) => {
  const [name, wheel] = index % 12 === 0 ? [`Gobo${index}`, 'Gobos'] : [`Control${index}`, ''];
  return `<DMXChannel DMXBreak="1" Geometry="Head" Highlight="0/1" Offset="${index + 1}">
  <LogicalChannel Attribute="${name}" DMXChangeTimeLimit="0.000000" Master="None" MibFade="0.000000" Snap="No">
  <ChannelFunction Attribute="${name}" DMXFrom="0/1" Name="Select" PhysicalFrom="0" PhysicalTo="1" Wheel="${wheel}">${sets}</ChannelFunction>
  <ChannelFunction Attribute="${name}Shake" DMXFrom="240/1" Name="Shake" PhysicalFrom="0" PhysicalTo="1" Wheel="${wheel}"/>
  </LogicalChannel></DMXChannel>`;
};

function writeFixture(name: string, size: Size): string {
  const repeat = (count: number, item: (index: number) => string) =>
    Array.from({ length: count }, (_, i) => item(i)).join('');
  const channels = repeat(size.channels, channel);
  const description = `<GDTF DataVersion="1.2"><FixtureType Name="${name}" Manufacturer="Bench" FixtureTypeID="${name}">
    <Wheels><Wheel Name="Gobos">${repeat(size.gobos, (index) => `<Slot Name="Gobo ${index + 1}" MediaFileName="${index}"/>`)}</Wheel></Wheels>
    <Models>${repeat(size.models, (index) => `<Model Name="${index}" File="${index}" Length="1" Width="1" Height="1"/>`)}</Models>
    <Geometries><Geometry Name="Base"><Beam Name="Head"/></Geometry></Geometries>
    <DMXModes>${repeat(size.modes, (index) => `<DMXMode Name="Mode ${index}" Geometry="Base"><DMXChannels>${channels}</DMXChannels></DMXMode>`)}</DMXModes>
    </FixtureType></GDTF>`;
  const files = (count: number, pattern: string, bytes: number): ZipItem[] =>
    Array.from({ length: count }, (_, index) => ({ name: pattern.replace('*', `${index}`), data: randomBytes(bytes) }));
  const place = join(folder, `${name}.gdtf`);
  const archive = writeZipArchive([
    { name: 'description.xml', data: description },
    ...files(size.gobos, 'wheels/*.png', size.goboBytes),
    ...files(size.models, 'models/gltf/*.glb', size.modelBytes),
  ]);
  writeFileSync(place, archive);
  if (size !== head) {
    const sizes = [(archive.length / 1e6).toFixed(1), (description.length / 1e3).toFixed(0)];
    console.log(`# ${name}: ${sizes[0]} MB, description of ${sizes[1]} KB`);
  }
  return place;
}

const typical = { modes: 4, channels: 37, gobos: 14, goboBytes: 40_000, models: 4, modelBytes: 400_000 };
const largest = { modes: 20, channels: 204, gobos: 16, goboBytes: 499_000, models: 6, modelBytes: 3_999_000 };
/** Its gobos stand in several hundred records, as those of a moving head. */
const head = { modes: 6, channels: 40, gobos: 24, goboBytes: 30_000, models: 4, modelBytes: 60_000 };
const files = { typical: writeFixture('typical', typical), largest: writeFixture('largest', largest) };

const footprints = [12, 18, 24, 30, 36];
const presets = Array.from({ length: 10 }, (_, place) => ({ label: `Place ${place + 1}`, value: place * 10 }));
const library = Array.from({ length: 5000 }, (_, index) => {
  const [fixture, footprint] = [Math.floor(index / 5), footprints[index % 5] ?? 0];
  const names = Array.from({ length: footprint }, (_, place) => `Control ${place + 1}`);
  return {
    ...{ id: `type-${index}`, sourceType: 'gdtf', sourceUuid: `${fixture}`, sourceRevisionId: `${fixture + 7000}` },
    ...{ manufacturer: `Maker ${fixture % 40}`, model: `Lamp ${fixture}`, mode: `Mode ${footprint}`, footprint },
    ...{ icon: 'mover', colour: '#7aa2ff' },
    attributes: names.map((name, place) => ({ key: name, name, group: 'control', channel: place + 1, presets })),
  };
});
mkdirSync(userData, { recursive: true });
writeFileSync(join(userData, 'fixture-library.json'), JSON.stringify(library));

await start();
await press('Patch');
/** Until it is seen: the frame after the one in which it stands. */
const timeUntil = (action: string, isDone: string) =>
  evaluate<number>(`new Promise((done) => {
    const began = performance.now();
    ${action};
    const look = () => (${isDone}
      ? requestAnimationFrame(() => setTimeout(() => done(performance.now() - began)))
      : setTimeout(look));
    look();
  })`);
const tab = (name: string) =>
  `[...document.querySelectorAll('.tabs > button')].find((key) => key.innerText === '${name}')`;
const count = `document.querySelector('.library-filters p')?.innerText`;
const search = `document.querySelector('.library-filters input')`;
const openings: number[] = [];
const searches: number[] = [];
for (const word of ['lamp 77', 'maker 3 mode', '7123']) {
  openings.push(await timeUntil(`${tab('Fixture Library')}.click()`, `document.querySelector('.library-fixture')`));
  await evaluate(`window.whole = ${count}`);
  const write = (text: string) =>
    `Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value').set.call(${search}, '${text}');
    ${search}.dispatchEvent(new Event('input', { bubbles: true }))`;
  searches.push(await timeUntil(write(word), `!${count}.startsWith(whole)`));
  await timeUntil(write(''), `${count}.startsWith(whole)`);
  await press('Current Patch');
}
print('library.open', median(openings), 'ms');
print('library.search', median(searches), 'ms');

for (const [name, file] of Object.entries(files)) {
  const times: number[] = [];
  const pauses: number[] = [];
  for (let turn = 0; turn < 5; turn += 1) {
    times.push(await choose(file));
    await pause(300);
    pauses.push(await evaluate<number>('longest'));
    await press('Cancel');
  }
  print(`read.${name}`, median(times), 'ms');
  print(`page.longest.${name}`, median(pauses), 'ms');
}
const LAMPS = 40;
const list = join(userData, 'fixture-types.json');
for (let number = 1; number <= LAMPS; number += 1) {
  const name = `wash-${number}`;
  await choose(writeFixture(name, head));
  const before = librarySize();
  const began = performance.now();
  await press('Save');
  while (!readFileSync(list, 'utf8').includes(`"${name}"`)) await pause(5);
  const time = performance.now() - began;
  if (number > 1 && number < LAMPS) continue;
  const which = number === 1 ? 'first' : 'last';
  print(`import.${which}`, time, 'ms');
  print(`size.${which}`, (librarySize() - before) / 1e3, 'KB');
  print(`memory.${which}`, (await pageMemory()) / 1e6, 'MB');
}

for (const [name, file] of Object.entries(files)) {
  await choose(file);
  print(`page.save.${name}`, await longestAfter('Save'), 'ms');
  // The form that it came from has the new type chosen.
  await until(`document.querySelector('[role="dialog"] .mode-picker')`);
  print(`page.patch.${name}`, await longestAfter('Patch Fixtures'), 'ms');
}

await end();

/** With all that lies beside the list. */
function librarySize(): number {
  const lamps = join(userData, 'fixture-types.lamps');
  const files = [list, ...readdirSync(lamps).map((name) => join(lamps, name))];
  return files.reduce((sum, file) => sum + statSync(file).size, 0);
}

/** What the page still needs when all is done. */
async function pageMemory(): Promise<number> {
  await pause(2000);
  await send('HeapProfiler.collectGarbage');
  const { usedSize, backingStorageSize = 0 } = await send<Record<string, number>>('Runtime.getHeapUsage');
  return (usedSize ?? 0) + backingStorageSize;
}

/** Answers how long it took until the modes could be chosen. */
async function choose(file: string): Promise<number> {
  await press('Patch Fixture', '[role="dialog"] input[accept=".gdtf"]');
  // What the dialog before it cost is no part of this.
  await pause(300);
  await evaluate('longest = 0');
  const began = performance.now();
  await chooseFile('[role="dialog"] input[accept=".gdtf"]', file);
  await until(`document.querySelector('.mode-check')`);
  return performance.now() - began;
}

/** The longest time for which the page answers nobody in the seconds after a key. */
async function longestAfter(key: string): Promise<number> {
  await pause(300);
  await evaluate('longest = 0');
  await press(key);
  await pause(5000);
  return evaluate<number>('longest');
}

function median(values: number[]): number {
  return values.sort((a, b) => a - b)[Math.floor(values.length / 2)] ?? 0;
}
