// A fixture file in the editor: the largest description that is read at all, and one as makers write them. First without
// a page, then the large one in the running application.

import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { performance } from 'node:perf_hooks';
import { setTimeout as pause } from 'node:timers/promises';
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { finish, type Steps } from '../domain/core/steps';
import { readGdtfDocumentArchive, writeGdtfDocumentArchive } from '../domain/gdtf-document/archive';
import { parseGdtfXml } from '../domain/gdtf-document/description';
import { setNodeAttribute } from '../domain/gdtf-document/editing';
import { findGdtfFaults } from '../domain/gdtf-document/findings';
import { linkTargets } from '../domain/gdtf-document/links';
import type { GdtfDocument } from '../domain/gdtf-document/records';
import { collectSubtree, findGdtfNode } from '../domain/gdtf-document/tree';
import { chooseFile, end, evaluate, folder, press, start, until } from './application';

// The flag has to be set before the context below is made: only a context created afterwards has
// gc as a global, and this one does not.
setFlagsFromString('--expose-gc');
const collectGarbage: () => void = runInNewContext('gc');

const times = (count: number, write: (index: number) => string) =>
  Array.from({ length: count }, (_, index) => write(index)).join('');

interface Size {
  modes: number;
  channels: number;
  functions: number;
  sets: number;
}

const attribute = (channel: number) => `Attribute${channel}`;

function describe({ modes, channels, functions, sets }: Size): string {
  // Each function starts 30 steps after the one before: the sixth at 150, its eleven sets at 150
  // to 160. More than 30 sets would run into the next function, and more than eight functions past
  // 255.
  const own = (name: string, place: number) =>
    `<ChannelFunction Name="Function ${place + 1}" Attribute="${name}" OriginalAttribute="" DMXFrom="${place * 30}/1" Default="0/1" PhysicalFrom="0.000000" PhysicalTo="1.000000" RealFade="0.000000" Min="0.000000" Max="1.000000" Wheel="Gobos">${times(sets, (set) => `<ChannelSet Name="Gobo slot ${set + 1}" DMXFrom="${place * 30 + set}/1"/>`)}</ChannelFunction>\n`;
  // The links are plain names, so they must match what is written elsewhere. Channel 3 sits on
  // Beam 4 and starts with "Beam 4_Attribute3.Attribute3.Function 1". The remainder by 8 spreads
  // the channels over the eight beams below.
  const channel = (index: number) =>
    `<DMXChannel DMXBreak="1" Offset="${index + 1}" Geometry="Beam ${(index % 8) + 1}" InitialFunction="Beam ${(index % 8) + 1}_${attribute(index)}.${attribute(index)}.Function 1" Highlight="None"><LogicalChannel Attribute="${attribute(index)}" Snap="No">${times(functions, (place) => own(attribute(index), place))}</LogicalChannel></DMXChannel>\n`;
  return [
    '<GDTF DataVersion="1.2"><FixtureType Name="Bar" Manufacturer="M" FixtureTypeID="01234567-0123-0123-0123-0123456789AB">',
    `<AttributeDefinitions><Attributes>${times(channels, (index) => `<Attribute Name="${attribute(index)}"/>`)}</Attributes></AttributeDefinitions>`,
    `<Wheels><Wheel Name="Gobos">${times(sets, (set) => `<Slot Name="${set}"/>`)}</Wheel></Wheels>`,
    `<Geometries><Geometry Name="Body">${times(8, (index) => `<Beam Name="Beam ${index + 1}"/>`)}</Geometry></Geometries><DMXModes>`,
    times(
      modes,
      (mode) =>
        `<DMXMode Name="Mode ${mode + 1}" Geometry="Body"><DMXChannels>${times(channels, channel)}</DMXChannels></DMXMode>\n`,
    ),
    '</DMXModes></FixtureType></GDTF>',
  ].join('');
}

function print(name: string, value: number, unit = 'ms'): void {
  console.log(`${name} ${value.toFixed(1)} ${unit}`);
}

