/*
 * Checks the preview from stored fields to what the operator sees. Every test goes through one
 * helper, which mends the fields as for a stored effect, then picks the attributes and, from
 * these, the targets. Waves, marks and moments are compared with worked numbers, so a change in
 * rendering, phases or distribution can show up here too.
 */
import { expect, test } from 'vitest';
import { testFixture, testPersonality, testShow } from '../patch/test-records';
import type { EffectDefinition, EffectInstance } from '../records/effects';
import { normaliseEffectInstance } from './instance';
import { effectDefinitionById, effectLibrary } from './library';
import { phaseMarks, previewAttributes, previewMoment, previewTargets, previewWaves } from './preview';
import { effectShape } from './shape';

const fixtures = Array.from({ length: 40 }, (_, place) => testFixture(`f${place}`, { fixtureNumber: place + 1 }));
const show = testShow({ personalities: [testPersonality('spot', 'dimmer')], fixtures });

/**
 * The start lies at 100, so a time of 110 means ten seconds of running. With no phases given, the
 * moment falls back to a speed scale of 1 and no offset.
 */
function preview(definitionId: string, fields: object, count = 4) {
  const fixtureIds = fixtures.slice(0, count).map(({ id }) => id);
  const stored = { id: 'fx', definitionId, fixtureIds, startedAt: 100, ...fields };
  const effect = normaliseEffectInstance(stored) as EffectInstance;
  const definition = effectDefinitionById(definitionId) as EffectDefinition;
  const attributes = previewAttributes(effect, definition);
  const targets = previewTargets(show, effect, attributes);
  const at = (time: number, phases = new Map()) =>
    previewMoment(effect, definition, targets, attributes, time, { phases, time });
  return { effect, attributes, targets, at };
}

// Over 360 degrees four targets stand 360 / 4 = 90 degrees apart, a quarter of the cycle. Without
// spread they share one phase and therefore one mark.
test.each([
  [360, [[0], [1], [2], [3]], [0, 0.25, 0.5, 0.75]],
  [0, [[0, 1, 2, 3]], [0]],
])('with a spread of %i degrees four targets have their marks', (spread, targets, phases) => {
  const marks = phaseMarks(preview('pan-sweep', { parameters: { spread } }).effect, 4, undefined);
  expect(marks.map((mark) => mark.targets)).toEqual(targets);
  expect(marks.map((mark) => mark.phase)).toEqual(phases);
});

test('forty targets show the first 24, and none shows what one would do', () => {
  expect(preview('pulse', {}, 40).targets).toHaveLength(24);
  expect(preview('pulse', {}, 0).targets.map(({ id }) => id)).toEqual(['preview-1']);
});

// The base pan of 0.3 gives way to 0. Size 0.5 then swings from -0.5 to 0.5, drawn as (-0.5 + 1) /
// 2 = 0.25 up to 0.75.
test('a circle is drawn around the middle, wherever the heads point', () => {
  const { effect, attributes } = preview('pan-tilt-circle', { parameters: { size: 0.5, baseValues: { pan: 0.3 } } });
  const [pan = []] = previewWaves(effect, attributes);
  expect([Math.min(...pan), Math.max(...pan)]).toEqual([0.25, 0.75]);
});

test('a paused effect shows the moment of its pause, a finished run its end', () => {
  // The pause came 0.25 s after the start, and the preview renders the effect although it is
  // disabled.
  const paused = preview('pulse', { enabled: false, pausedAt: 100.25, parameters: { spread: 0, size: 0.5 } });
  expect(paused.at(500)).toEqual({ place: 0.25, levels: [[1], [1], [1], [1]] });
  expect(preview('pulse', { runMode: 'single' }).at(500).place).toBe(1);
});

test('the engine knows better how far an effect has come', () => {
  const { at } = preview('pan-sweep', { parameters: { size: 1, spread: 0, speed: 1 } }, 2);
  // Ten seconds at half speed make 5 cycles, so the engine's 7.25 leaves an offset of 2.25 and a
  // place of 0.25, the top of the sweep. The engine doesn't know f1, which borrows the offset of
  // the first target.
  const phases = new Map([['fx:100:f0', { phase: 7.25, speedScale: 0.5 }]]);
  const { place, levels } = at(110, phases);
  expect(place).toBeCloseTo(0.25);
  expect(levels.flat()).toEqual([expect.closeTo(1), expect.closeTo(1)]);
});

test('a tile has the curve of the light that it starts', () => {
  // Counts the samples that lie exactly on the highest and the lowest level, so a tile must hold
  // its ends as long as the rendered light does.
  const heldAtEnds = (levels: number[]) =>
    [Math.max(...levels), Math.min(...levels)].map((end) => levels.filter((level) => level === end).length);
  for (const definition of effectLibrary) {
    const shape = effectShape(definition);
    if (shape.kind !== 'curve') continue;
    const { effect, attributes } = preview(definition.id, {});
    const [light = []] = previewWaves(effect, attributes, definition.defaultParameters.speed > 1 ? 5 : 1);
    expect(heldAtEnds(shape.points.map(([, y]) => 1 - y)), definition.name).toEqual(heldAtEnds(light));
  }
});
