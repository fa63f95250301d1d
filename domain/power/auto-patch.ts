/*
 * Plans Socapex power for the rig and writes the plan into the show, in two separate steps. The
 * planning step groups the fixtures by location, orders them along it by their place on the plan,
 * fills them into circuits of one type and hangs the circuits on trunks. It only returns new
 * sources and assignments. The second step swaps them in for those of an earlier run, which it
 * knows by the preset id that trunks and circuits share.
 */
import { withFields } from '../core/identity';
import { createId } from '../core/ids';
import { groupBy, ownValue } from '../core/maps';
import { clampNumber, isFiniteNumber, meanOf } from '../core/numbers';
import { snapshot } from '../core/snapshot';
import { trimmedText } from '../core/text';
import { nominalRatingAmps, nominalVoltage } from '../fixtures/amounts';
import type { Fixture, PatchLayoutType, PatchLocation } from '../records/patch';
import type { PowerSource } from '../records/power';
import type { Show } from '../records/show';
import type { VisualiserLayoutPosition } from '../records/visualiser';
import { circleRadii, floorSpan, stageSideX, trussSpan } from '../stage/location-geometry';
import { sortedPatchLocations } from '../stage/locations';
import { activePlacements } from '../stage/shown-layout';
import { defaultTrimHeight } from '../stage/trusses';
import { circuitCapacity } from './loads';
import { socapexCircuitPhase, socapexCircuits } from './sources';

/** Marks the sources of an automatic patch, so that the next one can replace them. */
const autoPatchPreset = 'auto-socapex';

/**
 * The source is the fan-out circuit, not the trunk it hangs on.
 */
interface PowerAssignment {
  fixtureId: string;
  powerSourceId: string;
  powerCircuit: string;
  powerBreakout: string;
}

/** Trunks, circuits and assignments for the whole rig: a proposal that changes nothing yet. */
interface AutoPowerPatch {
  powerSources: PowerSource[];
  assignments: PowerAssignment[];
  locationCount: number;
  trunkCount: number;
  circuitCount: number;
  /**
   * Adds up trunks and fan-outs, each already rounded up to five metres.
   */
  estimatedCableLengthMetres: number;
}

/** Fixtures that hang together, and where their location stands on the plan. */
interface Stretch {
  name: string;
  layoutType?: PatchLayoutType;
  /**
   * Zero for fixtures without a location, which then have no measurable place along it.
   */
  lengthMetres: number;
  centreX: number;
  centreY: number;
  fixtures: Fixture[];
}

interface PlacedFixture {
  fixture: Fixture;
  /** 0 at one end of the location, 1 at the other. */
  fraction: number;
}

/** Puts every fixture on a circuit of its own type, with Socapex trunks for each location in rig order. */
export function autoPatchSocapexPower(
  show: Show,
  fixturesPerCircuitByType: Readonly<Record<string, unknown>>,
  makeId: (prefix: string) => string = createId,
): AutoPowerPatch {
  const positions = activePlacements(show);
  // Goes into trunks and circuits alike. Without the preset id on both, `applyAutoPowerPatch`
  // would leave the old ones standing beside the new.
  const supply = { voltage: nominalVoltage, ratingAmps: nominalRatingAmps, presetId: autoPatchPreset };
  const patch: AutoPowerPatch = {
    powerSources: [],
    assignments: [],
    locationCount: 0,
    trunkCount: 0,
    circuitCount: 0,
    estimatedCableLengthMetres: 0,
  };
  // Locations without fixtures do not turn up here, so they are not counted either. The group of
  // unassigned fixtures is counted like a location.
  for (const stretch of fixturesByLocation(show)) {
    patch.locationCount++;
    const circuits = fillCircuits(placeFixtures(stretch, positions), fixturesPerCircuitByType);
    // Starts empty for every stretch, so two locations never share a trunk, even when one has
    // circuits to spare.
    let trunk: PowerSource | undefined;
    for (const [index, circuit] of circuits.entries()) {
      // If a trunk carries six circuits, index 6 opens the second one and becomes its circuit 1.
      if (!trunk || index % socapexCircuits === 0) {
        // The count goes up while the name is built, so the notes further down already read the
        // new number. The cable reaches the highest fixture plus 5 metres: 6.5 makes 11.5, rounded
        // up to 15.
        trunk = {
          id: makeId('power-auto-socapex'),
          name: `${++patch.trunkCount} ${stretch.name} Socapex`,
          type: 'Socapex cable',
          connector: 'Socapex 19-pin',
          ...supply,
          cableLengthMetres: upToFive(heightOf(stretch, positions) + 5),
          assignable: false,
          location: stretch.name,
          notes: `Auto-patched trunk ${patch.trunkCount}`,
        };
        patch.powerSources.push(trunk);
      }
      const circuitNumber = (index % socapexCircuits) + 1;
      // The fan-out is measured from the middle of the location to its farthest fixture. At
      // fraction 0.9 of 10 metres that is 0.4 × 10 = 4, so a 5 metre cable.
      const farthest = Math.max(...circuit.map(({ fraction }) => Math.abs(fraction - 0.5)));
      // The first fixture that names a connector decides for the whole circuit; blank ones are
      // passed over.
      const connectors = circuit.map(({ fixture }) => trimmedText(fixture.powerConnector));
      const source: PowerSource = {
        id: makeId('power-auto-circuit'),
        name: `${trunk.name} Circuit ${circuitNumber}`,
        type: 'Fan-out circuit',
        connector: connectors.find(Boolean) ?? 'powerCON TRUE1',
        ...supply,
        parentSourceId: trunk.id,
        phase: socapexCircuitPhase(circuitNumber),
        cableLengthMetres: upToFive(farthest * stretch.lengthMetres),
        circuitNumber,
        assignable: true,
        location: stretch.name,
        notes: `Auto-patched from ${trunk.name}`,
      };
      patch.circuitCount++;
      patch.powerSources.push(source);
      for (const { fixture } of circuit) {
        patch.assignments.push({
          fixtureId: fixture.id,
          powerSourceId: source.id,
          powerCircuit: `Circuit ${circuitNumber}`,
          powerBreakout: source.connector,
        });
      }
    }
  }
  for (const source of patch.powerSources) patch.estimatedCableLengthMetres += source.cableLengthMetres ?? 0;
  return patch;
}

