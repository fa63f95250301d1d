import { expect, it } from 'vitest';
import type { Personality } from '../records/fixture-types';
import { keepCarriedTypes } from './carried-types';
import { testFixture, testPersonality, testShow } from './test-records';

it('makes modes of their own of the types that shows of one name bring', () => {
  const version = (attributes: string): Personality =>
    testPersonality('spot', attributes, { sourceUuid: 'AB', sourceType: 'gdtf' });
  const library = [version('dimmer'), testPersonality('wash', 'dimmer pan', { sourceUuid: 'AB' })];
  const open = (attributes: string) => {
    const show = testShow({ name: 'New', fixtures: [testFixture('a')], personalities: [version(attributes)] });
    const { fixtures, personalities } = keepCarriedTypes(show, library);
    library.push(...personalities.filter(({ id }) => library.every((known) => known.id !== id)));
    return [fixtures[0]?.mode, fixtures[0]?.personalityId === personalities[0]?.id];
  };
  expect(['dimmer', 'dimmer pan', 'pan dimmer', 'dimmer pan'].map(open)).toEqual([
    ['Basic', true],
    ['Basic (New)', true],
    ['Basic (New) 2', true],
    ['Basic (New)', true],
  ]);
});
