import { expect, test } from 'vitest';
import type { Fixture } from '../records/patch';
import { applyFixtureDraft, draftFixture, type FixtureDraft, findFixtureProblem } from './edit-fixture';
import { testFixture, testPersonality, testShow } from './test-records';

const spot = testPersonality('spot', 'dimmer pan tilt', { footprint: 20 });
const wash = testPersonality('wash', 'dimmer red', { footprint: 5 });
const split = testPersonality('split', 'dimmer', { metadata: { gdtfBreakFootprints: { 1: 1, 2: 10 } } });
const fixture = testFixture('one', {
  address: 101,
  dmxBreaks: { 2: { universe: 9, address: 1 } },
  attributeOptions: { pan: { invert: true, freezeValue: 30 }, dimmer: { upperLimit: 80 } },
  freezeValues: { tilt: 5 },
});
const others = [
  testFixture('two', { fixtureNumber: 2, address: 81 }),
  testFixture('three', { fixtureNumber: 3, address: 121 }),
];
const show = testShow({
  personalities: [spot, wash, split],
  fixtures: [fixture, ...others],
  dmxUniverses: [{ universe: 1 }] as never,
});
const live = (key: string) => ({ dimmer: 70, pan: 40, tilt: 60 })[key];

function edit(fields: Partial<FixtureDraft>): Fixture {
  const draft = { ...draftFixture(fixture, spot, live), ...fields };
  const type = show.personalities.find(({ id }) => id === draft.personalityId) ?? spot;
  return applyFixtureDraft(fixture, draft, type, live);
}

const onSplit = (universe: number, address: number): Partial<FixtureDraft> => ({
  personalityId: 'split',
  dmxBreaks: { 2: { universe, address } },
});

test.each<[string | undefined, Partial<FixtureDraft>]>([
  [undefined, {}],
  ['Name cannot be empty', { name: ' ' }],
  ['Fixture ID 2 is already used', { fixtureNumber: 2 }],
  [undefined, { address: 493 }],
  ['Fixture footprint exceeds channel 512', { address: 494 }],
  ['There is no address 2.700', { universe: 2, address: 700 }],
  ['Patch 1.102 overlaps another fixture', { address: 102 }],
  // What the former type had is no longer asked about.
  [undefined, { personalityId: 'wash' }],
  [undefined, onSplit(1, 503)],
  ['DMX break 2 has an invalid patch.', onSplit(1, 504)],
  ['DMX break 2 has an invalid patch.', onSplit(9, 1)],
  ['A DMX break overlaps another fixture.', onSplit(1, 75)],
])('%s: %j', (problem, fields) => {
  expect(findFixtureProblem(show, edit(fields))).toBe(problem);
});

test('what the type does not have falls away', () => {
  const { attributeOptions, swapPanTilt, dmxBreaks } = edit({ personalityId: 'wash', swapPanTilt: true });
  expect({ attributeOptions, swapPanTilt, dmxBreaks }).toEqual({ attributeOptions: { dimmer: { upperLimit: 80 } } });
  expect(edit({ swapPanTilt: true }).swapPanTilt).toBe(true);
});

test('a fixture whose type is missing keeps all that it had for it', () => {
  const lost = { ...fixture, personalityId: 'lost', swapPanTilt: true };
  const draft = { ...draftFixture(lost, wash, live), name: 'Left' };
  expect(applyFixtureDraft(lost, draft, wash, live)).toEqual({ ...lost, name: 'Left', fixtureFrozen: false });
});

test('an attribute freezes at its value, and a whole fixture as it stands', () => {
  const { overrides } = draftFixture(fixture, spot, live);
  // Turned round, 30 comes out as 70.
  expect([overrides.pan?.value, overrides.dimmer?.value]).toEqual([70, 70]);
  const pan = { ...overrides.pan, value: 45, frozen: true };
  const frozen = edit({ overrides: { ...overrides, pan } });
  expect(frozen.attributeOptions?.pan).toEqual({ invert: true, frozen: true, freezeValue: 55 });
  expect(frozen.freezeValues).toEqual({ tilt: 5 });
  expect(edit({ fixtureFrozen: true }).freezeValues).toEqual({ dimmer: 70, pan: 70, tilt: 60 });
});
