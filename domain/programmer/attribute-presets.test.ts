import { expect, test } from 'vitest';
import { createAttributeDefinition } from '../fixtures/attributes';
import { presetsAt } from './attribute-presets';

test('a value lights the slot it lies in, or those it just misses', () => {
  const slot = (label: string, dmxFrom: number, dmxTo: number) => ({
    label,
    value: (dmxFrom / 255) * 100,
    dmxFrom,
    dmxTo,
  });
  const sets = [slot('Amber', 2, 3), slot('Yellow', 4, 5), slot('Red', 6, 7)];
  const presets = [...sets, { label: 'Half', value: 50 }];
  const wheel = {
    ...createAttributeDefinition('color2', 'Color 2', 'colour', 1, 0, 0, presets),
    gdtf: { channelSets: sets },
  };
  const lit = (percent: number) => presetsAt(wheel, percent).map(({ label }) => label);
  expect([(4 / 255) * 100, (6 / 255) * 100, (8 / 255) * 100, 50.4, 60].map(lit)).toEqual([
    ['Yellow'],
    ['Red'],
    ['Red'],
    ['Half'],
    [],
  ]);
});
