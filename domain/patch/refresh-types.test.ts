import { expect, it } from 'vitest';
import { refreshFixtureTypes } from './refresh-types';
import { testFixture, testPersonality, testShow } from './test-records';

it('gives lamps what is new in their type, under the id that the show has for it', () => {
  const source = { sourceType: 'gdtf', sourceUuid: 'uuid', mode: 'Basic' } as const;
  const old = testPersonality('old', 'dimmer', source);
  const lamp = testFixture('lamp', {
    personalityId: 'old',
    powerSourceId: 'us',
    powerLoadAmps: 9,
    typeColour: '#123456',
  });
  const other = testFixture('other', { personalityId: 'other' });
  const show = testShow({
    fixtures: [lamp, other],
    personalities: [old],
    powerSources: [{ id: 'us', name: 'US', voltage: 115 }] as never,
  });
  const saved = testPersonality('new', 'dimmer pan', {
    ...source,
    model: 'old',
    manufacturer: 'Renamed',
    metadata: { gdtfPower: { electricalPayloadWatts: 460 } },
  });
  const changes = refreshFixtureTypes(show, [saved]);
  expect(changes?.fixtures?.[0]).toMatchObject({ manufacturer: 'Renamed', powerLoadAmps: 4, typeColour: '#123456' });
  expect(changes?.fixtures?.[1]).toBe(other);
  expect(changes?.personalities?.map(({ id, attributes }) => [id, attributes.length])).toEqual([['old', 2]]);
  // Some makers give several lamps one id, and the library may have two that are called alike.
  expect(refreshFixtureTypes(show, [{ ...saved, model: 'Wash' }])).toBeUndefined();
  expect(refreshFixtureTypes(show, [saved], [old, saved])).toBeUndefined();
});
