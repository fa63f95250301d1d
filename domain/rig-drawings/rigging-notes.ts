import { roundToHundredth } from '../core/numbers';
import { shortModelName } from '../patch/fixture-types';
import type { Fixture, PatchLocation } from '../records/patch';
import type { RigShow } from '../records/rig-drawings';
import type { SceneObject } from '../records/scene';
import type { Show } from '../records/show';
import { byId } from '../show/show-index';
import { sceneObjectWorldBounds } from '../stage/bounds';
import { sceneObjectLocalPoint, sceneObjectPlacement } from '../stage/location-objects';
import { standsUpright } from '../stage/placement';
import { endsOfBoom, steelOfLocation } from '../stage/steel';
import { isTrussLayoutType } from '../stage/trusses';
import { type HangingPlace, heightText } from './fixture-lists';
import { isBoom, type PlacedFixture, type PositionGeometry } from './hanging-positions';
import { type HungLamps, measuredFrom, stagesOf } from './hung-lamps';

// What a rigger has to know of a lamp and can't see in its drawing.

const stillToBePlaced = 'Still to be placed';

/** Where each lamp hangs or stands, for the list of them. */
export function describeHanging(
  show: Pick<Show, 'sceneObjects'>,
  position: PatchLocation,
  { geometry: { centreX, centreZ }, placed, aligned, chords, elsewhere }: HungLamps,
): Map<string, HangingPlace> {
  const { layoutType, lengthMeters } = position;
  const origins = measuredFrom(show, position);
  if (isTrussLayoutType(layoutType)) {
    const hung = placed.filter(({ fixture }) => !elsewhere.has(fixture.id));
    const across = new Map(aligned.map(({ fixture, world }) => [fixture.id, world.x - centreX]));
    const ways = hung.map(
      (lamp) => lengthMeters / 2 + wayFromMiddle(origins[0], across.get(lamp.fixture.id) ?? 0, lamp),
    );
    const measured = layoutType === 'straight-truss' ? placesAlongTruss(lengthMeters, ways, hung) : [];
    const places = hung.map(({ fixture }, index) => {
      return [fixture.id, { chord: chords.get(fixture.id), measured: measured.slice(index, index + 1) }] as const;
    });
    return new Map([...notPlaced(elsewhere), ...places]);
  }
  const places = placed.map(({ fixture, world }) => {
    const measured = isBoom(position)
      ? [heightText(world.elevation), ...placeOnStage(origins, { x: centreX, z: centreZ })]
      : placeOfFoot(origins, world);
    return [fixture.id, { measured }] as const;
  });
  return new Map([...places, ...notPlaced(elsewhere)]);
}

/** What a rigger has to know of a position itself and can't see on its own plan. */
export function describePosition(
  show: Pick<Show, 'sceneObjects' | 'patchLocations'>,
  position: PatchLocation,
  geometry: PositionGeometry,
): string[] {
  if (isBoom(position)) {
    const { low, high, hangs } = endsOfBoom(show, steelOfLocation(show, position), position);
    const place = placeOfFoot(stagesOf(show), { x: geometry.centreX, z: geometry.centreZ });
    if (hangs) return [[`Hangs from ${low.toFixed(2)} to ${heightText(high)}`, ...place].join(', ')];
    return place.length > 0 ? [`Stands ${place.join(', ')}`] : [];
  }
  const way = wayUpstage(show, position, geometry);
  return way ? [`Hangs ${way}`] : [];
}

/** How far upstage a straight truss hangs, at both ends where that is not the same, and how far aside. */
function wayUpstage(
  show: Pick<Show, 'sceneObjects'>,
  position: PatchLocation,
  geometry: PositionGeometry,
): string | undefined {
  const ends = waysFromFront(show, position, geometry);
  if (!ends) return undefined;
  const { isAcross, ways } = ends;
  const isOut = Math.max(...ways) < 0;
  const beyond = isOut ? towardsAudience : '';
  const { start, end, centreX: x, centreZ: z } = geometry;
  // One that runs down the stage hangs beside its edge.
  const [side] = Math.abs(end.x - start.x) < 0.01 ? placeOnStage(stagesOf(show), { x, z }) : [];
  const aside = side ?? wayFromCentreLine(decksOf(stagesOf(show)), x);
  const level = levelWay(show, position, geometry);
  if (level) return `${level}${beyond}, ${aside}`;
  const names = isAcross ? ['SR', 'SL'] : ['downstage', 'upstage'];
  const told = ways.map(
    (way, end) => `${text(Math.abs(way))} (${names[end]} end${way < 0 && !isOut ? ', over the audience' : ''})`,
  );
  return `${told.join(' and ')} from front edge${beyond}, ${aside}`;
}

