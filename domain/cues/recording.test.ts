/*
 * Checks what a recording takes from programmer and stage, how it joins a stored cue, and how cue
 * numbers and list positions hold up when steps come in or move. The recording tests go through
 * one helper that lays a test's own fields over a small fixed rig, so a test states just what
 * differs from it. The merge tests build whole cues and hand in a show, which is needed to find
 * attributes that share a channel. The remaining tests call the numbering and step functions
 * directly on short lists.
 */
import { describe, expect, test } from 'vitest';
import { createRecord } from '../core/maps';
import type { Cue } from '../records/cues';
import type { Attribute, Personality } from '../records/fixture-types';
import type { DmxFrame } from '../records/light';
import type { Fixture } from '../records/patch';
import type { ProgrammerSource, ProgrammerValue } from '../records/programmer';
import type { Show } from '../records/show';
import { createCueFromProgrammer } from './factories';
import { firstFreeCueNumber, suggestInsertCueNumber } from './numbers';
import { collectRecordValues, mergeCueRecording, type RecordSource } from './recording';
import { collectCueListFixtureIds, insertCueListStep, replaceCueListSteps } from './steps';
import { makeList, makeStep } from './test-lists';

/**
 * Home is the last resort for a recorded value, after stage and programmer. Pan gets 50 so that it
 * can't be mistaken for the 70 it has on stage.
 */
function attribute(key: string, channel: number, homeValue = 0): Attribute {
  return { key, name: key, group: 'beam', channel, defaultValue: 0, homeValue, locateValue: 0, min: 0, max: 100 };
}

/** The colour wheel and the gobo share channel 3. */
const spot = {
  id: 'spot',
  attributes: [attribute('dimmer', 1), attribute('pan', 2, 50), attribute('wheel', 3), attribute('gobo', 3)],
} as Personality;
/**
 * There is no dimmer here, so "stage" never finds this type lit. Its red belongs to a segment and
 * is addressed as "b1.a", while mode stays on "b1".
 */
const bar = {
  id: 'bar',
  attributes: [attribute('mode', 1)],
  segments: [{ id: 'a', name: 'a', attributes: [attribute('red', 2)] }],
} as Personality;

/**
 * With address 11, channel 3 plays on slot 11 + 3 - 1 = 13, the slot that the frames test fills.
 */
function fixture(id: string, personalityId: string, selected = false): Fixture {
  return { id, personalityId, selected, universe: 1, address: 11 } as Fixture;
}

function held(value: number, source: ProgrammerSource = 'manual', paletteId?: string): ProgrammerValue {
  return { value, source, updatedAt: 1, paletteId };
}

const stage = { dimmer: 80, pan: 70, wheel: 0, gobo: 20 };

/**
 * `blind` and `values` are parameters of their own because they sit inside `programmer`; a
 * `programmer` in `fields` would replace both, since `fields` is spread last.
 */
function record(fields: Partial<RecordSource>, blind = false, values: RecordSource['programmer']['values'] = {}) {
  return collectRecordValues({
    mode: 'fixture',
    fixtures: [fixture('s1', 'spot'), fixture('s2', 'spot', true), fixture('b1', 'bar')],
    personalities: [spot, bar],
    programmer: { blind, values },
    activeSources: { s1: stage, s2: { ...stage, dimmer: 0 }, b1: { mode: 5 }, 'b1.a': { red: 9 } },
    ...fields,
  });
}

