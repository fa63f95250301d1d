import { expect, test } from 'vitest';
import { normaliseEffectInstance } from '../effects/instance';
import type { EffectInstance } from '../effects/records';
import { createNewShow } from '../show/new-show';
import type { Show } from '../show/records';
import { accumulateEffectPhases, effectSpeedOffsets } from './phase-offsets';

const running = { id: 'wave', definitionId: 'dimmer-chase', startedAt: 100, parameters: { speed: 1 } };

function showWith(...effects: object[]): Show {
  const show = createNewShow();
  const fixtureIds = show.fixtures.map(({ id }) => id);
  return {
    ...show,
    effects: effects.map((effect) => normaliseEffectInstance({ ...running, fixtureIds, ...effect }) as EffectInstance),
  };
}

test.each([
  ['a running effect goes on from its tenth cycle', {}, -10],
  ['a paused one stays where it stopped', { pausedAt: 104 }, -4],
])('after its speed was doubled, %s', (_, fields, correction) => {
  const show = showWith(fields);
  const next = showWith({ ...fields, parameters: { speed: 2 } });
  const offsets = effectSpeedOffsets({ show, levels: {} }, { show: next, levels: {} }, {}, 110);
  expect(Object.values(offsets)).toEqual([correction]);
  const phases = accumulateEffectPhases(next, {}, offsets, 110);
  expect(phases).toEqual(accumulateEffectPhases(show, {}, {}, 110));
});

test('an effect at its old speed needs no correction, and one that begins has none', () => {
  const same = { show: showWith({}), levels: {} };
  expect(effectSpeedOffsets(same, same, {}, 110)).toEqual({});
  expect(effectSpeedOffsets({ show: showWith(), levels: {} }, same, {}, 110)).toEqual({});
});
