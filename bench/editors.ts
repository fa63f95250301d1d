// A cue of 10,000 values in its editor, in the running application: how soon it is there, and how long the page is held
// while its values are filtered and all set at once. And how soon a view is there whose keys all have a picture.

import { fork } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { createButtonDrawing } from '../domain/button-drawings/drawings';
import { createRecord } from '../domain/core/maps';
import { createCueFromProgrammer, createCueList, createCueListStep } from '../domain/cues/factories';
import { createAttributeDefinition } from '../domain/fixtures/attributes';
import type { CueValue } from '../domain/records/cues';
import type { Show } from '../domain/records/show';
import { serialiseShow } from '../domain/show-file/serialise';
import type { RelayAnswer } from '../host/shell/test-relay';
import { createTouringShow } from './touring-show';

/**
 * 200 fixtures with 50 attributes each make the 10,000 values of the cue.
 */
const FIXTURES = 200;
const ATTRIBUTES = 50;
const DRAWINGS = 500;

function createShow(): object {
  const show = createTouringShow({
    fixtures: FIXTURES,
    types: 4,
    cues: 10,
    fixturesPerCue: FIXTURES,
    mediaBytes: 1000,
  });
  const keys = Array.from({ length: ATTRIBUTES }, (_, index) => (index === 0 ? 'dimmer' : `control${index}`));
  for (const type of show.personalities) {
    // Every type gets the same 50 attributes on channels 1 to 50, and its footprint has to agree
    // with that.
    type.attributes = keys.map((key, index) =>
      createAttributeDefinition(key, key, index === 0 ? 'intensity' : 'control', index + 1),
    );
    type.footprint = ATTRIBUTES;
  }
  for (const [index, fixture] of show.fixtures.entries()) {
    // The fixtures are wider now and need new addresses. Ten of them fill 500 of a universe's 512
    // channels: fixture 23 comes to universe 3, address 151.
    Object.assign(fixture, { universe: Math.floor(index / 10) + 1, address: (index % 10) * ATTRIBUTES + 1 });
  }
  const valueAt = (index: number): CueValue => ({ value: index % 100 });
  const values = createRecord(
    show.fixtures.map(({ id }) => [id, createRecord(keys.map((key, index) => [key, valueAt(index)]))]),
  );
  // The programmer is empty; the values come in as the last argument.
  const cue = createCueFromProgrammer({ values: {} }, 1, 'Everything', [], undefined, 'channel', values);
  // The show keeps this one cue in one list, so the first name in the cue table is the right one
  // to press.
  show.cues = [cue];
  show.cueLists = [{ ...createCueList(1), id: 'list', steps: [createCueListStep(cue)] }];
  addPictures(show);
  return serialiseShow(show, show.views, { packageFixturePersonalities: true });
}

