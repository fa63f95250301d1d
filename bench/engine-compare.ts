// Runs random shows through the plain and the fast output engine and compares every frame:
// npm run bench -- engine-compare [FRAMES] [FIRST SHOW]

import { availableParallelism } from 'node:os';
import { Worker } from 'node:worker_threads';

const frames = Number(process.argv[2] ?? 1_000_000);
const firstShow = Number(process.argv[3] ?? 100_000);
const framesOfShow = 60;
/**
 * Rounded up to whole shows: 1,000,000 frames make 16,667 shows, so 1,000,020 frames are run.
 */
const shows = Math.ceil(frames / framesOfShow);
const batch = 50;

let next = 0;
let done = 0;
const differences: string[] = [];

function work(): Promise<void> {
  const worker = new Worker(new URL('./engine-compare-worker.js', import.meta.url));
  const giveBatch = () => {
    if (next >= shows) return false;
    const count = Math.min(batch, shows - next);
    worker.postMessage({ first: firstShow + next, count, frames: framesOfShow });
    // The threads share this counter. Nothing awaits between the check above and this step, so no
    // show is handed out twice.
    next += count;
    return true;
  };
  return new Promise((resolve, reject) => {
    worker.on('error', reject);
    worker.on('message', ({ count, found }: { count: number; found: string[] }) => {
      done += count;
      differences.push(...found);
      for (const difference of found) console.log(difference);
      // A worker gets its next batch only after its answer, so a slow one holds up no more than 50
      // shows. Its promise resolves once the thread has stopped.
      if (!giveBatch()) worker.terminate().then(() => resolve(), reject);
    });
    if (!giveBatch()) worker.terminate().then(() => resolve(), reject);
  });
}

await Promise.all(Array.from({ length: availableParallelism() }, work));
console.log(`frames ${done * framesOfShow} frames`);
console.log(`different ${differences.length} shows`);
process.exitCode = differences.length > 0 ? 1 : 0;
