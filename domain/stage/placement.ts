import { rotationMatrix, transformPoint } from '../core/matrix';
import { clampNumber, roundToThousandth } from '../core/numbers';
import { finiteOr } from '../core/read';
import type { Vector3 } from '../records/scene';
import type { VisualiserLayoutPosition } from '../records/visualiser';

// The plan shows a stage of 20 m by 15 m. Its middle, at 50 % both ways, is the origin of the space above it.
export const stageWidth = 20;
export const stageDepth = 15;

const defaultHeight = 4;

/** Metres from the middle of the stage. */
export const stageXFromPercent = (percent: number) => ((percent - 50) / 100) * stageWidth;
export const stageZFromPercent = (percent: number) => ((percent - 50) / 100) * stageDepth;

export function stagePositionFrom2D(plan: { x?: number; y?: number }, height = defaultHeight): Vector3 {
  const { x, y } = plan;
  return {
    x: stageXFromPercent(finiteOr(x, 50)),
    y: height,
    z: stageZFromPercent(finiteOr(y, 50)),
  };
}

export function layoutPositionFrom3D(point: { x: number; z: number }): { x: number; y: number } {
  return { x: toPercent(point.x, stageWidth), y: toPercent(point.z, stageDepth) };
}

function toPercent(metres: number, extent: number): number {
  return (finiteOr(metres, 0) / extent) * 100 + 50;
}

/** Metres. What a placement says in space holds over where it stands on the plan. */
export function fixturePosition3D(placement: VisualiserLayoutPosition, trimHeight = defaultHeight): Vector3 {
  const fromPlan = stagePositionFrom2D(placement, finiteOr(placement.elevation, trimHeight));
  const given = placement.position3D;
  return {
    x: finiteOr(given?.x, fromPlan.x),
    y: finiteOr(given?.y, fromPlan.y),
    z: finiteOr(given?.z, fromPlan.z),
  };
}

/** Metres. Nobody rehangs a lamp for less. */
export const leastMove = 0.05;

export const isFar = (one: Vector3, other: Vector3) =>
  Math.hypot(other.x - one.x, other.y - one.y, other.z - one.z) > leastMove;

/** Degrees. */
export function fixtureRotation3D(placement: VisualiserLayoutPosition): Vector3 {
  const given = placement.rotation3D;
  return {
    x: finiteOr(given?.x, finiteOr(placement.rotationX, 0)),
    y: finiteOr(given?.y, finiteOr(placement.rotation, 0)),
    z: finiteOr(given?.z, finiteOr(placement.rotationZ, 0)),
  };
}

/** Where on the stage something points that points this way on a lamp that nobody has turned. */
export function wayInSpace(placement: VisualiserLayoutPosition, way: Vector3): Vector3 {
  const { x, y, z } = fixtureRotation3D(placement);
  return transformPoint(rotationMatrix({ x, y: -y, z }), way);
}

/**
 * Radians about X, Y and Z, in this order, as the 3D view turns things. The plan is seen from above, so a turn to the
 * right is positive there and negative in space.
 */
export function fixtureRotationRadians(placement: VisualiserLayoutPosition): Vector3 {
  const { x, y, z } = fixtureRotation3D(placement);
  return { x: toRadians(x), y: toRadians(-y), z: toRadians(z) };
}

/** The way back: the degrees that a placement keeps. */
export function rotationFromRadians({ x, y, z }: Vector3): Vector3 {
  return { x: toDegrees(x), y: toDegrees(-y), z: toDegrees(z) };
}

const toRadians = (degrees: number) => (degrees * Math.PI) / 180 + 0;
const toDegrees = (radians: number) => (radians / Math.PI) * 180 + 0;

/** The placement with its position and rotation in space filled in from the plan where they are missing. */
export function withFixturePlacement3D(
  placement: VisualiserLayoutPosition,
  trimHeight = defaultHeight,
): VisualiserLayoutPosition {
  return {
    ...placement,
    position3D: fixturePosition3D(placement, trimHeight),
    rotation3D: fixtureRotation3D(placement),
  };
}

/** Where the n-th fixture stands that nobody has placed: rows of eight. */
export function defaultFixturePosition2D(index: number): VisualiserLayoutPosition {
  return { x: 8 + (index % 8) * 11, y: 14 + Math.floor(index / 8) * 15, rotation: 0 };
}

/** Where something is to go: metres, and degrees as a placement keeps them. What is left out or no number stays. */
export interface PlacementMove {
  position?: Partial<Vector3>;
  rotation?: Partial<Vector3>;
}

/** The placement after a move. Plan and space say the same afterwards, whichever of them the hand was in. */
export function movePlacement(
  current: VisualiserLayoutPosition,
  move: PlacementMove,
  trimHeight = defaultHeight,
): VisualiserLayoutPosition {
  const position3D = merge(fixturePosition3D(current, trimHeight), move.position);
  const { x, y, z } = merge(fixtureRotation3D(current), move.rotation);
  const rotation3D = { x: normaliseDegrees(x), y: normaliseDegrees(y), z: normaliseDegrees(z) };
  return {
    ...current,
    ...layoutPositionFrom3D(position3D),
    position3D,
    elevation: position3D.y,
    rotation3D,
    rotation: rotation3D.y,
    rotationX: rotation3D.x,
    rotationZ: rotation3D.z,
  };
}

/**
 * Where a fixture looks on the plan: degrees clockwise, 0 towards the audience. Its yoke tells, however far it is tilted.
 * One that stands on its head turns the other way round.
 */
export function planFacing(placement: VisualiserLayoutPosition): number {
  const { x, y, z } = fixtureRotation3D(placement);
  const turned = rotationMatrix({ x, y: -y, z });
  const across = transformPoint(turned, { x: 1, y: 0, z: 0 });
  const isUpright = Math.hypot(across.x, across.z) < 0.01;
  const facing = isUpright ? y : toDegrees(Math.atan2(across.z, across.x));
  return normaliseDegrees(roundToThousandth(isOnItsHead(turned) ? 180 + facing : facing));
}

/** The turn about its own axis after one on the plan, in degrees clockwise. */
export function rotationOnPlan(placement: VisualiserLayoutPosition, turn: number): number {
  const { x, y } = fixtureRotation3D(placement);
  return normaliseDegrees(Math.abs(normaliseDegrees(x)) > 90 ? y - turn : y + turn);
}

/** The other way up, with its front where it was. */
export function turnedOver(placement: VisualiserLayoutPosition): VisualiserLayoutPosition {
  const { x, y, z } = fixtureRotation3D(placement);
  return withRotation(placement, { x, y, z: normaliseDegrees(z + 180) });
}

/** At the same place, turned by these degrees. */
export const withRotation = (placement: VisualiserLayoutPosition, rotation3D: Vector3): VisualiserLayoutPosition => ({
  ...placement,
  ...{ rotation: rotation3D.y, rotationX: rotation3D.x, rotationZ: rotation3D.z },
  rotation3D,
});

const isOnItsHead = (turned: readonly number[]) => (turned[5] ?? 0) < 0;

function merge(old: Vector3, next: Partial<Vector3> = {}): Vector3 {
  return { x: finiteOr(next.x, old.x), y: finiteOr(next.y, old.y), z: finiteOr(next.z, old.z) };
}

export function clampDegrees(angle: number): number {
  return clampNumber(angle, -180, 180);
}

/** The same direction within -180..180, both ends included. */
export function normaliseDegrees(angle: number): number {
  const rest = angle % 360;
  const folded = rest > 180 ? rest - 360 : rest < -180 ? rest + 360 : rest;
  return Math.abs(folded) < 1e-9 ? 0 : folded;
}
