/*
 * Checks that effects keep their phase when their speed, their start or their fixtures change.
 * Each test sets a pace before the change against one after it, both seen at second 110, and reads
 * the corrections from `effectSpeedOffsets`. Where phases matter, the corrections go into
 * `accumulateEffectPhases`, the way the two are meant to work together.
 */
import { expect, test } from 'vitest';
import { normaliseEffectInstance } from '../effects/instance';
import type { EffectInstance } from '../records/effects';
import type { Fixture } from '../records/patch';
import type { Show } from '../records/show';
import { createNewShow } from '../show-file/new-show';
import { accumulateEffectPhases, effectSpeedOffsets } from './phase-offsets';

/**
 * One cycle a second from second 100 makes ten cycles by 110.
 */
const running = {
  id: 'wave',
  definitionId: 'dimmer-chase',
  startedAt: 100,
  parameters: { speed: 1 },
  fixtureIds: ['one'],
};

function showWith(...effects: object[]): Show {
  const show = createNewShow();
  const [fixture] = show.fixtures as [Fixture];
  return {
    ...show,
    fixtures: ['one', 'two'].map((id) => ({ ...fixture, id })),
    effects: effects.map((effect) => normaliseEffectInstance({ ...running, ...effect }) as EffectInstance),
  };
}

// Running, the effect has done 10 cycles and would jump to 20 at double speed, hence −10. Paused
// at 104 it stands at 4 and would jump to 8, hence −4.
test.each([
  ['a running effect goes on from its tenth cycle', {}, -10],
  ['a paused one stays where it stopped', { pausedAt: 104 }, -4],
])('after its speed was doubled, %s', (_, fields, correction) => {
  const show = showWith(fields);
  const next = showWith({ ...fields, parameters: { speed: 2 } });
  const offsets = effectSpeedOffsets({ show, levels: {} }, { show: next, levels: {} }, {}, 110);
  expect(Object.values(offsets)).toEqual([correction]);
  const phases = accumulateEffectPhases({ show: next, levels: {} }, offsets, 110);
  expect(phases).toEqual(accumulateEffectPhases({ show, levels: {} }, {}, 110));
});

// In the second case the show before has no effects, so there is no phase to carry over.
test('an effect at its old speed needs no correction, and one that begins has none', () => {
  const same = { show: showWith({}), levels: {} };
  expect(effectSpeedOffsets(same, same, {}, 110)).toEqual({});
  expect(effectSpeedOffsets({ show: showWith(), levels: {} }, same, {}, 110)).toEqual({});
});

const both = { fixtureIds: ['one', 'two'] };

// First case: 4 cycles until the pause and 3 from before make 7, and a start at 106 has also run 4
// seconds by 110. A start at 110 cannot have got that far, so it counts as new. Last case: fixture
// `two` takes over the 10 + 3 cycles of `one`.
test.each([
  ['an effect that is played again goes on from where it stopped', { ...both, pausedAt: 104 }, { startedAt: 106 }, 7],
  ['one that is restarted begins anew', { ...both, pausedAt: 104 }, { startedAt: 110 }, 0],
  ['a fixture that joins moves with the others', {}, {}, 13],
])('three cycles after an earlier change of speed, %s', (_, fields, nextFields, phase) => {
  const now = { show: showWith(fields), levels: {} };
  const next = { show: showWith({ ...both, ...nextFields }), levels: {} };
  // The key contains the start time, so after a new start the old phase has to be looked up under
  // the old key.
  const earlier = { 'wave:100:one': 3, 'wave:100:two': 3 };
  const phases = accumulateEffectPhases(next, effectSpeedOffsets(now, next, earlier, 110), 110);
  expect([...phases.values()]).toEqual([phase, phase]);
});
