import { afterEach, expect, test, vi } from 'vitest';
import { sharedOutputSnapshotStore } from '../../../domain/engine/snapshot-store';
import { testFixture } from '../../../domain/patch/test-records';
import { createMaster } from '../../../domain/playback/masters';
import { accumulateEffectPhases } from '../../../domain/playback/phase-offsets';
import type { EffectInstance } from '../../../domain/records/effects';
import { undoShow } from '../../app/history';
import { OutputLoop } from '../../app/output/output-loop';
import { settle, type TestApp } from '../../app/testing';
import { movePlaybackFader } from '../playback/faders';
import { setMasterLevel } from '../playback/masters';
import { recordCueToPlayback } from '../programmer/record/cue';
import { toggleCell } from '../programmer/selection';
import { createDesk, programmed, saidBy, select, showOf, wash } from '../programmer/test-desk';
import { setProgrammerValues } from '../programmer/values';
import { keepEffectPhases } from '../watchers/effect-phases';
import { convertEffectToCustom, updateEffect, updateEffectParameters, updateEffectRun } from './edit';
import { pauseEffect, playEffect, restartEffect } from './run';
import { startEffect } from './start';
import { applyTapTempo, tapGlobalEffectTempo } from './tempo';

const effectOf = (app: TestApp, id: string | undefined) =>
  showOf(app).effects.find((effect) => effect.id === id) as EffectInstance;

const start = (app: TestApp, definitionId = 'pan-sweep') => {
  select(app, '1', '2');
  return startEffect(app, definitionId) as string;
};

let stop = () => {};
afterEach(() => stop());

test.each([
  ['all cells of a bar', [], ['bar.a', 'bar.b'], 2],
  ['a chosen one', ['a'], ['bar.b'], 1],
  ['a bar that is selected as a whole', [null], ['bar'], 1],
])('an effect starts on %s', (_, toggled, targets, count) => {
  const app = createDesk();
  select(app, 'bar');
  for (const cell of toggled) toggleCell(app, 'bar', cell);
  expect(effectOf(app, startEffect(app, 'two-colour-chase')).fixtureIds).toEqual(targets);
  expect(saidBy(app)).toBe(`Started Two Colour Chase on ${count} fixture(s)`);
});

test('what an effect cannot run on, it does not start on', () => {
  const app = createDesk();
  expect(startEffect(app, 'pan-sweep')).toBeUndefined();
  expect(saidBy(app)).toBe('Select fixtures before starting an effect');
  select(app, 'bar');
  expect(startEffect(app, 'pan-tilt-circle')).toBeUndefined();
  expect(saidBy(app)).toBe('Pan/Tilt Circle needs fixture attributes: pan, tilt');
  expect(startEffect(app, 'dimmer-chase'), 'colours alone have a virtual dimmer').toBeDefined();
  expect(startEffect(app, 'no such effect')).toBeUndefined();
  expect(showOf(app).effects).toHaveLength(1);
});

test('it moves around the middle of what the lamps show', async () => {
  const app = createDesk();
  const loop = new OutputLoop(app);
  stop = () => loop.stop();
  setProgrammerValues(app, [
    { fixtureId: '1', attribute: 'pan', value: 25 },
    { fixtureId: '2', attribute: 'pan', value: 75 },
  ]);
  await settle();
  app.clock.advance(200);
  await settle();
  expect(effectOf(app, start(app)).parameters.baseValues).toEqual({ pan: 0 });
  select(app, '2');
  expect(effectOf(app, startEffect(app, 'pan-sweep')).parameters.baseValues).toEqual({ pan: 0.5 });
});

