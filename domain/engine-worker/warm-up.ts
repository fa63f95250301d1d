import { createSampleRig, goOnSampleRig } from '../engine/sample-rig';
import { OutputWorkerHost } from './output-worker';
import { PageWire } from './page-wire';

const HEADS = 40;
const FRAMES = 40;

/**
 * Plays a small made-up show, so that the first GO of the evening meets code that has run before: cold, it would take
 * several frames.
 */
export function warmUpEngine(): void {
  let now = 1_700_000_000_000;
  let show = createSampleRig({ heads: HEADS, cueLists: 3, steps: 4, fade: 0.5 }, now);
  const host = new OutputWorkerHost();
  const wire = new PageWire();
  const input = {
    programmer: { blind: false, values: {}, undoStack: [], redoStack: [] },
    runtimeLevels: {},
    options: {},
    controlRevision: 1,
  };
  for (let frame = 0; frame < FRAMES; frame++) {
    now += 50;
    if (frame % 3 === 0) show = goOnSampleRig(show, frame / 3, now);
    host.answer(wire.pack({ ...input, show, effectTime: now / 1000 }).message);
  }
}