/** Carries the proposal out. What an earlier one made goes; sources made by hand stay. Changes the show. */
export function applyAutoPowerPatch(show: Show, { powerSources, assignments }: AutoPowerPatch): void {
  const sources = snapshot(show.powerSources);
  // Collected before the list is replaced, because fixtures may still point to these ids.
  const old = new Set(sources.filter(({ presetId }) => presetId === autoPatchPreset).map(({ id }) => id));
  show.powerSources = [...sources.filter(({ id }) => !old.has(id)), ...powerSources];
  // The fixture's id becomes the key, and what remains are just the fields to lay over the
  // fixture.
  const assigned = new Map(assignments.map(({ fixtureId, ...power }) => [fixtureId, power]));
  const none = { powerSourceId: undefined, powerCircuit: undefined, powerBreakout: undefined };
  show.fixtures = snapshot(show.fixtures).map((fixture) => {
    const { id, powerSourceId } = fixture;
    // A new assignment wins, even over a source chosen by hand. A fixture without one is cleared
    // if its source is about to vanish, as it would otherwise point to nothing. Any other fixture
    // stays the same object.
    const power = assigned.get(id) ?? (powerSourceId && old.has(powerSourceId) ? none : undefined);
    return power ? withFields(fixture, power) : fixture;
  });
}

/** How far along its location a fixture stands, 0 to 1; nothing for one without a place or length to go by. */
export function locationPositionFraction(
  position: Pick<VisualiserLayoutPosition, 'x' | 'y'> | undefined,
  layoutType: PatchLayoutType | undefined,
  lengthMetres: number,
  centreX: number,
  centreY: number,
): number | undefined {
  // Written as a negation so that a length of `NaN` is turned away too.
  if (!position || !(lengthMetres > 0)) return undefined;
  const span = trussSpan(lengthMetres);
  // The extent lies evenly around the centre, and places beyond its ends count as the ends. With
  // centre 50 and extent 40, a value of 60 gives (60 − 30) / 40 = 0.75.
  const along = (value: number, centre: number, extent: number) =>
    clampNumber((value - (centre - extent / 2)) / extent, 0, 1);
  switch (layoutType) {
    case 'vertical-boom':
      return along(position.y, centreY, span);
    case 'circle-truss': {
      const { rx, ry } = circleRadii(span);
      // Dividing by the radii turns the ellipse into a circle before the angle is taken. Zero
      // degrees points towards larger x.
      const angle = (Math.atan2((position.y - centreY) / ry, (position.x - centreX) / rx) / Math.PI) * 180;
      // The ring is read as an arc from −140 to 140 degrees: 0 gives 0.5 and 70 gives 0.75. The
      // gap of 80 degrees between the ends falls to whichever end is nearer.
      return clampNumber((angle + 140) / 280, 0, 1);
    }
    case 'upstage-floor':
    case 'downstage-floor':
      return along(position.x, centreX, floorSpan(lengthMetres));
    // Also serves a location with no layout type.
    default:
      return along(position.x, centreX, span);
  }
}