const towardsAudience = ' towards the audience';

/** Of the middle of a truss, which its plan has marked. */
function wayFromCentreLine(decks: readonly Deck[], x: number): string {
  const { minX, maxX } = wholeStage(decks);
  const way = roundToHundredth(x - (minX + maxX) / 2);
  return way === 0
    ? 'centre on stage centre line'
    : `centre ${text(Math.abs(way))} ${way < 0 ? 'SR' : 'SL'} of stage centre line`;
}

/** The same for one that hangs level with the front edge; nothing for others. */
export function levelWay(
  show: Pick<Show, 'sceneObjects'>,
  position: PatchLocation,
  geometry: PositionGeometry,
): string | undefined {
  const [one, other] = waysFromFront(show, position, geometry)?.ways ?? [];
  return one !== undefined && one === other ? `${text(Math.abs(one))} from front edge` : undefined;
}

/** Metres from the front edge of the stage to the ends of a straight truss; below 0 over the audience. */
function waysFromFront(
  show: Pick<Show, 'sceneObjects'>,
  { layoutType }: PatchLocation,
  { start, end }: PositionGeometry,
) {
  const decks = decksOf(stagesOf(show));
  if (layoutType !== 'straight-truss' || decks.length === 0) return undefined;
  const isAcross = Math.abs(end.x - start.x) >= Math.abs(end.z - start.z);
  const points = [start, end].sort((a, b) => (isAcross ? a.x - b.x : b.z - a.z));
  return { isAcross, ways: points.map((point) => roundToHundredth(frontEdgeAt(decks, point) - point.z)) };
}

/** What the list says of lamps that aren't there yet, in place of a hanging point. */
const notPlaced = (elsewhere: ReadonlySet<string>): Map<string, HangingPlace> =>
  new Map([...elsewhere].map((id) => [id, { isElsewhere: true, measured: [stillToBePlaced] }]));

/** What a label says beyond who its lamp is. */
export function createLampNotes(
  show: Pick<Show, 'personalities' | 'patchLocations' | 'powerSources'> & Pick<RigShow, 'rigDrawings'>,
  { name: position, layoutType }: PatchLocation,
  { placed, elsewhere, fronts }: HungLamps,
): (fixture: Fixture) => string[] {
  // From below, the lamps of a boom hide each other.
  const hidden = layoutType === 'vertical-boom' ? placed : [];
  const heights = new Map(hidden.map(({ fixture, world }) => [fixture.id, heightText(world.elevation)]));
  // And one on top of a truss looks like one under it.
  const onTop = isTrussLayoutType(layoutType) ? placed.filter(({ entry }) => entry && standsUpright(entry)) : [];
  const upright = new Set(onTop.map(({ fixture }) => fixture.id));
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
      isThere ? heights.get(id) : `${stillToBePlaced} on ${position}`,
      isThere && upright.has(id) && 'Stands upright',
      fronts.notes.get(id),
      others.has(supply) && `Power is on ${supply}`,
      isCalledByOtherType(fixture, typeNames) && `Type: ${model}`,
    ];
    return notes.filter((note) => typeof note === 'string');
  };
}

/** Metres along a truss, which may slope, for so many metres across the sheet. */
function wayFromMiddle(truss: SceneObject | undefined, across: number, placed?: PlacedFixture): number {
  if (!truss || !placed) return across;
  const { x, elevation: y, z } = placed.world;
  return Math.sign(across) * Math.abs(sceneObjectLocalPoint(truss, { x, y, z }).x);
}

/**
 * What a rigger measures for lamps that hang so many metres from where a straight truss and the scale of its sheet begin.
 * A truss that lies elsewhere than its lamps has no such places; how far they hang from each other is right all the same.
 */
function placesAlongTruss(length: number, ways: readonly number[], lamps: readonly PlacedFixture[]): string[] {
  const metres = ways.map(roundToHundredth);
  if (metres.every((way) => way >= 0 && way <= roundToHundredth(length))) return metres.map((way) => `at ${text(way)}`);
  if (metres.length === 1) return [];
  const first = metres.indexOf(Math.min(...metres));
  const number = lamps[first]?.fixture.fixtureNumber;
  return metres.map((way, index) =>
    index === first ? 'Measured from here' : `${text(way - (metres[first] ?? 0))} from #${number}`,
  );
}

const text = (metres: number) => `${metres.toFixed(2)} m`;

/** Only these have edges that run across the stage or down it. */
const hasStraightEdges = (stage: SceneObject) =>
  stage.properties?.shape !== 'circular' &&
  Math.abs(Math.sin((sceneObjectPlacement(stage).rotation / 90) * Math.PI)) < 0.02;

