/*
 * Checks how content carries on through the steps of a cue list, and how the times of a cue are
 * worked out. The tracking cases ask small lists what holds at a given step; the timing cases call
 * the functions for timing, curves, the following step and timecode directly with fixed numbers.
 */
import { describe, expect, it } from 'vitest';
import { applyFadeCurve, effectiveValueTiming, followingStepIndex, timecodeAlignedStart } from '../cues/cue-timing';
import type { CueListStep, TrackingMode } from '../records/cues';
import { cue, cueList, cueValues, step } from '../testing/records';
import {
  trackCueListValues,
  trackedCueListEffects,
  trackedPixelMapperLook,
  trackedPlaybackReferences,
} from './tracking';
import { trackingSheetRows } from './tracking-sheet';

/** The first step holds one of everything; the second is of the kind in question; the third holds nothing. */
function listWith(second: Partial<CueListStep>) {
  const everything = cue(cueValues({ f1: { pan: 20 } }), {
    effects: [{ id: 'effect' } as never],
    pixelMapper: { layoutId: 'layout' } as never,
    playbackReferences: [{ playbackId: 'pb', level: 100 }],
  });
  // The second and third cues are empty, so whatever is found at index 2 comes from the first step
  // and has passed through the second.
  return cueList('list', [step('s0', everything), step('s1', cue({}), second), step('s2', cue({}))]);
}

describe('tracking', () => {
  it.each<[string, Partial<CueListStep>, boolean, boolean, boolean]>([
    ['state', {}, true, true, true],
    ['block', { trackingMode: 'block' }, false, false, false],
    ['solo', { trackingMode: 'solo' }, false, false, false],
    ['solo excluding shapes', { trackingMode: 'solo-excluding-shapes' }, false, false, true],
    ['release', { release: true }, false, true, false],
  ])('lets through a %s step: values, references, shapes', (_, second, values, references, shapes) => {
    // The second step is not the one asked about, so its own rules decide. A release step, for
    // example, clears values and shapes, but the references of the first step still reach index 2.
    const list = listWith(second);
    expect(Object.keys(trackCueListValues(list, 2).values).length > 0).toBe(values);
    expect(trackedPlaybackReferences(list, 2).length > 0).toBe(references);
    expect(trackedCueListEffects(list, 2).length > 0).toBe(shapes);
    expect(trackedPixelMapperLook(list, 2) !== undefined).toBe(shapes);
  });

  it('counts a cue-only step on itself alone, save for its references', () => {
    const trackingMode: TrackingMode = 'cue-only';
    const list = listWith({});
    list.steps[0] = { ...(list.steps[0] as CueListStep), trackingMode };
    const found = (index: number) => [
      Object.keys(trackCueListValues(list, index).values).length,
      trackedCueListEffects(list, index).length,
      trackedPlaybackReferences(list, index).length,
    ];
    // At index 0 the cue-only step is itself the one asked about, so all three count. At index 1
    // its values and effects are skipped, while the reference stays.
    expect([found(0), found(1)]).toEqual([
      [1, 1, 1],
      [0, 0, 1],
    ]);
  });

  it('shows where every value of a step comes from', () => {
    const held = (values: Record<string, number>) => cue(cueValues({ f1: values }));
    const list = cueList('list', [
      step('s0', held({ pan: 20, tilt: 30 })),
      step('s1', { ...held({ tilt: 40 }), values: { f1: { tilt: { value: 40, paletteId: 'p' } } } }),
      step('s2', held({ zoom: 1 }), { trackingMode: 'block' }),
    ]);
    const rows = (index: number) =>
      trackingSheetRows(list, index).map(({ attribute, status, value, originStepIndex }) => [
        attribute,
        status,
        value,
        originStepIndex,
      ]);
    // Tilt 40 replaces the tracked 30 and is called referenced for its palette; pan 20 still comes
    // from step 0.
    expect(rows(1)).toEqual([
      ['pan', 'tracked', 20, 0],
      ['tilt', 'referenced', 40, 1],
    ]);
    // Index 9 is clamped to the last step, 2. Its block clears pan and tilt before adding zoom, so
    // those two are listed without value or origin.
    expect(rows(9)).toEqual([
      ['pan', 'blocked', undefined, undefined],
      ['tilt', 'blocked', undefined, undefined],
      ['zoom', 'stored', 1, 2],
    ]);
  });
});

describe('timing', () => {
  it('lays value over fixture over step over cue', () => {
    const timed = cue({}, { fadeIn: 1, fadeOut: 2, delayOut: 3, fixtureTimings: { f1: { curve: 'ease-in' } } });
    const current = step('s', timed, { fadeTime: 5, delayTime: 0 });
    // Lamp f2 has no timing of its own. The step's fade of 5 beats the cue's 1, but the fade out
    // stays at the cue's 2.
    expect(effectiveValueTiming(timed, current, 'f2', {})).toEqual({
      fadeTime: 5,
      delayTime: 0,
      fadeOutTime: 2,
      delayOutTime: 3,
      curve: 'linear',
    });
    // Unlike the step's fade time, that of a value also sets the fade out: both are 4. The curve
    // still comes from the fixture.
    const own = effectiveValueTiming(timed, current, 'f1', { timing: { fadeTime: 4 } });
    expect([own.fadeTime, own.fadeOutTime, own.curve]).toEqual([4, 4, 'ease-in']);
  });

  it.each([
    ['linear', 0.25, 0.75],
    ['ease-in', 0.0625, 0.5625],
    ['ease-out', 0.4375, 0.9375],
    ['ease-in-out', 0.125, 0.875],
    ['step', 0, 0],
  ] as const)('shapes a fade: %s', (curve, early, late) => {
    // Ease-in matches the square: 0.25 gives 0.0625. Past the end, at 2, every curve stays at 1;
    // the step curve holds 0 until the end.
    expect([0.25, 0.75, 1, 2].map((x) => applyFadeCurve(x, curve))).toEqual([early, late, 1, 1]);
  });

  it('finds the step that follows', () => {
    const steps = ['a', 'b', 'c'].map((id) => step(id, cue({})));
    // `with` copies the array, so the lists below that use `steps` have no link. Here the link
    // leads from a to c, past b.
    const linked = steps.with(0, { ...(steps[0] as CueListStep), linkStepId: 'c' });
    expect(followingStepIndex(cueList('list', linked), 0)).toBe(2);
    expect(followingStepIndex(cueList('list', steps, { nextStepIndex: 0 }), 1)).toBe(0);
    expect(followingStepIndex(cueList('list', steps, { direction: 'reverse' }), 1)).toBe(0);
    // Without a loop nothing follows the last step, which is told by -1.
    expect(followingStepIndex(cueList('list', steps), 2)).toBe(-1);
    expect(followingStepIndex(cueList('list', steps, { loop: true }), 2)).toBe(0);
  });

  it('starts effects of a timecode step when the clock passes it', () => {
    const clock = { mode: 'timecode' as const, timecodeRunning: true, timecodeStartedAt: 990_000 };
    const list = cueList('list', [step('a', cue({}), { timecodeStart: 4 })], clock);
    // The clock started at 990,000 milliseconds, which is second 990, and the step is due 4
    // seconds later: 994, not the 5 passed in. A step chosen by hand keeps that 5.
    expect(timecodeAlignedStart(list, 0, 1000, 5)).toEqual({ startedAt: 994, timecodeStart: 4 });
    expect(timecodeAlignedStart({ ...list, manualTimecodeStep: true }, 0, 1000, 5)).toEqual({ startedAt: 5 });
  });
});
