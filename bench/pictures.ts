// What the moving pictures of the workspaces cost the page, in the running application: the work of its thread for each
// frame while one is open, less that of the same show while none is.

import { fork } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { normaliseEffectInstance } from '../domain/effects/instance';
import type { Show } from '../domain/records/show';
import { createNewShow } from '../domain/show-file/new-show';

/**
 * The length of one measurement. Each picture takes two of them, one closed and one open.
 */
const seconds = Number(process.argv[2] ?? 10);

/** By the name of its figure: the workspace that draws it, and what is there once it does. */
const pictures = {
  pixels: { workspace: 'pixel-mapper', drawn: '.pixel-panel canvas' },
  waveform: { workspace: 'effects', drawn: '.live-targets .bars > i:nth-of-type(24)' },
};

/** Four layers on a canvas of 128 x 128, all of it mapped. */
function paintPixels(show: Show): void {
  const size = 128;
  // Cells run row by row: place 130 lies at x 2, y 1 and, with 24 fixtures, belongs to the one at
  // index 10. Without fixtures each cell would get an empty id.
  const cells = Array.from({ length: size * size }, (_, place) => ({
    id: `cell-${place}`,
    fixtureId: show.fixtures[place % show.fixtures.length]?.id ?? '',
    segment: -1,
    x: place % size,
    y: Math.floor(place / size),
  }));
  show.pixelMapperLayouts = [{ id: 'canvas', name: 'Canvas', width: size, height: size, cells }];
  // The id must be that of the layout above, as this is what joins the mapper to the cells.
  Object.assign(show.pixelMapper, { layoutId: 'canvas', previewMode: 'full' });
  for (const layer of show.pixelMapper.layers) layer.enabled = true;
}

/** A custom effect with six attributes runs on 24 heads. */
function createShow(): Show {
  const show = createNewShow();
  const [lamp] = show.fixtures;
  if (!lamp) throw new Error('The new show has changed.');
  // All lamps are copies of the first one in a new show, 16 addresses apart: lamp-0 starts at 1,
  // lamp-1 at 17 and lamp-23 at 369, which keeps them within one universe of 512.
  show.fixtures = Array.from({ length: 24 }, (_, place) => ({
    ...lamp,
    id: `lamp-${place}`,
    fixtureNumber: place + 1,
    address: 1 + place * 16,
  }));
  const attributes = ['dimmer', 'colour', 'pan', 'tilt'].map((attribute) => ({ attribute }));
  const effect = normaliseEffectInstance({
    id: 'wave',
    definitionId: 'custom',
    fixtureIds: show.fixtures.map(({ id }) => id),
    parameters: { customEffect: { attributes } },
  });
  show.effects = effect ? [effect] : [];
  // The cells take their ids from the fixtures, so this has to follow the replacement of the
  // lamps.
  paintPixels(show);
  return show;
}

/**
 * This folder serves as both user data and home, which keeps the run apart from the settings of
 * whoever starts it. It goes again at the end.
 */
const folder = mkdtempSync(path.join(tmpdir(), 'kestrane-bench-'));
/**
 * The ipc channel carries the calls of send, and errors of the host still reach the terminal. The
 * empty execArgv stops fork from handing on the flags with which this process itself was started.
 */
const host = fork('build/host/main.js', ['--headless', '--user-data', folder], {
  stdio: ['ignore', 'ignore', 'inherit', 'ipc'],
  execArgv: [],
  env: { ...process.env, HOME: folder, KESTRANE_TEST_RELAY: '1' },
});

let lastId = 0;
/** Speaks the browser's protocol with the window. */
function send<Result>(method: string, params: object = {}): Promise<Result> {
  const id = ++lastId;
  return new Promise((resolve, reject) => {
    // Answers may come in another order than the calls, so each call listens for its own id and
    // leaves the rest to the others. It stops listening once it has its answer, or the listeners
    // would pile up over the many turns of until.
    const hear = (answer: { id: number; result: Result; error?: string }) => {
      if (answer.id !== id) return;
      host.off('message', hear);
      if (answer.error === undefined) resolve(answer.result);
      else reject(new Error(answer.error));
    };
    host.on('message', hear);
    // The list of windows is asked for before a window is known, so that call names none.
    host.send({ id, windowId: method === 'windows' ? undefined : 'window-1', method, params });
  });
}