/** Two views full of palettes, which are alike but for the pictures of the first. */
function addPictures(show: Show): void {
  const numbers = Array.from({ length: DRAWINGS }, (_, index) => index + 1);
  const arrow = (turn: number) =>
    `<g transform="rotate(${turn} 300 200)"><line x1="120" x2="440" y1="200" y2="200" stroke="#ffffff" stroke-width="16"
    stroke-linecap="round" stroke-dasharray="48 28.8"/><polygon points="440,150 520,200 440,250"/></g>`;
  // The number goes into the width of the ellipse and the turn of the arrows, so no two drawings
  // are alike. Drawing 100 has a radius of 45 and arrows at 100, 160 and 220 degrees.
  show.buttonDrawings = numbers.map((number) =>
    createButtonDrawing(
      `Drawing ${number}`,
      `<svg viewBox="0 0 600 400"><ellipse cx="300" cy="200" rx="${number / 4 + 20}" ry="40" fill="#44bba4"/>${[
        0, 60, 120,
      ]
        .map((turn) => arrow(turn + number))
        .join('')}</svg>`,
    ),
  );
  const types = ['position', 'intensity'] as const;
  // 500 palettes of each type. Numbers start at 1 and the drawings at index 0, hence the
  // subtraction.
  show.palettes = types.flatMap((type) =>
    numbers.map((number) => ({
      ...{
        id: `${type}-${number}`,
        number,
        name: `Palette ${number}`,
        type,
        mode: 'programmed' as const,
        updatedAt: 1,
      },
      ...{ values: {}, effects: [] },
      ...(type === 'position' && { buttonDrawingId: show.buttonDrawings[number - 1]?.id }),
    })),
  );
  // Each view is one window over the whole grid. Its 20 rows of 25 keys hold exactly the 500
  // palettes of a type, so these numbers have to follow when DRAWINGS changes.
  show.views = types.map((paletteType, index) => ({
    ...{ id: paletteType, slot: index + 1, name: paletteType, gridRows: 12, gridColumns: 12, recordedAt: 1 },
    windows: [
      {
        ...{ id: `all-${paletteType}`, view: 'palettes', title: 'Palettes', x: 1, y: 1, w: 12, h: 12 },
        ...{ paletteType, gridRows: 20, gridColumns: 25 },
      },
    ],
  }));
}

const userData = mkdtempSync(join(tmpdir(), 'kestrane-bench-'));
mkdirSync(join(userData, 'autosaves'));
// Has to be written before the host starts, since the measurement begins by recovering this show.
writeFileSync(join(userData, 'autosaves/current.json'), JSON.stringify(createShow()));
const host = fork('build/host/main.js', ['--headless', '--user-data', userData], {
  stdio: ['ignore', 'ignore', 'inherit', 'ipc'],
  execArgv: [],
  env: { ...process.env, HOME: userData, KESTRANE_TEST_RELAY: '1' },
});
/**
 * Answered entries stay in the map, because its size gives the next id.
 */
const waiting = new Map<number, (answer: RelayAnswer) => void>();
host.on('message', (answer: RelayAnswer) => waiting.get(answer.id)?.(answer));

/**
 * The question for the windows goes without a window, as none is known yet; what concerns the page
 * names window-1.
 */
async function send<Result>(method: string, params: object = {}, windowId?: string): Promise<Result> {
  const id = waiting.size + 1;
  const answer = await new Promise<RelayAnswer>((resolve) => {
    waiting.set(id, resolve);
    host.send({ id, windowId, method, params });
  });
  if (answer.error !== undefined) throw new Error(answer.error);
  return answer.result as Result;
}

/**
 * Awaits a promise that the expression gives, and turns an exception in the page into an error
 * here.
 */
async function inPage<Value>(expression: string): Promise<Value> {
  const answer = await send<{ result: { value: Value }; exceptionDetails?: { exception?: { description?: string } } }>(
    'Runtime.evaluate',
    { expression, returnByValue: true, awaitPromise: true, userGesture: true },
    'window-1',
  );
  if (answer.exceptionDetails) throw new Error(answer.exceptionDetails.exception?.description);
  return answer.result.value;
}

/**
 * Asks from this process every 100 ms, which is too coarse for measuring. Timed waits use drawn
 * inside the page, which looks at every frame and then lets one more pass.
 */
async function until(question: () => Promise<unknown>): Promise<void> {
  while (!(await question())) await pause(100);
}