/**
 * Sorts the given array in place. With an even count it takes the upper of the two in the middle,
 * the 16th of 30, and with none it gives 0.
 */
const median = (values: number[]) => values.sort((a, b) => a - b)[values.length >> 1] ?? 0;

/** The median of several, in milliseconds. */
function measure(work: (turn: number) => void, turns = 7): number {
  // The turn goes to the work so that it can do something different each time; repeating the same
  // edit could change nothing. With a single turn the median is that one time.
  return median(
    Array.from({ length: turns }, (_, turn) => {
      const start = performance.now();
      work(turn);
      return performance.now() - start;
    }),
  );
}

async function open(size: Size): Promise<{ time: number; document: GdtfDocument; text: string }> {
  const text = describe(size);
  const archive = writeGdtfDocumentArchive(parseGdtfXml(text));
  const runs: number[] = [];
  let document: GdtfDocument | undefined;
  // Every turn reads the archive again and gets a document of its own, so nothing kept for an
  // earlier one helps. The last one is handed back.
  for (let turn = 0; turn < 5; turn += 1) {
    const start = performance.now();
    document = await readGdtfDocumentArchive(archive);
    // The first look for a node is what the dialog does next.
    findGdtfNode(document, document.root.id);
    runs.push(performance.now() - start);
  }
  return { time: median(runs), document: document as GdtfDocument, text };
}

const typical = await open({ modes: 3, channels: 40, functions: 2, sets: 6 });
print('open.typical', typical.time);

/**
 * 41 modes of 60 channels with 6 functions make 14,760 functions, and 11 sets in each make 162,360
 * sets.
 */
const { time, document, text } = await open({ modes: 41, channels: 60, functions: 6, sets: 11 });
console.log(`largest ${(text.length / 1e6).toFixed(1)} MB, ${collectSubtree(document.root).length} nodes`);
print('open.largest', time);

const longest: number[] = [];
/**
 * Passes the steps on one by one and notes how long each took. The longest is what would hold up a
 * page that runs other work between them. The last step is noted too, as the time is taken before
 * done is checked.
 */
function* timeSteps(steps: Steps<unknown>): Steps<void> {
  for (;;) {
    const start = performance.now();
    const { done } = steps.next();
    longest.push(performance.now() - start);
    if (done) return;
    yield;
  }
}
print(
  'validate.first',
  measure(() => finish(timeSteps(findGdtfFaults(document))), 1),
);
print(
  'validate',
  measure((turn) => {
    // A new document and a new root each turn, over the same children, as after a small edit. What
    // is remembered for the whole document cannot be used again, but what is remembered for a
    // child can.
    finish(timeSteps(findGdtfFaults({ ...document, root: { ...document.root, attrs: { turn: String(turn) } } })));
  }),
);
// Over all the runs above, the first check included.
print('validate.step', Math.max(...longest));

// Each edit with what the inspector then asks for.
const nodes = collectSubtree(document.root);
/**
 * The node of that kind at that place, counted from 0, or an empty id if there are fewer. The ids
 * come from the document as opened and are used on edited ones, so they must outlast an edit.
 */
const one = (kind: string, place: number) => nodes.filter(({ tag }) => tag === kind)[place]?.id ?? '';
let edited = document;
const edit = (id: string, name: string, value: string) => {
  // Each edit builds on the one before, as in a session, and does not start again from the opened
  // document.
  edited = setNodeAttribute(edited, id, name, value);
  const node = findGdtfNode(edited, id);
  if (node) for (const link of ['Attribute', 'ModeMaster', 'Geometry']) linkTargets(edited, node, link);
};
/**
 * Far into the tree, but within its 14,760 functions and 2,460 logical channels, so that finding
 * the node is not cheap by luck.
 */
