/*
 * Works out in percent of the plan how a location is drawn and where each fixture stands along it.
 * The place comes from the first source that has one: an override measured from placed fixtures,
 * the linked scene object, the stored place, then the name or the index. The shape is first laid
 * out unturned. Its rotation is kept beside it, and both the path's transform and the fixture
 * positions turn about the same centre, which keeps lamps on the drawn line. Nothing here changes
 * the show.
 */
import { clampNumber } from '../core/numbers';
import { spreadPosition } from '../core/order';
import type { Fixture, PatchLayoutType, PatchLocation } from '../records/patch';
import type { SceneObject } from '../records/scene';
import type { VisualiserLayoutPosition } from '../records/visualiser';
import { linkedFrame, type SceneObjectPlacement, sceneObjectPlacement } from './location-objects';
import {
  clampDegrees,
  fixturePosition3D,
  layoutPositionFrom3D,
  normaliseDegrees,
  stageDepth,
  stageWidth,
} from './placement';
import { radiusOfRing } from './steel';
import { hangingDepthOffset, hangingOffsetPercent, isTrussLayoutType } from './trusses';

/** How a location is drawn on the plan. Coordinates are percent of it, `path` is that of an SVG. */
interface LocationGeometry {
  location: PatchLocation;
  path: string;
  labelX: number;
  labelY: number;
  x1: number;
  y1: number;
  x2: number;
  y2: number;
  cx: number;
  cy: number;
  /** 0 but for circles. */
  rx: number;
  ry: number;
  /** Height of the point that a curve bends towards. */
  curveY: number;
  rotation: number;
  /** Metres, where a scene object gives it. */
  elevation?: number;
  pathTransform?: string;
}

/**
 * Wins over the scene object and the stored place. Its rotation of 0 counts as well, as `??`
 * passes over undefined only.
 */
interface GeometryOverride {
  centreX: number;
  centreY: number;
  span: number;
  rotation: number;
}

/** Percent of the plan that a truss or boom of this length takes. */
export function trussSpan(lengthMetres: number): number {
  // 10 m take 40 percent. Anything up to 4 m takes 16, anything from 21 m takes 84.
  return clampNumber(lengthMetres * 4, 16, 84);
}

export function floorSpan(lengthMetres: number): number {
  return clampNumber(lengthMetres * 3.2, 14, 66);
}

export function circleRadii(span: number): { rx: number; ry: number } {
  // A span of 40 gives radii of 10 and 8.
  return { rx: clampNumber(span / 4, 8, 22), ry: clampNumber(span / 5, 7, 18) };
}

/** Where a location stands that only its name places: "Boom Stage Left" on the left. */
export function stageSideX(name: string): number {
  // Whole words only, and left is looked for first, so a name with both goes left. An answer of 50
  // means that the name says nothing.
  if (/\bleft\b/i.test(name)) return 26;
  return /\bright\b/i.test(name) ? 74 : 50;
}

/** The `index`-th of `count` locations, which step aside for each other where nothing else says where they stand. */
export function patchLocationGeometry(
  location: PatchLocation,
  index: number,
  count: number,
  sceneObjects: readonly SceneObject[] = [],
  override?: GeometryOverride,
): LocationGeometry {
  const object = sceneObjects.find((entry) => entry.id === location.sceneObjectId);
  const placement = object ? sceneObjectPlacement(linkedFrame(object)) : undefined;
  const ring = ringOnPlan(sceneObjects, location);
  // A negative index, as a failed search gives, counts as the first. The remainders taken from it
  // below would otherwise be negative.
  const shape = shapeOnPlan(location, Math.max(0, index), count, {
    ...{ placement, ring },
    override,
    width: object?.dimensions?.width ?? 0,
  });
  // A ring looks the same however it is turned, but its radii are percent of two different sides,
  // so turning it as an ellipse could distort it.
  const rotation = ring ? 0 : (override?.rotation ?? placement?.rotation ?? location.visualiserRotation ?? 0);
  const geometry = { location, ...shape, rotation, elevation: placement?.elevation };
  if (Math.abs(rotation) < 0.001) return geometry;
  // The transform is for the path alone, so the label is turned here. The end points stay
  // unturned, and fixturePositionOnLocation turns what it derives from them.
  const label = turnPoint(shape.labelX, shape.labelY, shape, rotation);
  const pathTransform = `rotate(${rotation} ${shape.cx} ${shape.cy})`;
  return { ...geometry, labelX: label.x, labelY: label.y, pathTransform };
}

