/*
 * Checks the way of a cue through the editor: a step becomes a draft, some fields change, and the
 * draft yields either a problem in words or the changes to the step. `edit` goes that whole way,
 * while `withFadeIn` and `withDelayIn` are tried directly on steps.
 */
import { expect, test } from 'vitest';
import type { Cue, CueListStep } from '../records/cues';
import { type CueDraft, draftCue, editedStep, findCueDraftProblem, withDelayIn, withFadeIn } from './editing';
import { makeStep } from './test-lists';

/**
 * The second step is there so that its number can clash. The result is laid over the old step, so
 * whatever `editedStep` leaves out keeps its former value.
 */
const edit = (step: CueListStep, fields: Partial<CueDraft> = {}) => {
  const draft = { ...draftCue(step), ...fields };
  return (
    findCueDraftProblem(draft, { steps: [step, makeStep(2)] }, step.id)?.text ?? { ...step, ...editedStep(step, draft) }
  );
};

test('a cue that is saved as it was opened stays as it is', () => {
  const cue: Partial<Cue> = { name: 'Rain', legend: 'Rain', fadeIn: 3, fadeOut: 2, delayOut: 1 };
  // Label, name and legend are alike, and so are both fade-in times, because `editedStep` writes
  // one value to each group; differing ones would not come back unchanged.
  const step = makeStep(4, { label: 'Rain', fadeTime: 3, linkStepId: 'step-1' }, cue);
  expect(edit(step)).toEqual(step);
});

test.each<[string, Partial<CueDraft>, object]>([
  [
    'fade out goes with fade in while it is blank',
    { fadeIn: 1.26 },
    { fadeTime: 1.3, cue: { fadeIn: 1.3, fadeOut: 1.3 } },
  ],
  [
    'times have limits',
    { fadeIn: 5000, fadeOut: -1, waitTime: 9999 },
    { waitTime: 3600, cue: { fadeIn: 3600, fadeOut: 0 } },
  ],
  ['a name is the name everywhere', { name: ' Rain ' }, { label: 'Rain', cue: { name: 'Rain', legend: 'Rain' } }],
  [
    'a time on the clock is for steps that follow it',
    { followMode: 'timecode', timecodeStart: 3600.48 },
    { timecodeStart: 3600.5 },
  ],
])('%s', (_, fields, expected) => {
  // Times are rounded to tenths and held between 0 and 3600 seconds. A start on the clock may go
  // up to 86,400, so 3600.48 becomes 3600.5 instead of 3600.
  expect(edit(makeStep(1), fields)).toMatchObject(expected);
});

test('a new fade in takes along a fade out that was the same', () => {
  const fades = (step: CueListStep) => [step.fadeTime, step.cue.fadeIn, step.cue.fadeOut];
  const two = { ...makeStep(1), ...withFadeIn(makeStep(1, { fadeTime: 0 }, { fadeIn: 0, fadeOut: 0 }), 2) };
  expect(fades(two)).toEqual([2, 2, 2]);
  // A fade-out of 0 now differs from the fade-in of 2, so it stays at 0 when the fade-in becomes
  // 3.
  const cut = { ...two, cue: { ...two.cue, fadeOut: 0 } };
  expect(fades({ ...cut, ...withFadeIn(cut, 3) })).toEqual([3, 3, 0]);
});

test('a new delay takes along a delay out that was the same', () => {
  const delays = (step: CueListStep) => [step.delayTime, step.cue.delayIn, step.cue.delayOut];
  const one = { ...makeStep(1), ...withDelayIn(makeStep(1), 1) };
  expect(delays(one)).toEqual([1, 1, 1]);
  const early = { ...one, cue: { ...one.cue, delayOut: 0 } };
  expect(delays({ ...early, ...withDelayIn(early, 3) })).toEqual([3, 3, 0]);
});

test('a list on timecode does not jump to a manual cue because that got another name', () => {
  // The draft holds 0 for a step without a start. Written back, that 0 would give the step a place
  // at the beginning of the clock.
  expect(edit(makeStep(1), { name: 'Rain' })).not.toHaveProperty('timecodeStart');
  expect(edit(makeStep(1, { timecodeStart: 12 }), { name: 'Rain', timecodeStart: 0 })).toMatchObject({
    timecodeStart: 12,
  });
});

// The first problem found is the one reported, as the first two rows show by breaking two rules
// each. In the fourth, 2 is above the cue's own number 1, so the free number is sought behind the
// cue.
test.each<[string, Partial<CueDraft>]>([
  ['Name cannot be empty', { name: ' ', number: Number.NaN }],
  ['Cue number must be a number', { number: Number.NaN, fadeOut: Number.NaN }],
  ['Cue number must be at most 999999', { number: 3e90 }],
  ['Cue number 2 is already used by “Cue 2”. 1.1 is free', { number: 2 }],
  ['Fade out must be a number or blank', { fadeOut: Number.NaN }],
])('%s', (problem, fields) => {
  expect(edit(makeStep(1), fields)).toBe(problem);
});
