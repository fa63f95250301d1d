/*
 * Adds up the current that fixtures draw, once by the phase that feeds them and once by fixture
 * type. For phases, the sources are walked first to give each id a bucket, and the fixtures then
 * add their loads to those buckets. For types, a summary keeps the lowest and highest known load,
 * from which the load of a planned circuit is worked out. A fixture whose load is unknown is
 * counted apart, so that a sum can be told from a complete one.
 */
import { clampInteger, isFiniteNumber, nonNegative, positive, roundToHundredth } from '../core/numbers';
import { nominalRatingAmps } from '../fixtures/amounts';
import type { Fixture } from '../records/patch';
import type { PowerPhase, PowerSource } from '../records/power';
import { powerSourcePhase } from './sources';

interface LoadBucket {
  loadAmps: number;
  capacityAmps: number;
  fixtureCount: number;
  /** Those that the sum leaves out. */
  fixturesWithoutLoad: number;
}

export interface PhaseLoads {
  phases: Record<PowerPhase, LoadBucket>;
  unassigned: LoadBucket;
  totalLoadAmps: number;
}

export interface TypeLoadSummary {
  /** The fixture type's id. */
  id: string;
  label: string;
  fixtureCount: number;
  minimumLoadAmps?: number;
  maximumLoadAmps?: number;
  fixturesWithoutLoad: number;
}

export function computePhaseLoads(fixtures: readonly Fixture[], sources: readonly PowerSource[]): PhaseLoads {
  const bucket = (): LoadBucket => ({ loadAmps: 0, capacityAmps: 0, fixtureCount: 0, fixturesWithoutLoad: 0 });
  const loads: PhaseLoads = {
    phases: { 1: bucket(), 2: bucket(), 3: bucket() },
    unassigned: bucket(),
    totalLoadAmps: 0,
  };
  const buckets = new Map<string, LoadBucket>();
  for (const source of sources) {
    const phase = powerSourcePhase(source, sources);
    // Sources on the same phase share one bucket object, so adding through the map changes the
    // result directly.
    const own = phase ? loads.phases[phase] : loads.unassigned;
    buckets.set(source.id, own);
    // A source that takes no fixtures itself, such as a trunk, adds no capacity; otherwise a trunk
    // would count on top of its circuits.
    if (source.assignable !== false) own.capacityAmps += positive(source.ratingAmps) ?? nominalRatingAmps;
  }
  for (const fixture of fixtures) {
    // Unplugged fixtures are left out altogether, while those that name an unknown source land in
    // the unassigned bucket.
    if (!fixture.powerSourceId) continue;
    const own = buckets.get(fixture.powerSourceId) ?? loads.unassigned;
    const isKnown = isFiniteNumber(fixture.powerLoadAmps);
    const load = isKnown ? Math.max(0, fixture.powerLoadAmps ?? 0) : 0;
    if (!isKnown) own.fixturesWithoutLoad++;
    own.loadAmps += load;
    own.fixtureCount++;
    loads.totalLoadAmps += load;
  }
  return loads;
}

export function summariseLoadByFixtureType(fixtures: readonly Fixture[]): TypeLoadSummary[] {
  const summaries = new Map<string, TypeLoadSummary>();
  for (const fixture of fixtures) {
    let summary = summaries.get(fixture.personalityId);
    if (!summary) {
      const label = `${fixture.manufacturer} ${fixture.model} — ${fixture.mode}`.trim();
      summary = { id: fixture.personalityId, label, fixtureCount: 0, fixturesWithoutLoad: 0 };
      summaries.set(fixture.personalityId, summary);
    }
    summary.fixtureCount++;
    const load = nonNegative(fixture.powerLoadAmps);
    if (load === undefined) {
      summary.fixturesWithoutLoad++;
      continue;
    }
    // The first known load sets both ends of the range, so neither starts from an invented zero.
    summary.minimumLoadAmps = Math.min(summary.minimumLoadAmps ?? load, load);
    summary.maximumLoadAmps = Math.max(summary.maximumLoadAmps ?? load, load);
  }
  return [...summaries.values()].sort((a, b) => a.label.localeCompare(b.label));
}

/** The highest load of a circuit with so many fixtures of the type; nothing while a load is unknown. */
export function circuitLoadForType(summary: TypeLoadSummary, fixturesPerCircuit: unknown): number | undefined {
  const { maximumLoadAmps, fixtureCount, fixturesWithoutLoad } = summary;
  if (maximumLoadAmps === undefined || fixturesWithoutLoad > 0) return undefined;
  // A circuit can't hold more fixtures than exist: with two fixtures of at most 3 A and 24 per
  // circuit, the result is 6 A.
  return roundToHundredth(maximumLoadAmps * Math.min(fixtureCount, circuitCapacity(fixturesPerCircuit)));
}

/** Fixtures on one circuit: 1 to 24. */
export function circuitCapacity(value: unknown): number {
  return clampInteger(value, 1, 1, 24);
}
