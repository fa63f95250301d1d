// A plan of a whole tour in the running application: 2,000 lamps and 500 models, 100 MB. How long until it is in the show,
// until it is written again, and how long the page answers nobody meanwhile; how soon a hall of 5,000 objects is listed;
// and what moving a truss with 200 lamps costs.

import { randomBytes } from 'node:crypto';
import { existsSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { produce } from 'immer';
import { writeZipArchive } from '../domain/core/zip';
import { at, emptyShow, model, testLayer, testMvr } from '../domain/mvr/test-rig';
import { testFixture } from '../domain/patch/test-records';
import { followSceneObjectMoves, sceneObjectMatrices } from '../domain/stage/location-objects';
import { normaliseSceneObjects } from '../domain/stage/objects';
import {
  chooseFile,
  end,
  evaluate,
  folder,
  home,
  openShow,
  press,
  print,
  send,
  start,
  type,
  until,
} from './application';

const lamps = 2000;
const models = 500;

function writePlan(): string {
  // Joins the pieces without a separator, as they go straight into XML.
  const repeat = (count: number, item: (index: number) => string) =>
    Array.from({ length: count }, (_, index) => item(index)).join('');
  const objects = repeat(
    models,
    (index) =>
      `<SceneObject uuid="object-${index}" name="Deck ${index}">${at(index * 100, 0, 0)}<Geometries>${model(`m${index}.3ds`)}</Geometries></SceneObject>`,
  );
  // The lamps lie 20 addresses apart, as many as the type below has channels: lamp 3 covers 61 to
  // 80. The specification and the mode must match the names in that type and in the archive.
  const fixtures = repeat(
    lamps,
    (index) =>
      `<Fixture uuid="lamp-${index}" name="Lamp ${index}">${at(index * 10, 0, 6000)}<GDTFSpec>Maker@Spot.gdtf</GDTFSpec><GDTFMode>Wide</GDTFMode>
       <Addresses><Address break="0">${index * 20 + 1}</Address></Addresses><FixtureID>${index + 10}</FixtureID></Fixture>`,
  );
  // The first channel is the dimmer, since index 0 counts as false; the others become Control1 to
  // Control19.
  const description = `<GDTF DataVersion="1.2"><FixtureType Name="Spot" Manufacturer="Maker" FixtureTypeID="spot">
    <Geometries><Geometry Name="Base"/></Geometries><DMXModes><DMXMode Name="Wide" Geometry="Base"><DMXChannels>${repeat(
      20,
      (index) =>
        `<DMXChannel DMXBreak="1" Geometry="Base" Offset="${index + 1}"><LogicalChannel Attribute="${index ? `Control${index}` : 'Dimmer'}"/></DMXChannel>`,
    )}</DMXChannels></DMXMode></DMXModes></FixtureType></GDTF>`;
  const fixtureType = writeZipArchive([{ name: 'description.xml', data: description }]);
  // 500 models of 200,000 bytes make the 100 MB. Random bytes hardly compress, so the archive
  // stays that large.
  const files = Array.from({ length: models }, (_, index) => ({ name: `m${index}.3ds`, data: randomBytes(200_000) }));
  const place = join(folder, 'plan.mvr');
  const layers = testLayer(objects, 'Set') + testLayer(fixtures, 'Light');
  // The files carry the names by which the objects and lamps refer to them.
  writeFileSync(place, testMvr({ layers, files: [...files, { name: 'Maker@Spot.gdtf', data: fixtureType }] }));
  return place;
}

const plan = writePlan();
console.log(`# ${(statSync(plan).size / 1e6).toFixed(0)} MB`);

await start();
await press('Rig Drawings', '.rig-workspace input[accept=".mvr,.zip"]');
/**
 * Collecting first leaves what is still in use, so the difference between two readings is what the
 * plan keeps and not its waste.
 */
const memory = async () => {
  await send('HeapProfiler.collectGarbage');
  return (await send<{ usedSize: number }>('Runtime.getHeapUsage')).usedSize;
};
const before = await memory();
/**
 * The text is placed between single quotes in the page's code and so must not contain one.
 */
const said = (text: string) => until(`document.querySelector('.topbar-status').textContent.includes('${text}')`);
await evaluate('longest = 0');
let began = performance.now();
await chooseFile('.rig-workspace input[accept=".mvr,.zip"]', plan);
// The import counts as done with this message in the status bar, and the time is taken right after
// it.
await said('fixture placements');
print('mvr.import', performance.now() - began, 'ms');
// Work that follows the message still falls into the longest wait of the page and settles before
// the memory is read, but it does not lengthen the import.
await pause(5000);
print('page.longest.import', await evaluate<number>('longest'), 'ms');
print('memory', ((await memory()) - before) / 1e6, 'MB');

await evaluate('longest = 0');
began = performance.now();
await press('Export MVR');
// The dialog stands over the page; Enter takes the name that it proposes.
await pause(200);
const file = join(home, 'Documents', 'Kestrane-Show.mvr');
// An Enter that comes before the dialog is ready has no effect, so it is repeated until the file
// exists. The file must not be there beforehand, or the loop would end without one.
while (!existsSync(file)) {
  await type('Enter');
  await pause(100);
}
// A file can exist before it is completely written, so the time runs on until the message.
await said('Exported an MVR');
print('mvr.export', performance.now() - began, 'ms');
print('page.longest.export', await evaluate<number>('longest'), 'ms');

/**
 * Each object has nothing but an id; the rest comes from normaliseSceneObjects.
 */
const hall = emptyShow((show) => {
  show.sceneObjects = normaliseSceneObjects(Array.from({ length: 5000 }, (_, index) => ({ id: `object-${index}` })));
});
const show = join(folder, 'hall.kestrane.json');
writeFileSync(show, JSON.stringify(hall));
await openShow(show);
await press('Rig Drawings', '.rig-workspace');
const opened: number[] = [];
for (let turn = 0; turn < 7; turn += 1) {
  // Going back to the drawings makes each turn open the list again.
  await press('Drawings', '.sheet-panes');
  // The clock runs in the page, from the click to the frame after the one in which the first row
  // is found. That row has been drawn by then, and the way between the processes is not counted.
  opened.push(
    await evaluate<number>(`new Promise((resolve) => {
      const start = performance.now();
      [...document.querySelectorAll('[role="tab"]')].find((tab) => tab.innerText.trim() === 'Scene').click();
      requestAnimationFrame(function look(now) {
        if (document.querySelector('.object-row')) requestAnimationFrame((drawn) => resolve(drawn - start));
        else requestAnimationFrame(look);
      });
    })`),
  );
}
print('tree.open', median(opened), 'ms');
/**
 * Measures 180 gaps between frames while the list moves 120 pixels in each: 3,000 ms for them give
 * 180,000 / 3,000 = 60 frames a second.
 */
const rate = await evaluate<number>(`new Promise((resolve) => {
  const tree = document.querySelector('.scene-tree');
  let frames = 0;
  requestAnimationFrame(function scroll(now) {
    if (frames === 0) window.scrollStart = now;
    if (frames === 180) return resolve(180_000 / (now - scrollStart));
    frames += 1;
    tree.scrollTop += 120;
    requestAnimationFrame(scroll);
  });
})`);
print('tree.rate', rate, 'frames/s');

/**
 * From here on the work runs in this process without the page, so the figure is that of the
 * calculation alone. The location and the first object are joined by the id "truss", and the first
 * 200 lamps hang on it.
 */
const truss = emptyShow((show) => {
  const location = { id: 'truss', name: 'Truss', layoutType: 'straight-truss', lengthMeters: 20, order: 1 } as const;
  show.patchLocations = [{ ...location, sceneObjectId: 'truss' }];
  show.sceneObjects = normaliseSceneObjects(
    Array.from({ length: 500 }, (_, index) => ({ id: index ? `${index}` : 'truss' })),
  );
  show.fixtures = Array.from({ length: lamps }, (_, index) =>
    testFixture(`${index}`, { locationId: index < 200 ? 'truss' : '' }),
  );
  for (const layout of show.visualiserLayouts) {
    layout.fixtures = Object.fromEntries(show.fixtures.map(({ id }) => [id, { x: 50, y: 50, rotation: 0 }]));
  }
});
const steps: number[] = [];
let moved = truss;
// Each step starts from the result of the one before, as during a drag.
for (let step = 0; step < 200; step += 1) {
  const from = performance.now();
  moved = produce(moved, (show) => {
    // The matrices have to be taken before the object moves, because followSceneObjectMoves is
    // given them as the state from before.
    const matrices = sceneObjectMatrices(show);
    const [object] = show.sceneObjects;
    // A copy with one element replaced is assigned, and the old matrix stays as it was. Step 25
    // sets it to 2.5.
    if (object) object.matrix = object.matrix.with(12, step / 10);
    followSceneObjectMoves(show, matrices);
  });
  // The time includes what produce needs to build the new show from the draft.
  steps.push(performance.now() - from);
}
print('move', median(steps), 'ms');

await end();

function median(times: number[]): number {
  // Sorts the list it is given in place, which is fine here as no caller needs the order
  // afterwards. With 200 steps it takes index 100, the upper of the two in the middle.
  return times.sort((a, b) => a - b)[Math.floor(times.length / 2)] ?? 0;
}
