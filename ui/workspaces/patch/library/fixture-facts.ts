/*
 * Turns a parsed GDTF fixture into labelled texts. The share revision and the rows about power are
 * added only where the fixture has such data. Within the power rows a missing value becomes an
 * empty text, so its label stays.
 */
import { roundToHundredth } from '../../../../domain/core/numbers';
import type { GdtfPower, ParsedGdtfFixture } from '../../../../domain/records/gdtf';

type Facts = [label: string, value: string][];

/** What a fixture file says about the fixture as a whole. */
export function fixtureFacts(fixture: ParsedGdtfFixture): Facts {
  const { shareRevision, power } = fixture;
  return [
    ['Manufacturer', fixture.manufacturer],
    ['Name', fixture.name],
    ['Short name', fixture.shortName],
    ['Long name', fixture.longName],
    ['Type', fixture.fixtureType],
    ['GDTF version', fixture.gdtfVersion],
    ['UUID', fixture.uuid],
    ['Source', fixture.fileName],
    ...(shareRevision ? ([['Share revision', String(shareRevision.rid ?? '')]] satisfies Facts) : []),
    ...(power ? powerFacts(power) : []),
  ];
}

const mainsVoltage = 230;

/**
 * The voltage is first raised to the start of the range, then cut to its end: 100 to 120 V gives
 * 120.
 */
function powerFacts(power: GdtfPower): Facts {
  const { electricalPayloadWatts: watts, voltageRangeMin: min, voltageRangeMax: max, powerFactor } = power;
  // A range without an end says nothing about higher voltages.
  const voltage = Math.min(Math.max(mainsVoltage, min ?? mainsVoltage), max ?? mainsVoltage);
  // 1200 W at a factor of 0.9 gives 1200 / (230 * 0.9) = 5.797, rounded to 5.8. A missing or zero
  // factor counts as 1.
  const amps = watts && roundToHundredth(watts / (voltage * (powerFactor || 1)));
  return [
    ['Power connector', power.connector || power.connectorType || ''],
    ['Electrical load', watts === undefined ? '' : `${watts} W`],
    ['Nominal current', amps ? `${amps} A at ${voltage} V` : ''],
    ['Voltage range', min || max ? `${min ?? '?'}-${max ?? '?'} V` : ''],
    ['Power factor', powerFactor ? String(powerFactor) : ''],
  ];
}