describe('recording', () => {
  test('"channel" takes what was set, but not what Locate left', () => {
    const values = {
      s1: { pan: held(30, 'palette', 'p'), dimmer: held(100, 'locate') },
      s2: { pan: held(1, 'locate') },
    };
    // s2 held nothing but a Locate value, so it must be gone altogether and not remain as an empty
    // target.
    expect(record({ mode: 'channel' }, false, values)).toEqual({ s1: { pan: { value: 30, paletteId: 'p' } } });
  });

  test('"fixture" takes selected and touched fixtures whole, as they stand on stage', () => {
    const values = record({}, false, { 'b1.a': { red: held(90, 'palette', 'p'), amber: held(3) } });
    // s2 is in by selection, b1 because its segment is held; s1 is neither. The segment comes
    // before "b1" since a fixture's cells are walked before its other live targets.
    expect(Object.keys(values)).toEqual(['s2', 'b1.a', 'b1']);
    // Wheel and gobo are both kept although they share a channel: with nothing held on s2 and no
    // frames, nothing tells which of them plays.
    expect(values.s2).toEqual({ dimmer: { value: 0 }, pan: { value: 70 }, wheel: { value: 0 }, gobo: { value: 20 } });
    // Red is live at 9, which beats the held 90, yet the palette link of the held entry stays.
    // Amber has no live value, so the held 3 is used.
    expect(values['b1.a']).toEqual({ red: { value: 9, paletteId: 'p' }, amber: { value: 3 } });
  });

  test('"stage" takes the lit fixtures, and of dark ones what the hand holds', () => {
    expect(Object.keys(record({ mode: 'stage' }))).toEqual(['s1']);
    const values = { s2: { dimmer: held(0), pan: held(9, 'locate') } };
    // s2 is dark, so just its held values count: the dimmer at 0 keeps the lamp dark in the cue,
    // and the Locate pan is dropped.
    expect(record({ mode: 'stage' }, false, values).s2).toEqual({ dimmer: { value: 0 } });
    expect(record({ mode: 'stage' }, true, values).s2).toBeUndefined();
  });

  test('values go back as they were before the options of the fixture', () => {
    // Pan is live at 70 after the options. Recording 70 would have the options applied a second
    // time on playback, so the 30 from before them must win.
    const values = record({ valuesBeforeOptions: { s2: { pan: 30 } } }, false, { s2: { pan: held(30) } });
    expect(values.s2?.pan).toEqual({ value: 30 });
  });

  test('work done in blind is recorded, unless the stage is asked for', () => {
    const values = { s1: { pan: held(30, 'palette', 'p') } };
    // In blind the held 30 goes before the live 70; the dimmer isn't held and falls back to the
    // live 80.
    expect(record({}, true, values).s1).toMatchObject({ pan: { value: 30, paletteId: 'p' }, dimmer: { value: 80 } });
    expect(record({ mode: 'stage' }, true, values).s1?.pan).toEqual({ value: 70 });
    // Targets are gathered fixture by fixture, so values held for an id without a fixture are left
    // out.
    expect(record({}, true, { s9: values.s1 }).s9).toBeUndefined();
  });

  test('of the attributes on one channel only the one that plays is recorded', () => {
    const frames = [{ universe: 1, sources: { 13: { fixtureId: 's2', attribute: 'gobo' } } }] as unknown as DmxFrame[];
    const keys = (fields: Partial<RecordSource>, values = {}) => Object.keys(record(fields, false, values).s2 ?? {});
    // The frame names gobo as the source of slot 13, so wheel is hidden. A held wheel outranks the
    // frame, and frames without a matching source fall back to the first attribute of the group.
    expect(keys({ frames })).toEqual(['dimmer', 'pan', 'gobo']);
    expect(keys({ frames }, { s2: { wheel: held(4) } })).toEqual(['dimmer', 'pan', 'wheel']);
    expect(keys({ frames: [] })).toEqual(['dimmer', 'pan', 'wheel']);
  });

  test('a target called __proto__ is a target like any other', () => {
    // Built from entries, because `__proto__` in an object literal would set the prototype instead
    // of adding a key.
    const values = createRecord([['__proto__', { dimmer: held(1) }]]);
    const recorded = record({ mode: 'channel' }, false, values);
    expect(Object.keys(mergeCueRecording(rig, makeCue({ s1: {} }), makeCue(recorded), 'merge').values)).toEqual([
      's1',
      '__proto__',
    ]);
    // A plain assignment under that key somewhere on the way could reach the prototype shared by
    // all objects; a fresh object shows that none did.
    expect(({} as Record<string, unknown>).dimmer).toBeUndefined();
  });
});

/**
 * The factory fills the fields that a test doesn't care about; `values` and then `fields` override
 * them.
 */
function makeCue(values: Cue['values'], fields: Partial<Cue> = {}): Cue {
  return { ...createCueFromProgrammer({ values: {} }, 1), values, ...fields };
}

/**
 * The tests above can use this although it is declared below them, since their callbacks run after
 * the module has been evaluated.
 */
const rig = { fixtures: [fixture('s1', 'spot')], personalities: [spot] } as unknown as Show;

test('a merged recording plays on channels where another attribute was stored', () => {
  const existing = makeCue({ s1: { pan: { value: 1 }, wheel: { value: 2 } } });
  const { values } = mergeCueRecording(rig, existing, makeCue({ s1: { gobo: { value: 3 } } }), 'merge');
  // Wheel and gobo share channel 3, so the stored wheel goes; pan on channel 2 is untouched.
  expect(values).toEqual({ s1: { pan: { value: 1 }, gobo: { value: 3 } } });
});

