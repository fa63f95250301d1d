// What a running show pays for the undo history: a chase on the show of a big tour, while the history is full.

import { performance } from 'node:perf_hooks';
import { goCueList } from '../domain/cues/transport';
import { undoShow } from '../ui/app/history';
import { updateShow, updateShowRuntime } from '../ui/app/show-changes';
import { createTestApp } from '../ui/app/testing';
import { createTouringShow } from './touring-show';

const turns = Number(process.argv[2] ?? 3000);
const app = createTestApp();
app.show.setState({ show: createTouringShow({ mediaBytes: 1000 }), lastChange: 'opened' });

/**
 * Sorts the given array in place. With the default 3000 values, the median is the one at index
 * 1499 and p99 the one at 2969; an empty array prints 0.
 */
function print(name: string, values: number[]): void {
  const sorted = values.sort((a, b) => a - b);
  const at = (part: number) => sorted[Math.floor((sorted.length - 1) * part)] ?? 0;
  console.log(`${name}.median ${at(0.5).toFixed(3)} ms`);
  console.log(`${name}.p99 ${at(0.99).toFixed(3)} ms`);
}

function measure(work: () => void): number {
  const start = performance.now();
  work();
  return performance.now() - start;
}

const go = () =>
  updateShowRuntime(app, ({ cueLists: [list] }) => {
    if (list) goCueList(list, app.clock.now());
  });
const rename = (turn: number) => {
  app.clock.advance(1000);
  updateShow(app, (show) => Object.assign(show, { name: `Tour ${turn}` }), 'Rename show');
};

const run = () => Array.from({ length: turns }, () => measure(go));
// The times of this run are dropped: it warms up the code, so that the next run does not count its
// first slow calls.
run();
print('go.first', run());
// Puts 20 renames with 100 unmeasured steps after each into the show, so this has to come before
// go.later.
for (let turn = 0; turn < 20; turn += 1) {
  rename(turn);
  for (let step = 0; step < 100; step += 1) go();
}
print('go.later', run());
// One undo for each rename above. Of 20 values, p99 is the second slowest.
print(
  'undo',
  Array.from({ length: 20 }, () => measure(() => undoShow(app))),
);
