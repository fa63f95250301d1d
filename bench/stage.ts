// The 3D view in the running application, on a rig of 250 fixtures with 244 lit beams: what a picture costs the page, and
// what it asks of the graphics card. There may be none here, so the time that drawing takes says nothing.

import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { end, evaluate, press, send, start, until, userData } from './application';
import { createStageShow } from './stage-show';

/** Seconds for which the memory is watched. */
const seconds = Number(process.argv[2] ?? 0);
const samples = 60;
/** Milliseconds; where a processor draws, a picture may take seconds. */
const longest = 60_000;

type Figures = Record<'draws' | 'beams' | 'layers' | 'values' | 'cpu' | 'upload' | 'targets', number> & {
  way: string;
  width: number;
  height: number;
};

const readFigures = () => evaluate<string>(`document.querySelector('.stage-3d-figures').dataset.figures`);

const median = (values: number[]) => values.sort((a, b) => a - b)[values.length >> 1] ?? 0;

async function memory(): Promise<number> {
  await send('HeapProfiler.collectGarbage');
  return (await send<{ usedSize: number }>('Runtime.getHeapUsage')).usedSize / 1e6;
}

mkdirSync(join(userData, 'autosaves'), { recursive: true });
const show = createStageShow();
// What is measured doesn't depend on it, and there are more pictures in a minute.
show.userSettings.push({ key: 'visualiser3dResolution', value: 0.5 });
writeFileSync(join(userData, 'autosaves/current.json'), JSON.stringify(show));
await start();
await press('Recover');
await until(`!document.querySelector('dialog[open], [role=dialog]')`);
await send('Emulation.setDeviceMetricsOverride', { width: 900, height: 600, deviceScaleFactor: 1, mobile: false });
await evaluate(`document.querySelector('[data-midi-control="workspace:visualiser"]').click()`);
await until(`JSON.parse(document.querySelector('.stage-3d-figures')?.dataset.figures ?? '{}').layers > 0`);

// Each picture once, and without the first ones, for which everything is new.
const seen = new Set<string>();
const begun = performance.now();
while (seen.size < samples && (seen.size < 6 || performance.now() - begun < longest)) {
  await pause(50);
  seen.add(await readFigures());
}
const all = [...seen].slice(3).map((text) => JSON.parse(text) as Figures);
const last = all.at(-1) as Figures;
const say = (name: string, value: number, unit = '') => console.log(`${name} ${value.toFixed(2)} ${unit}`.trim());
console.log(`way ${last.way}`);
say('beams', last.beams);
say('draws', last.draws);
say('layers.mean', last.layers);
say('values.median', median(all.map(({ values }) => values)), 'ms');
say('frame.cpu', median(all.map(({ cpu }) => cpu)), 'ms');
say('upload', last.upload / 1e3, 'KB');
// They grow with the picture: this is what one of 1920 x 1080 takes.
say('targets', ((last.targets / (last.width * last.height)) * 1920 * 1080) / 1e6, 'MB');
if (seconds > 0) {
  say('memory.first', await memory(), 'MB');
  await pause(seconds * 1000);
  say('memory.last', await memory(), 'MB');
}
await end();
