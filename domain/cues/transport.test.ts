/*
 * Runs small hand-made lists through the operations of transport.ts and checks the fields that
 * they leave behind. The operations write into the list that they are given, so within a test each
 * call starts from what the one before it left, and the order of the calls matters. Time is passed
 * in as an argument, which lets a test step through seconds without waiting. Expected indices
 * count from 0, while the ids and cue numbers of the steps count from 1: index 2 is "step-3".
 */
import { produce } from 'immer';
import { describe, expect, test } from 'vitest';
import type { CueList, CueListStep } from '../records/cues';
import { cueListTimecodePosition, cueListTimecodeStep, pauseCueListTimecode, startCueListTimecode } from './clock';
import { makeList, makeStep } from './test-lists';
import {
  adjacentCueListSteps,
  advanceCueList,
  advanceCueListIndex,
  backCueList,
  cueListReleaseTime,
  deleteCueListSteps,
  firstTimecodeStepIndex,
  goCueList,
  isFollowMoveDue,
  jumpToCueListStep,
  nextCueListStepIndex,
  releaseCueListRuntime,
} from './transport';

const three = [{}, {}, {}];
const onLast = { active: true, currentStepIndex: 2 };
/**
 * With manualTimecodeStep set, the list is off its clock and steps by hand, although its mode is
 * still timecode.
 */
const offClock = { mode: 'timecode', manualTimecodeStep: true } as const;
const now = 10_000;

// The columns after the fields are the count of the move, then the index, finished and
// completedLoops that it gives. A loop is allowed while completedLoops + 1 <= loopCount: with 1
// made of 2 the list wraps and counts 2, with 2 made it stays. Without a loopCount there is no
// limit. In the last row the target is 2 + 5 = 7, which has no step, so the move lands on the
// start, 0, and not on the remainder 7 % 3 = 1.
test.each<[string, Partial<CueList>, number, number, boolean, number]>([
  ['goes on', { active: true }, 1, 1, false, 0],
  ['stays at the end', onLast, 1, 2, true, 0],
  ['wraps', { ...onLast, loop: true, completedLoops: 1, loopCount: 2 }, 1, 0, false, 2],
  ['has made its loops', { ...onLast, loop: true, completedLoops: 2, loopCount: 2 }, 1, 2, true, 2],
  ['loops for ever', { ...onLast, loop: true, completedLoops: 9 }, 1, 0, false, 10],
  ['resets', { ...onLast, autoReset: true }, 1, 0, true, 0],
  ['wraps back', { active: true, loop: true }, -1, 2, false, 1],
  ['runs in reverse', { ...onLast, direction: 'reverse' }, 1, 1, false, 0],
  ['starts over in reverse', { direction: 'reverse', loop: true }, 1, 2, false, 1],
  ['wraps whole, not by the rest', { ...onLast, loop: true }, 5, 0, false, 1],
])('a list %s', (_name, fields, count, index, finished, completedLoops) => {
  expect(advanceCueListIndex(makeList(three, fields), count)).toEqual({ index, finished, completedLoops });
});

test('a link goes before the direction, but never backwards', () => {
  const list = makeList([{}, { linkStepId: 'step-4' }, {}, {}], { currentStepIndex: 1, direction: 'reverse' });
  expect(advanceCueListIndex(list, 1).index).toBe(3);
  // Reverse turns -1 into +1, so the way back from index 1 leads to 2; the link is read only for a
  // positive count.
  expect(advanceCueListIndex(list, -1).index).toBe(2);
  // A link to an id that no step has is passed over, and the direction decides again: 1 - 1 = 0.
  // The step is replaced in a new array because steps may be shared.
  list.steps = list.steps.with(1, makeStep(2, { linkStepId: 'gone' }));
  expect(advanceCueListIndex(list, 1).index).toBe(0);
});