/** What the measurements in the page have in common. */
const tools = `
  const one = (selector) => document.querySelector(selector);
  const named = (text) => [...document.querySelectorAll('[role="dialog"] button')].find((key) => key.innerText.trim() === text);
  const frame = () => new Promise(requestAnimationFrame);
  const drawn = async (condition) => { while (!condition()) await frame(); await frame(); };
  const press = (element) => {
    const event = { bubbles: true, cancelable: true, button: 0 };
    element.dispatchEvent(new PointerEvent('pointerdown', event));
    element.click();
  };
  const enter = (field, value) => {
    field.focus();
    Object.getOwnPropertyDescriptor(Object.getPrototypeOf(field), 'value').set.call(field, value);
    field.dispatchEvent(new Event(field.matches('select') ? 'change' : 'input', { bubbles: true }));
  };
  const rows = () => Number(one('.value-table')?.getAttribute('aria-rowcount')) - 1;
  /** The longest time for which nothing else had its turn. */
  const longestDuring = async (work) => {
    const { port1, port2 } = new MessageChannel();
    let last = performance.now();
    let longest = 0;
    port1.onmessage = () => {
      const now = performance.now();
      longest = Math.max(longest, now - last);
      last = now;
      port2.postMessage(0);
    };
    port2.postMessage(0);
    await work();
    port1.onmessage = null;
    return longest;
  };
`;
/**
 * The helpers are sent along with every piece of work inside one function, so they leave no names
 * behind in the page. Work that has a result must return it. Times taken inside it don't contain
 * the way between the processes.
 */
const measure = <Value>(work: string) => inPage<Value>(`(async () => { ${tools} ${work} })()`);

/**
 * Sorts a copy, so that index 0 of the given list remains the first turn, which is printed
 * separately.
 */
const median = (values: number[]) => values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)] ?? 0;

