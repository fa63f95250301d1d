import { groupBy, ownValue } from '../core/maps';
import { spreadPosition } from '../core/order';
import type { PatchLocation } from '../records/patch';
import type { Vector3 } from '../records/scene';
import type { Show } from '../records/show';
import type { VisualiserLayout, VisualiserLayoutPosition } from '../records/visualiser';
import { layoutPlacements } from './layouts';
import { fixturePosition3D, movePlacement } from './placement';
import {
  type DistributionMode,
  drawnPlaces,
  inOrder,
  isPlannedBoom,
  mounting,
  type PlaceAlong,
  placesAlong,
  placeUpBoom,
} from './positioning';
import { defaultTrimHeight, isTrussLayoutType } from './trusses';

type Stage = Pick<Show, 'fixtures' | 'patchLocations' | 'personalities' | 'sceneObjects'>;

/**
 * Where the fixtures of a location go to hang evenly along it, with both of its ends free. Those that somebody has placed
 * keep their aim, their height and their chord, and the end from which their numbers run. Those `elsewhere` are not there
 * yet: they come to it like those that nobody has placed.
 */
export function distributedPlacements(
  show: Stage,
  layout: VisualiserLayout,
  location: PatchLocation,
  mode: DistributionMode,
  elsewhere: ReadonlySet<string>,
): Map<string, VisualiserLayoutPosition> {
  const trimHeight = defaultTrimHeight(location.layoutType);
  const placements = layoutPlacements(show, layout);
  const own = show.fixtures.filter(({ locationId }) => locationId === location.id);
  const fixtures = inOrder(own, mode);
  const hung = fixtures.flatMap(({ id, trussChord }, index) => {
    const placement = ownValue(layout.fixtures, id) && !elsewhere.has(id) ? placements[id] : undefined;
    return placement ? [{ index, trussChord, placement, point: fixturePosition3D(placement, trimHeight) }] : [];
  });
  const lines = linesOf(
    show,
    location,
    hung.map(({ point }) => point),
  ).map((place) => {
    const lamps = [...groupBy(hung, ({ trussChord }) => trussChord)].flatMap(([chord, members]) => {
      const line = Array.from({ length: pieces + 1 }, (_, index) =>
        fixturePosition3D(place(index, pieces + 1, chord), trimHeight),
      );
      return members.map((lamp) => ({ ...lamp, ...placeOnLine(line, lamp.point) }));
    });
    return { place, lamps, distance: sumOf(lamps.map(({ aside }) => lengthOf(aside))) };
  });
  const { place, lamps } = lines.reduce((nearest, line) => (line.distance < nearest.distance ? line : nearest));

  const mount = mounting(show.personalities, location);
  const slotOf = slotsAlong(fixtures.length, mode, lamps);
  const lampAt = new Map(lamps.map((lamp) => [lamp.index, lamp]));
  return new Map(
    fixtures.map(({ id, personalityId, trussChord }, index) => {
      const [next, lamp] = [place(...slotOf(index), trussChord), lampAt.get(index)];
      if (!lamp) return [id, mount(next, personalityId)];
      const position = sum(fixturePosition3D(next, trimHeight), lamp.aside);
      return [id, movePlacement(lamp.placement, { position }, trimHeight)];
    }),
  );
}

/** The place of each fixture among evenly spread ones, from the end that sends the lamps the shorter way. */
function slotsAlong(
  count: number,
  mode: DistributionMode,
  lamps: readonly { index: number; along: number }[],
): (index: number) => [index: number, count: number] {
  // Half a gap stays free at both ends, or a whole one where types are mixed.
  const fromStart = (index: number): [number, number] =>
    mode === 'by-type' ? [index + 1, count + 2] : [2 * index + 1, 2 * count + 1];
  const fromEnd = (index: number) => fromStart(count - 1 - index);
  const wayTo = (slotOf: typeof fromStart) =>
    sumOf(lamps.map(({ index, along }) => (spreadPosition(...slotOf(index)) - along) ** 2));
  return wayTo(fromEnd) < wayTo(fromStart) - 1e-6 ? fromEnd : fromStart;
}

/**
 * Lines along which lamps of the location may hang, the likeliest first. Its truss can be straight where the plan shows a
 * curve, and a boom of the desk's own lies on the plan until somebody says how high its lamps hang.
 */
function linesOf(show: Stage, location: PatchLocation, hung: readonly Vector3[]): PlaceAlong[] {
  const { layoutType } = location;
  if (layoutType === 'vertical-boom') {
    const place = placeUpBoom(show, location);
    const upright: PlaceAlong = (index, count) => place(spreadPosition(index, count));
    const lying = drawnPlaces(show, location);
    return isPlannedBoom(location) ? [upright, lying] : [lying, upright];
  }
  const own = placesAlong(show, location, hung);
  const isBent = isTrussLayoutType(layoutType) && layoutType !== 'straight-truss';
  return isBent ? [own, drawnPlaces(show, location)] : [own];
}

interface PlaceOnLine {
  /** 0 to 1, and beyond for what hangs beyond the ends. */
  along: number;
  /** Metres from the line. */
  aside: Vector3;
}

/** A bend is followed in so many straight pieces. */
const pieces = 100;

function placeOnLine(line: readonly Vector3[], point: Vector3): PlaceOnLine {
  const places = line.slice(1).map((end, index): PlaceOnLine => {
    const start = line[index] ?? end;
    const [way, toPoint] = [difference(end, start), difference(point, start)];
    const part = product(toPoint, way) / (product(way, way) || 1);
    const within = Math.min(index === pieces - 1 ? part : 1, Math.max(index === 0 ? part : 0, part));
    const aside = difference(toPoint, { x: way.x * within, y: way.y * within, z: way.z * within });
    return { along: (index + within) / pieces, aside };
  });
  return places.reduce((nearest, place) => (lengthOf(place.aside) < lengthOf(nearest.aside) ? place : nearest));
}

const sumOf = (numbers: readonly number[]) => numbers.reduce((total, number) => total + number, 0);
const sum = (a: Vector3, b: Vector3): Vector3 => ({ x: a.x + b.x, y: a.y + b.y, z: a.z + b.z });
const difference = (a: Vector3, b: Vector3): Vector3 => ({ x: a.x - b.x, y: a.y - b.y, z: a.z - b.z });
const product = (a: Vector3, b: Vector3) => a.x * b.x + a.y * b.y + a.z * b.z;
const lengthOf = ({ x, y, z }: Vector3) => Math.hypot(x, y, z);
