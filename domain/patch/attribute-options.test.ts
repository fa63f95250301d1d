import { expect, it } from 'vitest';
import type { Fixture } from '../records/patch';
import { describeFixtureOptions } from './attribute-options';
import { testFixture, testPersonality } from './test-records';

const head = testPersonality('head', 'pan tilt dimmer');

it.each<[string, Partial<Fixture>]>([
  ['', {}],
  ['', { attributeOptions: { zoom: { invert: true } } }],
  ['', { attributeOptions: { pan: { invert: false, offset: 0, curve: 'linear', lowerLimit: 0, upperLimit: 100 } } }],
  ['Pan ↔ Tilt, Fixture frozen', { swapPanTilt: true, fixtureFrozen: true }],
  [
    'tilt inverted, pan configured, dimmer configured',
    { attributeOptions: { tilt: { invert: true, offset: 5 }, pan: { upperLimit: 90 }, dimmer: { curve: 'ease-in' } } },
  ],
])('says "%s" of %o', (text, parts) => expect(describeFixtureOptions(testFixture('a', parts), head)).toBe(text));
