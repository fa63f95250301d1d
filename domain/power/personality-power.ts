/*
 * Reads and edits the power data of a fixture type, and turns its watts into the amps of a
 * fixture. The load calculation settles on a supply voltage and power factor first, and both
 * functions that write to a fixture build on it. Going the other way, a fixture's amps become
 * watts again, which the sum for a location adds up together with the weights. Changes to a type
 * give a new object, whereas changes to a fixture are made in place.
 */
import { isFiniteNumber, roundToHundredth } from '../core/numbers';
import { asObject } from '../core/read';
import { trimmedText } from '../core/text';
import { findPersonality } from '../fixtures/built-in-types';
import type { Personality } from '../fixtures/records';
import type { GdtfPower } from '../gdtf/records';
import type { Fixture } from '../patch/records';
import type { Show } from '../show/records';
import { nominalVoltage, nonNegative, positive } from './amounts';
import type { PowerSource } from './records';

export interface PersonalityPowerData {
  weightKg?: number;
  powerConnector?: string;
  powerDrawWatts?: number;
}

export interface PersonalityPowerLoad {
  connector?: string;
  loadAmps?: number;
  watts?: number;
  nominalVoltage: number;
  powerFactor: number;
}

type PoweredType = Pick<Personality, 'metadata'>;

export function personalityPowerData(personality: PoweredType): PersonalityPowerData {
  const power = powerOf(personality);
  return {
    weightKg: nonNegative(personality.metadata?.physicalWeightKg),
    powerConnector: trimmedText(power.connector) || undefined,
    powerDrawWatts: nonNegative(power.electricalPayloadWatts),
  };
}

/** The fixture type with other power data. What is missing is cleared. */
export function setPersonalityPowerData(personality: Personality, data: PersonalityPowerData): Personality {
  const { weightKg, powerConnector, powerDrawWatts } = data;
  // The metadata is copied before it is changed, so the type passed in keeps its own values; other
  // fields of its power data are carried over.
  const metadata = { ...personality.metadata };
  if (weightKg === undefined) delete metadata.physicalWeightKg;
  else metadata.physicalWeightKg = Math.max(0, weightKg);
  metadata.gdtfPower = {
    ...powerOf(personality),
    connector: trimmedText(powerConnector) || undefined,
    electricalPayloadWatts: powerDrawWatts === undefined ? undefined : Math.max(0, powerDrawWatts),
  };
  return { ...personality, metadata };
}

/** What a fixture of the type draws at a voltage, kept within the range that the type accepts. */
export function personalityPowerLoad(personality: PoweredType, voltage = nominalVoltage): PersonalityPowerLoad {
  const power = powerOf(personality);
  const watts = positive(power.electricalPayloadWatts);
  const atLeast = Math.max(positive(voltage) ?? nominalVoltage, positive(power.voltageRangeMin) ?? 0);
  const supply = Math.min(atLeast, positive(power.voltageRangeMax) ?? atLeast);
  // A factor above 1 counts as 1, and a missing one too. With 575 W at 230 V, a factor of 0.9
  // gives 2.78 A instead of 2.5 A.
  const powerFactor = Math.min(1, positive(power.powerFactor) ?? 1);
  return {
    connector: trimmedText(power.connector) || undefined,
    loadAmps: watts === undefined ? undefined : roundToHundredth(watts / (supply * powerFactor)),
    watts,
    nominalVoltage: supply,
    powerFactor,
  };
}

/** Fills in the connector and load that a fixture lacks. Changes the fixture. */
export function applyPowerDefaults<T extends Fixture>(
  fixture: T,
  personality: PoweredType | undefined,
  voltage = nominalVoltage,
): T {
  if (!personality) return fixture;
  const { connector, loadAmps } = personalityPowerLoad(personality, voltage);
  if (connector && !trimmedText(fixture.powerConnector)) fixture.powerConnector = connector;
  // A stored load of 0 counts as known and stays; only a missing one is filled in.
  if (loadAmps !== undefined) fixture.powerLoadAmps ??= loadAmps;
  return fixture;
}

/** Replaces the fixture's connector and load by those of its type. Changes the fixture. */
export function applyPersonalityPower<T extends Fixture>(
  fixture: T,
  personality: PoweredType,
  voltage = nominalVoltage,
): T {
  const { connector, loadAmps } = personalityPowerLoad(personality, voltage);
  fixture.powerConnector = connector;
  // The load calculation gives no amps for 0 W, just as for unknown watts. This tells the two
  // apart: a stated zero becomes a load of 0, an unknown draw clears the load.
  fixture.powerLoadAmps = loadAmps ?? (powerOf(personality).electricalPayloadWatts === 0 ? 0 : undefined);
  return fixture;
}

/** The type's watts while the fixture's load is that of its type; else what the load comes to. */
export function fixturePowerWatts(fixture: Fixture, personality: PoweredType, sources: readonly PowerSource[]): number {
  const watts = personalityPowerData(personality).powerDrawWatts;
  const source = sources.find((entry) => entry.id === fixture.powerSourceId);
  const voltage = positive(source?.voltage) ?? personalityPowerLoad(personality).nominalVoltage;
  const typeLoad = personalityPowerLoad(personality, voltage).loadAmps ?? 0;
  const load = fixture.powerLoadAmps;
  // Loads are rounded to hundredths, so a difference of up to half a hundredth still counts as the
  // type's own load. For 575 W at 230 V, a load of 2.5 A gives back 575 W, while 3 A counts as
  // edited and gives 690 W.
  if (watts !== undefined && (load === undefined || Math.abs(load - typeLoad) <= 0.005)) return watts;
  return isFiniteNumber(load) && load >= 0 ? load * voltage : (watts ?? 0);
}

export function summariseLocationLoad(
  show: Pick<Show, 'fixtures' | 'personalities' | 'powerSources'>,
  locationId: string,
): { fixtureCount: number; powerDrawWatts: number; weightKg: number } {
  const summary = { fixtureCount: 0, powerDrawWatts: 0, weightKg: 0 };
  for (const fixture of show.fixtures) {
    if (fixture.locationId !== locationId) continue;
    const personality = findPersonality(fixture.personalityId, show.personalities);
    summary.fixtureCount++;
    summary.powerDrawWatts += fixturePowerWatts(fixture, personality, show.powerSources);
    // A type without a weight still counts as a fixture but adds nothing here.
    summary.weightKg += personalityPowerData(personality).weightKg ?? 0;
  }
  return summary;
}

function powerOf(personality: PoweredType): GdtfPower {
  // Callers read fields straight off the result, so it has to be an object even when the type has
  // no metadata.
  return asObject(personality.metadata?.gdtfPower);
}
