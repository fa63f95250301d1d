/*
 * Builds, repairs and walks the power sources of a show, a flat list in which a source names the
 * one that feeds it. Stored data passes through the normalising functions, which fill in defaults
 * and drop links to missing parents; presets make new sources of the same shape. Phase, cable
 * length and description are found by looking up the chain of parents, while fixtures and tree
 * rows are found by looking down through the children. Rings are not removed from the list, so the
 * walks in both directions must stop at a source they have already met.
 */
import { createId } from '../core/ids';
import { groupBy } from '../core/maps';
import { nonNegative, positive } from '../core/numbers';
import { asObject, optionalText } from '../core/read';
import { optionalTrimmedText, trimmedText } from '../core/text';
import { nominalRatingAmps, nominalVoltage } from '../fixtures/amounts';
import type { Fixture } from '../records/patch';
import type { PowerPhase, PowerSource } from '../records/power';
import { byId } from '../show/show-index';

/**
 * Normalising doesn't check a connector against these names, so a stored source may carry other
 * text.
 */
export const powerConnectorNames: readonly string[] = [
  'UK 13 A (BS 1363)',
  'Schuko 16 A (CEE 7/7 Type E/F)',
  'CEE 16A',
  'CEE 16A (blue)',
  'CEE 16A (yellow)',
  'IEC 60309 16 A 230 V (blue)',
  'IEC 60309 32 A 230 V (blue)',
  'IEC 60309 16 A 400 V 5-pin (red)',
  'IEC 60309 32 A 400 V 5-pin (red)',
  'IEC 60309 63 A 400 V 5-pin (red)',
  'IEC 60309 125 A 400 V 5-pin (red)',
  'IEC C13 / C14',
  'IEC C19 / C20',
  'powerCON XX 20 A',
  'PowerCON (blue)',
  'PowerCON (grey)',
  'powerCON TRUE1',
  'powerCON TRUE1 TOP',
  'powerCON 32 A',
  'Socapex 19-pin',
  'Powerlock single-pole',
];

/**
 * These ids are also tested in the code below. An id other than the single cable or the custom
 * source builds a Socapex trunk, and the repair of a missing phase relies on the "socapex-"
 * prefix, so a new Socapex preset needs it too.
 */
export const powerSourcePresets: readonly { id: string; label: string; description: string }[] = [
  {
    id: 'socapex-16a',
    label: 'Socapex → 6 × 16 A',
    description: 'Socapex trunk and six 16 A CEE fan-out circuits',
  },
  {
    id: 'socapex-powercon',
    label: 'Socapex → 6 × PowerCON',
    description: 'Socapex trunk and six PowerCON fan-out circuits',
  },
  {
    id: 'socapex-true1',
    label: 'Socapex → 6 × TRUE1',
    description: 'Socapex trunk and six powerCON TRUE1 fan-out circuits',
  },
  { id: 'single-16a', label: '16 A single-phase cable', description: 'One 16 A CEE cable run' },
  { id: 'custom', label: 'Custom power source', description: 'A blank editable power source' },
];

const blueConnector = 'IEC 60309 16 A 230 V (blue)';
const defaultConnector = 'CEE 16A';
export const socapexCircuits = 6;

/** The power sources of a loaded show. A circuit whose trunk is missing stands alone. */
export function normalisePowerSources(value: unknown): PowerSource[] {
  if (!Array.isArray(value)) return [];
  const sources = value.map(normalisePowerSource);
  const ids = new Set(sources.map((source) => source.id));
  for (const source of sources) {
    // Can only be done once the ids of the whole list are known, as a circuit may stand before its
    // trunk. A source in a ring keeps its parent, since that parent exists.
    if (source.parentSourceId !== undefined && !ids.has(source.parentSourceId)) source.parentSourceId = undefined;
  }
  return sources;
}