describe('GO', () => {
  test('starts an idle list, follows the chosen step and notes each start', () => {
    // The 4 loops belong to the earlier run; a GO on an idle list sets them back to 0.
    const list = makeList(three, { completedLoops: 4, nextStepIndex: 2 });
    goCueList(list, now);
    expect(list).toMatchObject({ active: true, currentStepIndex: 2, completedLoops: 0, stepStartedAt: now });
    expect(list.nextStepIndex).toBeUndefined();
    jumpToCueListStep(list, 0, now + 1);
    // The start of step-3 is kept when the list jumps on, since effects that track from it still
    // count from that instant.
    expect(list.stepStarts).toEqual({ 'step-3': now, 'step-1': now + 1 });
  });

  test('starts a list that begins with a release step at the step that it announces', () => {
    const list = makeList([{ release: true }, {}]);
    expect(nextCueListStepIndex(list)).toBe(1);
    goCueList(list, now);
    expect(list).toMatchObject({ active: true, currentStepIndex: 1 });
  });

  test('at the end releases the step that was live, not the one on which it resets', () => {
    // The move lands on index 0 and is finished, so the jump makes step 0 live for a moment.
    // advanceCueList has noted index 2 before the jump and hands it to the release; read
    // afterwards, it would be 0.
    const list = makeList(three, { ...onLast, autoReset: true, autoRelease: true });
    goCueList(list, now);
    expect(list).toMatchObject({ active: false, currentStepIndex: 0, releaseState: { stepIndex: 2, startedAt: now } });
    goCueList(list, now);
    expect(list).toMatchObject({ active: true, currentStepIndex: 0 });
    expect(list.releaseState).toBeUndefined();
  });

  test("onto a release step releases what is live, with that step's fade time", () => {
    // The fade time of the release step, 4, is a fallback: it counts only where cueListReleaseTime
    // gives 0 for the steps up to the released one.
    const list = makeList([{}, {}, { release: true, fadeTime: 4 }], { active: true, currentStepIndex: 1 });
    goCueList(list, now);
    expect(list).toMatchObject({ active: false, releaseState: { behaviour: 'timed', stepIndex: 1, duration: 4 } });
    // An idle list has no live step to release, so the jump takes the one before its target: 1 - 1
    // = 0.
    const idle = makeList([{}, { release: true }]);
    jumpToCueListStep(idle, 1, now);
    expect(idle.releaseState?.stepIndex).toBe(0);
  });

  test('on timecode starts the clock from the top, then takes the list off it', () => {
    const list = makeList([{ timecodeStart: 5 }, { timecodeStart: 8 }], { mode: 'timecode' });
    goCueList(list, now);
    // The clock starts at 0 now, but the first step begins at second 5, so its start lies 5000 ms
    // ahead. The jump first notes now for step-1, and startStepAt then overwrites it.
    expect(list).toMatchObject({ timecodeRunning: true, timecodePausedAt: 0, stepStartedAt: now + 5000 });
    expect(list.stepStarts).toEqual({ 'step-1': now + 5000 });
    expect(cueListTimecodePosition(list, now + 2500)).toBe(2.5);
    goCueList(list, now + 6000);
    // The second GO finds the list active and so takes it off the clock, which is parked at the
    // start of the new step, second 8. Resumed at now + 7000, it has run 2.5 seconds by now + 9500
    // and stands at 10.5.
    expect(list).toMatchObject({ manualTimecodeStep: true, timecodeRunning: false, timecodePausedAt: 8 });
    expect(list.stepStartedAt).toBe(now + 6000);
    expect(cueListTimecodeStep(list, now + 9000)).toBeUndefined();
    startCueListTimecode(list, now + 7000);
    expect(cueListTimecodeStep(list, now + 7000)).toBe(1);
    pauseCueListTimecode(list, now + 9500);
    expect(cueListTimecodePosition(list, now + 99_000)).toBe(10.5);

    // A list on an outside source has no clock of its own to start or park, so the GO only marks
    // it as stepped by hand and leaves the position at 3.
    const external = makeList(three, { mode: 'timecode', timecodeSource: 'ltc', timecodePausedAt: 3 });
    goCueList(external, now);
    expect(external).toMatchObject({ manualTimecodeStep: true, timecodePausedAt: 3, stepStartedAt: now });
  });
});

test('Back on the first step restarts it, and releases it where the list releases at its end', () => {
  const list = makeList(three, { active: true });
  advanceCueList(list, -1, now);
  // The move back from 0 finds no step and stays, finished. The jump still happens, which is what
  // restarts the step; autoRelease then turns the same finished move into a release.
  expect(list).toMatchObject({ active: true, currentStepIndex: 0, stepStartedAt: now });
  list.autoRelease = true;
  advanceCueList(list, -1, now);
  expect(list.active).toBe(false);
});