/** A ring that a plan has drawn is as large as it is, and lamps hang under the middle of its truss. */
function ringOnPlan(sceneObjects: readonly SceneObject[], location: PatchLocation) {
  const outer = radiusOfRing(sceneObjects, location);
  // A radius of 0 counts as no ring as well; the radii then follow from the span.
  if (!outer) return undefined;
  const radius = outer - hangingDepthOffset('front');
  return { rx: (radius / stageWidth) * 100, ry: (radius / stageDepth) * 100 };
}

/** The location drawn where its fixtures stand, unless it is known to lie at an angle. */
export function patchLocationGeometryAroundFixtures(
  location: PatchLocation,
  index: number,
  count: number,
  sceneObjects: readonly SceneObject[],
  fixtures: readonly Fixture[],
  positions: Readonly<Record<string, VisualiserLayoutPosition>>,
): LocationGeometry {
  const own = fixtures.filter((fixture) => fixture.locationId === location.id);
  const placed = own.flatMap(({ id }) => {
    const position = positions[id];
    if (!position) return [];
    // What lies beyond the plan is kept at its edge there.
    return [position.position3D ? layoutPositionFrom3D(fixturePosition3D(position)) : position];
  });
  // Lamps along a slanting line spread over both axes, so their extent in one of them wouldn't
  // give its length. A stored rotation of 0 counts as none.
  if (placed.length === 0 || location.visualiserRotation || ringOnPlan(sceneObjects, location)) {
    return patchLocationGeometry(location, index, count, sceneObjects);
  }
  const x = extent(placed.map((position) => position.x));
  const y = extent(placed.map((position) => position.y));
  const size = location.layoutType === 'vertical-boom' ? y.size : x.size;
  // Ten percent more leave five free beyond the outermost lamp at each end: lamps from 30 to 70
  // give a centre of 50 and a span of 50. A single lamp has no extent and gets the least, 14.
  const override = { centreX: x.centre, centreY: y.centre, span: clampNumber(size + 10, 14, 92), rotation: 0 };
  return patchLocationGeometry(location, index, count, sceneObjects, override);
}

const isBeyondPlan = (x: number, y: number) => Math.min(x, y) < 0 || Math.max(x, y) > 100;

/** The plan of an office may have its stage anywhere. */
const isPlannedBeyond = (location: PatchLocation) => {
  // A missing coordinate counts as the middle, so it can't put the location beyond the plan.
  const { layoutType, plannedLayoutType, stageTurn, visualiserX = 50, visualiserY = 50 } = location;
  return (plannedLayoutType === layoutType || stageTurn !== undefined) && isBeyondPlan(visualiserX, visualiserY);
};

type Shape = Omit<LocationGeometry, 'location' | 'rotation' | 'elevation' | 'pathTransform'>;

interface Surroundings {
  ring?: { rx: number; ry: number };
  placement?: SceneObjectPlacement;
  override?: GeometryOverride;
  /** Metres of the scene object. */
  width: number;
}