test.each([
  ['rests in white', {}, { red: 100, green: 100, blue: 100 }],
  ['stands in a ready-made red', { wheel: 30 }, { red: 100, green: 0, blue: 0 }],
  ['stands in a mixed green', { green: 100, white: 0 }, { green: 100 }],
])('its colours are seen on a lamp that %s, which has that beneath; undo brings it back', (_, held, beneath) => {
  const app = createDesk((show) => {
    show.personalities.push(wash);
    show.fixtures = [testFixture('wash', { personalityId: 'wash' })];
  });
  setProgrammerValues(
    app,
    Object.entries(held).map(([attribute, value]) => ({ fixtureId: 'wash', attribute, value })),
  );
  app.clock.advance(1000);
  select(app, 'wash');
  const before = programmed(app);
  startEffect(app, 'pulse');
  expect(programmed(app), 'a level effect leaves colours alone').toEqual(before);
  app.clock.advance(1000);
  startEffect(app, 'rainbow-colour-scroll');
  const levels = Object.entries({ ...beneath, white: 0, wheel: 0 }).map(([key, value]) => [`wash ${key}`, value]);
  expect(programmed(app)).toEqual(Object.fromEntries(levels));
  undoShow(app);
  expect([programmed(app), showOf(app).effects.length]).toEqual([before, 1]);
});

test('a pause costs no time, and a new way to run starts afresh', () => {
  const app = createDesk();
  const id = start(app);
  const { startedAt } = effectOf(app, id);
  app.clock.advance(10_000);
  pauseEffect(app, id);
  pauseEffect(app, id);
  app.clock.advance(4000);
  playEffect(app, id);
  expect(effectOf(app, id)).toMatchObject({ enabled: true, startedAt: startedAt + 4, pausedAt: undefined });
  pauseEffect(app, id);
  app.clock.advance(1000);
  updateEffectRun(app, id, { runMode: 'single' });
  expect(effectOf(app, id)).toMatchObject({ enabled: true, startedAt: startedAt + 15, pausedAt: undefined });
  app.clock.advance(1000);
  restartEffect(app, id);
  expect(effectOf(app, id).startedAt).toBe(startedAt + 16);
});

test('a paused effect that is converted stands still no longer than its pause', () => {
  const app = createDesk();
  const id = start(app);
  const fields = { syncMode: 'tapTempo', tapDivision: '2beats', fixtureOrderMode: 'custom' } as const;
  updateEffect(app, id, { ...fields, fixtureIds: ['2', '1'], distributionScope: 'emitter' });
  const second = (seconds: number) => app.clock.advance(seconds * 1000 - (app.clock.now() - begun));
  const begun = app.clock.now();
  second(100);
  pauseEffect(app, id);
  second(700);
  const converted = convertEffectToCustom(app, id);
  expect(effectOf(app, converted)).toMatchObject({
    ...fields,
    name: 'Pan Sweep Custom',
    fixtureIds: ['2', '1'],
    distributionScope: 'emitter',
    enabled: false,
  });
  second(710);
  playEffect(app, converted as string);
  expect(effectOf(app, converted).startedAt - begun / 1000).toBeCloseTo(710);
  expect(convertEffectToCustom(app, converted as string), 'it is one already').toBeUndefined();
});

test('what ran over the cells of a bar does so as a custom effect', () => {
  const app = createDesk();
  select(app, 'bar');
  const converted = convertEffectToCustom(app, startEffect(app, 'two-colour-chase') as string);
  expect(effectOf(app, converted)).toMatchObject({ fixtureIds: ['bar.a', 'bar.b'], distributionScope: 'emitter' });
});

test.each([
  [[0, 500], 120],
  [[0, 100], 400],
  // The first one is too long ago by then.
  [[0, 1000, 3500], 24],
  [[0, 4000], undefined],
])('taps at %j ms make a tempo of %s', (taps, bpm) => {
  const app = createDesk();
  const id = start(app);
  const begun = app.clock.now();
  for (const tap of taps) {
    app.clock.advance(tap - (app.clock.now() - begun));
    tapGlobalEffectTempo(app);
  }
  expect(effectOf(app, id)).toMatchObject(bpm ? { bpm, syncMode: 'tapTempo' } : { bpm: 120, syncMode: 'free' });
  expect(saidBy(app)).toBe(bpm ? `Global effect tempo ${bpm} BPM` : 'Global effect tempo: tap again');
});

