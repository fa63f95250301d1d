import { transformPoint } from '../../../../domain/core/matrix';
import type { Fixture, PatchLocation } from '../../../../domain/records/patch';
import type { SceneObject } from '../../../../domain/records/scene';
import type { Show } from '../../../../domain/records/show';
import type { VisualiserLayout } from '../../../../domain/records/visualiser';
import { byId } from '../../../../domain/show/show-index';
import { audienceAngle } from '../../../../domain/stage/audience';
import { sceneObjectLocalBounds } from '../../../../domain/stage/bounds';
import { layoutChoice, layoutFixtures, layoutPlacements } from '../../../../domain/stage/layouts';
import { patchLocationGeometryAroundFixtures } from '../../../../domain/stage/location-geometry';
import { sortedPatchLocations } from '../../../../domain/stage/locations';
import {
  fixturePosition3D,
  planFacing,
  stageXFromPercent,
  stageZFromPercent,
} from '../../../../domain/stage/placement';
import { endsOfSteel, isThere, placesOf, steelOverLamps } from '../../../../domain/stage/steel';

/** Metres from the middle of the stage: to the right, and towards the audience. */
export interface PlanPoint {
  x: number;
  y: number;
}

interface PlanLamp extends PlanPoint {
  fixture: Fixture;
  /** Where it looks: degrees clockwise, 0 towards the audience. */
  rotation: number;
  /** So many pixels a metre must have for it to stand free of its neighbours at full size. */
  freeFrom: number;
}

/** A truss, a boom or a piece of floor on which lamps hang or stand. */
export interface PlanPlace {
  name: string;
  /** Where its name ends. */
  label: PlanPoint;
  /** Of its steel, piece by piece. */
  outlines?: readonly (readonly PlanPoint[])[];
  /** In percent of the stage, for places that only the plan knows. */
  path?: { line: string; turn: number; centre: PlanPoint; isFloor: boolean };
}

export interface PlanScene {
  lamps: readonly PlanLamp[];
  places: readonly PlanPlace[];
  /** What else stands on the stage. */
  objects: readonly (readonly PlanPoint[])[];
  /** Where it sits: radians around the stage, 0 where Y grows. */
  audience: number;
}

/** Pixels of the largest symbol, with the gap to the next one. */
const symbolRoom = { x: 41, y: 35 };

export function createPlanScene(show: Show, layout: VisualiserLayout): PlanScene {
  const fixtures = layoutFixtures(show, layout);
  const placements = layoutPlacements(show, layout);
  const lamps = fixtures.flatMap((fixture) => {
    const placement = placements[fixture.id];
    if (!placement) return [];
    const { x, z } = fixturePosition3D(placement);
    return [{ fixture, x, y: z, rotation: planFacing(placement), freeFrom: 0 }];
  });
  findRoom(lamps);

  const objects = byId(show.sceneObjects);
  const locations = shownLocations(show, layout, fixtures);
  const linked = new Set(show.patchLocations.map(({ sceneObjectId }) => sceneObjectId));
  const places = locations.flatMap((location, index): PlanPlace[] => {
    const object = objects.get(location.sceneObjectId ?? '');
    if (object) return object.visible ? [placeOfObject(location, object)] : [];
    const own = fixtures.filter(({ locationId }) => locationId === location.id);
    if (!isThere(show, location, own.length > 0)) return [];
    const steel = steelOverLamps(show, location, placesOf(own, placements, location));
    const [piece, ...otherPieces] = steel.filter(({ visible }) => visible);
    if (piece) {
      const pieces = [piece, ...otherPieces] as const;
      for (const { id } of pieces) linked.add(id);
      const [{ low }] = endsOfSteel(pieces);
      return [{ name: location.name, label: { x: low.x, y: low.z }, outlines: pieces.map(footprint) }];
    }
    if (steel.length > 0) return [];
    const drawn = patchLocationGeometryAroundFixtures(location, index, locations.length, [], fixtures, placements);
    const { path, rotation, cx, cy, labelX, labelY } = drawn;
    const isFloor = location.layoutType === 'upstage-floor' || location.layoutType === 'downstage-floor';
    const line = { line: path, turn: rotation, centre: { x: cx, y: cy }, isFloor };
    return [{ name: location.name, label: fromPercent(labelX, labelY), path: line }];
  });
  const others = show.sceneObjects.filter(({ id, visible }) => visible && !linked.has(id));
  return { lamps, places, objects: others.map(footprint), audience: audienceAngle(show.sceneObjects) };
}

/** Those that were chosen for the layout, and those of its fixtures. */
function shownLocations(show: Show, layout: VisualiserLayout, fixtures: readonly Fixture[]): PatchLocation[] {
  const locations = sortedPatchLocations(show);
  if (fixtures === show.fixtures) return locations;
  const shown = new Set<string | undefined>(layoutChoice(layout).locationIds);
  for (const { locationId } of fixtures) shown.add(locationId);
  return locations.filter(({ id }) => shown.has(id));
}

function placeOfObject({ name }: PatchLocation, object: SceneObject): PlanPlace {
  const outline = footprint(object);
  const [a, b, c, d] = outline as [PlanPoint, PlanPoint, PlanPoint, PlanPoint];
  const ends = [between(a, d), between(b, c)] as const;
  return { name, outlines: [outline], label: ends[0].x <= ends[1].x ? ends[0] : ends[1] };
}

/** The ground that an object covers, corner by corner. */
function footprint(object: SceneObject): PlanPoint[] {
  const { min, max } = sceneObjectLocalBounds(object);
  const corners = [
    [min.x, min.z],
    [max.x, min.z],
    [max.x, max.z],
    [min.x, max.z],
  ] as const;
  return corners.map(([x, z]) => {
    const point = transformPoint(object.matrix, { x, y: min.y, z });
    return { x: point.x, y: point.z };
  });
}

const between = (a: PlanPoint, b: PlanPoint): PlanPoint => ({ x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 });

const fromPercent = (x: number, y: number): PlanPoint => ({
  x: stageXFromPercent(x),
  y: stageZFromPercent(y),
});

/** From left to right, so that each lamp only looks at those around it. */
function findRoom(lamps: PlanLamp[]): void {
  const row = lamps.toSorted((a, b) => a.x - b.x);
  for (const [place, lamp] of row.entries()) {
    // Nobody draws a metre in less than a pixel.
    let nearest = 1;
    for (const step of [-1, 1]) {
      for (let next = place + step; ; next += step) {
        const other = row[next];
        if (!other) break;
        const across = Math.abs(other.x - lamp.x) / symbolRoom.x;
        if (across >= nearest) break;
        nearest = Math.min(nearest, Math.max(across, Math.abs(other.y - lamp.y) / symbolRoom.y));
      }
    }
    lamp.freeFrom = 1 / nearest;
  }
}
