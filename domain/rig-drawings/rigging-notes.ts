import { roundToHundredth } from '../core/numbers';
import { shortModelName } from '../patch/fixture-types';
import type { Fixture, PatchLocation } from '../records/patch';
import type { RigShow } from '../records/rig-drawings';
import type { Show } from '../records/show';
import { byId } from '../show/show-index';
import { stagesOf } from '../stage/decks';
import { heightOverFloor } from '../stage/stands';
import { isFloorLayoutType, isTrussLayoutType } from '../stage/trusses';
import type { HangingPlace } from './fixture-lists';
import { isBoom, type PlacedFixture, type PositionGeometry } from './hanging-positions';
import { heightText, heightToMeasure, isBelowGround, isOverHall, metresText, noteOnHeights } from './heights';
import type { HungLamps } from './hung-lamps';
import { placeOfFoot, placeOnStage } from './places-on-stage';

// What a rigger has to know of a lamp and can't see in its drawing.

const stillToBePlaced = 'Still to be placed';

/** Where each lamp hangs or stands, for the list of them. */
export function describeHanging(
  show: Pick<Show, 'sceneObjects'>,
  position: PatchLocation,
  { geometry, placed, laid, chords, isTube, elsewhere, waysFromTruss }: HungLamps,
): Map<string, HangingPlace> {
  const { layoutType } = position;
  const { centreX, centreZ } = geometry;
  if (isTrussLayoutType(layoutType)) {
    const hung = placed.filter(({ fixture }) => !elsewhere.has(fixture.id));
    const start = centreX - laid.length / 2;
    const ways = laid.lamps.flatMap(({ fixture, world }) => (elsewhere.has(fixture.id) ? [] : world.x - start));
    const isStraight = layoutType === 'straight-truss';
    const measured = isStraight ? placesAlongTruss(laid.length, ways, hung) : placesAroundCentre(geometry, hung);
    const places = hung.map(({ fixture }, index) => {
      const own = [...measured.slice(index, index + 1), ...(waysFromTruss.get(fixture.id) ?? [])];
      return [fixture.id, { chord: isTube ? undefined : chords.get(fixture.id), measured: own }] as const;
    });
    return new Map([...notPlaced(elsewhere), ...places]);
  }
  const stages = stagesOf(show);
  const places = placed.map(({ fixture, world }) => {
    const measured = isBoom(position)
      ? [heightText(show, world.elevation), ...placeOnStage(stages, { x: centreX, z: centreZ })]
      : [...heightOfStand(show, world), ...placeOfFoot(stages, world)];
    return [fixture.id, { measured }] as const;
  });
  return new Map([...places, ...notPlaced(elsewhere)]);
}

/** Metres from the floor: what is lower stands on it, wherever its file measures it from. */
const lowestStand = 0.5;

/** How high a lamp of a floor is that somebody has to lift onto something, or that stands deeper than the stage. */
function heightOfStand(show: Pick<Show, 'sceneObjects'>, { x, z, elevation }: PlacedFixture['world']): string[] {
  const isLifted = heightOverFloor(show.sceneObjects, { x, y: elevation, z }) > lowestStand;
  return isLifted || isBelowGround(show, elevation) ? [heightText(show, elevation)] : [];
}

/** For the sheet of a position: over the stage nobody measures the height of a truss from the hall. */
export function noteOnOwnHeights(
  show: Pick<Show, 'sceneObjects'>,
  position: PatchLocation,
  { geometry: { centreX: x, centreZ: z }, placed, elsewhere, truss }: HungLamps,
): string[] {
  const onStands = placed.filter(
    ({ fixture, world }) => !elsewhere.has(fixture.id) && heightToMeasure(show, world.elevation) > lowestStand,
  );
  const lifted = isFloorLayoutType(position.layoutType) ? onStands.map(({ world }) => world) : [];
  const things = truss?.isDrawn ? [...truss.ends, { x, z }] : lifted;
  return isBoom(position) || things.some((thing) => isOverHall(show, thing)) ? noteOnHeights(show) : [];
}

/** What the list says of lamps that aren't there yet, in place of a hanging point. */
const notPlaced = (elsewhere: ReadonlySet<string>): Map<string, HangingPlace> =>
  new Map([...elsewhere].map((id) => [id, { measured: [stillToBePlaced] }]));

