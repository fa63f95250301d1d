/*
 * Checks how an effect's fixture, cell and group ids become ordered targets, which attributes and
 * colours its output reaches there, and how its phase carries on when the speed scale changes. The
 * target tests share one small show built from a table of personalities, and effects come from a
 * helper that normalises them before overrides go on. Only the speed test keeps state between
 * calls, so the order of its expectations matters.
 */
import { expect, test } from 'vitest';
import type { EffectInstance } from '../records/effects';
import type { Attribute, Personality } from '../records/fixture-types';
import type { EffectPhaseState } from '../records/light';
import type { Show } from '../records/show';
import { normaliseEffectInstance } from './instance';
import { continuousEffectPhase, effectPhaseKey } from './phases';
import {
  effectAttributes,
  effectColourForTarget,
  effectOutputAttributes,
  effectValueToPercent,
  percentToEffectValue,
  resolveEffectTargets,
} from './targets';

/**
 * Any key that starts with "dimmer" lands in the intensity group, so "dimmer2" and "dimmer-2"
 * count as well. Distinct names let a test tell which attribute was picked.
 */
function attribute(key: string, name = key): Attribute {
  const group = key.startsWith('dimmer') ? 'intensity' : 'colour';
  return { key, name, group, channel: 1, defaultValue: 0, homeValue: 0, locateValue: 100, min: 0, max: 100 };
}

/**
 * Red sits on both the bar and its cells, while the profile keeps its colour on the fixture and
 * its dimmers in the cells.
 */
const types = {
  spot: { attributes: [attribute('dimmer'), attribute('cyan')] },
  bar: {
    attributes: [attribute('red', 'All red')],
    segments: ['a', 'b'].map((id) => ({ id, name: id, attributes: [attribute('red'), attribute(`white-${id}`)] })),
  },
  blinder: { attributes: [attribute('dimmer', 'Dimmer 1'), attribute('dimmer2', 'Dimmer 2')] },
  profile: {
    attributes: [attribute('magenta')],
    segments: ['a', 'b'].map((id) => ({ id, name: id, attributes: [attribute('dimmer')] })),
  },
  wash: { attributes: [attribute('dimmer1', 'Dimmer 1'), attribute('dimmer', 'Master Dimmer')] },
  heads: { attributes: [attribute('dimmer', 'Dimmer 1'), attribute('dimmer-2', 'Dimmer 2')] },
};

/**
 * Two fixtures share number 9, so sorting by number alone cannot separate them.
 */
const show = {
  personalities: Object.entries(types).map(([id, type]) => ({ id, ...type }) as Personality),
  fixtures: [
    { id: 'x', fixtureNumber: 7, personalityId: 'spot' },
    { id: 'bar', fixtureNumber: 3, personalityId: 'bar' },
    { id: 'blinder', fixtureNumber: 9, personalityId: 'blinder' },
    { id: 'wash', fixtureNumber: 9, personalityId: 'wash' },
    { id: 'profile', fixtureNumber: 10, personalityId: 'profile' },
    { id: 'heads', fixtureNumber: 11, personalityId: 'heads' },
  ],
  groups: [{ id: 'g', number: 4, name: 'Front', fixtureIds: ['x', 'bar'] }],
} as unknown as Show;

/**
 * The fields go on after normalisation, so they reach the code under test exactly as given.
 */
function makeEffect(definitionId: string, fields: Partial<EffectInstance> = {}): EffectInstance {
  const effect = normaliseEffectInstance({ id: 'fx', definitionId, startedAt: 100 });
  return { ...(effect as EffectInstance), ...fields };
}

// A group is found by number or by id, unknown ids drop out and duplicates count once. By default
// bar (3) comes before x (7) whatever the selection order; custom mode keeps the selection order.
test.each([
  [['x', 'group:4', 'gone', 'x'], {}, ['bar', 'x']],
  [['g', 'blinder'], { distributionScope: 'emitter' }, ['bar.a', 'bar.b', 'x', 'blinder']],
  [['wash', 'x', 'blinder', 'bar.b'], {}, ['bar.b', 'x', 'blinder', 'wash']],
  [['wash', 'x', 'bar.b'], { fixtureOrderMode: 'custom' }, ['wash', 'x', 'bar.b']],
] as const)('targets of %o with %o', (fixtureIds, fields, targets) => {
  expect(resolveEffectTargets(show, makeEffect('pulse', { ...fields, fixtureIds: [...fixtureIds] }))).toEqual(targets);
});

