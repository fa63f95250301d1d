import { groupBy, ownValue } from '../core/maps';
import { turnedMatrix } from '../core/matrix';
import { clampNumber } from '../core/numbers';
import type { Fixture, PatchLocation } from '../records/patch';
import type { Vector3 } from '../records/scene';
import type { Show } from '../records/show';
import type { VisualiserLayout, VisualiserLayoutPosition } from '../records/visualiser';
import { byId } from '../show/show-index';
import { trimHeightOf } from './layouts';
import { mirrorActiveLayout, turnedBy } from './location-objects';
import { fixturePosition3D, fixtureRotation3D, movePlacement, normaliseDegrees, planFacing } from './placement';
import { placesAlong, wayAlong } from './positioning';
import { shownLayout } from './shown-layout';
import { isSingleTube, lampReach, narrowestTruss, placesOf, steelOfLocation } from './steel';

type Placements = ReadonlyMap<string, VisualiserLayoutPosition>;

/** By layout and fixture. */
export type PlacesOnOtherTruss = ReadonlyMap<string, Placements>;

/** The underside of a straight truss or pipe. */
interface Line {
  middle: Vector3;
  half: number;
  /** On the plan, from its left end as the audience sees it, and of length 1. */
  way: { x: number; z: number };
  /** Metres that it climbs in one. */
  slope: number;
  /** Degrees on the plan. */
  turn: number;
}

/**
 * Where lamps go that get this location: they hang from its truss as they hung from their old one, and as far
 * across the stage. One that hangs there already stays, and so does what never hung on a truss.
 */
export function placesOnOtherTruss(
  show: Show,
  fixtures: readonly Fixture[],
  locationId: string | undefined,
): PlacesOnOtherTruss {
  const location = byId(show.patchLocations).get(locationId ?? '');
  const movers = fixtures.filter((fixture) => fixture.locationId && fixture.locationId !== locationId);
  if (!location || movers.length === 0) return new Map();
  return new Map(show.visualiserLayouts.map((layout) => [layout.id, placesIn(show, layout, movers, location)]));
}

/** In the active layout, if any moves there. */
export function describeOnOtherTruss(
  show: Show,
  places: PlacesOnOtherTruss,
  locationId: string | undefined,
): string | undefined {
  const moved = places.get(shownLayout(show)?.id ?? '') ?? new Map();
  const lamps = show.fixtures.filter(({ id }) => moved.has(id));
  const [first] = lamps;
  if (!first) return undefined;
  const who = lamps.length === 1 ? `Fixture ${first.fixtureNumber} hangs` : `${lamps.length} fixtures hang`;
  return `${who} on ${byId(show.patchLocations).get(locationId ?? '')?.name} now`;
}

/** Changes the show. */
export function hangOnOtherTruss(show: Show, places: PlacesOnOtherTruss): void {
  if (places.size === 0) return;
  for (const layout of show.visualiserLayouts) {
    for (const [id, placement] of places.get(layout.id) ?? []) layout.fixtures[id] = placement;
  }
  mirrorActiveLayout(show);
}

function placesIn(
  show: Show,
  { fixtures: placements }: VisualiserLayout,
  movers: readonly Fixture[],
  location: PatchLocation,
): Placements {
  const lampsAt = groupBy(show.fixtures, ({ locationId }) => locationId);
  const placedAt = (at: PatchLocation) => placesOf(lampsAt.get(at.id) ?? [], placements, at);
  const taken = placedAt(location);
  const next = lineOf(show, location, taken);
  if (!next) return new Map();
  const steel = steelOfLocation(show, location, next.middle.y);
  // Where a plan has no steel its lamps tell.
  const isTube =
    steel.length > 0
      ? isSingleTube(steel)
      : taken.every((lamp) => {
          const { depth, distance } = placeOn(next, lamp);
          return distance > lampReach || Math.abs(depth) < narrowestTruss / 2;
        });
  const places = new Map<string, VisualiserLayoutPosition>();
  for (const [id, lamps] of groupBy(movers, ({ locationId }) => locationId)) {
    const old = byId(show.patchLocations).get(id ?? '');
    const former = old && lineOf(show, old, placedAt(old));
    if (!former) continue;
    for (const lamp of lamps) {
      const placement = ownValue(placements, lamp.id);
      if (!placement) continue;
      const point = fixturePosition3D(placement, trimHeightOf(show, lamp));
      const [was, is] = [placeOn(former, point), placeOn(next, point)];
      const isThere = is.distance <= Math.min(lampReach, was.distance);
      if (isThere ? Math.abs(is.below) <= Math.abs(was.below) : was.distance > lampReach) continue;
      const depth = isTube ? 0 : was.depth;
      // Somebody may have taken it there by hand, without its height.
      const position = isThere
        ? { ...point, y: point.y + is.below - was.below }
        : freePlace(next, alongFrom(former, next, point), depth, was.below, taken);
      taken.push(position);
      places.set(lamp.id, movePlacement(placement, { position, rotation: turned(placement, former, next) }));
    }
  }
  return places;
}

