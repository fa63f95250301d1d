/*
 * Checks that freezing does not move a lamp: the stored value, sent through the options again,
 * must give the output seen before, also when pan and tilt are swapped.
 */
import { expect, test } from 'vitest';
import type { OptionCurve } from '../records/patch';
import { freezeValueFor, optionValue, valuesToFreeze } from './fixture-options';
import { testFixture } from './test-records';

const range = { min: 0, max: 100 };
const curves: readonly OptionCurve[] = ['linear', 'ease-in', 'ease-out', 'ease-in-out'];

test.each(curves)('a lamp that is frozen with a curve %s stays where it is, turned round or not', (curve) => {
  for (const invert of [false, true]) {
    for (const offset of [0, 7, -12]) {
      for (const current of [20, 50, 80]) {
        const option = { invert, curve, offset };
        const shown = optionValue(range, option, false, current);
        const freezeValue = freezeValueFor(range, option, shown);
        // The live value 99 must have no effect. Inverted and linear with offset 7, 20 shows as 87
        // and is stored as 20 again.
        expect(optionValue(range, { ...option, frozen: true, freezeValue }, false, 99)).toBeCloseTo(shown, 6);
      }
    }
  }
});

test('a fixture whose pan and tilt change places freezes as it stands', () => {
  const outputs: Record<string, number> = { pan: 20, tilt: 70, dimmer: 50 };
  const freeze = (swapPanTilt: boolean, given?: [string, number][]) =>
    valuesToFreeze(testFixture('one', { swapPanTilt }), Object.keys(outputs), (key) => outputs[key], given);
  expect(freeze(false)).toEqual(outputs);
  expect(freeze(true)).toEqual({ tilt: 20, pan: 70, dimmer: 50 });
  // A given output replaces the live one, and pan is stored under tilt.
  expect(freeze(true, [['pan', 5]])).toEqual({ tilt: 5, pan: 70, dimmer: 50 });
});