function fixturesByLocation(show: Show): Stretch[] {
  const locations = sortedPatchLocations(show);
  const ids = new Set(locations.map((location) => location.id));
  // A location id that the show does not know counts as none. Otherwise such a fixture would be in
  // no stretch and get no power.
  const groups = groupBy(show.fixtures, ({ locationId }) => (locationId && ids.has(locationId) ? locationId : ''));
  // A stored centre wins, even 0; only a missing one is worked out from the name, layout and
  // index.
  const stretches = locations.map((location, index) => ({
    name: location.name,
    layoutType: location.layoutType,
    lengthMetres: location.lengthMeters,
    centreX: location.visualiserX ?? stageSideX(location.name),
    centreY: location.visualiserY ?? defaultCentreY(location, index),
    fixtures: groups.get(location.id) ?? [],
  }));
  // Length 0 makes `locationPositionFraction` return nothing, so these fixtures are spread by
  // their order, and their fan-out cables come to 0 metres.
  const loose = { name: 'Unassigned', lengthMetres: 0, centreX: 50, centreY: 50, fixtures: groups.get('') ?? [] };
  return [...stretches, loose].filter((stretch) => stretch.fixtures.length > 0);
}

function defaultCentreY({ layoutType, lengthMeters }: PatchLocation, index: number): number {
  const span = trussSpan(lengthMeters);
  // Puts the end with the smaller y at 20, as long as the limits allow: a span of 40 has its
  // centre at 40.
  if (layoutType === 'vertical-boom') return clampNumber(20 + span / 2, 24, 72);
  if (layoutType !== 'circle-truss') return 50;
  const { ry } = circleRadii(span);
  // Rings take turns at 28, 44 and 60. The limits hold the whole ring between 18 and 78: with a
  // radius of 12, a centre of 28 moves to 30.
  return clampNumber(28 + (index % 3) * 16, 18 + ry, 78 - ry);
}

/** The fixtures from one end of their location to the other; those without a place come last. */
function placeFixtures(stretch: Stretch, positions: Readonly<Record<string, VisualiserLayoutPosition>>) {
  const { layoutType, lengthMetres, centreX, centreY, fixtures } = stretch;
  const placed = fixtures.map((fixture) => ({
    fixture,
    fraction: locationPositionFraction(ownValue(positions, fixture.id), layoutType, lengthMetres, centreX, centreY),
  }));
  // Fractions end at 1, so 2 sorts fixtures without a place behind all others. Equal places go by
  // fixture number.
  placed.sort((a, b) => (a.fraction ?? 2) - (b.fraction ?? 2) || a.fixture.fixtureNumber - b.fixture.fixtureNumber);
  // Fixtures without a place get one from their rank in the whole list: three of them alone stand
  // at 0.25, 0.5 and 0.75.
  return placed.map(
    ({ fixture, fraction }, index): PlacedFixture => ({
      fixture,
      fraction: fraction ?? (index + 1) / (placed.length + 1),
    }),
  );
}

/** Circuits hold fixtures of one type each, and come in the order in which they stand along the location. */
function fillCircuits(placed: readonly PlacedFixture[], perCircuit: Readonly<Record<string, unknown>>) {
  const circuits: PlacedFixture[][] = [];
  // The circuit now being filled, for each type. The arrays are the same ones as in `circuits`, so
  // a fixture pushed through this map appears there too.
  const open = new Map<string, PlacedFixture[]>();
  for (const entry of placed) {
    const type = entry.fixture.personalityId;
    let circuit = open.get(type);
    // A full circuit is only replaced in the map and stays in the list. With room for two, the
    // order A B A A gives the circuits A A, B and A.
    if (!circuit || circuit.length >= circuitCapacity(ownValue(perCircuit, type))) {
      circuit = [];
      open.set(type, circuit);
      circuits.push(circuit);
    }
    circuit.push(entry);
  }
  const middle = (circuit: readonly PlacedFixture[]) => meanOf(circuit.map(({ fraction }) => fraction));
  // Circuits of different types overlap along the location, so the order in which they were opened
  // need not be the order of their middles. The caller numbers them in this order.
  return circuits.sort((a, b) => middle(a) - middle(b));
}

/**
 * The highest fixture counts, as the trunk has to reach it. An elevation below zero is taken as 0,
 * and a missing one as the usual height for the layout. `fixturesByLocation` leaves out empty
 * stretches, so there is at least one height to compare.
 */
function heightOf(stretch: Stretch, positions: Readonly<Record<string, VisualiserLayoutPosition>>): number {
  const standard = defaultTrimHeight(stretch.layoutType);
  const heights = stretch.fixtures.map(({ id }) => {
    const elevation = ownValue(positions, id)?.elevation;
    return isFiniteNumber(elevation) ? Math.max(0, elevation) : standard;
  });
  return Math.max(...heights);
}

/** Cables come in steps of five metres. */
function upToFive(metres: number): number {
  // 11 becomes 15 and 10 stays 10. Zero, negative and non-finite lengths give 0, which keeps the
  // total a finite sum.
  return metres > 0 && Number.isFinite(metres) ? Math.ceil(metres / 5) * 5 : 0;
}
