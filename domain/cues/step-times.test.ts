import { expect, test } from 'vitest';
import type { CueList, CueListStep } from '../records/cues';
import { cueListColumns, moveListItem, normaliseCueListColumns } from './columns';
import { describeDeleteConfirmation } from './delete-question';
import { cueListStepDuration, cueListStepProgress, isAutoFollowDue } from './step-times';
import { makeList, makeStep } from './test-lists';

const follow = { followMode: 'auto-follow', delayTime: 1, fadeTime: 2 } as const;

test.each<[string, Partial<CueListStep>, Partial<CueList>, number | undefined]>([
  ['after its delay and fade', follow, {}, 3000],
  ['after the times added to it', { ...follow, followTime: 1, waitTime: 0.5 }, {}, 4500],
  ['with the step before', { ...follow, followMode: 'with-previous' }, {}, 0],
  ['never by itself', { ...follow, followMode: 'wait-for-go' }, {}, undefined],
  ['never while paused', follow, { paused: true }, undefined],
  ['never on a manual timecode step', follow, { manualTimecodeStep: true }, undefined],
])('a step follows %s', (_name, step, fields, dueAt) => {
  const list = makeList([step, {}], { active: true, stepStartedAt: 10_000, ...fields });
  expect(isAutoFollowDue(list, 10_000 + (dueAt ?? 99_999))).toBe(dueAt !== undefined);
  if (dueAt) expect(isAutoFollowDue(list, 9999 + dueAt)).toBe(false);
});

test('a step is over when everything has faded in and out', () => {
  const step = makeStep(1, { fadeTime: 2, delayTime: 1, waitTime: 1 }, { fadeOut: 4, delayOut: 3 });
  expect(cueListStepDuration(step)).toBe(8);
  const list = makeList([], { steps: [step], active: true, stepStartedAt: 1000 });
  expect([0, 3000, 99_000].map((now) => cueListStepProgress(list, now))).toEqual([0, 0.25, 1]);
  expect(cueListStepProgress({ ...list, active: false }, 3000)).toBeUndefined();
});

test('a stored column setting gains what it lacks', () => {
  const stored = [{ id: 'link', visible: true }, { id: 'x' }, { id: 'name' }, { id: 'link', visible: false }, null];
  const columns = normaliseCueListColumns(stored);
  expect(columns.slice(0, 3)).toEqual([
    { id: 'link', visible: true },
    { id: 'name', visible: true },
    { id: 'number', visible: true },
  ]);
  expect(columns).toHaveLength(12);
  const defaults = cueListColumns.map(({ id, visible }) => ({ id, visible }));
  expect(normaliseCueListColumns(defaults.map(({ id }) => ({ id, visible: false })))).toEqual(defaults);
  expect(moveListItem(defaults, 'name', -1)[0]?.id).toBe('name');
  expect(moveListItem(defaults, 'number', -1)).toBe(defaults);
});

test.each([
  [
    { 'cue-list': [1] },
    1,
    'Delete cue stack?',
    /^Only the selected cue stack .* references it will .* become empty\.$/,
  ],
  [{ 'cue-list': [1, 2] }, 3, 'Delete 2 cue stacks?', /deleted\. 3 playback handles that reference them/],
  [{ 'cue-list': [1], group: [2] }, 1, 'Delete 2 items?', /^Only the selected items will be deleted or cleared\./],
  [{ fixture: [1], group: [] }, 0, 'Delete 1 item?', /stored items will be retained\.$/],
  [{ fixture: [1] }, 0, 'Delete Spot 1?', /^Only the selected/, ['Spot 1']],
  [{ group: [1, 2] }, 0, 'Delete 2 items?', /^Front and Back\. Only the selected/, ['Front', 'Back']],
  [{ playback: [1] }, 0, 'Delete Red?', /retained\. Executor 3 and Executor 4 will be empty too\.$/, ['Red'], [3, 4]],
  [{ group: [1, 2, 3, 4, 5, 6, 7] }, 0, 'Delete 7 items?', /^1, 2, 3, 4, 5 and 2 more\. Only/, [...'1234567']],
])('the question before deleting %o', (items, emptied, title, description, names?: string[], slots?: number[]) => {
  const executors = slots?.map((slot) => `Executor ${slot}`);
  const question = describeDeleteConfirmation(items, emptied, names, executors);
  expect(question.title).toBe(title);
  expect(question.description).toMatch(description);
});