/** Decks stand so close, in metres. */
const gap = 0.05;

type Deck = ReturnType<typeof sceneObjectWorldBounds>;

const decksOf = (stages: readonly SceneObject[]): Deck[] => stages.filter(hasStraightEdges).map(sceneObjectWorldBounds);

const depthOf = ({ minZ, maxZ }: Deck): [number, number] => [minZ, maxZ];

/** How far it is to the nearest edges of the stage that something stands on. It may consist of many decks. */
function placeOnStage(stages: readonly SceneObject[], { x, z }: { x: number; z: number }): string[] {
  const decks = decksOf(stages);
  const across = decks.filter(({ minZ, maxZ }) => z >= minZ && z <= maxZ);
  const down = decks.filter(({ minX, maxX }) => x >= minX && x <= maxX);
  if (!across.some((deck) => down.includes(deck))) return [];
  const right = wayToEdge(across, ({ minX, maxX }) => [-maxX, -minX], -x);
  const left = wayToEdge(across, ({ minX, maxX }) => [minX, maxX], x);
  const side = right <= left ? `${right.toFixed(2)} m from SR edge` : `${left.toFixed(2)} m from SL edge`;
  return [side, `${wayToEdge(down, depthOf, z).toFixed(2)} m from front edge`];
}

/** The same for booms and floor lamps, which may also stand beside the stage or in front of it. */
function placeOfFoot(stages: readonly SceneObject[], foot: { x: number; z: number }): string[] {
  const onStage = placeOnStage(stages, foot);
  const decks = decksOf(stages);
  if (onStage.length > 0 || decks.length === 0) return onStage;
  const { minX, maxX } = wholeStage(decks);
  const [right, left] = [foot.x - minX, maxX - foot.x];
  const [way, edge] = right <= left ? [right, 'SR edge'] : [left, 'SL edge'];
  const upstage = roundToHundredth(frontEdgeAt(decks, foot) - foot.z);
  return [
    `${text(Math.abs(way))} ${way < 0 ? 'beyond' : 'from'} ${edge}`,
    `${text(Math.abs(upstage))} from front edge${upstage < 0 ? towardsAudience : ''}`,
  ];
}

/** The largest deck with all that touch it: a small stage among the audience has a middle of its own. */
function wholeStage(decks: readonly Deck[]): Pick<Deck, 'minX' | 'maxX'> {
  const areaOf = ({ minX, maxX, minZ, maxZ }: Deck) => (maxX - minX) * (maxZ - minZ);
  const touches = (one: Deck, other: Deck) =>
    Math.max(one.minX, other.minX) <= Math.min(one.maxX, other.maxX) + gap &&
    Math.max(one.minZ, other.minZ) <= Math.min(one.maxZ, other.maxZ) + gap;
  const stage = new Set([...decks].sort((one, other) => areaOf(other) - areaOf(one)).slice(0, 1));
  // A set also visits what joins it on the way.
  for (const deck of stage) for (const other of decks) if (touches(deck, other)) stage.add(other);
  const parts = [...stage];
  return { minX: Math.min(...parts.map(({ minX }) => minX)), maxX: Math.max(...parts.map(({ maxX }) => maxX)) };
}

/** Where the stage ends towards the audience, for what hangs over it, behind it, in front of it or beside it. */
function frontEdgeAt(decks: readonly Deck[], { x, z }: { x: number; z: number }): number {
  const beside = ({ minX, maxX }: Deck) => Math.max(minX - x, x - maxX, 0);
  const nearest = Math.min(...decks.map(beside));
  const down = decks.filter((deck) => beside(deck) <= nearest + gap);
  const before = down.filter(({ minZ }) => minZ <= z);
  // Over the audience the last deck counts, and behind the stage the first one.
  const from = before.length > 0 ? Math.min(z, Math.max(...before.map(({ maxZ }) => maxZ))) : undefined;
  const start = from ?? Math.min(...down.map(({ minZ }) => minZ));
  return start + wayToEdge(down, depthOf, start);
}

function wayToEdge<Deck>(decks: readonly Deck[], spanOf: (deck: Deck) => [number, number], from: number): number {
  const edge = decks
    .map(spanOf)
    .sort(([a], [b]) => a - b)
    .reduce((reached, [start, end]) => (start <= reached + gap ? Math.max(reached, end) : reached), from);
  return edge - from;
}

/** An exchanged lamp keeps its name, and many have only that of their type. */
function isCalledByOtherType({ name, model }: Fixture, typeNames: ReadonlySet<string>): boolean {
  const called = name.replace(/ \d+$/, '');
  return typeNames.has(called) && called !== model && called !== shortModelName(model);
}
