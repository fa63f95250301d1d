// The sheets of a whole tour, 2,000 lamps on 30 trusses, in the running application: how long until all are drawn, until
// one is, and how long the page answers nobody meanwhile; and what their marks cost with every change of the show.

import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import type { Show } from '../domain/records/show';
import { generateRigSheets } from '../domain/rig-drawings/sheet-set';
import { markStaleRigSheets } from '../domain/rig-drawings/staleness';
import { largeTestRig } from '../domain/testing/drawn-rig';
import { end, evaluate, folder, openShow, press, print, start, until } from './application';

const rig = largeTestRig(2000, 30);
const file = join(folder, 'tour.kestrane.json');
writeFileSync(file, JSON.stringify(rig));

await start();
await openShow(file);
await press('Rig Drawings', '.sheet-panes');
await pause(3000);

/**
 * Sorts the given list in place. With an even count it takes the upper of the two middle values,
 * for 200 times the one at index 100.
 */
const median = (times: number[]) => times.sort((a, b) => a - b)[Math.floor(times.length / 2)] ?? 0;

async function timed(key: string): Promise<number> {
  // The primary key is disabled while sheets are drawn. It must be free before the press, then be
  // seen disabled, then free again; without the middle step the wait would end before the work had
  // begun. Looking every 20 ms limits how exact the times are.
  await until(`!document.querySelector('.workspace-actions .primary').disabled`);
  const began = performance.now();
  await press(key);
  await until(`document.querySelector('.workspace-actions .primary').disabled`);
  await until(`!document.querySelector('.workspace-actions .primary').disabled`);
  return performance.now() - began;
}

// Forgets what opening the show cost, so that page.longest speaks of the drawing alone.
await evaluate('longest = 0');
print('sheets.all.first', await timed('Generate Rig Drawings'), 'ms');
const all: number[] = [];
for (let run = 0; run < 5; run += 1) all.push(await timed('Generate Rig Drawings'));
print('sheets.all', median(all), 'ms');
// With a single sheet chosen, the key to press is Regenerate.
await evaluate(`[...document.querySelectorAll('.sheet-row')][4].click()`);
const one: number[] = [];
for (let run = 0; run < 7; run += 1) one.push(await timed('Regenerate'));
print('sheet.one', median(one), 'ms');
await pause(1000);
print('page.longest', await evaluate<number>('longest'), 'ms');

/**
 * From here on the work runs in this process, without the page, on a show whose sheets have just
 * been generated.
 */
let show: Show = { ...rig, rigDrawings: { ...rig.rigDrawings, sheets: generateRigSheets(rig) } };
const other: number[] = [];
const move: number[] = [];
for (let step = 0; step < 200; step += 1) {
  const visualiserLayouts = show.visualiserLayouts.map((layout) => ({
    ...layout,
    fixtures: { ...layout.fixtures, 'lamp-9': { x: step / 10, y: 50, rotation: 0 } },
  }));
  // The first change moves a lamp, by 0.1 in each step. The second gives a new list with the same
  // cues. Both go through the marking, and each result is the show for the next change.
  const changes: [number[], Partial<Show>][] = [
    [move, { visualiserLayouts }],
    [other, { cues: [...show.cues] }],
  ];
  for (const [times, change] of changes) {
    const changed = { ...show, ...change };
    const began = performance.now();
    show = markStaleRigSheets(changed);
    times.push(performance.now() - began);
  }
}
// Two decimals, where print would round to whole milliseconds.
for (const [name, times] of Object.entries({ other, move }))
  console.log(`stale.${name} ${median(times).toFixed(2)} ms`);

await end();