test('a tap leaves the effects of a look alone, and says so while they run', () => {
  const app = createDesk();
  start(app);
  recordCueToPlayback(app, 'pb-1-1');
  const recorded = showOf(app).cues.flatMap(({ effects }) => effects);
  const tap = () => {
    app.clock.advance(500);
    tapGlobalEffectTempo(app);
    return saidBy(app);
  };
  tap();
  expect(tap()).toBe('Global effect tempo 120 BPM');
  movePlaybackFader(app, 'pb-1-1', 100);
  expect(tap()).toBe(
    'Global effect tempo 120 BPM. Effects of cues and looks keep theirs: use a Speed Master, or edit their BPM',
  );
  expect(recorded).toMatchObject([{ syncMode: 'free' }]);
  expect(showOf(app).cues.flatMap(({ effects }) => effects)).toEqual(recorded);
});

test('heads go on from where they are, however their speed is changed', () => {
  const app = createDesk();
  stop = keepEffectPhases(app);
  const id = start(app);
  const phases = () => {
    const { levels, effectPhaseOffsets } = app.playback.getState();
    const time = app.clock.now() / 1000;
    return [...accumulateEffectPhases({ show: showOf(app), levels }, effectPhaseOffsets, time).values()];
  };
  const changes = [
    () => updateEffectParameters(app, id, { speed: 3 }),
    () => updateEffect(app, id, { syncMode: 'bpm', bpm: 97 }),
    () => undoShow(app),
    () => undoShow(app),
    () => pauseEffect(app, id),
    () => playEffect(app, id),
  ];
  for (const change of changes) {
    app.clock.advance(7300);
    const [before = 0] = phases();
    change();
    for (const phase of phases()) expect(phase).toBeCloseTo(before);
  }
  expect(phases()[0]).toBeGreaterThan(20);
});

test('on a speed master that was moved, heads follow the music without a jump, and another one joins them', async () => {
  const app = createDesk((show) => {
    show.masters = [{ ...createMaster('speed', 1, 0), fixtureIds: ['1', '2'] }];
  });
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => app.clock.monotonic());
  const stopWatching = keepEffectPhases(app);
  const loop = new OutputLoop(app);
  stop = () => {
    loop.stop();
    stopWatching();
    clock.mockRestore();
  };
  const phases = async () => {
    await settle();
    loop.afterPicture(() => {});
    const found = sharedOutputSnapshotStore.getSnapshot()?.snapshot.effectPhases.values() ?? [];
    return [...found].map(({ phase }) => phase.toFixed(3));
  };
  const moveMaster = async (level: number) => {
    await settle();
    app.clock.advance(7300);
    setMasterLevel(app, 'speed', 1, level);
    await settle();
    app.clock.advance(1700);
  };
  const id = start(app);
  updateEffect(app, id, { syncMode: 'tapTempo' });
  await moveMaster(40);
  const before = await phases();
  applyTapTempo(app, 180);
  expect([before.length, await phases()]).toEqual([2, before]);

  updateEffect(app, id, { fixtureIds: ['1'] });
  await moveMaster(130);
  const [first] = await phases();
  updateEffect(app, id, { fixtureIds: ['1', '2'] });
  expect(await phases()).toEqual([first, first]);
});

test('a macro that is being recorded learns what was done', () => {
  const app = createDesk((show) => {
    show.macros = [{ id: 'm', number: 1, name: 'Storm', mode: 'steps', steps: [] }] as never;
  });
  app.macros.setState({ recordingMacroId: 'm' });
  const effectId = start(app);
  pauseEffect(app, effectId);
  const steps = showOf(app).macros[0]?.steps as { actionId?: string; input?: object }[];
  expect(steps.map(({ actionId, input }) => [actionId, input])).toEqual([
    ['fixture.select', { fixtureIds: ['1', '2'], mode: 'replace' }],
    ['effect.start', { definitionId: 'pan-sweep', syncMode: 'free', bpm: 120 }],
    ['effect.pause', { effectId }],
  ]);
});