const own = one('ChannelFunction', 7000);
const logical = one('LogicalChannel', 1200);
const beam = one('Beam', 0);
print(
  'edit.first',
  measure(() => edit(own, 'PhysicalTo', '9'), 1),
);
print(
  'edit',
  measure((turn) => edit(own, 'PhysicalTo', String(turn)), 30),
);
print(
  'edit.rename',
  measure((turn) => edit(own, 'Name', `Function ${turn + 100}`), 30),
);
print(
  'edit.attribute',
  measure((turn) => edit(logical, 'Attribute', attribute(turn)), 30),
);
// The dearest name to change: 8 of the 60 channels in each mode sit on this beam, 328 in all, and
// name it in two attributes. Hence the fewer turns.
print(
  'edit.everywhere',
  measure((turn) => edit(beam, 'Name', `Lens ${turn}`), 5),
);

const memory = () => {
  // Without collecting first, the figure would include garbage of the earlier measurements.
  for (let turn = 0; turn < 3; turn += 1) collectGarbage();
  return process.memoryUsage().heapUsed / 1e6;
};
const before = memory();
/**
 * Thirty documents held at once, like the steps of an undo. Each differs from the one before in
 * one function, the last at place 11,600, so the figure shows how much they share.
 */
const history = Array.from({ length: 30 }, (_, turn) => {
  edit(one('ChannelFunction', turn * 400), 'Name', `Own ${turn}`);
  return edited;
});
print('history', memory() - before, 'MB');
// Compares by identity. Using the array after the measurement also keeps its documents from being
// collected before they are counted.
if (new Set(history).size !== 30) throw new Error('An edit made no new document.');

const file = join(folder, 'largest.xml');
writeFileSync(file, text);
await start();
await press('Patch');
await press('Fixture Library');
await press('Add Fixture Type');
await press('Create New Fixture', '.gdtf-editor');
await chooseFile('.editor-header input[type=file]', file);
await until(`document.querySelector('.editor-message')?.textContent.includes('Opened largest')`);

const choose = async (...names: string[]) => {
  for (const name of names) {
    // Leaves out the selected row, because a channel and the logical channel in it can show the
    // same name: the second Attribute3 in a path then finds the next row and not the first again.
    const row = `[...document.querySelectorAll('.tree-row:not(.selected)')].find((own) => own.querySelector('.name').textContent === '${name}')`;
    await until(row);
    await evaluate(`${row}.querySelector('.node').click()`);
  }
};

/** Types into a field and leaves it, and waits for the page to show that. */
async function measureInPage(name: string, field: string): Promise<void> {
  const runs: number[] = [];
  await until(`document.querySelector('[data-field="${field}"]')`);
  for (let turn = 0; turn < 20; turn += 1) {
    // Runs as one piece in the page, so the way there and back is not timed. The 50 ms let the
    // typing settle before the clock starts; leaving the field is what is measured. The five
    // awaits let updates queued as microtasks finish, but not the painting.
    runs.push(
      await evaluate<number>(`(async () => {
        const field = document.querySelector('[data-field="${field}"]');
        field.focus();
        field.select();
        document.execCommand('insertText', false, '${turn + 100}');
        await new Promise((resolve) => setTimeout(resolve, 50));
        const start = performance.now();
        field.blur();
        for (let turn = 0; turn < 5; turn += 1) await null;
        return performance.now() - start;
      })()`),
    );
    await pause(50);
  }
  print(name, median(runs));
}

await press('DMX Modes');
await choose('Mode 1');
await measureInPage('page.edit.mode', 'Name');
// Mode 1 is called 119 after the turns above, so the path goes on from its channels and does not
// name it again.
await choose('DMXChannels', 'Attribute3', 'Attribute3', 'Function 1');
// This is a variable of the page, not the list above. Set back here, it leaves out the opening of
// the file and the edits of the mode.
await evaluate('longest = 0');
await measureInPage('page.edit', 'PhysicalTo');
// What is checked and kept as a draft once nobody types.
await pause(8000);
print('page.longest', await evaluate<number>('longest'));
await end();
