import { describe, expect, it } from 'vitest';
import { testAttribute, testPersonality } from '../patch/test-records';
import type { Attribute } from '../records/fixture-types';
import {
  attributeBank,
  attributeFamily,
  attributeLabels,
  attributeOrderInFamily,
  classifyAttributeKey,
  fixtureAttributes,
  isFramingBladeAttribute,
  listBankAttributes,
} from './attribute-banks';

const named = (name: string, parts: Partial<Attribute> = {}) => testAttribute('own', 1, { name, ...parts });

describe('attributes', () => {
  it.each([
    ['ColorMacro1', 'colour', 'colour'],
    ['IrisStrobe', 'beam', 'beam'],
    ['AnimationWheel1', 'gobo', 'gobo'],
    ['Shutter1Strobe', 'shutter', 'dimmer'],
    ['Blade1A', 'beam', 'beam'],
    ['Prism1', 'prism', 'shape'],
    ['EffectsSpeed', 'effects', 'shape'],
    ['Fan', 'control', 'control'],
  ])('called %s are %s, in the bank %s', (attributeName, family, bank) => {
    const attribute = named('Own', { gdtf: { attributeName } });
    expect([attributeFamily(attribute), attributeBank(attribute)]).toEqual([family, bank]);
  });

  it('are framing blades when their name has the number of one', () => {
    const names = ['Blade 1 A', 'BladeSoft2', 'Shaper Rot', 'Frame and shutter', 'Blade1A', 'Blade 7'];
    expect(names.map((name) => isFramingBladeAttribute(named(name)))).toEqual([true, true, true, true, false, false]);
    expect(attributeOrderInFamily(named('Blade 1 A'))).toBe(5);
    expect(attributeOrderInFamily(named('Blade1A'))).toBe(99);
  });

  it('have a fixed place in their bank', () => {
    const types = [
      testPersonality('spot', 'strobe:shutter red cto:colour shutter:shutter dimmer green blue frost:frost zoom:beam'),
      testPersonality('par', 'amber red white'),
    ];
    const spot = fixtureAttributes(types, [{ personalityId: 'spot' }, { personalityId: 'par' }]);
    const keys = (attributes: Attribute[], bank: Parameters<typeof listBankAttributes>[1]) =>
      listBankAttributes(attributes, bank).map(({ key }) => key);
    expect(keys(spot, 'dimmer')).toEqual(['dimmer', 'shutter', 'strobe']);
    expect(keys(spot, 'colour')).toEqual(['amber', 'red', 'white', 'green', 'blue', 'cto']);
    expect(keys(spot, 'beam')).toEqual(['zoom', 'frost']);
    const [virtual] = listBankAttributes(fixtureAttributes(types, [{ personalityId: 'par' }]), 'dimmer');
    expect(virtual?.name).toBe('Virtual Dimmer');
  });

  it('are called as the lamp calls them, but for what all lamps have', () => {
    const attributes = [named('Color Add R', { key: 'red' }), named('Flower Effect', { key: 'gdtf-flowereffect' })];
    const types = [testPersonality('wash', '', { attributes })];
    expect([...attributeLabels(types).values()]).toEqual(['Red', 'Flower Effect', 'Dimmer']);
  });

  it('can be told by their keys alone', () => {
    expect(['Color_Wheel', 'Strobe', 'Speed', 'pan'].map(classifyAttributeKey)).toEqual([
      'colour',
      'beam',
      'control',
      'position',
    ]);
  });
});