/** Nothing for a location where no truss or pipe says how high it hangs. */
function lineOf(show: Show, location: PatchLocation, hung: readonly Vector3[]): Line | undefined {
  if (location.layoutType !== 'straight-truss') return undefined;
  const place = placesAlong(show, location, hung);
  const ends = [place(0, 2), place(1, 2)] as const;
  if (ends.some(({ elevation }) => elevation === undefined)) return undefined;
  const [one, other] = ends.map((end) => fixturePosition3D(end)) as [Vector3, Vector3];
  const way = wayAlong(location);
  const along = (other.x - one.x) * way.x + (other.z - one.z) * way.z;
  return {
    middle: { x: (one.x + other.x) / 2, y: (one.y + other.y) / 2, z: (one.z + other.z) / 2 },
    half: Math.abs(along) / 2,
    way,
    slope: along === 0 ? 0 : (other.y - one.y) / along,
    turn: location.visualiserRotation ?? 0,
  };
}

/** Metres from the middle of a line to a point: along it, and to its front. */
function placeOn({ middle, half, way, slope }: Line, { x, y, z }: Vector3) {
  const [across, deep] = [x - middle.x, z - middle.z];
  const [along, depth] = [across * way.x + deep * way.z, deep * way.x - across * way.z];
  const beyond = Math.max(0, Math.abs(along) - half);
  return { along, depth, below: middle.y + along * slope - y, distance: Math.hypot(beyond, depth) };
}

/** As far across the stage; on a truss that runs another way, as far from its middle. */
function alongFrom(former: Line, next: Line, point: Vector3): number {
  const alike = former.way.x * next.way.x + former.way.z * next.way.z;
  if (Math.abs(alike) < Math.SQRT1_2) return placeOn(former, point).along;
  const [across, deep] = [point.x - next.middle.x, point.z - next.middle.z];
  return (across * former.way.x + deep * former.way.z) / alike;
}

/** Metres between lamps, and to the next place where one is taken. */
const [leastGap, step] = [0.29, 0.5];

/** The nearest where nothing hangs yet. */
function freePlace(line: Line, wanted: number, depth: number, below: number, taken: readonly Vector3[]): Vector3 {
  const { middle, half, way, slope } = line;
  const pointAt = (along: number): Vector3 => ({
    x: middle.x + along * way.x - depth * way.z,
    y: middle.y + along * slope - below,
    z: middle.z + along * way.z + depth * way.x,
  });
  const start = clampNumber(wanted, -half, half);
  for (let aside = 0; aside <= 2 * half; aside += step) {
    for (const along of [start + aside, start - aside]) {
      const point = pointAt(along);
      const isFree = taken.every(({ x, z }) => Math.hypot(x - point.x, z - point.z) > leastGap);
      if (Math.abs(along) <= half && isFree) return point;
    }
  }
  return pointAt(start);
}

/** One that is square to its old truss is so to the new one. From which end a truss is drawn turns no lamp round. */
function turned(placement: VisualiserLayoutPosition, former: Line, next: Line): Vector3 | undefined {
  const turn = normaliseDegrees(2 * (next.turn - former.turn)) / 2;
  const isSquare = Math.abs(normaliseDegrees(4 * (planFacing(placement) - former.turn))) < 4;
  if (!isSquare || Math.abs(turn) < 0.01) return undefined;
  return turnedBy(turnedMatrix({ x: 0, y: 0, z: 0 }, -turn), fixtureRotation3D(placement));
}