const looks = (follows: string): Partial<CueListStep>[] =>
  [...follows].map((follow) => ({
    fadeTime: 2,
    followMode: ({ '+': 'with-previous', '>': 'auto-follow' } as const)[follow] ?? 'wait-for-go',
  }));

/**
 * The first look spans indices 0 and 1, so the list stands on its second step. These steps replace
 * the three that makeList is otherwise given.
 */
const inFirstLook = { active: true, currentStepIndex: 1, steps: makeList(looks('+..+')).steps };

// One sign for each step: "+" starts the next one at once, ">" after its fade, "." waits.
test.each<[string, string, Partial<CueList>, number, boolean]>([
  ['before the first of the steps that start at once', '.++.', { currentStepIndex: 3 }, 0, false],
  ['to a step that would go on by itself, and stays there', '.>+.', { currentStepIndex: 3 }, 1, true],
  ['nowhere from the first look', '++..', { currentStepIndex: 2 }, 2, false],
  ['past the beginning of a list that loops', '+..+', { currentStepIndex: 1, loop: true }, 2, false],
  ['past the beginning of a list that resets', '+..+', { currentStepIndex: 1, autoReset: true }, 2, false],
  ['the other way in reverse', '.+.', { currentStepIndex: 0, direction: 'reverse' }, 2, false],
  ['to each step while a song waits, where none follows', '.+.', { currentStepIndex: 2, ...offClock }, 1, false],
  ['to the beginning of a stopped list', '+.', { active: false }, 0, false],
])('Back goes %s', (_name, follows, fields, index, paused) => {
  // In ".++." the way back from 3 passes 2 and 1, which would only lead forward again, and rests
  // on 0. In "+..+" from 1 it passes 0, wraps to 3, passes that too and rests on 2. In "++.." it
  // runs out at 0, so the list keeps index 2.
  const list = makeList(looks(follows), { active: true, ...fields });
  backCueList(list, now);
  expect(list).toMatchObject({ active: true, currentStepIndex: index, paused });
});

test('the last step of a list does not follow on itself for ever', () => {
  const list = makeList([{}, { followMode: 'auto-follow' }], { active: true, currentStepIndex: 1, stepStartedAt: 0 });
  // The move from the last step is finished and lands where it began, so it is not due. Releasing
  // or looping gives it somewhere to go.
  expect(isFollowMoveDue(list, 5000)).toBe(false);
  expect(isFollowMoveDue({ ...list, autoRelease: true }, 5000)).toBe(true);
  expect(isFollowMoveDue({ ...list, loop: true }, 5000)).toBe(true);
});

test('the clock finds the last step in the list that has begun', () => {
  const steps = [{ followMode: 'timecode' as const }, { timecodeStart: 20 }, { timecodeStart: 10 }, {}];
  const list = makeList(steps, { mode: 'timecode', timecodeRunning: true, timecodeStartedAt: now });
  // At second 25 the step at 20 has begun too, but the one at 10 stands later in the list and
  // wins. The last step has no start and is never reached by the clock.
  expect([0, 15, 25].map((second) => cueListTimecodeStep(list, now + second * 1000))).toEqual([0, 2, 2]);
  expect(firstTimecodeStepIndex(list)).toBe(0);
  expect(firstTimecodeStepIndex({ ...list, steps: list.steps.slice(1) })).toBe(1);
});

test('a release lasts until the last value is out', () => {
  const times = { fadeIn: 0, fadeOut: 0, delayOut: 0 };
  const values = { a: { pan: { value: 1 } } };
  const byFixture = makeStep(1, {}, { ...times, values, fixtureTimings: { a: { fadeOutTime: 5 } } });
  const byValue = makeStep(
    2,
    {},
    {
      ...times,
      values: { b: { pan: { value: 1, timing: { fadeTime: 6, delayOutTime: 1 } } } },
    },
  );
  // Each result is the longest time from the first step up to the index, because values may track:
  // 5 from the fixture, 6 + 1 = 7 from the value, 3 + 9 = 12 from the cue.
  const list = makeList([], { steps: [byFixture, byValue, makeStep(3, {}, { ...times, fadeOut: 3, delayOut: 9 })] });
  expect([0, 1, 2].map((index) => cueListReleaseTime(list, index))).toEqual([5, 7, 12]);
  // The same within a change of the show.
  const released = produce(list, (draft) => releaseCueListRuntime(draft, now, { stepIndex: 1 }));
  expect(released.releaseState).toEqual({ behaviour: 'timed', stepIndex: 1, startedAt: now, duration: 7 });
  releaseCueListRuntime(list, now);
  const preserved = { ...list, releaseBehaviour: 'preserve' as const };
  releaseCueListRuntime(preserved, now);
  // Only a timed release has a duration; the out times of the cue, 5 seconds here, are not even
  // read.
  expect(preserved.releaseState?.duration).toBe(0);
});