try {
  await until(async () => (await send<string[]>('windows')).length > 0);
  // While the page is still loading, the evaluation may fail, and that counts as not ready yet.
  await until(() => measure(`return Boolean(named('Recover'))`).then(Boolean, () => false));
  await measure(`press(named('Recover')); await drawn(() => !named('Recover'));`);
  await measure(
    `press(one('[data-midi-control="workspace:cue-list"]')); await drawn(() => one('.cue-table .cue-name'));`,
  );

  const opened: number[] = [];
  for (let turn = 0; turn < 7; turn += 1) {
    // Pressing the edit key and waiting for its effect come before the clock starts. The time runs
    // from the press on the cue's name until the first value is drawn.
    opened.push(
      await measure<number>(`
        press(one('[data-midi-control="global:edit"]'));
        await drawn(() => one('.cue-table .global-target'));
        const start = performance.now();
        press(one('.cue-table .cue-name'));
        await drawn(() => one('.value-table .level'));
        return performance.now() - start;
      `),
    );
    // After the last turn the editor stays open, because the filtering, scrolling and saving below
    // need it.
    if (turn < 6) await measure(`press(named('Cancel')); await drawn(() => !one('.value-table'));`);
  }
  console.log(`cue.open.first ${(opened[0] ?? 0).toFixed(0)} ms`);
  console.log(`cue.open ${median(opened).toFixed(0)} ms`);

  // The slowest of these, each as it usually is.
  const actions: readonly ((turn: number) => string)[] = [
    () => `enter(one('[aria-label="Attribute type"]'), 'dimmer'); await drawn(() => rows() === ${FIXTURES});`,
    () => `enter(one('[aria-label="Attribute type"]'), 'all'); await drawn(() => rows() === ${FIXTURES * ATTRIBUTES});`,
    () =>
      `press(one('[aria-label="Select all visible attributes"]')); await drawn(() => !named('Set Value').disabled);`,
    (turn) => `
      enter(one('[aria-label="Value for selected attributes"]'), '${turn + 1}');
      press(named('Set Value'));
      await drawn(() => one('.value-table .level input').value === '${turn + 1}');`,
    () => `press(named('Clear')); await drawn(() => named('Set Value').disabled);`,
  ];
  // One list of times for each action. The order of the actions matters, as each works on what the
  // one before left: 200 rows, then all 10,000, then all chosen, set and cleared. The value set is
  // the turn plus one, new each time, so the wait can tell that it has arrived.
  const held = actions.map((): number[] => []);
  for (let turn = 0; turn < 7; turn += 1) {
    for (const [place, action] of actions.entries()) {
      // Messages go back and forth between two ports during the action, and the longest gap
      // between two of them is the time for which the page was held.
      held[place]?.push(await measure<number>(`return longestDuring(async () => { ${action(turn)} });`));
    }
  }
  // The median is taken for each action first, and then the slowest action counts. One slow turn
  // therefore doesn't decide the figure.
  console.log(`page.longest ${Math.max(...held.map(median)).toFixed(0)} ms`);

  const scrolled: number[] = [];
  for (let turn = 0; turn < 3; turn += 1) {
    // Scrolls 120 pixels a frame for 180 frames and goes on from where the last turn stopped, so
    // later turns meet other rows. Frames times 1,000 over milliseconds gives the rate: 3,000 ms
    // would be 60 frames a second.
    scrolled.push(
      await measure<number>(`
        const region = one('.stack');
        const start = await frame();
        let end = start;
        for (let count = 0; count < 180; count += 1) {
          region.scrollTop += 120;
          end = await frame();
        }
        return 180_000 / (end - start);
      `),
    );
  }
  console.log(`scroll.first ${(scrolled[0] ?? 0).toFixed(0)} frames/s`);
  console.log(`scroll ${median(scrolled).toFixed(0)} frames/s`);
  // The longest time for which the page was held while saving, not the time until the editor had
  // closed.
  const saved = await measure<number>(`
    return longestDuring(async () => {
      press(named('Save'));
      await drawn(() => !one('.value-table'));
    });
  `);
  console.log(`save ${saved.toFixed(0)} ms`);

  // What the page's thread works, however much else this computer does.
  await send('Performance.enable', { timeDomain: 'threadTicks' }, 'window-1');
  // The metric is a running total in seconds, so a single reading says little. Callers take the
  // difference of two, in milliseconds.
  const pageWork = async () => {
    const { metrics } = await send<{ metrics: { name: string; value: number }[] }>(
      'Performance.getMetrics',
      {},
      'window-1',
    );
    return (metrics.find(({ name }) => name === 'TaskDuration')?.value ?? 0) * 1000;
  };
  const figures = { without: [] as number[], view: [] as number[], pictures: [] as number[] };
  for (let turn = 0; turn < 7; turn += 1) {
    // The view without pictures comes first in each turn, so the one with pictures is entered from
    // the other view and has to be built again.
    for (const [view, figure] of [
      ['intensity', 'without'],
      ['position', 'view'],
    ] as const) {
      await measure(`
        if (!one('.tile.view')) press(one('[data-midi-control="workspace:views"]'));
        await drawn(() => one('.tile.view'));`);
      // Read once the keys for the views are there, so that the way to them isn't counted.
      const before = await pageWork();
      await measure(`
        press([...document.querySelectorAll('.tile.view')].find((key) => key.innerText.includes('${view}')));
        await drawn(() => one('.views-panel [data-midi-control^="palette:${view}"]'));`);
      figures[figure].push((await pageWork()) - before);
      if (figure === 'without') continue;
      await measure(`
        await drawn(() => [...document.querySelectorAll('.views-panel .tile img')].every((image) => image.src && image.complete));`);
      // Counts from the same beginning as the figure for the view and so contains it. With totals
      // of 1,000, 1,200 and 1,500 ms, the view took 200 and the view with its pictures 500.
      figures.pictures.push((await pageWork()) - before);
    }
  }
  for (const [figure, times] of Object.entries(figures)) {
    console.log(`drawings.${figure}.first ${(times[0] ?? 0).toFixed(0)} ms`);
    console.log(`drawings.${figure} ${median(times).toFixed(0)} ms`);
  }
  // Counted while the last view is still open, to show how many keys the figures above stand for.
  console.log(
    `drawings.keys ${await measure(`return document.querySelectorAll('.views-panel .tile.palette').length`)}`,
  );
} finally {
  // Runs after a failure too. The host must have ended before its folder is removed, as it could
  // still be writing there.
  host.kill();
  await once(host, 'exit');
  rmSync(userData, { recursive: true, force: true, maxRetries: 10, retryDelay: 200 });
}