function shapeOnPlan(location: PatchLocation, index: number, count: number, around: Surroundings): Shape {
  const { placement, override } = around;
  const { layoutType, lengthMeters, name, visualiserX, visualiserY } = location;
  // With an override only its own centre decides, whatever place the location has stored.
  const isPlanned = override ? isBeyondPlan(override.centreX, override.centreY) : isPlannedBeyond(location);
  // A scene object says where it stands, also outside the plan.
  const pinned = (placement !== undefined && override === undefined) || isPlanned;
  const limit = (value: number, min: number, max: number) => (pinned ? value : clampNumber(value, min, max));
  // An object without a width leaves the span to the length of the location.
  const objectSpan = pinned && around.width > 0 ? (around.width / stageWidth) * 100 : undefined;
  const span = override?.span ?? objectSpan ?? trussSpan(lengthMeters);
  const storedX = visualiserX === undefined ? undefined : limit(visualiserX, 4, 96);
  const givenX = override?.centreX ?? placement?.x ?? storedX;
  const centreX = givenX ?? stageSideX(name);
  // Bounds hold for a stored height only, and not for one that was planned beyond the plan. An
  // override or a scene object gives its height as it is.
  const centreY = (min: number, max: number, fallback: number) =>
    override?.centreY ??
    placement?.y ??
    (visualiserY === undefined ? fallback : isPlanned ? visualiserY : Math.min(max, Math.max(min, visualiserY)));
  const line = (y: number, length: number) => {
    // Each end is kept on the plan by itself, so a line near the edge gets shorter and doesn't
    // move: a centre of 90 with a span of 40 runs from 70 to 96, and `cx` stays 90.
    const x1 = limit(centreX - length / 2, 4, 96);
    const x2 = limit(centreX + length / 2, 4, 96);
    return { labelX: x1, labelY: y, x1, y1: y, x2, y2: y, cx: centreX, cy: y, rx: 0, ry: 0 };
  };

  switch (layoutType) {
    case 'vertical-boom': {
      // Up to six columns, 13 percent apart: 14, 27 and so on to 79, then from the left again. The
      // inner maximum keeps a count of 0 from making the remainder NaN.
      const column = clampNumber(14 + (index % Math.max(1, Math.min(count, 6))) * 13, 9, 91);
      // Booms step aside only where neither a place nor the name says where they stand.
      const x = givenX === undefined && centreX === 50 ? column : centreX;
      const middle = centreY(10 + span / 2, 94 - span / 2, clampNumber(20 + span / 2, 24, 72));
      const y1 = limit(middle - span / 2, 6, 94);
      const y2 = limit(middle + span / 2, 6, 94);
      // The centre comes from the ends as drawn, which may have been cut, so that a turned boom
      // turns about its visible middle.
      const ends = { x1: x, y1, x2: x, y2, cx: x, cy: (y1 + y2) / 2, rx: 0, ry: 0, curveY: 0 };
      return { path: `M ${x} ${y1} L ${x} ${y2}`, labelX: x, labelY: y1, ...ends };
    }
    case 'circle-truss': {
      const { rx, ry } = around.ring ?? circleRadii(span);
      const cy = centreY(8 + ry, 94 - ry, clampNumber(28 + (index % 3) * 16, 18 + ry, 78 - ry));
      const x1 = centreX - rx;
      const x2 = centreX + rx;
      // Two half ellipses, as an SVG arc that ends where it starts draws nothing.
      const path = `M ${x1} ${cy} A ${rx} ${ry} 0 1 0 ${x2} ${cy} A ${rx} ${ry} 0 1 0 ${x1} ${cy}`;
      const ends = { x1, y1: cy, x2, y2: cy, cx: centreX, cy, rx, ry, curveY: cy };
      return { path, labelX: limit(x1, 5, 95), labelY: cy, ...ends };
    }
    case 'curve-up':
    case 'curve-down': {
      const y = centreY(8, 88, clampNumber(16 + (index % 4) * 11, 12, 52));
      // The curve passes only halfway to its control point: 12 percent here bend the middle of the
      // line by 6.
      const curveY = limit(layoutType === 'curve-down' ? y + 12 : y - 12, 6, 94);
      const ends = line(y, span);
      return { path: `M ${ends.x1} ${y} Q ${centreX} ${curveY} ${ends.x2} ${y}`, ...ends, curveY };
    }
    default: {
      const isFloor = layoutType === 'upstage-floor' || layoutType === 'downstage-floor';
      const y = centreY(8, 94, defaultLineY(layoutType, index));
      const ends = line(y, isFloor ? (override?.span ?? floorSpan(lengthMeters)) : span);
      return { path: `M ${ends.x1} ${y} L ${ends.x2} ${y}`, ...ends, curveY: y };
    }
  }
}

function defaultLineY(layoutType: PatchLayoutType, index: number): number {
  if (layoutType === 'upstage-floor') return clampNumber(64 + (index % 2) * 5, 60, 74);
  if (layoutType === 'downstage-floor') return clampNumber(84 - (index % 2) * 5, 72, 90);
  // Rows at 12, 25, 38 and so on; from the seventh location on they all lie at 88.
  return clampNumber(12 + index * 13, 10, 88);
}