export function normalisePowerSource(value: unknown, index: number): PowerSource {
  // Taken out of the stored fields so that it isn't written back; its value serves below when no
  // phase is stored.
  const { phases, ...stored } = asObject(value);
  const circuitNumber = positive(stored.circuitNumber);
  // The stored fields come first, so unknown ones survive while the checked values replace their
  // raw counterparts.
  const source: PowerSource = {
    ...stored,
    id: trimmedText(stored.id) ? String(stored.id) : createId('power'),
    name: trimmedText(stored.name) || `Power source ${index + 1}`,
    type: optionalText(stored.type),
    connector: trimmedText(stored.connector) || defaultConnector,
    voltage: positive(stored.voltage) ?? nominalVoltage,
    phase: normalisePowerPhase(stored.phase ?? phases),
    ratingAmps: positive(stored.ratingAmps) ?? nominalRatingAmps,
    cableLengthMetres: nonNegative(stored.cableLengthMetres),
    circuitNumber: Number.isInteger(circuitNumber) ? circuitNumber : undefined,
    parentSourceId: optionalTrimmedText(stored.parentSourceId),
    assignable: stored.assignable !== false,
    presetId: optionalText(stored.presetId),
    location: optionalText(stored.location),
    notes: optionalText(stored.notes),
  };
  // Only a numbered circuit of a Socapex preset gets a phase from its number, and a phase that was
  // stored stays.
  if (source.parentSourceId && source.circuitNumber && source.presetId?.startsWith('socapex-')) {
    source.phase ??= socapexCircuitPhase(source.circuitNumber);
  }
  return source;
}

export function normalisePowerPhase(value: unknown): PowerPhase | undefined {
  const phases: readonly PowerPhase[] = [1, 2, 3];
  // Takes the numbers 1 to 3 or exactly their text: "2" becomes 2, while 4 or "L2" gives none.
  return phases.find((phase) => phase === value || String(phase) === value);
}

/** The circuits of a Socapex trunk take the three phases in turn. */
export function socapexCircuitPhase(circuitNumber: number): PowerPhase {
  // Circuit 4 gives (4 − 1) % 3 + 1 = 1, the phase of circuit 1 again. Numbers below 1 count as
  // circuit 1.
  return (((Math.max(1, Math.round(circuitNumber)) - 1) % 3) + 1) as PowerPhase;
}

/** The sources that a preset makes; `number` counts the runs of the show. */
export function createPowerSourcesFromPreset(
  presetId: string,
  number: number,
  makeId: (prefix: string) => string = createId,
): PowerSource[] {
  const n = Math.max(1, Math.round(number));
  const supply = { voltage: nominalVoltage, ratingAmps: nominalRatingAmps, presetId };
  if (presetId === 'single-16a') {
    const type = 'Single-phase cable run';
    return [
      { id: makeId('power'), name: `16 A Cable ${n}`, type, connector: blueConnector, ...supply, assignable: true },
    ];
  }
  if (presetId === 'custom') {
    return [
      { id: makeId('power'), name: `Power source ${n}`, connector: defaultConnector, ...supply, assignable: true },
    ];
  }
  // The trunk has no phase because its circuits lie on all three, and it takes no fixtures itself,
  // which keeps its rating out of the phase capacity.
  const trunk: PowerSource = {
    id: makeId('power'),
    name: `Socapex ${n}`,
    type: 'Socapex cable',
    connector: 'Socapex 19-pin',
    ...supply,
    assignable: false,
  };
  const circuits = Array.from({ length: socapexCircuits }, (_, index): PowerSource => {
    const circuitNumber = index + 1;
    return {
      id: makeId('power-circuit'),
      name: `${trunk.name} Circuit ${circuitNumber}`,
      type: 'Fan-out circuit',
      connector: socapexFanOutConnector(presetId),
      ...supply,
      parentSourceId: trunk.id,
      phase: socapexCircuitPhase(circuitNumber),
      circuitNumber,
      assignable: true,
    };
  });
  // The trunk comes first, and callers may take it off the front of the list.
  return [trunk, ...circuits];
}

function socapexFanOutConnector(presetId: string): string {
  if (presetId === 'socapex-powercon') return 'powerCON XX 20 A';
  return presetId === 'socapex-true1' ? 'powerCON TRUE1 TOP' : blueConnector;
}

/** Fills in the circuit and breakout that follow from the fixture's power source. Changes the fixture. */
export function applyPowerSourceDefaults<T extends Fixture>(fixture: T, sources: readonly PowerSource[]): T {
  const source = sources.find((entry) => entry.id === fixture.powerSourceId);
  if (!source) return fixture;
  // A circuit or breakout that the fixture already has is kept, so moving it to another source
  // doesn't update these by itself.
  if (source.circuitNumber) fixture.powerCircuit ??= `Circuit ${source.circuitNumber}`;
  fixture.powerBreakout ??= source.connector;
  return fixture;
}

export function powerSourcePhase(source: PowerSource, sources: readonly PowerSource[]): PowerPhase | undefined {
  // The nearest phase wins: a circuit's own comes before that of whatever feeds it.
  return feedingSources(source, sources).find((entry) => entry.phase !== undefined)?.phase;
}

