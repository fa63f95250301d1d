/*
 * Checks the nominal current that fixtureFacts works out from the power data, above all the
 * voltage it is stated at.
 */
import { expect, it } from 'vitest';
import { parseGdtfDescription } from '../../../../domain/gdtf/description';
import type { GdtfPower } from '../../../../domain/records/gdtf';
import { fixtureFacts } from './fixture-facts';

/**
 * An empty description will do, since each case puts in its own power.
 */
const fixture = parseGdtfDescription('<FixtureType/>', 'spot.gdtf');

// In the third case the range starts at 277 V but has no end, so the voltage stays at 230.
it.each<[GdtfPower, string]>([
  [{ electricalPayloadWatts: 1200, powerFactor: 0.9, voltageRangeMin: 100, voltageRangeMax: 240 }, '5.8 A at 230 V'],
  [{ electricalPayloadWatts: 575, voltageRangeMin: 100, voltageRangeMax: 120 }, '4.79 A at 120 V'],
  [{ electricalPayloadWatts: 230, voltageRangeMin: 277 }, '1 A at 230 V'],
  [{ electricalPayloadWatts: 0 }, ''],
])('%j draws %s', (power, current) => {
  expect(Object.fromEntries(fixtureFacts({ ...fixture, power }))['Nominal current']).toBe(current);
});