async function evaluate<Value>(expression: string): Promise<Value> {
  // The value itself comes back instead of a handle to it, and a promise is awaited in the page.
  // The frame count in measure needs both.
  const parameters = { expression, returnByValue: true, awaitPromise: true };
  return (await send<{ result: { value: Value } }>('Runtime.evaluate', parameters)).result.value;
}

async function until(condition: string): Promise<void> {
  // 300 turns with pauses of 100 ms give up after about 30 seconds. A call that fails, for
  // instance while the page is still loading, counts as not yet.
  for (let turn = 0; turn < 300; turn++) {
    if (await evaluate(`Boolean(${condition})`).catch(() => false)) return;
    await pause(100);
  }
  throw new Error(`This never came: ${condition}`);
}

/** Milliseconds of work for each frame, and how many frames there are in a second. */
async function measure(): Promise<{ work: number; rate: number }> {
  // The metric is a running total in seconds, so one reading says little and the difference
  // between two is what counts.
  const worked = async () => {
    const { metrics } = await send<{ metrics: { name: string; value: number }[] }>('Performance.getMetrics');
    return (metrics.find(({ name }) => name === 'TaskDuration')?.value ?? 0) * 1000;
  };
  const before = await worked();
  const frames = await evaluate<number>(`new Promise((resolve) => {
    const start = performance.now();
    let frames = 0;
    requestAnimationFrame(function count(now) {
      frames += 1;
      if (now - start < ${seconds * 1000}) requestAnimationFrame(count);
      else resolve(frames);
    });
  })`);
  // The total is read again after the last frame. If it grew by 1,800 ms during 600 frames in 10
  // seconds, the result is 3 ms of work at a rate of 60. Dividing by frames keeps pages with
  // different rates comparable.
  return { work: ((await worked()) - before) / frames, rate: frames / seconds };
}

const press = (workspace: string) =>
  evaluate(`document.querySelector('[data-midi-control="workspace:${workspace}"]').click()`);

try {
  // The host may not answer yet just after the fork, so a failed call is treated like an empty
  // list.
  while ((await send<string[]>('windows').catch(() => [])).length === 0) await pause(100);
  await until(`document.querySelector('.tile.fixture') && !document.querySelector('#kestrane-startup-splash')`);
  // A fixed size and scale give every run the same number of pixels to draw.
  await send('Emulation.setDeviceMetricsOverride', { width: 1440, height: 900, deviceScaleFactor: 1, mobile: false });
  const file = path.join(folder, 'pictures.kestrane.json');
  writeFileSync(file, JSON.stringify(createShow()));
  await press('show');
  await until(`document.querySelector('.show-drawer input[type=file]')`);
  // Setting the files needs a handle to the element, not a copy of its value, so this calls the
  // protocol directly and not through evaluate.
  const { result } = await send<{ result: { objectId: string } }>('Runtime.evaluate', {
    expression: `document.querySelector('.show-drawer input[type=file]')`,
  });
  await send('DOM.setFileInputFiles', { files: [file], objectId: result.objectId });
  // The number must match the lamps that createShow makes, as it is the sign that the file has
  // been loaded.
  await until(`document.querySelectorAll('.tile.fixture').length === 24`);
  // What the thread works, however busy the computer is.
  await send('Performance.enable', { timeDomain: 'threadTicks' });
  for (const [name, { workspace, drawn }] of Object.entries(pictures)) {
    await pause(1000);
    // Each picture has its own closed measurement right before the open one, so a slow drift of
    // the page touches both alike.
    const closed = await measure();
    await press(workspace);
    await until(`document.querySelector(${JSON.stringify(drawn)})`);
    await pause(1000);
    const open = await measure();
    // The second press of the same control closes the workspace, which the closed measurement of
    // the next picture relies on.
    await press(workspace);
    console.log(`${name}.closed ${closed.work.toFixed(2)} ms`);
    console.log(`${name}.frame ${(open.work - closed.work).toFixed(2)} ms`);
    console.log(`${name}.rate ${open.rate.toFixed(1)} frames/s`);
  }
} finally {
  host.kill();
  // The folder can go once the host has exited, because until then it may still write there.
  await new Promise((resolve) => host.once('exit', resolve));
  rmSync(folder, { recursive: true, force: true, maxRetries: 10 });
}