/** Metres of cable from the supply to the end of this source; nothing when no length is known. */
export function totalCableLength(source: PowerSource, sources: readonly PowerSource[]): number | undefined {
  const lengths = feedingSources(source, sources).map((entry) => nonNegative(entry.cableLengthMetres));
  const known = lengths.filter((length) => length !== undefined);
  // Unknown lengths are skipped, so 5 metres on a circuit and 20 on its trunk give 25, and the
  // trunk alone still gives 20. Without any known length the result stays undefined rather than 0.
  return known.length > 0 ? known.reduce((total, length) => total + length, 0) : undefined;
}

export function describePowerSource(source: PowerSource, sources: readonly PowerSource[]): string {
  const parent = byId(sources).get(source.parentSourceId ?? '');
  // A source with a parent goes by the parent's name and its circuit number, as in "Socapex 2 /
  // Circuit 1"; its own name is then not shown.
  const name = parent ? `${parent.name} / Circuit ${source.circuitNumber ?? '—'}` : source.name;
  return `${name} (${source.connector})`;
}

/** The source and everything that it feeds. */
export function powerSourceDescendants(id: string, sources: readonly PowerSource[]): Set<string> {
  return fedBy([id], sources);
}

function fedBy(ids: readonly string[], sources: readonly PowerSource[]): Set<string> {
  const children = groupBy(sources, (source) => source.parentSourceId);
  // The set holds the starting ids themselves, and as it takes an id just once, the walk also ends
  // when sources feed each other.
  const fed = new Set(ids);
  // A set also yields what is added while it is walked.
  for (const parentId of fed) for (const child of children.get(parentId) ?? []) fed.add(child.id);
  return fed;
}

export function fixturesOnPowerSource(
  sourceId: string,
  fixtures: readonly Fixture[],
  sources: readonly PowerSource[],
): string[] {
  if (!sourceId) return [];
  const fed = powerSourceDescendants(sourceId, sources);
  return fixtures.filter(({ powerSourceId }) => powerSourceId && fed.has(powerSourceId)).map((fixture) => fixture.id);
}

export interface PowerSourceRow {
  source: PowerSource;
  depth: number;
  hasChildren: boolean;
  expanded: boolean;
}

/** The rows of the source tree, without those below collapsed sources. Sources that feed each other still show. */
export function flattenPowerSourceTree(
  sources: readonly PowerSource[],
  collapsedIds: ReadonlySet<string>,
): PowerSourceRow[] {
  const ids = new Set(sources.map((source) => source.id));
  const children = groupBy(sources, (source) => source.parentSourceId);
  // A source that names itself or a missing parent as its feed also starts a tree; otherwise it
  // would hang under nothing.
  const isRoot = ({ id, parentSourceId }: PowerSource) =>
    !parentSourceId || parentSourceId === id || !ids.has(parentSourceId);
  const roots = sources.filter(isRoot);
  // Worked out without regard to collapsed sources. Otherwise the hidden children of a collapsed
  // source would look unreached and be written as roots at the end.
  const reached = fedBy(
    roots.map(({ id }) => id),
    sources,
  );
  const rows: PowerSourceRow[] = [];
  const written = new Set<string>();
  const write = (source: PowerSource, depth: number) => {
    // Marked before its children are written, so a ring ends when it comes back here instead of
    // recursing without end.
    if (written.has(source.id)) return;
    written.add(source.id);
    const own = (children.get(source.id) ?? []).filter((child) => child !== source);
    const expanded = !collapsedIds.has(source.id);
    // Children are counted even while collapsed, so the row can still show that there is something
    // to open.
    rows.push({ source, depth, hasChildren: own.length > 0, expanded });
    if (expanded) for (const child of own) write(child, depth + 1);
  };
  for (const root of roots) write(root, 0);
  // What no root reaches lies in a ring or below one. The first such source in the list is written
  // at depth 0 and the others follow beneath it: x and y feeding each other give x at 0 and y at
  // 1.
  for (const source of sources) if (!reached.has(source.id)) write(source, 0);
  return rows;
}

/** The source itself, then what feeds it, up to the supply. */
function feedingSources(source: PowerSource, sources: readonly PowerSource[]): PowerSource[] {
  const chain: PowerSource[] = [];
  let next: PowerSource | undefined = source;
  // Ends at a source without a parent, at a parent that isn't in the list, or on meeting a source
  // again, so each source in a ring is taken once.
  while (next && !chain.includes(next)) {
    chain.push(next);
    const parentId: string | undefined = next.parentSourceId;
    next = parentId === undefined ? undefined : byId(sources).get(parentId);
  }
  return chain;
}
