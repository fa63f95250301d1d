// What opening, saving and changing the show of a big tour takes. `npm run bench -- show 0.5` takes half of its fixtures,
// cues and media: nothing should grow faster than the show.

import { performance } from 'node:perf_hooks';
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { Immer } from 'immer';
import { patchFixtures } from '../domain/patch/patch-fixtures';
import type { Personality } from '../domain/records/fixture-types';
import type { Show } from '../domain/records/show';
import { isSameShowContent, showWithoutSelection } from '../domain/show/comparison';
import { normaliseShow } from '../domain/show-file/normalise';
import { serialiseShow } from '../domain/show-file/serialise';
import { packShow, unpackShow } from '../domain/show-file/storage';
import { validateShow } from '../domain/show-file/validation';
import { createTouringShow, scaledSize } from './touring-show';

/**
 * Without an argument the show has its full size.
 */
const scale = Number(process.argv[2] ?? 1);
/**
 * Immer freezes what it returns by default, all the way down; without that the figures of `edit`
 * and `patch.500` hold the change alone.
 */
const { produce } = new Immer({ autoFreeze: false });
// V8 puts `gc` only into contexts created after this flag is set, so the function is fetched from
// a new one.
setFlagsFromString('--expose-gc');
const collectGarbage: () => void = runInNewContext('gc');

function print(name: string, value: number, unit: string): void {
  console.log(`${name} ${value.toFixed(1)} ${unit}`);
}

/**
 * Garbage left by the step before is collected ahead of the clock, so that no step pays for
 * another.
 */
function measure<T>(name: string, work: () => T): T {
  collectGarbage();
  const start = performance.now();
  const result = work();
  print(name, performance.now() - start, 'ms');
  return result;
}

/**
 * Only the text and the types leave this function, so the generated show can be collected before
 * the memory is read.
 */
function makeFile(): { text: string; library: Personality[] } {
  const show = createTouringShow(scaledSize(scale));
  return { text: JSON.stringify(serialiseShow(show)), library: show.personalities };
}

function openFile(): { show: Show; library: Personality[] } {
  const { text, library } = makeFile();
  print('file', text.length / 1e6, 'MB');
  const file = measure('parse', () => JSON.parse(text));
  measure('unpack', () => unpackShow(file));
  measure('validate', () => validateShow(file));
  return { show: measure('normalise', () => normaliseShow(file, library)), library };
}

/** Changes one value of a cue, in the list of cues and in the step that plays it. */
function editCue(show: Show): Show {
  return produce(show, (draft) => {
    // Immer drafts each path by itself, even where two lead to the same object, so both places
    // have to be changed. A show too small to have them is left as it is.
    for (const cue of [draft.cues[1], draft.cueLists[0]?.steps[1]?.cue]) {
      const attributes = Object.values(cue?.values ?? {})[0];
      if (attributes?.dimmer) attributes.dimmer = { value: 12.5 };
    }
  });
}

const { show, library } = openFile();
// What is no longer reachable would otherwise count as memory of the open show.
collectGarbage();
print('memory', process.memoryUsage().heapUsed / 1e6, 'MB');

measure('save.first', () => serialiseShow(show));
const edited = measure('edit', () => editCue(show));
measure('save.edited', () => serialiseShow(edited));
measure('pack', () => packShow(edited));

const selected = produce(edited, (draft) => {
  for (const fixture of draft.fixtures) fixture.selected = true;
});
// The two differ in nothing but the selection; taking it out is part of the time.
measure('compare.selection', () => isSameShowContent(showWithoutSelection(edited), showWithoutSelection(selected)));
measure('compare.edit', () => isSameShowContent(show, edited));

const [type] = library;
const patched = measure('patch.500', () =>
  produce(edited, (draft) => {
    if (type) patchFixtures(draft, type, { count: 500 });
  }),
);
measure('save.patched', () => serialiseShow(patched));