// The profile's cells have no colour attribute, so for the rainbow both collapse into a single
// step of their fixture.
test.each([
  ['pulse', ['profile.a', 'profile.b']],
  ['rainbow-colour-scroll', ['profile']],
])('%s steps over %o: cells without anything to move go with their lamp', (definitionId, targets) => {
  const effect = makeEffect(definitionId, { fixtureIds: ['profile.a', 'profile.b'] });
  expect(resolveEffectTargets(show, effect)).toEqual(targets);
});

// The name "red" instead of "All red" shows that the cell's attribute wins over the fixture's with
// the same key. A virtual dimmer appears only where there is no real one.
test('a cell also shows what its fixture has, a bar what its cells have', () => {
  const names = (id: string) => effectAttributes(show, id).map(({ name }) => name);
  expect(names('bar.a')).toEqual(['red', 'white-a', 'Virtual Dimmer']);
  expect(names('bar')).toEqual(['red', 'white-a', 'white-b', 'Virtual Dimmer']);
  expect(names('x')).toEqual(['dimmer', 'cyan']);
});

// A master dimmer moves alone, whereas the blinder's two numbered dimmers move together.
test.each([
  ['wash', 'dimmer', ['Master Dimmer']],
  ['blinder', 'dimmer', ['Dimmer 1', 'Dimmer 2']],
  ['heads', 'dimmer', ['Dimmer 1']],
  ['bar.a', 'dimmer', ['Virtual Dimmer']],
  ['x', 'zoom', []],
])('on %s the output %s moves %o', (target, key, names) => {
  expect(effectOutputAttributes(show, target, key).map(({ name }) => name)).toEqual(names);
});

// Each filter is one minus its opposite colour: red 1 gives cyan 0, green 0 gives magenta 1.
// Without filters the very same object comes back, hence toBe.
test('colours reach filters, also those over cells that have only a dimmer', () => {
  const output = { red: 1, green: 0, blue: 0 };
  const moved = ['x', 'profile', 'profile.a'].map((id) => effectColourForTarget(show, id, output));
  expect(moved).toEqual(Array(3).fill({ ...output, cyan: 0, magenta: 1, yellow: 1 }));
  expect(effectColourForTarget(show, 'bar.a', output)).toBe(output);
});

test('effects count rotations around the centre', () => {
  expect([percentToEffectValue('pan', 0), percentToEffectValue('dimmer', 40)]).toEqual([-1, 0.4]);
  expect([effectValueToPercent('tilt', 0), effectValueToPercent('zoom', 0.5)]).toEqual([50, 50]);
});

test('a speed master changes the speed from now on, not the phase', () => {
  const effect = makeEffect('pulse');
  const state: EffectPhaseState = new Map();
  // The scaled clock plus the returned offset is the phase that the effect shows.
  const phaseAt = (time: number, scale: number, requested = 0) =>
    (time - 100) * scale + continuousEffectPhase(effect, 'x', scale, requested, time, state);
  expect(phaseAt(110.5, 1)).toBe(10.5);
  // Halving the scale cuts the clock part to 5.25, so the offset must rise to 5.25 to hold 10.5.
  // Two more seconds at half speed then add one cycle, giving 11.5.
  expect(phaseAt(110.5, 0.5)).toBe(10.5);
  expect(phaseAt(112.5, 0.5)).toBe(11.5);
  expect(phaseAt(112.5, 0.5, 0.25)).toBe(11.75);
  expect(state.get(effectPhaseKey(effect, 'x'))).toMatchObject({ speedScale: 0.5, phase: 11.75, seenAt: 112.5 });
  // Without a state map there is nothing to continue from, so the requested phase returns
  // unchanged.
  expect(continuousEffectPhase(effect, 'x', 0.5, 0.25, 112.5)).toBe(0.25);
});

// The timecode start replaces startedAt in the key, so a shifting startedAt still finds the stored
// phase.
test('the phase key holds while the start follows timecode', () => {
  expect(effectPhaseKey(makeEffect('pulse'), 'x')).toBe('fx:100:x');
  expect(effectPhaseKey(makeEffect('pulse', { startedAt: 100.3, timecodeStart: 12.5 }), 'x')).toBe('fx:12.5:x');
});