test('a recording joins a cue or replaces its contents', () => {
  const existing = makeCue(
    { a: { pan: { value: 1 }, tilt: { value: 2 } }, b: { pan: { value: 3 } } },
    {
      id: 'old',
      playbackReferences: [{ playbackId: 'p', level: 10 }],
      pixelMapper: { layoutId: 'l', bpm: 1, layers: [] },
    },
  );
  const recorded = makeCue(
    { a: { pan: { value: 9 } } },
    { recordMode: 'stage', playbackReferences: [{ playbackId: 'p', level: 20 }] },
  );
  // Merging keeps the identity, record mode and pixel mapper of the old cue. References are
  // matched by playback id, so the recorded level 20 takes the place of 10 instead of standing
  // beside it.
  expect(mergeCueRecording(rig, existing, recorded, 'merge')).toMatchObject({
    id: 'old',
    recordMode: 'channel',
    values: { a: { pan: { value: 9 }, tilt: { value: 2 } }, b: { pan: { value: 3 } } },
    playbackReferences: [{ playbackId: 'p', level: 20 }],
    pixelMapper: { layoutId: 'l' },
  });
  // Replacing keeps the id but takes mode and values from the recording. The old pixel mapper goes
  // even though the recording brings none.
  const replaced = mergeCueRecording(rig, existing, recorded, 'replace');
  expect(replaced).toMatchObject({ id: 'old', recordMode: 'stage' });
  expect(replaced.values).toEqual(recorded.values);
  expect(replaced.pixelMapper).toBeUndefined();
  // Both merges must work on copies: the stored cue still has pan 1, not the recorded 9.
  expect(existing.values.a?.pan?.value).toBe(1);
});

// The columns are the numbers of the steps in list order, the index to insert at, numbers taken
// elsewhere, and the expected result. With 1.5 taken between 1 and 2, the next half down is 1.25.
test.each<[string, number[], number, number[], number]>([
  ['between two', [1, 2], 1, [], 1.5],
  ['between close ones', [1, 1.5], 1, [], 1.25],
  ['where half is taken', [1, 2], 1, [1.5], 1.25],
  ['without room', [1, 1.000001], 1, [], 2],
  ['before the first', [1, 2], 0, [], 0.5],
  ['before the first, with a lower one elsewhere', [3], 0, [1], 2],
  ['before cue 0', [0], 0, [], -1],
  ['at the end', [1, 2, 3], 9, [], 4],
  ['at the end, where a lower one was deleted', [1, 3, 10], 3, [], 11],
  ['at the end, where the next one stands elsewhere', [1, 3, 2.5], 3, [], 4],
  ['between cues out of order', [5, 2], 1, [], 1],
])('a cue inserted %s', (_name, numbers, index, extra, expected) => {
  const steps = numbers.map((number) => makeStep(number));
  expect(suggestInsertCueNumber(steps, index, extra)).toBe(expected);
});

test('cue numbers count as equal to six decimals', () => {
  // 1.0000001 counts as 1, so 1 and 2 are taken and 3 is the first gap.
  expect(firstFreeCueNumber([1.0000001, 2, 4])).toBe(3);
});

test('a list stays on its steps while others come in or move', () => {
  const release = { behaviour: 'timed' as const, stepIndex: 0, startedAt: 0, duration: 1 };
  const list = makeList([{}, {}, {}], { currentStepIndex: 1, nextStepIndex: 2, releaseState: release });
  // An index below the list is clamped to 0. The new step lands before all others, so current,
  // next and release index each move up by one.
  expect(insertCueListStep(list, makeStep(9), -4)).toBe(0);
  expect(list).toMatchObject({ currentStepIndex: 2, nextStepIndex: 3, releaseState: { stepIndex: 1 } });
  // Reversing four steps turns index i into 3 - i: current 2 becomes 1, next 3 becomes 0 and the
  // releasing step 1 becomes 2. The list follows its steps, not their places.
  replaceCueListSteps(list, list.steps.toReversed());
  expect(list).toMatchObject({ currentStepIndex: 1, nextStepIndex: 0, releaseState: { stepIndex: 2 } });
  // Shifting the release index must not write into the object that was passed in.
  expect(release.stepIndex).toBe(0);
});

test('the fixtures of a list', () => {
  // Fixtures come from three places: values, timings and the cells of the pixel mapper's layout. A
  // target without attributes still counts, and "b1.a" is reduced to its fixture "b1".
  const cue = {
    values: { 'b1.a': {}, s1: {} },
    fixtureTimings: { s2: {} },
    pixelMapper: { layoutId: 'l', bpm: 1, layers: [] },
  };
  const layout = {
    id: 'l',
    name: '',
    width: 1,
    height: 1,
    cells: [{ id: 'c', fixtureId: 'x', segment: 0, x: 0, y: 0 }],
  };
  expect(collectCueListFixtureIds(makeList([], { steps: [makeStep(1, {}, cue)] }), [layout])).toEqual([
    'b1',
    's1',
    's2',
    'x',
  ]);
});
