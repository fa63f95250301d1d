import { roundToHundredth } from '../core/numbers';
import { capitalise } from '../core/text';
import type { PatchLocation } from '../records/patch';
import type { SceneObject, Vector3 } from '../records/scene';
import type { Show } from '../records/show';
import { type Deck, decksOf, gap, stagesOf, wholeStage } from '../stage/decks';
import { isAssumedTruss } from '../stage/planned-steel';
import { endsOfBoom, isRigging, isThere, placesOfSteel, steelOfLocation } from '../stage/steel';
import { isFloorLayoutType, isTrussLayoutType } from '../stage/trusses';
import type { Truss } from './drop-pipes';
import { isBoom, type PositionGeometry } from './hanging-positions';
import { heightText, heightToMeasure, metresText } from './heights';
import type { HungLamps } from './hung-lamps';
import { runsAcross } from './stage-sides';
import { extentOf } from './svg';

// Where things hang and stand, as a tape tells it from the edges of the stage.

/** What a rigger has to know of a position itself and can't see on its own plan. */
export function describePosition(
  show: Pick<Show, 'sceneObjects' | 'patchLocations'>,
  position: PatchLocation,
  { geometry, placed, truss }: Pick<HungLamps, 'geometry' | 'placed' | 'truss'>,
): string[] {
  if (!isThere(show, position, placed.length > 0)) return ['No truss and no lamps here'];
  if (isFloorLayoutType(position.layoutType)) {
    const trims = trimsInSeveralPlaces(show, position).map((trim) => heightText(show, trim));
    return trims.length > 0 ? [`Trim ${trims.join(' and ')}`] : [];
  }
  const place = placeOfPosition(show, position, geometry);
  const trim = describeTrim(show, position, geometry, truss);
  if (isTurned(geometry)) return [...place.map(capitalise), ...trim];
  if (isBoom(position)) {
    const { low, high, hangs } = endsOfBoom(show, steelOfLocation(show, position), position);
    const from = heightToMeasure(show, low).toFixed(2);
    if (hangs) return [[`Hangs from ${from} to ${heightText(show, high)}`, ...place].join(', ')];
  }
  return [...(place.length > 0 ? [`${isBoom(position) ? 'Stands' : 'Hangs'} ${place.join(', ')}`] : []), ...trim];
}

/** The heights to set where a position has several trusses; none for towers, which stand. */
export function trimsInSeveralPlaces(
  show: Pick<Show, 'sceneObjects' | 'patchLocations'>,
  position: PatchLocation,
): number[] {
  const ends = placesOfSteel(steelOfLocation(show, position)).map((steel) => endsOfBoom(show, steel, position));
  return [...new Set(ends.flatMap(({ low, hangs }) => (hangs ? roundToHundredth(low) : [])))];
}

/** The height to set. Two trusses that hang side by side look alike on the elevation of the whole rig. */
function describeTrim(
  show: Pick<Show, 'sceneObjects' | 'patchLocations'>,
  position: PatchLocation,
  { rotation }: PositionGeometry,
  truss: Truss | undefined,
): string[] {
  // Steel that is only in its line tells how high it hangs, but not how long it is.
  const hasOwnSteel = steelOfLocation(show, position).some(
    ({ id, locationId }) => id === position.sceneObjectId || locationId === position.id,
  );
  const assumed = isAssumedTruss(position, hasOwnSteel) ? ['Truss assumed'] : [];
  if (!truss?.isDrawn) return assumed;
  const [low, high] = extentOf(truss.ends.map(({ y }) => y));
  if (high - low < 0.01) return [...assumed, `Trim ${heightText(show, low)}`];
  const trims = namedEnds(rotation, truss.ends).map(({ name, point }) => `${heightText(show, point.y)} (${name})`);
  return [...assumed, `Trim ${trims.join(' and ')}`];
}

/**
 * Where a boom stands, or how far upstage and aside a straight truss hangs: in its middle, or at both ends where it is
 * turned. Nothing for others, and without a stage.
 */
export function placeOfPosition(
  show: Pick<Show, 'sceneObjects'>,
  position: PatchLocation,
  geometry: PositionGeometry,
): string[] {
  const { centreX: x, centreZ: z } = geometry;
  const stages = stagesOf(show);
  if (isBoom(position)) return placeOfFoot(stages, { x, z });
  const ends = endsFromFront(show, position, geometry);
  if (!ends) return [];
  const decks = decksOf(stages);
  if (isTurned(geometry)) {
    return ends.map(({ name, x, way }) => {
      const upstage = `${metresText(Math.abs(way))} from front edge${way < 0 ? towardsAudience : ''}`;
      return `${name} ${upstage}, ${fromCentreLine(decks, x)}`;
    });
  }
  const beyond = ends.every(({ way }) => way < 0) ? towardsAudience : '';
  const centre = `centre ${fromCentreLine(decks, x)}`;
  const level = levelWay(show, position, geometry);
  if (level) return [`${level}${beyond}`, centre];
  const told = ends.map(
    ({ name, way }) => `${metresText(Math.abs(way))} (${name}${way < 0 && !beyond ? ', over the audience' : ''})`,
  );
  // One that runs down the stage hangs beside its edge.
  const [side = centre] = runsAcross(geometry.rotation) ? [] : placeOnStage(stages, { x, z });
  return [`${told.join(' and ')} from front edge${beyond}`, side];
}