/** Where the `index`-th of `count` fixtures stands on a location; `inset` leaves its ends free. */
export function fixturePositionOnLocation(
  geometry: LocationGeometry,
  index: number,
  count: number,
  trussChord?: string,
  inset = false,
): VisualiserLayoutPosition {
  const { location, elevation } = geometry;
  // A location without a scene object keeps its fixtures on the plan.
  const within = ({ x, y }: { x: number; y: number }) =>
    location.sceneObjectId || isPlannedBeyond(location)
      ? { x, y }
      : { x: clampNumber(x, 2, 98), y: clampNumber(y, 4, 96) };
  const base = pointOnLocation(geometry, spreadPosition(index, count, inset), count);
  const offset = isTrussLayoutType(location.layoutType) ? hangingOffsetPercent(trussChord) : 0;
  const point = within(base);
  // The offset of the chord is added before the turn, so that it stays square to the truss when
  // that lies at an angle.
  const hung = within({ x: point.x, y: point.y + offset });
  const position: VisualiserLayoutPosition = {
    ...within(turnPoint(hung.x, hung.y, geometry, geometry.rotation)),
    rotation: normaliseDegrees(base.rotation + geometry.rotation),
  };
  // Without a scene object the key is left out, not set to undefined.
  return elevation === undefined ? position : { ...position, elevation };
}

function pointOnLocation(geometry: LocationGeometry, along: number, count: number): VisualiserLayoutPosition {
  const { x1, y1, x2, y2, cx, cy, rx, ry, curveY } = geometry;
  const straight = { x: x1 + (x2 - x1) * along, y: y1 + (y2 - y1) * along };
  switch (geometry.location.layoutType) {
    case 'circle-truss': {
      // A lone lamp hangs at the top of the ring, as Y grows downwards. Several run clockwise from
      // -140 to 140 degrees, which leaves a gap of 80 degrees on the left.
      const angle = count <= 1 ? -90 : -140 + 280 * along;
      const radians = (angle / 180) * Math.PI;
      const point = { x: cx + Math.cos(radians) * rx, y: cy + Math.sin(radians) * ry };
      return { ...point, rotation: clampDegrees(angle + 90) };
    }
    case 'curve-up':
    case 'curve-down': {
      const rest = 1 - along;
      // The same quadratic curve as in the drawn path, with `cx` and `curveY` as its control
      // point. With ends at 40 and a control point at 52, the middle lies at 46.
      const bend = (from: number, control: number, to: number) =>
        rest * rest * from + 2 * rest * along * control + along * along * to;
      // The derivative of that curve: lamps turn with its tangent, and the one in the middle of a
      // level curve has a rotation of 0.
      const slope = (from: number, control: number, to: number) =>
        2 * rest * (control - from) + 2 * along * (to - control);
      const rotation = (Math.atan2(slope(y1, curveY, y2), slope(x1, cx, x2)) / Math.PI) * 180;
      return { x: bend(x1, cx, x2), y: bend(y1, curveY, y2), rotation };
    }
    case 'vertical-boom':
      return { ...straight, rotation: x1 < 50 ? 90 : -90 };
    case 'upstage-floor':
    case 'downstage-floor':
      return { ...straight, rotation: 180 };
    default:
      return { ...straight, rotation: 0 };
  }
}

/**
 * Positive angles turn clockwise on the plan, as `rotate` does in SVG; the two must agree or lamps
 * would leave their line. A point 10 to the right of the centre, turned by 90 degrees, ends up 10
 * below it.
 */
function turnPoint(x: number, y: number, centre: { cx: number; cy: number }, angle: number): { x: number; y: number } {
  if (Math.abs(angle) < 0.001) return { x, y };
  const cos = Math.cos((angle / 180) * Math.PI);
  const sin = Math.sin((angle / 180) * Math.PI);
  const [dx, dy] = [x - centre.cx, y - centre.cy];
  return { x: centre.cx + dx * cos - dy * sin, y: centre.cy + dx * sin + dy * cos };
}

function extent(values: readonly number[]): { centre: number; size: number } {
  // Needs at least one value: an empty list would give a centre of NaN, so the caller returns
  // before that. The centre is midway between the extremes, not the mean: 20, 30 and 80 give 50.
  const low = Math.min(...values);
  const high = Math.max(...values);
  return { centre: (low + high) / 2, size: high - low };
}
