import { expect, it } from 'vitest';
import { testAttribute, testPersonality } from '../patch/test-records';
import { attributeScopes, collectPersonalityAttributes, splitAttributesByScope } from './scopes';

const red = (dmxBreak: number) => testAttribute('red', 1, { gdtf: { dmxBreak } });
const bar = testPersonality('bar', 'dimmer', {
  segments: [1, 2].map((number) => ({ id: `${number}`, name: `${number}`, attributes: [red(number)] })),
});

it('puts edited attributes back into their cells', () => {
  const collected = collectPersonalityAttributes(bar);
  expect(attributeScopes(bar)).toEqual(['root', 'segment:1', 'segment:2']);

  const [, first, second] = collected as [unknown, ReturnType<typeof red>, ReturnType<typeof red>];
  const zoom = testAttribute('zoom', 9);
  const { attributes, segments } = splitAttributesByScope(bar, [{ ...first, name: 'Ruby' }, second, zoom], [1, 2]);
  expect(attributes).toEqual([zoom]);
  // Both are channel 1, each of its own DMX break.
  expect(segments?.map((cell) => cell.attributes.map(({ name, gdtf }) => [name, gdtf?.dmxBreak]))).toEqual([
    [['Ruby', 1]],
    [[second.name, 2]],
  ]);
});