/** Plans call a stage anything. Where it isn't known as one, this says why nothing is measured from it. */
export function describeMissingStage(show: Pick<Show, 'sceneObjects'>): string {
  const isMissing = stagesOf(show).length === 0 && !show.sceneObjects.every(isRigging);
  return isMissing ? 'Distances from the front edge are missing: no object in Scene has the type Stage' : '';
}

/** Runs neither across the stage nor down it. */
const isTurned = ({ start, end, radius }: PositionGeometry) =>
  radius !== undefined || Math.min(Math.abs(end.x - start.x), Math.abs(end.z - start.z)) >= 0.01;

const towardsAudience = ' towards the audience';

function fromCentreLine(decks: readonly Deck[], x: number): string {
  const { minX, maxX } = wholeStage(decks);
  const way = roundToHundredth(x - (minX + maxX) / 2);
  return way === 0
    ? 'on stage centre line'
    : `${metresText(Math.abs(way))} ${way < 0 ? 'SR' : 'SL'} of stage centre line`;
}

/** The same for one that hangs level with the front edge; nothing for others. */
export function levelWay(
  show: Pick<Show, 'sceneObjects'>,
  position: PatchLocation,
  geometry: PositionGeometry,
): string | undefined {
  const [one, other] = endsFromFront(show, position, geometry) ?? [];
  return one && one.way === other?.way ? `${metresText(Math.abs(one.way))} from front edge` : undefined;
}

interface TrussEnd {
  /** As the edges of the position's plan call its sides. */
  name: string;
  x: number;
  /** Metres from the front edge of the stage; below 0 over the audience. */
  way: number;
}

function namedEnds<Point extends { x: number; z: number }>(rotation: number, ends: readonly Point[]) {
  const isAcross = runsAcross(rotation);
  const names = isAcross ? ['SR end', 'SL end'] : ['audience end', 'upstage end'];
  const points = [...ends].sort((a, b) => (isAcross ? a.x - b.x : b.z - a.z));
  return points.map((point, index) => ({ name: names[index] ?? '', point }));
}

/** Of a truss. One that is bent is measured to its centre. */
function endsFromFront(
  show: Pick<Show, 'sceneObjects'>,
  { layoutType }: PatchLocation,
  { rotation, start, end, centreX, centreZ }: PositionGeometry,
): TrussEnd[] | undefined {
  const decks = decksOf(stagesOf(show));
  if (!isTrussLayoutType(layoutType) || decks.length === 0) return undefined;
  const { front } = wholeStage(decks);
  const centre = { name: 'centre', point: { x: centreX, z: centreZ } };
  const ends = layoutType === 'straight-truss' ? namedEnds(rotation, [start, end]) : [centre];
  return ends.map(({ name, point }) => ({
    ...{ name, x: point.x },
    way: roundToHundredth(front - point.z),
  }));
}

type Foot = Pick<Vector3, 'x' | 'z'>;

/**
 * How far it is from the edges of the stage to a boom or a floor lamp, which may also stand beside the stage or in front of
 * it. The stage may consist of many decks.
 */
export function placeOfFoot(stages: readonly SceneObject[], foot: Foot): string[] {
  const decks = decksOf(stages);
  if (decks.length === 0) return [];
  const { minX, maxX, front } = wholeStage(decks);
  const upstage = roundToHundredth(front - foot.z);
  // Who stands on an apron measures as beside it: its own edges are not those of the stage.
  const [right, left] =
    upstage >= 0 && standsOn(decks, foot) ? waysToSides(decks, foot) : [foot.x - minX, maxX - foot.x];
  const [way, edge] = right <= left ? [right, 'SR edge'] : [left, 'SL edge'];
  return [
    `${metresText(Math.abs(way))} ${way < 0 ? 'beyond' : 'from'} ${edge}`,
    `${metresText(Math.abs(upstage))} from front edge${upstage < 0 ? towardsAudience : ''}`,
  ];
}

/** The same for what is on the stage; nothing for others. */
export const placeOnStage = (stages: readonly SceneObject[], foot: Foot): string[] =>
  standsOn(decksOf(stages), foot) ? placeOfFoot(stages, foot) : [];

const standsOn = (decks: readonly Deck[], { x, z }: Foot) =>
  decks.some(({ minX, maxX, minZ, maxZ }) => x >= minX && x <= maxX && z >= minZ && z <= maxZ);

/** To the stage right and the stage left edge, where the stage may be narrower than elsewhere. */
function waysToSides(decks: readonly Deck[], { x, z }: Foot): [number, number] {
  const across = decks.filter(({ minZ, maxZ }) => z >= minZ && z <= maxZ);
  return [
    wayToEdge(across, ({ minX, maxX }) => [-maxX, -minX], -x),
    wayToEdge(across, ({ minX, maxX }) => [minX, maxX], x),
  ];
}

function wayToEdge(decks: readonly Deck[], spanOf: (deck: Deck) => [number, number], from: number): number {
  const edge = decks
    .map(spanOf)
    .sort(([a], [b]) => a - b)
    .reduce((reached, [start, end]) => (start <= reached + gap ? Math.max(reached, end) : reached), from);
  return edge - from;
}
