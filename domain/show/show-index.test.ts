/*
 * Checks that byId, which keeps its map with the list, reports a look-up in an immer draft to the
 * current handler, whether that throws or only notes it, and doesn't reuse a map that later edits
 * make wrong.
 */
import { produce } from 'immer';
import { expect, onTestFinished, test } from 'vitest';
import { whenDraftFound } from '../core/identity';
import { byId } from './show-index';

const show = { cues: [{ id: 'first' }, { id: 'second' }] };

test('a look-up refuses the draft of a change, and a new list of drafts', () => {
  produce(show, ({ cues }) => {
    expect(() => byId(cues)).toThrow('draft');
    expect(() => byId(cues.filter(({ id }) => id === 'first'))).toThrow('draft');
  });
});

test('where a show runs, such a look-up answers, and keeps nothing that will be wrong', () => {
  const mistakes: Error[] = [];
  whenDraftFound((mistake) => mistakes.push(mistake));
  onTestFinished(() =>
    whenDraftFound((mistake) => {
      throw mistake;
    }),
  );
  const changed = produce(show, (draft) => {
    draft.cues = draft.cues.filter(({ id }) => byId(draft.cues).has(id));
    draft.cues.push({ id: 'third' });
    expect([...byId(draft.cues).keys()]).toEqual(['first', 'second', 'third']);
    draft.cues.shift();
    expect(byId(draft.cues).has('first')).toBe(false);
  });
  expect(byId(changed.cues).get('third')).toBe(changed.cues[1]);
  // Two come from the filter, which looks up once for each cue, and one each from before and after
  // the shift; the finished list adds none.
  expect(mistakes).toHaveLength(4);
});