/** What a label says beyond who its lamp is. */
export function createLampNotes(
  show: Pick<Show, 'personalities' | 'patchLocations' | 'powerSources' | 'sceneObjects'> & Pick<RigShow, 'rigDrawings'>,
  { name: position, layoutType }: PatchLocation,
  { placed, elsewhere, bodies, fronts, waysFromTruss }: HungLamps,
): (fixture: Fixture) => string[] {
  // From below, the lamps of a boom hide each other, and one on a stand looks like one on the floor.
  const heightOf = ({ world }: PlacedFixture) => {
    if (layoutType === 'vertical-boom') return [heightText(show, world.elevation)];
    return isFloorLayoutType(layoutType) ? heightOfStand(show, world) : [];
  };
  const heights = new Map(placed.map((lamp) => [lamp.fixture.id, heightOf(lamp)]));
  // Nor does one see there which way up a lamp is mounted. On a floor they all stand.
  const mountingOf = (id: string) => {
    const body = isFloorLayoutType(layoutType) ? undefined : bodies.get(id);
    return body === 'up' ? 'Stands upright' : body && `Body ${body}`;
  };
  const typeNames = new Set(show.personalities.flatMap(({ model }) => [model, shortModelName(model)]));
  // A lamp that moves to another position keeps its circuit, and somebody has to know.
  const others = new Set(show.patchLocations.map(({ name }) => name));
  others.delete(position);
  const supplies = byId(show.rigDrawings.settings.showPower ? show.powerSources : []);
  return (fixture) => {
    const { id, model, powerSourceId = '' } = fixture;
    const supply = supplies.get(powerSourceId)?.location ?? '';
    const isThere = !elsewhere.has(id);
    const notes = [
      ...(isThere ? (heights.get(id) ?? []) : [`${stillToBePlaced} on ${position}`]),
      isThere && mountingOf(id),
      ...((isThere && waysFromTruss.get(id)) || []),
      fronts.notes.get(id),
      others.has(supply) && `Power is on ${supply}`,
      isCalledByOtherType(fixture, typeNames) && `Type: ${model}`,
    ];
    return notes.filter((note) => typeof note === 'string');
  };
}

/**
 * What a rigger measures for lamps that hang so many metres from where a straight truss and the scale of its sheet begin.
 * A truss that lies elsewhere than its lamps has no such places; how far they hang from each other is right all the same.
 */
function placesAlongTruss(length: number, ways: readonly number[], lamps: readonly PlacedFixture[]): string[] {
  const metres = ways.map(roundToHundredth);
  if (metres.every((way) => way >= 0 && way <= roundToHundredth(length)))
    return metres.map((way) => `at ${metresText(way)}`);
  if (metres.length === 1) return [];
  const first = metres.indexOf(Math.min(...metres));
  const number = lamps[first]?.fixture.fixtureNumber;
  return metres.map((way, index) =>
    index === first ? 'Measured from here' : `${metresText(way - (metres[first] ?? 0))} from #${number}`,
  );
}

/** What is bent has no end to measure from: a tape goes from its middle, first across the stage and then down it. */
const placesAroundCentre = ({ centreX, centreZ }: PositionGeometry, lamps: readonly PlacedFixture[]): string[] =>
  lamps.map(({ world }) => {
    const [across, down] = [roundToHundredth(world.x - centreX), roundToHundredth(world.z - centreZ)];
    const ways = [
      across === 0 ? '' : `${metresText(Math.abs(across))} ${across < 0 ? 'SR' : 'SL'}`,
      down === 0 ? '' : `${metresText(Math.abs(down))} ${down < 0 ? 'upstage' : 'downstage'}`,
    ].filter(Boolean);
    return ways.length > 0 ? `${ways.join(', ')} of centre` : 'at centre';
  });

/** An exchanged lamp keeps its name, and many have only that of their type. */
function isCalledByOtherType({ name, model }: Fixture, typeNames: ReadonlySet<string>): boolean {
  const called = name.replace(/ \d+$/, '');
  return typeNames.has(called) && called !== model && called !== shortModelName(model);
}