// The numbers are those of the previous, current and next cue. A boundary is reported only with
// autoReset: before the current step when the previous index is not smaller than it, before the
// next one when the list stands at its end.
test.each<[string, Partial<CueList>, (number | undefined)[], string | undefined]>([
  ['in the middle', { active: true, currentStepIndex: 1 }, [1, 2, 3], undefined],
  ['at the start', { active: true }, [undefined, 1, 2], undefined],
  ['at the start of one that resets', { active: true, autoReset: true, loop: true }, [3, 1, 2], 'current'],
  ['in the first look of one that resets', { ...inFirstLook, autoReset: true }, [3, 2, 3], 'current'],
  ['at the end of one that resets', { ...onLast, autoReset: true }, [2, 3, 1], 'next'],
  ['after a release', { autoReset: true, loop: true }, [undefined, undefined, 1], undefined],
  ['before a chosen step', { active: true, currentStepIndex: 1, nextStepIndex: 0 }, [1, 2, 1], undefined],
])('the steps around the current one, %s', (_name, fields, numbers, boundary) => {
  const { previous, current, next, boundaryBefore } = adjacentCueListSteps(makeList(three, fields));
  expect([previous, current, next].map((step) => step?.cue.number)).toEqual(numbers);
  expect(boundaryBefore).toBe(boundary);
});

describe('deleting steps', () => {
  test('leaves a list running on its step', () => {
    const list = makeList([{}, { linkStepId: 'step-1' }, {}], { ...onLast, nextStepIndex: 1 });
    const { steps } = list;
    expect(deleteCueListSteps(list, new Set(['gone']), now)).toBe(false);
    // False means that the list was not stopped, not that nothing was deleted. Its positions
    // follow the ids: step-3 moves from index 2 to 1, step-2 from 1 to 0.
    expect(deleteCueListSteps(list, new Set(['step-1']), now)).toBe(false);
    expect(list).toMatchObject({ active: true, currentStepIndex: 1, nextStepIndex: 0 });
    expect(list.steps[0]?.linkStepId).toBeUndefined();
    // The link is cleared on a copy of the step, so whoever holds the old array still sees it.
    expect(steps[1]?.linkStepId).toBe('step-1');
  });

  test('stops a list whose step goes, with its clock where it stood', () => {
    const list = makeList(three, { ...onLast, timecodeRunning: true, timecodePausedAt: 1, timecodeStartedAt: now });
    expect(deleteCueListSteps(list, new Set(['step-3']), now + 2000)).toBe(true);
    // The clock stood at 1 and ran for 2 seconds, hence 3. The old index 2 is clamped to the last
    // step that remains.
    expect(list).toMatchObject({ active: false, currentStepIndex: 1, timecodeRunning: false, timecodePausedAt: 3 });
  });

  test('lets the release of a deleted step end', () => {
    const list = makeList(three, { active: true, currentStepIndex: 1 });
    releaseCueListRuntime(list, now);
    expect(deleteCueListSteps(list, new Set(['step-1']), now)).toBe(false);
    expect(list.releaseState?.stepIndex).toBe(0);
    expect(deleteCueListSteps(list, new Set(['step-2']), now)).toBe(true);
    // The index -1 says that the released step no longer exists, while the timed fade keeps its
    // start. As no step is found at -1, the last deletion touches neither a live nor a released
    // step.
    expect(list.releaseState).toMatchObject({ stepIndex: -1, startedAt: now });
    expect(deleteCueListSteps(list, new Set(['step-3']), now)).toBe(false);
  });
});
