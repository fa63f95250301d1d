/*
 * Runs two lamps through `PlanLights` on one byte array that is changed in place between reads:
 * both dark, both lit, then only the second one closed.
 */
import { expect, test } from 'vitest';
import { testFixture, testPersonality, testShow } from '../patch/test-records';
import { PlanLights } from './plan-lights';

test('reads only lamps whose channels changed, through their gel', () => {
  const gel = { name: 'Primary Red', colour: '#ff0000' };
  const fixtures = [
    testFixture('a'),
    testFixture('b', { address: 5, visualiserSettings: { gel, intensityScale: 50 } }),
  ];
  const show = testShow({ fixtures, personalities: [testPersonality('spot', 'dimmer red green blue')] });
  const channels = new Uint8Array(512);
  const frames = new Map([[1, { universe: 1, channels, sources: {} }]]);
  const lights = new PlanLights();
  expect(lights.read(show, fixtures, frames)).toBe(false);
  // Lamp b starts at address 5. Its white passes the red gel as pure red, and its scale of 50
  // halves the level.
  channels.set([255, 0, 0, 255, 255, 255, 255, 255]);
  expect(lights.read(show, fixtures, frames)).toBe(true);
  expect(lights.light('a')).toEqual({ colour: '0, 0, 255', level: 1 });
  expect(lights.light('b')).toEqual({ colour: '255, 0, 0', level: 0.5 });
  const before = lights.light('a');
  channels[4] = 0;
  expect(lights.read(show, fixtures, frames)).toBe(true);
  // The very same object, since a lamp with unchanged bytes keeps its light.
  expect(lights.light('a')).toBe(before);
  expect(lights.light('b').level).toBe(0);
  expect(lights.read(show, fixtures, frames)).toBe(false);
});
