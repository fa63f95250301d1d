// What opening, saving and changing the show of a big tour takes. `npm run bench -- show 0.5` takes half of its fixtures
// and cues: nothing should grow faster than the show.

import { performance } from 'node:perf_hooks';
import { Immer } from 'immer';
import { patchFixtures } from '../domain/patch/patch-fixtures';
import { isSameShowContent, showWithoutSelection } from '../domain/show/comparison';
import { normaliseShow } from '../domain/show/normalise';
import type { Show } from '../domain/show/records';
import { serialiseShow } from '../domain/show/serialise';
import { packShow, unpackShow } from '../domain/show/storage';
import { validateShow } from '../domain/show/validation';
import { createTouringShow, touringSize } from './touring-show';

const scale = Number(process.argv[2] ?? 1);
const { produce } = new Immer({ autoFreeze: false });

function measure<T>(name: string, work: () => T): T {
  const start = performance.now();
  const result = work();
  console.log(`${name} ${(performance.now() - start).toFixed(1)} ms`);
  return result;
}

/** Changes one value of a cue, in the list and in the step that plays it. */
function editCue(show: Show): Show {
  return produce(show, (draft) => {
    for (const cue of [draft.cues[1], draft.cueLists[0]?.steps[1]?.cue]) {
      const attributes = Object.values(cue?.values ?? {})[0];
      if (attributes?.dimmer) attributes.dimmer = { value: 12.5 };
    }
  });
}

const touring = createTouringShow({
  fixtures: Math.round(touringSize.fixtures * scale),
  fixturesPerCue: Math.round(touringSize.fixturesPerCue * Math.min(1, scale)),
  cues: Math.round(touringSize.cues * scale),
});
const library = touring.personalities;
const text = JSON.stringify(serialiseShow(touring));
console.log(`file ${(text.length / 1_000_000).toFixed(1)} MB`);

const file = measure('parse', () => JSON.parse(text));
measure('unpack', () => unpackShow(file));
measure('validate', () => validateShow(file));
const show = measure('normalise', () => normaliseShow(file, library));
console.log(`memory ${(process.memoryUsage().heapUsed / 1_000_000).toFixed(0)} MB`);

measure('save.first', () => serialiseShow(show));
const edited = measure('edit', () => editCue(show));
measure('save.edited', () => serialiseShow(edited));
measure('pack', () => packShow(edited));

const selected = produce(edited, (draft) => {
  for (const fixture of draft.fixtures) fixture.selected = true;
});
measure('compare.selection', () => isSameShowContent(showWithoutSelection(edited), showWithoutSelection(selected)));
measure('compare.edit', () => isSameShowContent(show, edited));

const [type] = library;
const patched = measure('patch.500', () =>
  produce(edited, (draft) => {
    if (type) patchFixtures(draft, type, { count: 500 });
  }),
);
measure('save.patched', () => serialiseShow(patched));
